/*
 * Draws polylines and strings of points, both from a vertex table that is read through indices.
 * Lines are spread into corners, several per segment, each of which knows its neighbours, so that
 * shaders can widen them into triangles. Thin ones can be drawn as plain lines instead, through an
 * index buffer that picks two corners of each segment. Lines may also be edges of a mesh: then the
 * view flags decide whether they show, and the surface keeps the vertices.
 */
import type { EdgeParams } from "#common/render/table/EdgeParams.ts";
import { type PointStringParams, type PolylineParams, PolylineTypeFlags } from "#common/render/table/PolylineParams.ts";
import type { PolylineStrip } from "#common/render/table/PolylineStrip.ts";
import { cornersPerSegment, maxMiteredWidth } from "#common/render/table/tessellatePolylines.ts";
import { RenderMode, type ViewFlags } from "#common/render/ViewFlags.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { findAttribute } from "#frontend/webgl/gl/attributes.ts";
import { type BufferAttribute, GpuBuffer } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { CachedGeometry, type GeometryPass } from "./CachedGeometry.ts";
import type { VertexLookup } from "./VertexLookup.ts";

/** Lines. */
export class PolylineGeometry extends CachedGeometry {
  override readonly technique = "polyline";
  override readonly renderGeometryType = "polyline";
  readonly weight: number;
  readonly linePixels: LinePixels;
  readonly type: PolylineTypeFlags;
  override readonly isPlanar: boolean;
  /** The edges of a mesh that the lines are part of. They read the vertices of its surface, which owns them. */
  readonly edges: EdgeParams | undefined;
  override readonly attributes: readonly BufferAttribute[];
  /** The first two corners of each segment are its ends: for lines of the graphics card. */
  declare readonly indices: GpuBuffer | undefined;
  private readonly numCorners: number;
  private readonly corners: GpuBuffer;
  private readonly distances: GpuBuffer | undefined;

  constructor(
    context: GlContext,
    vertices: VertexLookup,
    params: PolylineParams,
    viewIndependentOrigin?: Point3d,
    edges?: EdgeParams,
  ) {
    super(context, vertices, viewIndependentOrigin);
    this.edges = edges;
    this.weight = params.weight;
    this.linePixels = params.linePixels;
    this.type = params.type;
    this.isPlanar = params.isPlanar;
    this.isReloaded = params.isReloaded === true;
    this.numCorners = params.polyline.indices.length;
    // The number of vertices, not of corners, decides between 16 and 32 bits, as the corners hold
    // vertex indices.
    const corners = packCorners(params.polyline, vertices.table.numVertices);
    this.corners = new GpuBuffer(context, corners);
    const distances = params.cumulativeDistances;
    // Without distances there is neither a buffer nor an attribute for them, and `hasDistances` is
    // false.
    this.distances = distances && new GpuBuffer(context, spreadDistances(params.polyline, distances));
    // Broader ones have other corners in between.
    const mayBeThin = this.weight <= maxMiteredWidth;
    // These have 32 bits however few corners there are, which `draw` relies on when it passes
    // `UNSIGNED_INT`.
    this.indices = mayBeThin ? new GpuBuffer(context, findEnds(this.numCorners), true) : undefined;
    const { gl } = context;
    const isWide = corners instanceof Uint32Array;
    // A corner is four integers, so the stride is 8 bytes with 16 bits each and 16 bytes with 32.
    // Type and stride have to follow the array that `packCorners` chose.
    const corner: BufferAttribute = {
      buffer: this.corners,
      location: findAttribute("a_corner"),
      components: 4,
      type: isWide ? gl.UNSIGNED_INT : gl.UNSIGNED_SHORT,
      isInteger: true,
      stride: isWide ? 16 : 8,
      offset: 0,
    };
    const location = findAttribute("a_distance");
    this.attributes = this.distances
      ? [corner, { buffer: this.distances, location, components: 1, type: gl.FLOAT, stride: 4, offset: 0 }]
      : [corner];
  }

  override get isEdge(): boolean {
    return this.type !== PolylineTypeFlags.Normal;
  }

  /** Whether patterns go on along the whole line. */
  get hasDistances(): boolean {
    return this.distances !== undefined;
  }

  /** Whether it can be drawn as lines of the graphics card. */
  get mayBeThin(): boolean {
    return this.indices !== undefined;
  }

  override getPass(flags: ViewFlags): GeometryPass {
    // Ordinary lines show in each render mode; translucent colours merely move them to another
    // pass.
    if (this.type === PolylineTypeFlags.Normal) return this.vertices.table.hasTranslucency ? "translucent" : "linear";
    if (flags.renderMode === RenderMode.SmoothShade && !flags.visibleEdges) return "none";
    // The outline of a filled region is only drawn where the fill isn't.
    const isFilled = flags.renderMode !== RenderMode.Wireframe || flags.fill;
    // An outline thus shows in wireframe with `fill` off, and nowhere else. Other edges that get
    // this far are drawn either way.
    return this.type === PolylineTypeFlags.Outline && isFilled ? "none" : "linear";
  }

