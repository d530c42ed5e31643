import { MeshoptSimplifier } from "meshoptimizer";
import { measureArea, mix, type Surface, takeUsedPoints, toFloats } from "./Surface.ts";

/** Thin parts may vanish, and with them what the surface covers. */
const maxLoss = 0.1;

/**
 * A surface with far fewer triangles, in a tenth of the time that `simplifySurface` takes. Its border stays as it is.
 * @param count how many triangles there should be; the border may need more
 * @param error how far it may be off, in metres
 * @returns `undefined` when it would be off by more
 */
export function clusterSurface(surface: Surface, count: number, error: number): Surface | undefined {
  const { points, triangles, isClosed } = surface;
  const floats = toFloats(points);
  const border = findBorder(triangles, points.length / 3);
  const borderCount = border.reduce((sum, isOnBorder) => sum + isOnBorder, 0);
  const target = 3 * Math.max(count, 2 * borderCount);
  const [fewer, share] = MeshoptSimplifier.simplifySloppy(triangles, floats, 3, border, target, 1);
  // The deviation of a plane is zero, but it is another surface all the same.
  const deviation = Math.max(share * MeshoptSimplifier.getScale(floats, 3), Number.EPSILON);
  if (deviation > error || measureArea(points, fewer) < (1 - maxLoss) * measureArea(points, triangles))
    return undefined;
  return { ...takeUsedPoints(points, fewer), isClosed, deviation };
}

/** A 1 for each point where triangles don't close a ring. */
function findBorder(triangles: Uint32Array, pointCount: number): Uint8Array {
  // Within a ring, each neighbour comes once before and once after another one.
  const sums = new Int32Array(pointCount);
  for (let i = 0; i < triangles.length; i += 3) {
    const a = mix(triangles[i]);
    const b = mix(triangles[i + 1]);
    const c = mix(triangles[i + 2]);
    sums[triangles[i]] += b - c;
    sums[triangles[i + 1]] += c - a;
    sums[triangles[i + 2]] += a - b;
  }
  const border = new Uint8Array(pointCount);
  for (let i = 0; i < pointCount; i++) border[i] = sums[i] === 0 ? 0 : 1;
  return border;
}
