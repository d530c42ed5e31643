import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { computeFacetNormals } from "#native/tiles/shapes/computeFacetNormals.ts";
import { cofactorsOf, type Shape, transformPoints } from "#native/tiles/shapes/Shape.ts";
import type { Surface } from "#native/tiles/shapes/Surface.ts";
import { getThinCylinder } from "./simpleBodies.ts";

/** How many times as long as it is thick a bar is at least. */
const minSlenderness = 3;

/** Sections that are flatter than this have a broad side that shows their colour. */
const flatness = 0.5;
/** Points within this share of the length belong to an end. */
const endShare = 0.15;

/** What represents a straight closed body that is thinner than `thickness`, in metres; `undefined` for all others. */
export function createThinBar({ points, triangles, isClosed }: Surface, thickness: number): Shape | undefined {
  if (!isClosed || triangles.length <= 12) return undefined;
  const start = findFarthest(points, 0);
  const end = findFarthest(points, start);
  const diagonal = Vector3d.create(
    points[end] - points[start],
    points[end + 1] - points[start + 1],
    points[end + 2] - points[start + 2],
  );
  const limit = Math.min(thickness, diagonal.magnitude() / minSlenderness);
  // Both ends are corners that are opposite each other: the body is as thick as its points lie apart from their line.
  if (measureDistance(points, start, diagonal, limit) > limit) return undefined;
  const from = findEnd(points, start, diagonal);
  const axis = findEnd(points, end, diagonal.negate()).minus(from);
  const { u, v, isFlat } = findSection(points, from, axis, measureMeanRadius(points, triangles, axis));
  const matrix = [...[u.x, v.x, axis.x, from.x], ...[u.y, v.y, axis.y, from.y], ...[u.z, v.z, axis.z, from.z]];
  const cylinder = getThinCylinder(2 * Math.max(u.magnitude(), v.magnitude()), thickness);
  return {
    ...cylinder,
    points: transformPoints(cylinder.points, matrix),
    normals: isFlat ? repeatNormal(v, cylinder.normals.length) : turnNormals(cylinder.normals, cofactorsOf(matrix)),
    deviation: thickness,
  };
}

/** The middle of the points at the end that a corner belongs to. */
function findEnd(points: Float64Array, corner: number, inwards: Vector3d): Vector3d {
  const sum = Vector3d.createZero();
  const reach = endShare * inwards.magnitudeSquared();
  let count = 0;
  for (let i = 0; i < points.length; i += 3) {
    const x = points[i] - points[corner];
    const y = points[i + 1] - points[corner + 1];
    const z = points[i + 2] - points[corner + 2];
    if (x * inwards.x + y * inwards.y + z * inwards.z > reach) continue;
    sum.set(sum.x + points[i], sum.y + points[i + 1], sum.z + points[i + 2]);
    count++;
  }
  return sum.scale(1 / count);
}

/**
 * Returns half of how broad a body looks across an axis, on average along it and from all sides. By Cauchy's formula, what
 * it covers follows from the area of its sides. Bodies with dents look narrower than that.
 */
function measureMeanRadius(points: Float64Array, triangles: Uint32Array, axis: Vector3d): number {
  const length = axis.magnitude();
  const facets = computeFacetNormals(points, triangles);
  let area = 0;
  for (let at = 0; at < facets.length; at += 4) {
    // The part of the normal across the axis: ends don't count.
    const along = (facets[at] * axis.x + facets[at + 1] * axis.y + facets[at + 2] * axis.z) / length;
    area += (facets[at + 3] * Math.sqrt(Math.max(1 - along * along, 0))) / 2;
  }
  return area / (2 * Math.PI * length);
}

/**
 * Returns half the width and half the height of a bar, across its axis. The height leads upwards: light comes from above,
 * and what lies on the ground shows its upper side.
 * @param meanRadius see `measureMeanRadius`
 */
function findSection(
  points: Float64Array,
  from: Vector3d,
  axis: Vector3d,
  meanRadius: number,
): { u: Vector3d; v: Vector3d; isFlat: boolean } {
  const along = axis.normalize() ?? Vector3d.unitZ();
  const level = Vector3d.create(-axis.y, axis.x, 0).normalize() ?? Vector3d.unitX();
  const up = along.crossProduct(level);
  let [levels, ups, both, most] = [0, 0, 0, 0];
  for (let i = 0; i < points.length; i += 3) {
    const x = points[i] - from.x;
    const y = points[i + 1] - from.y;
    const z = points[i + 2] - from.z;
    const a = x * level.x + y * level.y + z * level.z;
    const b = x * up.x + y * up.y + z * up.z;
    levels += a * a;
    ups += b * b;
    both += a * b;
    most = Math.max(most, a * a + b * b);
  }
  // Where the points spread most.
  const angle = Math.atan2(2 * both, levels - ups) / 2;
  const broad = level.scale(Math.cos(angle)).plusScaled(up, Math.sin(angle));
  const [u, v] = [measureAlong(points, from, broad), measureAlong(points, from, along.crossProduct(broad))];
  if (v.magnitude() < flatness * u.magnitude())
    return v.z < 0 ? { u: u.negate(), v: v.negate(), isFlat: true } : { u, v, isFlat: true };
  // From corner to corner, a beam is broader than from its front; a tree is so at one height only.
  const radius = Math.min(meanRadius, Math.sqrt(most));
  return { u: level.scale(radius), v: up.scale(radius), isFlat: false };
}

/** Returns the direction as long as the points reach along it. */
function measureAlong(points: Float64Array, from: Vector3d, { x, y, z }: Vector3d): Vector3d {
  let most = 0;
  for (let i = 0; i < points.length; i += 3)
    most = Math.max(
      most,
      Math.abs((points[i] - from.x) * x + (points[i + 1] - from.y) * y + (points[i + 2] - from.z) * z),
    );
  return Vector3d.create(most * x, most * y, most * z);
}

function repeatNormal(direction: Vector3d, length: number): Float64Array {
  const { x, y, z } = direction.normalize() ?? Vector3d.unitZ();
  return Float64Array.from({ length }, (_, i) => [x, y, z][i % 3]);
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
