/*
 * Turns the parameters of one mesh into geometries that can be drawn: the surface, then what its
 * edges need. The constructor uploads one vertex lookup and hands it to all of them, so surface
 * and edges read the same vertices. Statistics and disposal walk the finished list, while the
 * range comes from the surface alone. The edges of the triangles stay outside the list, since they
 * are made from the surface on first request and must be counted and disposed of separately.
 */
import { edgeTableFromSegments } from "#common/render/table/edgeTable.ts";
import type { MeshParams } from "#common/render/table/MeshParams.ts";
import { PolylineTypeFlags } from "#common/render/table/PolylineParams.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { RenderGeometry } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { CachedGeometry } from "./CachedGeometry.ts";
import { EdgeGeometry, NetGeometry } from "./EdgeGeometry.ts";
import { PolylineGeometry } from "./LinearGeometry.ts";
import { SurfaceGeometry } from "./SurfaceGeometry.ts";
import { VertexLookup } from "./VertexLookup.ts";
import { WiremeshGeometry } from "./WiremeshGeometry.ts";

/** A mesh: its surface, and its edges if it has any. */
export class MeshGeometry implements RenderGeometry {
  readonly renderGeometryType = "mesh";
  readonly isInstanceable: boolean;
  readonly surface: SurfaceGeometry;
  /** The surface first, then the edges. */
  readonly geometries: readonly CachedGeometry[];
  /**
   * While true, a graphic that draws this mesh leaves it alone when the graphic itself is disposed
   * of, so whoever sets it has to dispose of the mesh.
   */
  noDispose = false;
  private wiremesh: WiremeshGeometry | undefined;

  constructor(context: GlContext, params: MeshParams, viewIndependentOrigin?: Point3d) {
    const vertices = new VertexLookup(context, params.vertices, params.auxChannels);
    // A mesh without edges gives false here, as does any other value of `bodies`.
    const isThin = params.edges?.bodies === "thin";
    this.surface = new SurfaceGeometry(
      context,
      vertices,
      params.surface,
      params.isPlanar,
      viewIndependentOrigin,
      isThin,
    );
    this.isInstanceable = this.surface.isInstanceable;
    this.geometries = [this.surface, ...createEdges(context, vertices, params, viewIndependentOrigin)];
    for (const geometry of this.geometries) geometry.isReloaded = params.isReloaded === true;
  }

  computeRange(): Range3d {
    return this.surface.computeRange();
  }

  /** Returns the edges of all triangles, which are made when they are first wanted. */
  getWiremesh(): WiremeshGeometry | undefined {
    // Later calls return the same object. If `create` gives undefined, nothing is remembered and
    // the next call tries again.
    this.wiremesh ??= WiremeshGeometry.create(this.surface);
    return this.wiremesh;
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const geometry of this.geometries) geometry.collectStatistics(statistics);
    // Counts only once it has been made, so the total can grow after the first call of
    // `getWiremesh`.
    this.wiremesh?.collectStatistics(statistics);
  }

  dispose(): void {
    for (const geometry of this.geometries) geometry.dispose();
    this.wiremesh?.dispose();
  }
}

/** Returns what draws the edges of a mesh, which share its vertices. */
function createEdges(
  context: GlContext,
  vertices: VertexLookup,
  { edges, isPlanar }: MeshParams,
  viewIndependentOrigin: Point3d | undefined,
): CachedGeometry[] {
  if (!edges) return [];
  // A ready table wins. Otherwise one is built from the segments, within the texture size that the
  // context allows.
  const table = edges.indexed ?? edgeTableFromSegments(edges, context.capabilities.maxTextureSize);
  // A table with 0 segments and 0 silhouettes makes no edge geometry, though the net and the
  // polylines of the same mesh are still drawn.
  const hasEdges = table !== undefined && table.numSegments + table.numSilhouettes > 0;
  const { weight, linePixels, color, bodies } = edges;
  // Without the edges themselves, which would stay in memory.
  const style = { weight, linePixels, color, bodies };
  // Each polyline becomes a geometry of its own, but looks its points up in the shared vertices.
  const lines = (edges.polylines ?? []).map((polyline) => {
    const params = { vertices: vertices.table, polyline, isPlanar, type: PolylineTypeFlags.Edge, weight, linePixels };
    return new PolylineGeometry(context, vertices, params, viewIndependentOrigin, style);
  });
  return [
    ...(hasEdges ? [new EdgeGeometry(context, vertices, style, table, viewIndependentOrigin)] : []),
    ...(edges.net ? [new NetGeometry(context, vertices, style, edges.net, viewIndependentOrigin)] : []),
    ...lines,
  ];
}
