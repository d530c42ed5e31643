import { findFirstSlot } from "./findFirstSlot.ts";
import { briefArrays } from "./ShortArrays.ts";

/** For up to this many points, comparing each with all others takes less time than sorting them into a table. */
const maxCompared = 40;

/**
 * For each point the first one at the same place; `undefined` when all are at others, as in most meshes. Points that differ by
 * rounding are at the same place.
 */
export function findRepeated(points: Float64Array): Uint32Array | undefined {
  const steps = chooseSteps(points);
  return points.length > 3 * maxCompared ? findByTable(points, steps) : findByPairs(points, steps);
}

/** Into how many steps a metre is divided: 2 million or more for the whole mesh. */
function chooseSteps(points: Float64Array): number {
  const x = points[0];
  const y = points[1];
  const z = points[2];
  let size = 0;
  for (let i = 3; i < points.length; i += 3)
    size = Math.max(size, Math.abs(points[i] - x), Math.abs(points[i + 1] - y), Math.abs(points[i + 2] - z));
  return 2 ** (21 - Math.ceil(Math.log2(Math.fround(size) || 1)));
}

function findByPairs(points: Float64Array, steps: number): Uint32Array | undefined {
  const places = briefArrays.createSingles(points.length);
  for (let i = 0; i < points.length; i += 3)
    for (let axis = 0; axis < 3; axis++) places[i + axis] = toPlace(points[i + axis], points[axis], steps);
  let same: Uint32Array | undefined;
  for (let i = 3; i < places.length; i += 3) {
    const x = places[i];
    const y = places[i + 1];
    const z = places[i + 2];
    let first = 0;
    while (places[first] !== x || places[first + 1] !== y || places[first + 2] !== z) first += 3;
    if (first === i) continue;
    same ??= listNumbers(points.length / 3);
    same[i / 3] = first / 3;
  }
  return same;
}

function findByTable(points: Float64Array, steps: number): Uint32Array | undefined {
  const count = points.length / 3;
  const firstX = points[0];
  const firstY = points[1];
  const firstZ = points[2];
  const shift = Math.clz32(count + (count >> 1));
  const last = 2 ** (32 - shift) - 1;
  /** One more than the number of a point; 0 where there is none. */
  const table = new Uint32Array(last + 1);
  let same: Uint32Array | undefined;
  for (let i = 0; i < count; i++) {
    const x = toPlace(points[3 * i], firstX, steps);
    const y = toPlace(points[3 * i + 1], firstY, steps);
    const z = toPlace(points[3 * i + 2], firstZ, steps);
    let slot = findFirstSlot(x, y, z, shift);
    for (; table[slot] !== 0; slot = (slot + 1) & last) {
      const other = 3 * (table[slot] - 1);
      if (
        toPlace(points[other], firstX, steps) === x &&
        toPlace(points[other + 1], firstY, steps) === y &&
        toPlace(points[other + 2], firstZ, steps) === z
      )
        break;
    }
    if (table[slot] === 0) {
      table[slot] = i + 1;
      continue;
    }
    same ??= listNumbers(count);
    same[i] = table[slot] - 1;
  }
  return same;
}

/** Relative to the first point, so that 32 bits are enough. */
function toPlace(value: number, first: number, steps: number): number {
  return Math.round(Math.fround(value - first) * steps);
}

function listNumbers(count: number): Uint32Array {
  const numbers = briefArrays.createIndices(count);
  for (let i = 0; i < count; i++) numbers[i] = i;
  return numbers;
}
