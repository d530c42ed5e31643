import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { ParticleCollectionBuilder } from "#frontend/render/builder/ParticleCollectionBuilder.ts";
import type { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";

/** After a pause, such as that of a hidden window, everything goes on from where it was. In seconds. */
const maxStep = 0.1;

const running = new Set<ParticleDecorator>();

/** Shows something in one viewport that moves with each frame, until it is stopped or the viewport closed. */
export abstract class ParticleDecorator implements ViewDecorator {
  protected readonly viewport: ScreenViewport;
  private lastTime = performance.now();
  private readonly removers: readonly (() => void)[];

  constructor(viewport: ScreenViewport) {
    this.viewport = viewport;
    const { viewManager } = AppServices;
    this.removers = [
      viewManager.addDecorator(this),
      viewManager.onViewClose.addListener((closed) => {
        if (closed === viewport) this.stop();
      }),
    ];
    running.add(this);
  }

  protected abstract readonly graphicType: GraphicType;
  /** The colours of the picture on each particle, from its middle to its edge. */
  protected abstract readonly colors: readonly string[];
  protected abstract createBuilder(texture: RenderTexture): ParticleCollectionBuilder;
  /** Moves the particles on by some seconds, and adds them. */
  protected abstract addParticles(builder: ParticleCollectionBuilder, seconds: number): void;

  stop(): void {
    for (const remove of this.removers) remove();
    running.delete(this);
    this.viewport.invalidateDecorations();
  }

  decorate(context: DecorateContext): void {
    const { viewport } = this;
    if (context.viewport !== viewport) return;
    const now = performance.now();
    const seconds = Math.min(maxStep, (now - this.lastTime) / 1000);
    this.lastTime = now;
    const texture = this.getTexture();
    if (!texture) return;
    const builder = this.createBuilder(texture);
    this.addParticles(builder, seconds);
    const graphic = builder.finish();
    if (graphic) context.addDecoration(this.graphicType, graphic);
    // They have moved by the next frame.
    viewport.invalidateDecorations();
  }

  shows(viewport: ScreenViewport): boolean {
    return viewport === this.viewport;
  }

  /** The connection keeps the picture. */
  private getTexture(): RenderTexture | undefined {
    const { varnix, target } = this.viewport;
    const key = this.colors.join();
    const known = target.renderSystem?.findTexture(key, varnix);
    if (known) return known;
    const source = drawSpot(this.colors);
    return target.renderSystem?.createTexture({ ownership: { varnix, key }, image: { source } });
  }
}

/** Shows one kind of particles in a viewport or ends that; without `enable` whichever it doesn't do yet. */
export function toggleParticles(
  kind: new (viewport: ScreenViewport) => ParticleDecorator,
  viewport: ScreenViewport,
  enable?: boolean,
): void {
  const shown = [...running].find((decorator) => decorator instanceof kind && decorator.shows(viewport));
  if (enable === (shown !== undefined)) return;
  if (shown) shown.stop();
  else new kind(viewport);
}

function drawSpot(colors: readonly string[]): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = 32;
  const context = canvas.getContext("2d");
  if (!context) return canvas;
  const gradient = context.createRadialGradient(16, 16, 0, 16, 16, 16);
  for (const [index, color] of colors.entries()) gradient.addColorStop(index / (colors.length - 1), color);
  context.fillStyle = gradient;
  context.fillRect(0, 0, 32, 32);
  return canvas;
}
