/*
 * Draws two kinds of moving particles over a view and offers a tool to switch each of them. The
 * base class calls `createBuilder` and then `addParticles` for each frame, and the decorators here
 * keep their particles between those calls. Snow lives in view coordinates and reuses its flakes,
 * whereas an explosion lives in the world and emits a new burst when the last one has died out.
 */
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { ViewportToggleTool } from "#features/developer/keyin/ViewportToggleTool.ts";
import { ParticleCollectionBuilder } from "#frontend/render/builder/ParticleCollectionBuilder.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ParticleDecorator, toggleParticles } from "./ParticleDecorator.ts";
import { type Particle, ParticleEmitter } from "./ParticleEmitter.ts";

/** In CSS pixels. */
interface Flake {
  x: number;
  y: number;
  readonly size: number;
  /** Per second. */
  readonly speed: number;
}

/** Snow over a viewport: the larger a flake, the nearer it seems and the faster it falls. */
export class SnowDecorator extends ParticleDecorator {
  protected override readonly graphicType = GraphicType.ViewOverlay;
  // On white one still sees the edge.
  protected override readonly colors = ["white", "white", "rgb(170 190 215 / 0.4)", "rgb(170 190 215 / 0)"];
  private readonly flakes: Flake[] = [];

  static toggle(viewport: ScreenViewport, enable?: boolean): void {
    toggleParticles(SnowDecorator, viewport, enable);
  }

  protected override createBuilder(texture: RenderTexture): ParticleCollectionBuilder {
    return new ParticleCollectionBuilder({ viewport: this.viewport, isViewCoords: true, texture, size: 1 });
  }

  protected override addParticles(builder: ParticleCollectionBuilder, seconds: number): void {
    const { width, height } = this.viewport.viewRect;
    const { flakes } = this;
    // One flake for each 1500 square pixels, so 1200 by 900 gives 720; the limit is reached at
    // 2.25 million square pixels. It is worked out for each frame, as the view may have been
    // resized.
    const count = Math.min(1500, Math.ceil((width * height) / 1500));
    while (flakes.length < count) flakes.push(createFlake(width, height));
    // Drops the surplus after the view has become smaller.
    flakes.length = count;
    for (const flake of flakes) {
      flake.y += flake.speed * seconds;
      // Sways by up to 15 pixels per second, with a full swing about every 250 pixels of fall. The
      // speed shifts the phase, so that flakes of different sizes don't sway in step.
      flake.x += Math.sin(flake.y / 40 + flake.speed) * 15 * seconds;
      // It has to be wholly below the view before it starts again just above it, or it would be
      // seen to jump.
      if (flake.y > height + flake.size) Object.assign(flake, { x: Math.random() * width, y: -flake.size });
      builder.addParticle({ x: flake.x, y: flake.y, z: 0, size: flake.size });
    }
  }
}

function createFlake(width: number, height: number): Flake {
  // The square favours small flakes: a random 0.5 gives a size of 4.5 and a speed of 54, within 3
  // to 9 and 36 to 108.
  const size = 3 + 6 * Math.random() ** 2;
  return { x: Math.random() * width, y: Math.random() * height, size, speed: 12 * size };
}

const invisible = 255;

/** Sparks that fly from the middle of a view in all directions and fade, again and again. */
class ExplosionDecorator extends ParticleDecorator {
  protected override readonly graphicType = GraphicType.WorldDecoration;
  protected override readonly colors = ["white", "rgb(255 190 60)", "rgb(230 70 20 / 0.6)", "rgb(230 70 20 / 0)"];
  private readonly emitter = new ParticleEmitter();
  /**
   * The base constructor has set `viewport` by the time this runs. The point is kept, so later
   * bursts start there even if the view has moved.
   */
  private readonly origin = this.viewport.view.getTargetPoint();
  private particles: readonly Particle[] = [];

  protected override createBuilder(texture: RenderTexture): ParticleCollectionBuilder {
    return new ParticleCollectionBuilder({ viewport: this.viewport, texture, size: 1, origin: this.origin });
  }

  protected override addParticles(builder: ParticleCollectionBuilder, seconds: number): void {
    // True in the first frame and in the one after the last particle has expired.
    if (this.particles.length === 0) this.particles = this.emitter.emit();
    for (const particle of this.particles) {
      particle.age += seconds;
      particle.position.addScaledInPlace(particle.velocity, seconds);
      // After 2 of 8 seconds this is 63.75. The last step may go past the lifetime, hence the
      // limit.
      particle.transparency = invisible * Math.min(1, particle.age / particle.lifetime);
    }
    // Has to come before the drawing, so that expired particles aren't added. If none is left,
    // this frame stays empty and the next one emits.
    this.particles = this.particles.filter(({ isExpired }) => !isExpired);
    for (const particle of this.particles) builder.addParticle(particle);
  }
}

/** Shows falling snow in the selected view. */
export class SnowEffect extends ViewportToggleTool {
  static override readonly toolId = "SnowEffect";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    SnowDecorator.toggle(viewport, enable);
  }
}

/** Shows an explosion in the selected view. */
export class ExplosionEffect extends ViewportToggleTool {
  static override readonly toolId = "ExplosionEffect";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    toggleParticles(ExplosionDecorator, viewport, enable);
  }
}
