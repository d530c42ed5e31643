import type { ImageGraphicProps } from "#common/element/GeometryStreamProps.ts";
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { placePoint } from "#native/tiles/shapes/meshShapes.ts";
import type { Matrix3x4, Shape } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";
import { createLineBody } from "./flatBodies.ts";
import { findRotation } from "./hatchBodies.ts";
import { readPoint } from "./readPoint.ts";
import { breadthOf } from "./simpleBodies.ts";

/** A picture on a flat quadrilateral: its two halves, then its border if it has one. None when it has no area. */
export function createPictureBodies({ textureId, corners, hasBorder }: ImageGraphicProps, look: Look): Body[] {
  const points = corners.map(readPoint).filter((point) => point !== undefined);
  if (points.length !== 4) return [];
  const [lowerLeft, lowerRight, upperLeft, upperRight] = points;
  const create = (isUpperRight: boolean, ...[corner, x, y]: Pick<Point3d, "x" | "y" | "z">[]): Body | undefined => {
    const [axisX, axisY] = [Vector3d.createStartEnd(corner, x), Vector3d.createStartEnd(corner, y)];
    const axisZ = axisX.unitCrossProduct(axisY);
    if (!axisZ) return undefined;
    const matrix = [
      ...[axisX.x, axisY.x, axisZ.x, corner.x],
      ...[axisX.y, axisY.y, axisZ.y, corner.y],
      ...[axisX.z, axisY.z, axisZ.z, corner.z],
    ];
    return {
      look,
      matrix,
      breadth: breadthOf(axisX.magnitude(), axisY.magnitude(), 0),
      isCurved: false,
      isUnlit: true,
      picture: { textureId, isUpperRight },
      getShape: () => half,
    };
  };
  const halves = [
    create(false, lowerLeft, lowerRight, upperLeft),
    create(true, upperRight, upperLeft, lowerRight),
  ].filter((body) => body !== undefined);
  const outline = [lowerLeft, lowerRight, upperRight, upperLeft, lowerLeft];
  return hasBorder ? [...halves, createLineBody([[outline]], look)] : halves;
}

/**
 * Returns where the smallest rectangle around an area lies, for a gradient that fills it: from the square from 0 to 1 to
 * the stream.
 * @param points in the plane z = 0 of the coordinates that `matrix` takes to the stream
 */
export function findSquare(points: Float64Array, matrix: Matrix3x4): Matrix3x4 {
  const { coffs: c } = findRotation(matrix);
  let [lowX, lowY, highX, highY, level] = [Infinity, Infinity, -Infinity, -Infinity, 0];
  for (let i = 0; i < points.length / 3; i++) {
    const { x, y, z } = placePoint(points, i, matrix);
    const [across, up] = [c[0] * x + c[3] * y + c[6] * z, c[1] * x + c[4] * y + c[7] * z];
    level = c[2] * x + c[5] * y + c[8] * z;
    [lowX, highX] = [Math.min(lowX, across), Math.max(highX, across)];
    [lowY, highY] = [Math.min(lowY, up), Math.max(highY, up)];
  }
  const [width, height] = [highX - lowX, highY - lowY];
  return [0, 3, 6].flatMap((row) => [
    ...[c[row] * width, c[row + 1] * height, c[row + 2]],
    c[row] * lowX + c[row + 1] * lowY + c[row + 2] * level,
  ]);
}

/** Half of the square from 0 to 1, next to the origin. */
const half: Shape = {
  points: Float64Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0),
  normals: Float64Array.of(0, 0, 1),
  normalOfVertex: Uint32Array.of(0, 0, 0),
  triangles: Uint32Array.of(0, 1, 2),
  edges: new Uint8Array(3).fill(VxtlEdgeVisibility.Hidden),
  silhouettes: new Uint32Array(),
};
