import { ColorIndex } from "#common/render/ColorIndex.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { createMeshParams } from "#common/render/table/createMeshParams.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { InstancePropsBuilder } from "./InstancePropsBuilder.ts";

/** What particles read of the viewport that shows them. */
export interface ParticleViewport {
  readonly target: { readonly renderSystem: RenderSystem | undefined };
  /** From the world to the view. */
  readonly rotation: Matrix3d;
}

export interface ParticleCollectionBuilderParams {
  readonly viewport: ParticleViewport;
  /** Whether the particles lie in view coordinates, for overlays. */
  readonly isViewCoords?: boolean;
  /** Makes all particles together one thing that can be located. */
  readonly pickableId?: Id64String;
  /** The picture on each particle. */
  readonly texture: RenderTexture;
  /** From 0 (opaque) to 255, for particles without one of their own. */
  readonly transparency?: number;
  /** What the places of particles are relative to. */
  readonly origin?: XYAndZ;
  /** Width and height of particles without a size of their own: in metres, or in pixels with `isViewCoords`. */
  readonly size: XAndY | number;
}

/** A picture that floats at a point. */
export interface ParticleProps extends XYAndZ {
  readonly size?: XAndY | number;
  /** From 0 (opaque) to 255. */
  readonly transparency?: number;
  /** From the picture's plane to the world. Without one the picture faces the viewer. */
  readonly rotationMatrix?: Matrix3d;
}

interface Particle extends XYAndZ {
  readonly size: XAndY;
  readonly transparency: number;
  readonly rotationMatrix: Matrix3d | undefined;
}

/** Makes one graphic of many small pictures, such as those of smoke, snow or trees. */
export class ParticleCollectionBuilder {
  /** The size of particles without one of their own. */
  readonly size: XAndY;
  private readonly params: ParticleCollectionBuilderParams;
  private defaultTransparency: number;
  private particles: Particle[] = [];

  /** Throws for a size that isn't greater than 0. */
  constructor(params: ParticleCollectionBuilderParams) {
    this.params = params;
    this.size = toSize(params.size);
    this.defaultTransparency = clampTransparency(params.transparency ?? 0);
    if (!isPositive(this.size)) throw new Error("Particle size must be greater than zero");
  }

  /** The transparency of particles that are added from now on without one of their own, from 0 (opaque) to 255. */
  get transparency(): number {
    return this.defaultTransparency;
  }

  set transparency(transparency: number) {
    this.defaultTransparency = clampTransparency(transparency);
  }

  /** Throws for a size that isn't greater than 0. */
  addParticle({ x, y, z, size, transparency, rotationMatrix }: ParticleProps): void {
    const ownSize = size === undefined ? this.size : toSize(size);
    if (!isPositive(ownSize)) throw new Error("A particle must have a size greater than zero");
    const ownTransparency = transparency === undefined ? this.transparency : clampTransparency(transparency);
    this.particles.push({ x, y, z, size: ownSize, transparency: ownTransparency, rotationMatrix });
  }

  /** Returns the graphic, which the caller owns; `undefined` when there is nothing to draw. The builder is empty afterwards. */
  finish(): RenderGraphic | undefined {
    const { particles, params } = this;
    this.particles = [];
    const system = params.viewport.target.renderSystem;
    if (!system || particles.length === 0) return undefined;
    const range = Range3d.createNull();
    for (const particle of particles) range.extend(particle);
    const { center } = range;
    const branch = new GraphicBranch(true);
    const isOpaque = ({ transparency }: Particle) => transparency === 0;
    for (const list of [particles.filter(isOpaque), particles.filter((particle) => !isOpaque(particle))]) {
      const graphic = list.length > 0 && this.createGraphic(list, center, system);
      if (graphic) branch.add(graphic);
    }
    if (branch.isEmpty) return undefined;
    const { x, y, z } = params.origin ?? { x: 0, y: 0, z: 0 };
    const graphic = system.createBranch(
      branch,
      Transform.createTranslationXYZ(center.x + x, center.y + y, center.z + z),
    );
    if (!graphic || params.pickableId === undefined) return graphic;
    const features = new FeatureTable(1, params.pickableId);
    features.insert(new Feature(params.pickableId));
    const graphicRange = Range3d.createNull();
    graphic.unionRange(graphicRange);
    return system.createBatch(graphic, PackedFeatureTable.pack(features), graphicRange);
  }

  /** Draws one quad for each particle, with places relative to `center`. */
  private createGraphic(particles: readonly Particle[], center: XYAndZ, system: RenderSystem) {
    const [{ size, transparency }] = particles;
    const { isViewCoords, viewport } = this.params;
    const facing = isViewCoords ? Matrix3d.createScale(1, -1, -1) : viewport.rotation.transpose();
    const varies = particles.some((particle) => particle.transparency !== transparency);
    const instances = new InstancePropsBuilder();
    for (const particle of particles) {
      const scaled = (particle.rotationMatrix ?? facing).scaleColumns(
        particle.size.x / size.x,
        particle.size.y / size.y,
        1,
      );
      const place = Point3d.create(particle.x - center.x, particle.y - center.y, particle.z - center.z);
      const color = varies ? ColorDef.white.withTransparency(particle.transparency) : undefined;
      instances.add({ transform: Transform.createOriginAndMatrix(place, scaled), symbology: color && { color } });
    }
    const quad = this.createQuad(size, transparency, system);
    return quad && system.createMesh(quad, instances.finish());
  }

  private createQuad({ x: width, y: height }: XAndY, transparency: number, system: RenderSystem) {
    const corners = [0, 1, 2, 3].map((corner) => ({ x: corner & 1, y: corner >> 1 }));
    const colors = new ColorIndex();
    colors.initUniform(ColorDef.white.withTransparency(transparency));
    const features = new FeatureIndex();
    if (this.params.pickableId !== undefined) features.type = FeatureIndexType.Uniform;
    return createMeshParams(
      {
        points: corners.map(({ x, y }) => Point3d.create((x - 0.5) * width, (y - 0.5) * height)),
        vertIndices: [0, 1, 2, 2, 1, 3],
        fillFlags: FillFlags.None,
        isPlanar: true,
        colors,
        features,
        textureMapping: { texture: this.params.texture, uvParams: corners },
      },
      system.maxTextureSize,
    );
  }
}

function toSize(size: XAndY | number): XAndY {
  return typeof size === "number" ? { x: size, y: size } : { x: size.x, y: size.y };
}

function isPositive({ x, y }: XAndY): boolean {
  return x > 0 && y > 0;
}

function clampTransparency(transparency: number): number {
  return Math.min(255, Math.max(0, Math.floor(transparency)));
}
