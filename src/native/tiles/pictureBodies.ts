import type { ImageGraphicProps } from "#common/element/GeometryStreamProps.ts";
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Body, Look } from "./Body.ts";
import { createLineBody } from "./flatBodies.ts";
import { readPoint } from "./readPoint.ts";
import type { Shape } from "./Shape.ts";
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

/** Half of the square from 0 to 1, next to the origin. */
const half: Shape = {
  points: Float64Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0),
  normals: Float64Array.of(0, 0, 1),
  normalOfVertex: Uint32Array.of(0, 0, 0),
  triangles: Uint32Array.of(0, 1, 2),
  edges: new Uint8Array(3).fill(VxtlEdgeVisibility.Hidden),
  silhouettes: new Uint32Array(),
};
