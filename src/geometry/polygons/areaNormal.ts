import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";

/** Twice the area normal of a closed polygon: the sum of the cross products of its neighbouring vertices. */
export function setDoubleAreaNormal(points: GrowableXYZArray, result: Vector3d): Vector3d {
  const data = points.float64Data;
  const end = points.float64Length;
  const x0 = data[0];
  const y0 = data[1];
  const z0 = data[2];
  let x = 0;
  let y = 0;
  let z = 0;
  let ux = 0;
  let uy = 0;
  let uz = 0;
  // Two triangles a step, for the price of one: u x v + v x w = v x (w - u)
  let i = 3;
  for (; i + 3 < end; i += 6) {
    const vx = data[i] - x0;
    const vy = data[i + 1] - y0;
    const vz = data[i + 2] - z0;
    const wx = data[i + 3] - x0;
    const wy = data[i + 4] - y0;
    const wz = data[i + 5] - z0;
    x += vy * (wz - uz) - vz * (wy - uy);
    y += vz * (wx - ux) - vx * (wz - uz);
    z += vx * (wy - uy) - vy * (wx - ux);
    ux = wx;
    uy = wy;
    uz = wz;
  }
  if (i < end) {
    const vx = data[i] - x0;
    const vy = data[i + 1] - y0;
    const vz = data[i + 2] - z0;
    x += uy * vz - uz * vy;
    y += uz * vx - ux * vz;
    z += ux * vy - uy * vx;
  }
  result.set(x, y, z);
  return result;
}
