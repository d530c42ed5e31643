import type { Surface } from "./Surface.ts";

/**
 * Takes away the rim of a closed body that is thinner than `thickness`, in metres: both its broad sides stay where they
 * are, so that slabs which lie on each other do so from afar as well. `undefined` for all other bodies.
 */
export function takeBroadSides(surface: Surface, thickness: number): Surface | undefined {
  const { points, triangles, isClosed } = surface;
  if (!isClosed) return undefined;
  const axis = findBroadSide(points, triangles);
  const [x, y, z] = axis;
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let i = 0; i < triangles.length; i++) {
    const at = 3 * triangles[i];
    const height = x * points[at] + y * points[at + 1] + z * points[at + 2];
    if (height < low) low = height;
    if (height > high) high = height;
    if (high - low > thickness) return undefined;
  }
  const normal: [number, number, number] = [0, 0, 0];
  let length = 0;
  const kept = new Uint32Array(triangles.length);
  for (let i = 0; i < triangles.length; i += 3) {
    computeNormal(points, triangles, i, normal);
    const [ownX, ownY, ownZ] = normal;
    const along = x * ownX + y * ownY + z * ownZ;
    if (4 * along * along < ownX * ownX + ownY * ownY + ownZ * ownZ) continue;
    for (let corner = 0; corner < 3; corner++) kept[length++] = triangles[i + corner];
  }
  if (length === triangles.length) return undefined;
  return { points, triangles: kept.slice(0, length), isClosed, deviation: high - low };
}

/** The direction that the largest triangle faces. */
function findBroadSide(points: Float64Array, triangles: Uint32Array): readonly [x: number, y: number, z: number] {
  const normal: [number, number, number] = [0, 0, 0];
  let [x, y, z, most] = [0, 0, 1, 0];
  for (let i = 0; i < triangles.length; i += 3) {
    computeNormal(points, triangles, i, normal);
    const size = normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2];
    if (size > most) [x, y, z, most] = [normal[0], normal[1], normal[2], size];
  }
  const length = Math.sqrt(most) || 1;
  return [x / length, y / length, z / length];
}

/** As long as twice the area. */
function computeNormal(
  points: Float64Array,
  triangles: Uint32Array,
  first: number,
  result: [number, number, number],
): void {
  const a = 3 * triangles[first];
  const b = 3 * triangles[first + 1];
  const c = 3 * triangles[first + 2];
  const ax = points[b] - points[a];
  const ay = points[b + 1] - points[a + 1];
  const az = points[b + 2] - points[a + 2];
  const bx = points[c] - points[a];
  const by = points[c + 1] - points[a + 1];
  const bz = points[c + 2] - points[a + 2];
  result[0] = ay * bz - az * by;
  result[1] = az * bx - ax * bz;
  result[2] = ax * by - ay * bx;
}