  /**
   * `isThin` may be set only if `mayBeThin` is true, since otherwise there is no index buffer to
   * draw from.
   */
  override draw(gl: WebGL2RenderingContext, numInstances: number, isThin: boolean): void {
    this.forgetSourcesLater();
    if (isThin) {
      // The same number as the length of the array from `findEnds`: two ends for each segment.
      const count = (2 * this.numCorners) / cornersPerSegment;
      if (numInstances > 0) gl.drawElementsInstanced(gl.LINES, count, gl.UNSIGNED_INT, 0, numInstances);
      else gl.drawElements(gl.LINES, count, gl.UNSIGNED_INT, 0);
    } else if (numInstances > 0) gl.drawArraysInstanced(gl.TRIANGLES, 0, this.numCorners, numInstances);
    else gl.drawArrays(gl.TRIANGLES, 0, this.numCorners);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    const bytes = this.buffers.reduce((sum, buffer) => sum + buffer.bytesUsed, 0);
    statistics.addBuffer(this.edges ? "polylineEdges" : "polylines", bytes);
    // The vertices of mesh edges are left out, as they belong to the surface and would be counted
    // twice.
    if (!this.edges) statistics.addVertexTable(this.vertices.bytesUsed);
  }

  override dispose(): void {
    for (const buffer of this.buffers) buffer.dispose();
    // Disposing shared vertices here would take them from a surface that may still be drawn.
    if (!this.edges) this.vertices.dispose();
  }

  protected override forgetSources(): void {
    for (const buffer of this.buffers) buffer.forgetSource();
  }

  private get buffers(): GpuBuffer[] {
    // Distances and indices are optional, so what is missing is dropped before sizes are summed or
    // buffers disposed.
    return [this.corners, this.distances, this.indices].filter((buffer) => buffer !== undefined);
  }
}

/** Returns for each corner its vertex, the one before, the one after and the corner's number. */
function packCorners(
  { indices, prevIndices, nextIndicesAndParams: next }: PolylineStrip,
  numVertices: number,
): Uint16Array<ArrayBuffer> | Uint32Array<ArrayBuffer> {
  const size = indices.length * 4;
  // With 65536 vertices the highest index is 65535, which just fits into 16 bits; one vertex more
  // needs 32.
  const corners = numVertices <= 0x10000 ? new Uint16Array(size) : new Uint32Array(size);
  // Source and result both have four entries per corner, so `at` serves for both: corner 2 begins
  // at 8.
  for (let i = 0, at = 0; at < size; i++, at += 4) {
    corners[at] = indices.decodeIndex(i);
    corners[at + 1] = prevIndices.decodeIndex(i);
    // The index of the next vertex is in three bytes, the lowest first: 44, 1, 0 gives 44 + 256 =
    // 300. The fourth byte is the corner's number.
    corners[at + 2] = next[at] | (next[at + 1] << 8) | (next[at + 2] << 16);
    corners[at + 3] = next[at + 3];
  }
  return corners;
}

/** Returns for each corner the distance of its vertex along the line. */
function spreadDistances({ indices }: PolylineStrip, distances: Float32Array): Float32Array<ArrayBuffer> {
  const spread = new Float32Array(indices.length);
  // The distances come one per vertex, but corners are drawn without indices and need their own:
  // all corners at a vertex with the distance 2.5 get 2.5.
  for (let i = 0; i < spread.length; i++) spread[i] = distances[indices.decodeIndex(i)];
  return spread;
}

/** Returns the corners that are the ends of segments. */
function findEnds(numCorners: number): Uint32Array<ArrayBuffer> {
  const ends = new Uint32Array((2 * numCorners) / cornersPerSegment);
  for (let i = 0, corner = 0; i < ends.length; i += 2, corner += cornersPerSegment) {
    ends[i] = corner;
    ends[i + 1] = corner + 1;
  }
  return ends;
}

/** Points that are drawn as dots. */
export class PointStringGeometry extends CachedGeometry {
  override readonly technique = "point-string";
  override readonly renderGeometryType = "point-string";
  override readonly isPlanar = false;
  readonly weight: number;
  override readonly indices: GpuBuffer;
  private readonly numPoints: number;
  private readonly hasWideIndices: boolean;

  constructor(context: GlContext, vertices: VertexLookup, params: PointStringParams, viewIndependentOrigin?: Point3d) {
    super(context, vertices, viewIndependentOrigin);
    this.weight = params.weight;
    const indices = params.indices.decodeIndices(vertices.table.numVertices);
    this.indices = new GpuBuffer(context, indices, true);
    this.numPoints = indices.length;
    // The decoded array may have either width, so `draw` needs this to name the matching type.
    this.hasWideIndices = indices instanceof Uint32Array;
  }

  override getPass(): GeometryPass {
    return this.vertices.table.hasTranslucency ? "translucent" : "linear";
  }

  override draw(gl: WebGL2RenderingContext, numInstances: number): void {
    const type = this.hasWideIndices ? gl.UNSIGNED_INT : gl.UNSIGNED_SHORT;
    // Each index is one dot, so the count needs no factor as it does for lines.
    if (numInstances > 0) gl.drawElementsInstanced(gl.POINTS, this.numPoints, type, 0, numInstances);
    else gl.drawElements(gl.POINTS, this.numPoints, type, 0);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addBuffer("pointStrings", this.indices.bytesUsed);
    statistics.addVertexTable(this.vertices.bytesUsed);
  }

  override dispose(): void {
    this.indices.dispose();
    // Unlike lines, points are never edges of a mesh here, so the vertices are their own to
    // dispose.
    this.vertices.dispose();
  }
}
