import { ColorDef } from "#common/symbology/ColorDef.ts";
import { Id64, type Id64Set } from "#core/ids/Id64.ts";
import { parseArgs } from "#features/developer/keyin/arguments.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import { EmphasizeElements } from "#frontend/viewport/EmphasizeElements.ts";
import { queryVisibleFeatures } from "#frontend/viewport/queryVisibleFeatures.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Does something with what is emphasized in the selected view. */
export abstract class EmphasizeElementsTool extends Tool {
  /** Whether the work needs `EmphasizeElements` in a view where nothing is emphasized yet. */
  protected get _wantCreate(): boolean {
    return true;
  }

  /** Whether it begins with nothing emphasized. */
  protected get _wantClear(): boolean {
    return false;
  }

  protected abstract execute(emphasis: EmphasizeElements, viewport: Viewport): void;

  override async run(): Promise<boolean> {
    const viewport = AppServices.viewManager.selectedView;
    if (!viewport) return true;
    if (this._wantClear) EmphasizeElements.clear(viewport);
    const emphasis = this._wantCreate ? EmphasizeElements.getOrCreate(viewport) : EmphasizeElements.get(viewport);
    if (emphasis) this.execute(emphasis, viewport);
    return true;
  }
}

/** Fades all but the selected elements; "color" has these white, "emphasis" outlined, and "both" is both. */
export class EmphasizeSelectedElementsTool extends EmphasizeElementsTool {
  static override readonly toolId = "EmphasizeSelectedElements";
  static override readonly maxArgs = 1;
  private isRecolored = false;
  private isOutlined = false;

  protected override execute(emphasis: EmphasizeElements, viewport: Viewport): void {
    const { selectionSet } = viewport.varnix;
    if (selectionSet.elements.size === 0) {
      EmphasizeElements.clear(viewport);
      viewport.isFadeOutActive = false;
      return;
    }
    if (this.isRecolored) emphasis.overrideSelectedElements(viewport, ColorDef.white, undefined, true, false);
    emphasis.wantEmphasis = this.isOutlined;
    emphasis.emphasizeSelectedElements(viewport);
    // The same elements may only look otherwise now.
    viewport.setFeatureOverrideProviderChanged();
    selectionSet.emptyAll();
    viewport.isFadeOutActive = true;
  }

  override async parseAndRun(kind = ""): Promise<boolean> {
    const letter = kind.charAt(0).toLowerCase();
    this.isRecolored = letter === "c" || letter === "b";
    this.isOutlined = letter === "e" || letter === "b";
    return this.run();
  }
}

/** Fades all elements but those on the "screen", or in the "tiles" that are loaded; nonLocatable=1 is for all of them. */
export class EmphasizeVisibleElementsTool extends EmphasizeElementsTool {
  static override readonly toolId = "EmphasizeVisibleElements";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;
  private source: "screen" | "tiles" = "screen";
  private includeNonLocatable: boolean | undefined;

  protected override get _wantClear(): boolean {
    return true;
  }

  protected override execute(emphasis: EmphasizeElements, viewport: Viewport): void {
    const { source, includeNonLocatable } = this;
    const ids: Id64Set = new Set();
    // What was faded until now can't be picked before the next frame.
    viewport.renderFrame();
    queryVisibleFeatures(viewport, { source, ...(includeNonLocatable && { includeNonLocatable }) }, (features) => {
      for (const { elementId, varnix } of features)
        if (varnix === viewport.varnix && Id64.isValid(elementId)) ids.add(elementId);
    });
    emphasis.wantEmphasis = true;
    if (emphasis.emphasizeElements(ids, viewport)) viewport.isFadeOutActive = true;
  }

  override async parseAndRun(where: string, ...others: string[]): Promise<boolean> {
    const source = (["screen", "tiles"] as const).find((known) => known === where.toLowerCase());
    if (!source) return false;
    this.source = source;
    this.includeNonLocatable = parseArgs(others).getBoolean("n");
    return this.run();
  }
}
