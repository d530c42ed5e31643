import { Geometry } from "#geometry/foundation/Geometry.ts";
import { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import type { NestedComponent } from "./classifyFaces.ts";
import { toRayHeight } from "./findCrossings.ts";

/**
 * Adds an edge from each component to the face around it, so that faces with holes have a single loop. Faces that are
 * `EXTERIOR` stay as they are. All edges must be straight.
 */
export function joinNestedComponents(graph: HalfEdgeGraph, nestedComponents: readonly NestedComponent[]): void {
  const nested = nestedComponents.filter(({ vertex }) => !vertex.isMaskSet(HalfEdgeMask.EXTERIOR));
  // The edge that a vertex sees runs down. Cut from its end on, it still starts above the next vertex.
  nested.sort((a, b) => toRayHeight(a.vertex) - toRayHeight(b.vertex));
  for (const { vertex, seen } of nested) {
    const end = seen.edgeMate;
    const fraction = (toRayHeight(vertex) - toRayHeight(seen)) / (toRayHeight(end) - toRayHeight(seen));
    const joint = graph.splitEdge(
      seen,
      Geometry.interpolate(seen.x, fraction, end.x),
      Geometry.interpolate(seen.y, fraction, end.y),
      Geometry.interpolate(seen.z, fraction, end.z),
    );
    let corner = vertex;
    do {
      if (HalfEdge.isNodeVisibleInSector(joint, corner)) break;
      corner = corner.vertexSuccessor;
    } while (corner !== vertex);
    graph.createEdgeHalfEdgeHalfEdge(corner, 0, joint).setMaskAroundEdge(HalfEdgeMask.BRIDGE_EDGE);
  }
}
