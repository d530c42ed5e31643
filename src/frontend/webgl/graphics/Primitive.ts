import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { DrapedPicture } from "#frontend/render/RenderSystem.ts";
import { VertexArray } from "#frontend/webgl/gl/buffers.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { CachedGeometry, GeometryPass } from "./CachedGeometry.ts";
import { Graphic } from "./Graphic.ts";
import type { InstanceBuffers } from "./InstanceBuffers.ts";
import { MeshGeometry } from "./MeshGeometry.ts";
import type { RenderCommands } from "./RenderCommands.ts";
import { SurfaceGeometry } from "./SurfaceGeometry.ts";

/** The pictures that lie over each other on a surface, in place of its own colour and texture. */
export class SurfaceLayers {
  readonly baseColor: ColorDef | undefined;
  /** The lowest first. */
  readonly pictures: readonly DrapedPicture[];
  /** Whether the same surface has been drawn before with the pictures below these, and nothing is seen through it. */
  readonly isOnOpaque: boolean;

  constructor(baseColor: ColorDef | undefined, pictures: readonly DrapedPicture[], isOnOpaque = false) {
    this.baseColor = baseColor;
    this.pictures = pictures;
    this.isOnOpaque = isOnOpaque;
  }

  get isTranslucent(): boolean {
    return !this.isOnOpaque && this.baseColor?.isOpaque !== true;
  }
}

/** One draw: a geometry with its instances, and the buffers that both are read from. */
export class Primitive {
  readonly geometry: CachedGeometry;
  readonly instances: InstanceBuffers | undefined;
  readonly vertexArray: VertexArray;
  readonly layers: SurfaceLayers | undefined;

  constructor(geometry: CachedGeometry, instances?: InstanceBuffers, layers?: SurfaceLayers) {
    this.layers = layers;
    this.geometry = geometry;
    this.instances = instances;
    const attributes = [...geometry.attributes, ...(instances?.attributes ?? [])];
    this.vertexArray = new VertexArray(geometry.context, attributes, geometry.indices);
  }

  /** Whether it may show images on its surface. */
  get hasImages(): boolean {
    const { geometry, layers } = this;
    return layers !== undefined || (geometry instanceof SurfaceGeometry && geometry.texture !== undefined);
  }

  /** How it takes part in a frame under certain view flags. */
  getPass(flags: ViewFlags): GeometryPass {
    const pass = this.geometry.getPass(flags);
    return pass === "opaque" && this.layers?.isTranslucent && flags.transparency ? "translucent" : pass;
  }

  /** The box around it, with all its instances. */
  computeRange(): Range3d {
    const own = this.geometry.computeRange();
    if (!this.instances) return own;
    const range = Range3d.createNull();
    this.instances.unionRange(own, range);
    return range;
  }

  /** See `CachedGeometry.draw`. */
  draw(gl: WebGL2RenderingContext, isThin: boolean, toClip: Float32Array | undefined, isCulled: boolean): void {
    gl.bindVertexArray(this.vertexArray.get());
    this.geometry.draw(gl, this.instances?.numInstances ?? 0, isThin, toClip, isCulled);
  }
}

/** Draws a geometry, once or as instances. */
export class PrimitiveGraphic extends Graphic {
  private readonly source: CachedGeometry | MeshGeometry;
  private readonly instances: readonly InstanceBuffers[] | undefined;
  private readonly primitives: readonly Primitive[];
  private wiremeshes: readonly Primitive[] | undefined;

  /** @param instances where it is drawn; once at its own place if absent */
  constructor(source: CachedGeometry | MeshGeometry, instances?: readonly InstanceBuffers[], layers?: SurfaceLayers) {
    super();
    this.source = source;
    this.instances = instances;
    const geometries = source instanceof MeshGeometry ? source.geometries : [source];
    this.primitives = geometries.flatMap((geometry) => this.place(geometry, layers));
  }

  private place(geometry: CachedGeometry, layers?: SurfaceLayers): Primitive[] {
    return (this.instances ?? [undefined]).map((instances) => new Primitive(geometry, instances, layers));
  }

  override get isPickable(): boolean {
    return false;
  }

  override addCommands(commands: RenderCommands): void {
    for (const primitive of this.primitives) commands.addPrimitive(primitive);
    if (commands.wantsWiremesh) this.addWiremesh(commands);
  }

  private addWiremesh(commands: RenderCommands): void {
    const { source } = this;
    const geometry = source instanceof MeshGeometry ? source.getWiremesh() : undefined;
    if (!geometry) return;
    this.wiremeshes ??= this.place(geometry);
    for (const wiremesh of this.wiremeshes) commands.addWiremesh(wiremesh);
  }

  override unionRange(range: Range3d): void {
    const own = this.source.computeRange();
    if (!this.instances) range.extendRange(own);
    for (const instances of this.instances ?? []) instances.unionRange(own, range);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    this.source.collectStatistics(statistics);
    for (const instances of this.instances ?? []) instances.collectStatistics(statistics);
  }

  override dispose(): void {
    for (const { vertexArray } of [...this.primitives, ...(this.wiremeshes ?? [])]) vertexArray.dispose();
    for (const instances of this.instances ?? []) instances.dispose();
    if (!this.source.noDispose) this.source.dispose();
  }
}
