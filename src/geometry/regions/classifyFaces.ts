import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { type BoxXY, findBoxPairs } from "#geometry/intersections/findBoxPairs.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeGraphSearch } from "#geometry/topology/HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { findCrossings, raySlope, toRayHeight } from "./findCrossings.ts";
import { PlanarSubdivision } from "./PlanarSubdivision.ts";
import { SweptAreaContext } from "./SweptAreaContext.ts";

/** A set of connected faces that lies in a face of another one. */
export interface NestedComponent {
  /** The leftmost vertex of the component, on its outer loop, which belongs to the face around it. */
  readonly vertex: HalfEdge;
  /** The side of an edge of the face around it that the vertex sees when it looks to the left, and where. */
  seen: HalfEdge;
  readonly seenX: number;
}

export interface ClassifiedFaces {
  /** One half-edge of each face. */
  readonly faces: readonly HalfEdge[];
  readonly nestedComponents: readonly NestedComponent[];
}

/**
 * Walks through all faces of a planar graph and marks those that are out as `EXTERIOR`.
 * @param crossEdge called for each edge on the way from the far outside to a face, and again on the way back
 * @param isIn whether the place that the walk has got to is in
 */
export function classifyFaces(
  graph: HalfEdgeGraph,
  crossEdge: (edge: HalfEdge) => void,
  isIn: () => boolean,
): ClassifiedFaces {
  graph.clearMask(HalfEdgeMask.EXTERIOR);
  const components = HalfEdgeGraphSearch.collectConnectedComponentsWithExteriorParityMasks(graph);
  const outerFaces = components.map((faces) => HalfEdgeGraphSearch.findMinimumAreaFace(faces, curvedFaceArea));
  const surroundings = findSurroundings(graph, components, outerFaces);
  graph.clearMask(HalfEdgeMask.VISITED);
  outerFaces.forEach((outerFace, i) => {
    if (!outerFace) return;
    const { crossed } = surroundings[i];
    for (const edge of crossed) crossEdge(edge);
    classifyComponent(outerFace, crossEdge, isIn);
    for (const edge of crossed) crossEdge(edge);
  });
  const faces = components.flat();
  settleNullFaces(faces);
  return { faces, nestedComponents: surroundings.flatMap(({ nested }) => nested ?? []) };
}

/** Goes from face to face, and back the same way. */
function classifyComponent(outerFace: HalfEdge, crossEdge: (edge: HalfEdge) => void, isIn: () => boolean): void {
  const enter = (face: HalfEdge) =>
    face.setMaskAroundFace(isIn() ? HalfEdgeMask.VISITED : HalfEdgeMask.VISITED | HalfEdgeMask.EXTERIOR);
  enter(outerFace);
  /** The half-edges by which the faces on the way were entered, and how far around each the walk has got */
  const entries = [outerFace];
  const positions = [outerFace];
  while (entries.length > 0) {
    const last = entries.length - 1;
    const { edgeMate, faceSuccessor } = positions[last];
    if (!edgeMate.isMaskSet(HalfEdgeMask.VISITED)) {
      crossEdge(edgeMate);
      enter(edgeMate);
      entries.push(edgeMate);
      positions.push(edgeMate);
      continue;
    }
    positions[last] = faceSuccessor;
    if (faceSuccessor !== entries[last]) continue;
    if (last > 0) crossEdge(entries[last]);
    entries.pop();
    positions.pop();
  }
}

/** A face without area, between edges on each other, is in when both faces beside it are: it neither joins nor parts. */
function settleNullFaces(faces: readonly HalfEdge[]): void {
  const nullFaces = faces.filter((face) => PlanarSubdivision.isNullFace(face));
  for (const face of nullFaces) face.setMaskAroundFace(HalfEdgeMask.NULL_FACE);
  for (const face of nullFaces) {
    const isOut = [face, face.faceSuccessor].some((side) => {
      let mate = side.edgeMate;
      while (mate.isMaskSet(HalfEdgeMask.NULL_FACE) && mate !== face.faceSuccessor && mate !== face) {
        mate = mate.faceSuccessor.edgeMate;
      }
      return mate.isMaskSet(HalfEdgeMask.EXTERIOR);
    });
    if (isOut) face.setMaskAroundFace(HalfEdgeMask.EXTERIOR);
    else face.clearMaskAroundFace(HalfEdgeMask.EXTERIOR);
  }
}

