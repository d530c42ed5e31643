import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { createSurfaceShape, getSmoothAngle } from "#native/tiles/shapes/createSurfaceShape.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import { createMeshShape } from "#native/tiles/shapes/meshShapes.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import { keptArrays } from "#native/tiles/shapes/ShortArrays.ts";
import {
  createSurface,
  joinPoints,
  measureArea,
  measureSize,
  type Surface,
  simplifySurface,
} from "#native/tiles/shapes/Surface.ts";
import type { Body, Look } from "./Body.ts";
import { createThinBar } from "./createThinBar.ts";
import { readPoint } from "./readPoint.ts";
import { readSurface } from "./readSurface.ts";
import { breadthOf, keepByTolerance } from "./simpleBodies.ts";

/** What is thinner than this many times the tolerance is shown without its thickness. */
const thinPixels = 2;

/** Reads a mesh whose lists of indices count from 1 and end each facet with 0. */
export function readIndexedMesh(value: unknown, look: Look): Body | undefined {
  // Results of an analysis are left to the general road.
  if (
    !isRecord(value) ||
    !Array.isArray(value.point) ||
    !Array.isArray(value.pointIndex) ||
    value.auxData !== undefined
  )
    return undefined;
  const points = readCoordinates(value.point);
  if (!points) return undefined;
  const normals = Array.isArray(value.normal) ? readCoordinates(value.normal) : undefined;
  if (normals && Array.isArray(value.normalIndex)) {
    const shape = createMeshShape(points, value.pointIndex, normals, value.normalIndex);
    return shape && createShapeBody(shape, look);
  }
  const surface = readSurface(points, value.pointIndex);
  return surface && createSurfaceBody(surface, look, () => createSurfaceShape(surface, 0), !surface.shownEdges);
}

/** A body that has its facets already. They get fewer as the tolerance grows. */
export function createShapeBody(shape: Shape, look: Look): Body {
  if (!shape.analysis) {
    const surface = createSurface(shape.points, shape.triangles);
    const tellsEdges = shape.edges.includes(VxtlEdgeVisibility.Hidden);
    return createSurfaceBody(surface, look, () => (tellsEdges ? shape : keepCreases(shape)), !tellsEdges);
  }
  return {
    look,
    matrix: identityMatrix,
    breadth: measureBreadth(shape.points),
    isCurved: false,
    getShape: () => shape,
  };
}

/** Shows no edges but the creases, as where a mesh without normals of its own says nothing of its edges. */
function keepCreases(shape: Shape): Shape {
  const { points, triangles } = shape;
  const { edges } = createSurfaceShape({ points, triangles: joinPoints(points, triangles), isClosed: false }, 0);
  return { ...shape, edges };
}

function createSurfaceBody(surface: Surface, look: Look, createFull: () => Shape, hasNet = false): Body {
  const size = measureSize(surface.points);
  const breadth = measureBreadth(surface.points);
  let ownBreadth: number | undefined;
  let full: Shape | undefined;
  const getFullShape = () => {
    full ??= createFull();
    return full;
  };
  return {
    look,
    matrix: identityMatrix,
    // Only views of edges need it.
    get breadth() {
      ownBreadth ??= Math.min(breadth, measureThickness(surface, size));
      return ownBreadth;
    },
    cover: size * breadth,
    surface,
    hasNet,
    isCurved: false,
    getFullShape,
    getShape: keepByTolerance((tolerance) => {
      const bar = createThinBar(surface, thinPixels * tolerance);
      if (bar) return bar;
      const simpler = simplifySurface(surface, tolerance);
      return simpler === surface ? getFullShape() : createSurfaceShape(simpler, getSmoothAngle(size / tolerance));
    }),
  };
}

/** About how thick a bent pipe or wire is; more for bodies that fill their boxes. */
function measureThickness({ points, triangles }: Surface, size: number): number {
  return measureArea(points, triangles) / (4 * size);
}

/** The second largest side of the box around points. */
export function measureBreadth(points: Float64Array): number {
  const range = measurePoints(points);
  return breadthOf(range.xLength(), range.yLength(), range.zLength());
}

function readCoordinates(list: readonly unknown[]): Float64Array | undefined {
  const coordinates = keptArrays.createFloats(3 * list.length);
  for (let i = 0; i < list.length; i++) {
    const value = list[i];
    // Nearly all have this form.
    const point = Array.isArray(value) && value.length === 3 ? value : toList(value);
    if (!point || !Number.isFinite(point[0] + point[1] + point[2])) return undefined;
    coordinates[3 * i] = point[0];
    coordinates[3 * i + 1] = point[1];
    coordinates[3 * i + 2] = point[2];
  }
  return coordinates;
}

function toList(value: unknown): readonly number[] | undefined {
  return readPoint(value)?.toArray();
}
