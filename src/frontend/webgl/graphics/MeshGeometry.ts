import type { MeshParams } from "#common/render/table/MeshParams.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { RenderGeometry } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { type CachedGeometry, VertexLookup } from "./CachedGeometry.ts";
import { EdgeGeometry } from "./EdgeGeometry.ts";
import { SurfaceGeometry } from "./SurfaceGeometry.ts";

/** A mesh: its surface, and its edges if it has any. */
export class MeshGeometry implements RenderGeometry {
  readonly renderGeometryType = "mesh";
  readonly isInstanceable: boolean;
  readonly surface: SurfaceGeometry;
  /** The surface first, then the edges. */
  readonly geometries: readonly CachedGeometry[];
  noDispose = false;

  constructor(context: GlContext, params: MeshParams, viewIndependentOrigin?: Point3d) {
    const vertices = new VertexLookup(context, params.vertices);
    this.surface = new SurfaceGeometry(context, vertices, params.surface, params.isPlanar, viewIndependentOrigin);
    this.isInstanceable = this.surface.isInstanceable;
    const table = params.edges?.indexed;
    this.geometries =
      params.edges && table && table.numSegments + table.numSilhouettes > 0
        ? [this.surface, new EdgeGeometry(context, vertices, params.edges, table, viewIndependentOrigin)]
        : [this.surface];
  }

  computeRange(): Range3d {
    return this.surface.computeRange();
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const geometry of this.geometries) geometry.collectStatistics(statistics);
  }

  dispose(): void {
    for (const geometry of this.geometries) geometry.dispose();
  }
}
