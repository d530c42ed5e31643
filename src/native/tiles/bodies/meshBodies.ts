import { isRecord } from "#core/json/isRecord.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import { createMeshShape, simplifyShape } from "#native/tiles/shapes/meshShapes.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";
import { readPoint } from "./readPoint.ts";
import { breadthOf, keepByTolerance } from "./simpleBodies.ts";

/** Reads a mesh whose lists of indices count from 1 and end each facet with 0. */
export function readIndexedMesh(value: unknown, look: Look): Body | undefined {
  // Results of an analysis are left to the general road.
  if (
    !isRecord(value) ||
    value.auxData !== undefined ||
    !Array.isArray(value.point) ||
    !Array.isArray(value.pointIndex)
  )
    return undefined;
  const points = readCoordinates(value.point);
  if (!points) return undefined;
  const normals = Array.isArray(value.normal) ? readCoordinates(value.normal) : undefined;
  const normalIndex = Array.isArray(value.normalIndex) ? value.normalIndex : undefined;
  const shape = createMeshShape(points, value.pointIndex, normalIndex && normals, normalIndex);
  return shape && createShapeBody(shape, look);
}

/** A body that has its facets already. They get fewer as the tolerance grows. */
export function createShapeBody(shape: Shape, look: Look): Body {
  const range = measurePoints(shape.points);
  return {
    look,
    matrix: identityMatrix,
    breadth: breadthOf(range.xLength(), range.yLength(), range.zLength()),
    isCurved: false,
    fullShape: shape,
    getShape: keepByTolerance((tolerance) => simplifyShape(shape, tolerance)),
  };
}

function readCoordinates(list: readonly unknown[]): Float64Array | undefined {
  const coordinates = new Float64Array(3 * list.length);
  for (const [i, value] of list.entries()) {
    const point = readPoint(value);
    if (!point) return undefined;
    coordinates.set([point.x, point.y, point.z], 3 * i);
  }
  return coordinates;
}
