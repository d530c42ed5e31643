import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { VertexArray } from "#frontend/webgl/gl/buffers.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { CachedGeometry } from "./CachedGeometry.ts";
import { Graphic } from "./Graphic.ts";
import type { InstanceBuffers } from "./InstanceBuffers.ts";
import { MeshGeometry } from "./MeshGeometry.ts";
import type { RenderCommands } from "./RenderCommands.ts";

/** One draw: a geometry with its instances, and the buffers that both are read from. */
export class Primitive {
  readonly geometry: CachedGeometry;
  readonly instances: InstanceBuffers | undefined;
  readonly vertexArray: VertexArray;

  constructor(geometry: CachedGeometry, instances?: InstanceBuffers) {
    this.geometry = geometry;
    this.instances = instances;
    const attributes = [...geometry.attributes, ...(instances?.attributes ?? [])];
    this.vertexArray = new VertexArray(geometry.context, attributes, geometry.indices);
  }

  /** The box around it, with all its instances. */
  computeRange(): Range3d {
    const own = this.geometry.computeRange();
    if (!this.instances) return own;
    const range = Range3d.createNull();
    this.instances.unionRange(own, range);
    return range;
  }

  /** `isThin`: edges as lines of the graphics card. */
  draw(gl: WebGL2RenderingContext, isThin: boolean): void {
    gl.bindVertexArray(this.vertexArray.get());
    this.geometry.draw(gl, this.instances?.numInstances ?? 0, isThin);
  }
}

/** Draws a geometry, once or as instances. */
export class PrimitiveGraphic extends Graphic {
  private readonly source: CachedGeometry | MeshGeometry;
  private readonly instances: InstanceBuffers | undefined;
  private readonly primitives: readonly Primitive[];

  constructor(source: CachedGeometry | MeshGeometry, instances?: InstanceBuffers) {
    super();
    this.source = source;
    this.instances = instances;
    const geometries = source instanceof MeshGeometry ? source.geometries : [source];
    this.primitives = geometries.map((geometry) => new Primitive(geometry, instances));
  }

  override get isPickable(): boolean {
    return false;
  }

  override addCommands(commands: RenderCommands): void {
    for (const primitive of this.primitives) commands.addPrimitive(primitive);
  }

  override unionRange(range: Range3d): void {
    const own = this.source.computeRange();
    if (this.instances) this.instances.unionRange(own, range);
    else range.extendRange(own);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    this.source.collectStatistics(statistics);
    this.instances?.collectStatistics(statistics);
  }

  override dispose(): void {
    for (const { vertexArray } of this.primitives) vertexArray.dispose();
    this.instances?.dispose();
    if (!this.source.noDispose) this.source.dispose();
  }
}
