import { buildEdgeTable } from "#common/render/table/edgeTable.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { EdgeGeometry } from "./EdgeGeometry.ts";
import type { SurfaceGeometry } from "./SurfaceGeometry.ts";

/** The edges of all triangles of a surface, also of those that lie in one plane. */
export class WiremeshGeometry extends EdgeGeometry {
  /** Returns `undefined` when there are too many triangles for a texture. */
  static create(surface: SurfaceGeometry): WiremeshGeometry | undefined {
    const { context, vertices, viewIndependentOrigin } = surface;
    const { numVertices } = vertices.table;
    const indices = surface.readIndices();
    // Neighbours share their edges: each is drawn once.
    const known = new Set<number>();
    const segments: number[] = [];
    for (let i = 0; i < indices.length; i++) {
      const a = indices[i];
      const b = indices[i % 3 === 2 ? i - 2 : i + 1];
      const key = Math.min(a, b) * numVertices + Math.max(a, b);
      if (known.has(key)) continue;
      known.add(key);
      segments.push(a, b);
    }
    const table = buildEdgeTable({ segments }, context.capabilities.maxTextureSize);
    const edges = { weight: 1, linePixels: LinePixels.Solid };
    return table && new WiremeshGeometry(context, vertices, edges, table, viewIndependentOrigin);
  }
}
