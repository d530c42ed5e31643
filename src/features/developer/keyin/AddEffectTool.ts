import { AppServices } from "#frontend/AppServices.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { ScreenSpaceEffectBuilder, ScreenSpaceEffectSource } from "#frontend/render/ScreenSpaceEffectBuilder.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";

/** The names of the effects that each render system knows already. */
const definedEffects = new WeakMap<RenderSystem, Set<string>>();

/** Adds an effect to the selected view that changes its finished picture. */
export abstract class AddEffectTool extends Tool {
  protected abstract get effectName(): string;
  /** Whether the vertex shader needs `textureCoordFromPosition`. */
  protected abstract get textureCoordFromPosition(): boolean;
  protected abstract get source(): ScreenSpaceEffectSource;
  /** Adds the effect's uniforms, and says when it applies. */
  protected abstract defineEffect(builder: ScreenSpaceEffectBuilder): void;

  override async run(): Promise<boolean> {
    const { renderSystem, viewManager } = AppServices;
    const name = getEffectName(this.effectName);
    const known = definedEffects.get(renderSystem) ?? new Set();
    definedEffects.set(renderSystem, known);
    if (!known.has(name)) {
      const { textureCoordFromPosition, source } = this;
      const builder = renderSystem.createScreenSpaceEffectBuilder({ name, textureCoordFromPosition, source });
      if (!builder) throw new Error("The render system has no effects");
      this.defineEffect(builder);
      builder.finish();
      known.add(name);
    }
    viewManager.selectedView?.addScreenSpaceEffect(name);
    return true;
  }
}

/** Draws the views again that show an effect, after its settings have changed. */
export function refreshViewportsForEffect(effectName: string): void {
  const name = getEffectName(effectName);
  for (const viewport of AppServices.viewManager) {
    const { screenSpaceEffects: names } = viewport;
    // The next frame applies them again.
    if (names.includes(name)) viewport.screenSpaceEffects = names;
  }
}

/** Effects of apps may have the same names. */
const getEffectName = (name: string) => `fdt ${name}`;
