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
import { CachedGeometry, type GeometryPass, type VertexLookup } from "./CachedGeometry.ts";

/** Lines. */
export class PolylineGeometry extends CachedGeometry {
  override readonly technique = "polyline";
  override readonly renderGeometryType = "polyline";
  readonly weight: number;
  readonly linePixels: LinePixels;
  readonly type: PolylineTypeFlags;
  override readonly isPlanar: boolean;
  readonly hasDistances: boolean;
  /** The edges of a mesh that the lines are part of. They read the vertices of its surface, which owns them. */
  readonly edges: EdgeParams | undefined;
  override readonly attributes: readonly BufferAttribute[];
  /** The first two corners of each segment are its ends: for lines of the graphics card. */
  declare readonly indices: GpuBuffer | undefined;
  private readonly numCorners: number;
  private readonly corners: GpuBuffer;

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
    this.hasDistances = params.cumulativeDistances !== undefined;
    this.numCorners = params.polyline.indices.length;
    this.corners = new GpuBuffer(context, packCorners(params.polyline, params.cumulativeDistances));
    // Broader ones have other corners in between.
    const mayBeThin = this.weight <= maxMiteredWidth;
    this.indices = mayBeThin ? new GpuBuffer(context, findEnds(this.numCorners), true) : undefined;
    const { gl } = context;
    const shared = { buffer: this.corners, stride: 16 };
    this.attributes = [
      {
        ...shared,
        location: findAttribute("a_corner"),
        components: 3,
        type: gl.UNSIGNED_INT,
        isInteger: true,
        offset: 0,
      },
      { ...shared, location: findAttribute("a_distance"), components: 1, type: gl.FLOAT, offset: 12 },
    ];
  }

  override get isEdge(): boolean {
    return this.type !== PolylineTypeFlags.Normal;
  }

  /** Whether it can be drawn as lines of the graphics card. */
  get mayBeThin(): boolean {
    return this.indices !== undefined;
  }

  override getPass(flags: ViewFlags): GeometryPass {
    if (this.type === PolylineTypeFlags.Normal) return this.vertices.table.hasTranslucency ? "translucent" : "linear";
    if (flags.renderMode === RenderMode.SmoothShade && !flags.visibleEdges) return "none";
    // The outline of a filled region is only drawn where the fill isn't.
    const isFilled = flags.renderMode !== RenderMode.Wireframe || flags.fill;
    return this.type === PolylineTypeFlags.Outline && isFilled ? "none" : "linear";
  }

  override draw(gl: WebGL2RenderingContext, numInstances: number, isThin: boolean): void {
    if (isThin) {
      const count = (2 * this.numCorners) / cornersPerSegment;
      if (numInstances > 0) gl.drawElementsInstanced(gl.LINES, count, gl.UNSIGNED_INT, 0, numInstances);
      else gl.drawElements(gl.LINES, count, gl.UNSIGNED_INT, 0);
    } else if (numInstances > 0) gl.drawArraysInstanced(gl.TRIANGLES, 0, this.numCorners, numInstances);
    else gl.drawArrays(gl.TRIANGLES, 0, this.numCorners);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addBuffer(
      this.edges ? "polylineEdges" : "polylines",
      this.corners.bytesUsed + (this.indices?.bytesUsed ?? 0),
    );
    if (!this.edges) statistics.addVertexTable(this.vertices.bytesUsed);
  }

  override dispose(): void {
    this.corners.dispose();
    this.indices?.dispose();
    if (!this.edges) this.vertices.dispose();
  }
}

/**
 * Returns for each corner its vertex, the one before, the one after with the corner's number on top, and its distance
 * along the line.
 */
function packCorners(strip: PolylineStrip, distances: Float32Array | undefined): Uint32Array<ArrayBuffer> {
  const { indices, prevIndices, nextIndicesAndParams: next } = strip;
  const words = new Uint32Array(indices.length * 4);
  const floats = new Float32Array(words.buffer);
  for (let i = 0, at = 0; i < indices.length; i++, at += 4) {
    const vertex = indices.decodeIndex(i);
    const after = next[i * 4] | (next[i * 4 + 1] << 8) | (next[i * 4 + 2] << 16);
    words[at] = vertex;
    words[at + 1] = prevIndices.decodeIndex(i);
    words[at + 2] = (after | (next[i * 4 + 3] << 24)) >>> 0;
    if (distances) floats[at + 3] = distances[vertex];
  }
  return words;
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
    this.hasWideIndices = indices instanceof Uint32Array;
  }

  override getPass(): GeometryPass {
    return this.vertices.table.hasTranslucency ? "translucent" : "linear";
  }

  override draw(gl: WebGL2RenderingContext, numInstances: number): void {
    const type = this.hasWideIndices ? gl.UNSIGNED_INT : gl.UNSIGNED_SHORT;
    if (numInstances > 0) gl.drawElementsInstanced(gl.POINTS, this.numPoints, type, 0, numInstances);
    else gl.drawElements(gl.POINTS, this.numPoints, type, 0);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addBuffer("pointStrings", this.indices.bytesUsed);
    statistics.addVertexTable(this.vertices.bytesUsed);
  }

  override dispose(): void {
    this.indices.dispose();
    this.vertices.dispose();
  }
}
