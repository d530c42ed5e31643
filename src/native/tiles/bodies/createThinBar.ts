import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { cofactorsOf, type Shape, transformPoints } from "#native/tiles/shapes/Shape.ts";
import type { Surface } from "#native/tiles/shapes/Surface.ts";
import { thinCylinder } from "./simpleBodies.ts";

/** How many times as long as it is thick a bar is at least. */
const minSlenderness = 3;

/** What stands for a straight closed body that is thinner than `thickness`, in metres; `undefined` for all others. */
export function createThinBar({ points, triangles, isClosed }: Surface, thickness: number): Shape | undefined {
  if (!isClosed || triangles.length <= 12) return undefined;
  const start = findFarthest(points, 0);
  const end = findFarthest(points, start);
  const axis = Vector3d.create(
    points[end] - points[start],
    points[end + 1] - points[start + 1],
    points[end + 2] - points[start + 2],
  );
  const length = axis.magnitude();
  if (length < minSlenderness * thickness) return undefined;
  // Both ends are corners that are opposite each other: the body is as thick as its points lie apart from their line.
  const breadth = measureDistance(points, start, axis, thickness);
  if (breadth > thickness) return undefined;
  const u = Vector3d.create(axis.y, -axis.x, 0).normalize() ?? Vector3d.unitX();
  const v = axis.crossProduct(u).normalize() ?? Vector3d.unitY();
  const [x, y, z] = [0, 1, 2].map((i) => (points[start + i] + points[end + i]) / 2);
  const radius = breadth / 2;
  const matrix = [
    ...[radius * u.x, radius * v.x, axis.x, x - axis.x / 2],
    ...[radius * u.y, radius * v.y, axis.y, y - axis.y / 2],
    ...[radius * u.z, radius * v.z, axis.z, z - axis.z / 2],
  ];
  return {
    ...thinCylinder,
    points: transformPoints(thinCylinder.points, matrix),
    normals: turnNormals(thinCylinder.normals, cofactorsOf(matrix)),
    deviation: thickness,
  };
}

/** Returns where the coordinates of the point begin that is farthest from another one. */
function findFarthest(points: Float64Array, from: number): number {
  let [farthest, most] = [0, -1];
  for (let i = 0; i < points.length; i += 3) {
    const x = points[i] - points[from];
    const y = points[i + 1] - points[from + 1];
    const z = points[i + 2] - points[from + 2];
    const distance = x * x + y * y + z * z;
    if (distance > most) [farthest, most] = [i, distance];
  }
  return farthest;
}

/** How far points are from a line at most. Stops beyond `limit`. */
function measureDistance(points: Float64Array, start: number, axis: Vector3d, limit: number): number {
  const length = axis.magnitude();
  let distance = 0;
  for (let i = 0; i < points.length && distance <= limit; i += 3) {
    const x = points[i] - points[start];
    const y = points[i + 1] - points[start + 1];
    const z = points[i + 2] - points[start + 2];
    const across = Math.hypot(y * axis.z - z * axis.y, z * axis.x - x * axis.z, x * axis.y - y * axis.x) / length;
    if (across > distance) distance = across;
  }
  return distance;
}

function turnNormals(normals: Float64Array, cofactors: ArrayLike<number>): Float64Array {
  const turned = new Float64Array(normals.length);
  for (let i = 0; i < normals.length; i += 3) {
    const [x, y, z] = [0, 3, 6].map(
      (row) => cofactors[row] * normals[i] + cofactors[row + 1] * normals[i + 1] + cofactors[row + 2] * normals[i + 2],
    );
    const size = Math.hypot(x, y, z) || 1;
    turned.set([x / size, y / size, z / size], i);
  }
  return turned;
}
