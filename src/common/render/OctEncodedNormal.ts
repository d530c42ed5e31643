import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/**
 * Unit vectors in 16 bits. The vector is taken to the octahedron |x| + |y| + |z| = 1, whose lower half is folded outwards
 * over the upper one. That leaves x and y in a square, each one byte from -1 at 0 to 1 at 255; x is the low byte.
 */
export const OctEncodedNormal = {
  /** The vector may have any length; a zero vector is encoded as the z axis. */
  encode(vector: XYAndZ): number {
    return encodeXYZ(vector.x, vector.y, vector.z);
  },
  encodeXYZ,
  decodeValue,
} as const;

function encodeXYZ(x: number, y: number, z: number): number {
  const sum = Math.abs(x) + Math.abs(y) + Math.abs(z);
  if (!(sum > 0)) return (128 << 8) | 128;
  let u = x / sum;
  let v = y / sum;
  if (z < 0) {
    const foldedU = (1 - Math.abs(v)) * (u < 0 ? -1 : 1);
    v = (1 - Math.abs(u)) * (v < 0 ? -1 : 1);
    u = foldedU;
  }
  return (((v * 127.5 + 128) | 0) << 8) | ((u * 127.5 + 128) | 0);
}

/** The unit vector of a 16-bit value. */
function decodeValue(value: number, result?: Vector3d): Vector3d {
  let x = (value & 0xff) / 127.5 - 1;
  let y = ((value >>> 8) & 0xff) / 127.5 - 1;
  const z = 1 - Math.abs(x) - Math.abs(y);
  if (z < 0) {
    const unfoldedX = (1 - Math.abs(y)) * (x < 0 ? -1 : 1);
    y = (1 - Math.abs(x)) * (y < 0 ? -1 : 1);
    x = unfoldedX;
  }
  const length = Math.sqrt(x * x + y * y + z * z);
  return Vector3d.create(x / length, y / length, z / length, result);
}
