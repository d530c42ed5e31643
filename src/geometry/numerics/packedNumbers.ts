/*
 * Runs of 64-bit floats in blocks: one number, a point with x and y, or a point with x, y and z.
 * The growable arrays differ only in the size of their blocks.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";

/** The first value of every buffer field: the engine then knows that the field never holds anything else. */
export const noNumbers: Float64Array = new Float64Array(0);

const defaultGrowthFactor = 1.5;

/** A factor that doesn't shrink: the default in place of none and of one below 1. */
export function validGrowthFactor(growthFactor: number | undefined): number {
  return growthFactor !== undefined && growthFactor >= 1 ? growthFactor : defaultGrowthFactor;
}

/** The most numbers in one buffer, enough for 357 million points. All its bits are set: it can serve as a mask. */
export const largestLength: number = 2 ** 30 - 1;

/**
 * Makes a buffer full of zeros; a `RangeError` when it would be too long.
 *
 * Loops that append have the making of larger buffers within them, and the engine optimizes them fully only when all of it
 * runs now and then. So instead of an `if`, which would rarely be true, a length over the limit becomes negative, and the
 * buffer's own constructor refuses it.
 */
export function createBuffer(length: number): Float64Array {
  return new Float64Array(length * Math.sign(largestLength + 1 - length));
}

/** `createBuffer` with memory that workers can share. */
function createSharedBuffer(length: number): Float64Array {
  return new Float64Array(new SharedArrayBuffer(8 * length * Math.sign(largestLength + 1 - length)));
}

/** What makes buffers of the same kind. */
export function bufferMaker(data: Float64Array): typeof createBuffer {
  // Pages that aren't isolated don't know shared buffers at all.
  const isShared = typeof SharedArrayBuffer !== "undefined" && data.buffer instanceof SharedArrayBuffer;
  return isShared ? createSharedBuffer : createBuffer;
}

/**
 * Copies whole blocks to the front of the target or to an offset in it, as many as both have room for.
 * Count and offset are in blocks, and so is the answer; nothing copied gives zeros.
 */
export function copyBlocks(
  blockSize: number,
  source: ArrayLike<number>,
  sourceCount: number | undefined,
  target: Float64Array,
  targetOffset: number = 0,
): { count: number; offset: number } {
  const offset = Math.max(0, blockSize * targetOffset);
  const wanted = sourceCount === undefined ? source.length : blockSize * sourceCount;
  let count = Math.min(wanted, source.length, target.length - offset);
  count -= count % blockSize;
  if (!(count > 0)) return { count: 0, offset: 0 };
  if (count === source.length) target.set(source, offset);
  else if (source instanceof Float64Array) target.set(source.subarray(0, count), offset);
  else for (let i = 0; i < count; i++) target[offset + i] = source[i];
  return { count: count / blockSize, offset: offset / blockSize };
}

/** Reverses the order of the first blocks, not the numbers in them. */
export function reverseBlocks(blockSize: number, data: Float64Array, blockCount: number): void {
  for (let low = 0, high = blockSize * (blockCount - 1); low < high; high -= 2 * blockSize) {
    for (const end = low + blockSize; low < end; low++, high++) {
      const value = data[low];
      data[low] = data[high];
      data[high] = value;
    }
  }
}

/** Compares the numbers from position a on with those from b on: by the first that differ, 0 when none do. */
export function compareRuns(data: Float64Array, length: number, a: number, b: number): 1 | 0 | -1 {
  for (let i = 0; i < length; i++) {
    if (data[a + i] > data[b + i]) return 1;
    if (data[a + i] < data[b + i]) return -1;
  }
  return 0;
}

/** Sorts by the first number that differs, and equal blocks by index. */
export function compareBlocks(blockSize: number, data: Float64Array, indexA: number, indexB: number): number {
  return compareRuns(data, blockSize, blockSize * indexA, blockSize * indexB) || indexA - indexB;
}

/** The indices from 0 up to a count in the order of the comparison. */
export function sortIndices(count: number, compare: (i: number, j: number) => number): Uint32Array {
  const indices = new Uint32Array(count);
  for (let i = 0; i < count; i++) indices[i] = i;
  return indices.sort(compare);
}

/** Whether the first numbers of both runs differ by no more than the tolerance. */
export function areAlmostEqual(a: ArrayLike<number>, b: ArrayLike<number>, count: number, tolerance?: number): boolean {
  for (let i = 0; i < count; i++) if (!Geometry.isSameCoordinate(a[i], b[i], tolerance)) return false;
  return true;
}

/** The area in x and y of the closed polygon through the first blocks, positive when it goes counterclockwise. */
export function polygonAreaXY(blockSize: number, data: Float64Array, blockCount: number): number {
  if (blockCount < 3) return 0;
  // A fan of triangles from the last point: small numbers even for a polygon far away from the origin.
  const last = blockSize * (blockCount - 1);
  const originX = data[last];
  const originY = data[last + 1];
  let ux = data[0] - originX;
  let uy = data[1] - originY;
  let sum = 0;
  for (let i = blockSize; i < last; i += blockSize) {
    const vx = data[i] - originX;
    const vy = data[i + 1] - originY;
    sum += ux * vy - uy * vx;
    ux = vx;
    uy = vy;
  }
  return 0.5 * sum;
}