/** The area of a face, with the curves that its edges follow. */
export function curvedFaceArea(face: HalfEdge): number {
  if (!(face.edgeTag instanceof CurveLocationDetail)) return face.signedFaceArea();
  const context = new SweptAreaContext({ x: face.x, y: face.y });
  face.announceEdgesInFace((edge) => {
    const curve = PlanarSubdivision.createCurveInEdge(edge);
    if (curve) context.addCurve(curve);
  });
  return context.area;
}

interface Surroundings {
  /** The edges between the far outside and the component. */
  readonly crossed: HalfEdge[];
  nested?: NestedComponent;
}

/** Looks from a vertex of each component to the left, through the edges of all others. */
function findSurroundings(
  graph: HalfEdgeGraph,
  components: readonly (readonly HalfEdge[])[],
  outerFaces: readonly (HalfEdge | undefined)[],
): Surroundings[] {
  const surroundings = components.map((): Surroundings => ({ crossed: [] }));
  if (components.length < 2) return surroundings;
  components.forEach((faces, i) => {
    for (const face of faces) {
      face.announceEdgesInFace((node) => {
        node.i = i;
      });
    }
  });
  const vertices = outerFaces.map((face, i) => findLeftmost(face ?? components[i][0]));
  const rays = vertices.map((vertex): BoxXY => {
    const height = toRayHeight(vertex);
    return { lowX: Number.NEGATIVE_INFINITY, highX: vertex.x, lowY: height, highY: height };
  });
  const edges = graph.allHalfEdges.filter((node) => node.id < node.edgeMate.id);
  /** Where each ray leaves its component for good, which may bulge out between its vertices */
  const exits = vertices.map(({ x }) => x);
  const sights: NestedComponent[][] = components.map(() => []);
  findBoxPairs(rays, edges.map(boxAroundEdge), (i, k) => {
    const edge = edges[k];
    const vertex = vertices[i];
    const { edgeMate: mate } = edge;
    const geometry = PlanarSubdivision.extractGeometryFromEdge(edge);
    const [start, end] = geometry?.isReversed ? [mate, edge] : [edge, mate];
    const { fraction = 0, fraction1 = 1 } = geometry?.detail ?? {};
    for (const { x, isLeft } of findCrossings(geometry?.curve, fraction, start, fraction1, end, vertex)) {
      if (edge.i === i) {
        exits[i] = Math.min(exits[i], x);
        continue;
      }
      surroundings[i].crossed.push(edge);
      sights[i].push({ vertex, seen: isLeft ? start : end, seenX: x });
    }
  });
  sights.forEach((sight, i) => {
    let nested: NestedComponent | undefined;
    for (const candidate of sight) {
      if (candidate.seenX < exits[i] && !(nested && candidate.seenX <= nested.seenX)) nested = candidate;
    }
    if (!nested) return;
    surroundings[i].nested = nested;
    // If edges lie on each other, any may be found first: the face beside them is the one that counts.
    const { seen: first } = nested;
    do {
      if (!PlanarSubdivision.isNullFace(nested.seen)) break;
      nested.seen = nested.seen.faceSuccessor.edgeMate;
    } while (nested.seen !== first);
  });
  return surroundings;
}

/** The vertex whose ray to the left leaves the component at once. */
function findLeftmost(face: HalfEdge): HalfEdge {
  let leftmost = face;
  face.announceEdgesInFace((node) => {
    if (node.x + raySlope * node.y < leftmost.x + raySlope * leftmost.y) leftmost = node;
  });
  return leftmost;
}

/** Returns the box around an edge, with heights as rays see them. */
function boxAroundEdge(edge: HalfEdge): BoxXY {
  const { edgeMate: mate, edgeTag: detail } = edge;
  const height0 = toRayHeight(edge);
  const height1 = toRayHeight(mate);
  const box = {
    lowX: Math.min(edge.x, mate.x),
    highX: Math.max(edge.x, mate.x),
    lowY: Math.min(height0, height1),
    highY: Math.max(height0, height1),
  };
  if (!(detail instanceof CurveLocationDetail) || !detail.curve || !detail.isInterval()) return box;
  const { low, high } = detail.curve.rangeBetweenFractions(detail.fraction, detail.fraction1);
  const heights = [low, high].flatMap(({ y }) => [toRayHeight({ x: low.x, y }), toRayHeight({ x: high.x, y })]);
  return {
    lowX: Math.min(box.lowX, low.x),
    highX: Math.max(box.highX, high.x),
    lowY: Math.min(box.lowY, ...heights),
    highY: Math.max(box.highY, ...heights),
  };
}
