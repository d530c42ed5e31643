/*
 * Draws the edges of a mesh from a table of bytes in a texture. The constructor uploads those
 * bytes and keeps the rest of the table, whose counts tell `draw` how many vertices to ask for.
 * `getPass` decides from the view flags whether the edges appear at all, and `NetGeometry` changes
 * nothing but that decision.
 */
import type { EdgeParams, EdgeTable } from "#common/render/table/EdgeParams.ts";
import { RenderMode, type ViewFlags } from "#common/render/ViewFlags.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { CachedGeometry, type GeometryPass } from "./CachedGeometry.ts";
import type { VertexLookup } from "./VertexLookup.ts";

/** All visible edges of a mesh. They read the vertices of its surface, which owns them. */
export class EdgeGeometry extends CachedGeometry {
  override readonly technique = "edge";
  override readonly renderGeometryType = "mesh";
  override readonly isPlanar = false;
  readonly edges: EdgeParams;
  readonly table: Omit<EdgeTable, "data">;
  readonly texture: DataTexture;

  constructor(
    context: GlContext,
    vertices: VertexLookup,
    edges: EdgeParams,
    { data, ...table }: EdgeTable,
    viewIndependentOrigin?: Point3d,
  ) {
    super(context, vertices, viewIndependentOrigin);
    this.edges = edges;
    // The bytes are split off, so the table kept here doesn't hold on to them once the texture
    // forgets its source.
    this.table = table;
    this.texture = new DataTexture(context, table.width, table.height, data, texelFormats.rgba8ui);
  }

  override get isEdge(): boolean {
    return true;
  }

  override getPass(flags: ViewFlags): GeometryPass {
    const { renderMode } = flags;
    const hasColors = renderMode === RenderMode.SmoothShade || renderMode === RenderMode.SolidFill;
    // Edges with `bodies` stay out of both modes that colour surfaces, even if `visibleEdges` is
    // on.
    if (this.edges.bodies && hasColors) return "none";
    return flags.visibleEdges || renderMode !== RenderMode.SmoothShade ? "linear" : "none";
  }

  override draw(gl: WebGL2RenderingContext, numInstances: number, isThin: boolean): void {
    this.forgetSourcesLater();
    const mode = isThin ? gl.LINES : gl.TRIANGLES;
    // A segment or silhouette takes 2 vertices as a line, or 6 as two triangles: 10 segments and 5
    // silhouettes need 30 or 90.
    const count = (this.table.numSegments + this.table.numSilhouettes) * (isThin ? 2 : 6);
    // Zero instances stands for a plain draw, not for drawing nothing.
    if (numInstances > 0) gl.drawArraysInstanced(mode, 0, count, numInstances);
    else gl.drawArrays(mode, 0, count);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addBuffer("indexedEdges", this.texture.bytesUsed);
  }

  protected override forgetSources(): void {
    this.texture.forgetSource();
  }

  override dispose(): void {
    this.texture.dispose();
  }
}

/** See `EdgeParams.net`. */
export class NetGeometry extends EdgeGeometry {
  override getPass({ renderMode }: ViewFlags): GeometryPass {
    return renderMode === RenderMode.Wireframe ? "linear" : "none";
  }
}
