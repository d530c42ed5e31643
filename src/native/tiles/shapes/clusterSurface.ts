import { findFirstSlot } from "./findFirstSlot.ts";
import { measureArea, mix, type Surface, takeUsedPoints } from "./Surface.ts";

/** Thin parts may vanish, and with them what the surface covers. */
const maxLoss = 0.1;
/** How many cells a surface has for each square of their side, about: most are slanted. */
const cellsPerSquare = 1.3;
/** The table of cells has at least this many slots for each cell that is expected. */
const slotsPerCell = 4;

/**
 * A surface with far fewer triangles, in a tenth of the time that `simplifySurface` takes, and with little memory: the points of
 * each cell of a grid become one. Its border stays as it is.
 * @param area see `measureArea`
 * @param count how many triangles there should be, about; the border may need more
 * @param error how far it may be off, in metres
 * @returns `undefined` when it would be off by more
 */
export function clusterSurface(surface: Surface, area: number, count: number, error: number): Surface | undefined {
  const { points, triangles, isClosed } = surface;
  const cells = findCells(points, findBorder(triangles, points.length / 3), (cellsPerSquare * area) / count, count);
  if (!cells) return undefined;
  const chosen = choosePoints(points, cells);
  const normals = sumNormals(surface, cells);
  const deviation = measureDeviation(points, cells, chosen, normals);
  if (!(deviation <= error)) return undefined;
  const fewer = joinCells(triangles, cells);
  placeTriangles(fewer, points, chosen, normals);
  if (measureArea(points, fewer) < (1 - maxLoss) * area) return undefined;
  // That of a plane is zero, but it is another surface all the same.
  return { ...takeUsedPoints(points, fewer), isClosed, deviation: Math.max(deviation, Number.EPSILON) };
}

/** The cells of a grid that have points. */
interface Cells {
  readonly count: number;
  /** The cell of each point. */
  readonly ofPoint: Uint32Array;
}

/**
 * @param isOnBorder a 1 for each point that gets a cell of its own
 * @param square the area of a side of a cell
 * @param expected how many cells there are, about
 * @returns `undefined` when there are far more
 */
function findCells(points: Float64Array, isOnBorder: Uint8Array, square: number, expected: number): Cells | undefined {
  const scale = 1 / Math.sqrt(square);
  const ofPoint = new Uint32Array(isOnBorder.length);
  const shift = Math.clz32(slotsPerCell * expected);
  const last = 2 ** (32 - shift) - 1;
  /** One more than a cell with points; 0 where there is none. */
  const table = new Uint32Array(last + 1);
  const places = new Int32Array(3 * (last + 1));
  let count = 0;
  let used = 0;
  for (let i = 0; i < ofPoint.length; i++) {
    if (isOnBorder[i] === 1) {
      ofPoint[i] = count++;
      continue;
    }
    const x = Math.floor((points[3 * i] - points[0]) * scale);
    const y = Math.floor((points[3 * i + 1] - points[1]) * scale);
    const z = Math.floor((points[3 * i + 2] - points[2]) * scale);
    let slot = findFirstSlot(x, y, z, shift);
    while (table[slot] !== 0 && (places[3 * slot] !== x || places[3 * slot + 1] !== y || places[3 * slot + 2] !== z))
      slot = (slot + 1) & last;
    if (table[slot] === 0) {
      if (2 * ++used > table.length) return undefined;
      table[slot] = ++count;
      places[3 * slot] = x;
      places[3 * slot + 1] = y;
      places[3 * slot + 2] = z;
    }
    ofPoint[i] = table[slot] - 1;
  }
  return { count, ofPoint };
}

/** Returns for each cell the point that lies next to the middle of all. */
function choosePoints(points: Float64Array, { count, ofPoint }: Cells): Uint32Array {
  const sums = new Float64Array(4 * count);
  for (let i = 0; i < ofPoint.length; i++) {
    const cell = 4 * ofPoint[i];
    sums[cell] += points[3 * i];
    sums[cell + 1] += points[3 * i + 1];
    sums[cell + 2] += points[3 * i + 2];
    sums[cell + 3]++;
  }
  const chosen = new Uint32Array(count);
  const distances = new Float64Array(count).fill(Number.POSITIVE_INFINITY);
  for (let i = 0; i < ofPoint.length; i++) {
    const cell = ofPoint[i];
    const size = sums[4 * cell + 3];
    const x = points[3 * i] - sums[4 * cell] / size;
    const y = points[3 * i + 1] - sums[4 * cell + 1] / size;
    const z = points[3 * i + 2] - sums[4 * cell + 2] / size;
    const distance = x * x + y * y + z * z;
    if (distance >= distances[cell]) continue;
    distances[cell] = distance;
    chosen[cell] = i;
  }
  return chosen;
}

/** The normal of each cell, as long as the area of its triangles. */
function sumNormals({ points, triangles }: Surface, { count, ofPoint }: Cells): Float64Array {
  const normals = new Float64Array(3 * count);
  for (let i = 0; i < triangles.length; i += 3) {
    const cell = 3 * ofPoint[triangles[i]];
    const a = 3 * triangles[i];
    const b = 3 * triangles[i + 1];
    const c = 3 * triangles[i + 2];
    const ax = points[b] - points[a];
    const ay = points[b + 1] - points[a + 1];
    const az = points[b + 2] - points[a + 2];
    const bx = points[c] - points[a];
    const by = points[c + 1] - points[a + 1];
    const bz = points[c + 2] - points[a + 2];
    normals[cell] += ay * bz - az * by;
    normals[cell + 1] += az * bx - ax * bz;
    normals[cell + 2] += ax * by - ay * bx;
  }
  return normals;
}

/** Returns how far the points of a cell lie at most from the plane through the chosen one, on average, in metres. */
function measureDeviation(
  points: Float64Array,
  { count, ofPoint }: Cells,
  chosen: Uint32Array,
  normals: Float64Array,
): number {
  // The sum of squares, and how many there are.
  const sums = new Float64Array(2 * count);
  for (let i = 0; i < ofPoint.length; i++) {
    const cell = ofPoint[i];
    const from = 3 * chosen[cell];
    const distance =
      normals[3 * cell] * (points[3 * i] - points[from]) +
      normals[3 * cell + 1] * (points[3 * i + 1] - points[from + 1]) +
      normals[3 * cell + 2] * (points[3 * i + 2] - points[from + 2]);
    sums[2 * cell] += distance * distance;
    sums[2 * cell + 1]++;
  }
  let largest = 0;
  for (let cell = 0; cell < count; cell++) {
    const [x, y, z] = [normals[3 * cell], normals[3 * cell + 1], normals[3 * cell + 2]];
    const length = x * x + y * y + z * z;
    if (length > 0) largest = Math.max(largest, sums[2 * cell] / sums[2 * cell + 1] / length);
  }
  return Math.sqrt(largest);
}

/** The triangles between three cells, each once. */
function joinCells(triangles: Uint32Array, { ofPoint }: Cells): Uint32Array {
  let count = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = ofPoint[triangles[i]];
    const b = ofPoint[triangles[i + 1]];
    const c = ofPoint[triangles[i + 2]];
    if (a !== b && b !== c && c !== a) count++;
  }
  const joined = new Uint32Array(3 * count);
  const shift = Math.clz32(count + (count >> 1));
  const last = 2 ** (32 - shift) - 1;
  /** One more than where a triangle begins in `joined`; 0 where there is none. */
  const table = new Uint32Array(last + 1);
  let length = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    let a = ofPoint[triangles[i]];
    let b = ofPoint[triangles[i + 1]];
    let c = ofPoint[triangles[i + 2]];
    if (a === b || b === c || c === a) continue;
    // The same triangle may begin with another corner.
    while (a > b || a > c) {
      const first = a;
      a = b;
      b = c;
      c = first;
    }
    let slot = findFirstSlot(a, b, c, shift);
    for (; table[slot] !== 0; slot = (slot + 1) & last) {
      const at = table[slot] - 1;
      if (joined[at] === a && joined[at + 1] === b && joined[at + 2] === c) break;
    }
    if (table[slot] !== 0) continue;
    table[slot] = length + 1;
    joined[length++] = a;
    joined[length++] = b;
    joined[length++] = c;
  }
  return joined.subarray(0, length);
}

/** Replaces cells by their points, and turns triangles around that have come to lie upside down: they would be dark specks. */
function placeTriangles(
  triangles: Uint32Array,
  points: Float64Array,
  chosen: Uint32Array,
  normals: Float64Array,
): void {
  for (let i = 0; i < triangles.length; i += 3) {
    const cellA = 3 * triangles[i];
    const cellB = 3 * triangles[i + 1];
    const cellC = 3 * triangles[i + 2];
    const a = chosen[triangles[i]];
    const b = chosen[triangles[i + 1]];
    const c = chosen[triangles[i + 2]];
    const ax = points[3 * b] - points[3 * a];
    const ay = points[3 * b + 1] - points[3 * a + 1];
    const az = points[3 * b + 2] - points[3 * a + 2];
    const bx = points[3 * c] - points[3 * a];
    const by = points[3 * c + 1] - points[3 * a + 1];
    const bz = points[3 * c + 2] - points[3 * a + 2];
    const isUpright =
      (ay * bz - az * by) * (normals[cellA] + normals[cellB] + normals[cellC]) +
        (az * bx - ax * bz) * (normals[cellA + 1] + normals[cellB + 1] + normals[cellC + 1]) +
        (ax * by - ay * bx) * (normals[cellA + 2] + normals[cellB + 2] + normals[cellC + 2]) >=
      0;
    triangles[i] = a;
    triangles[i + 1] = isUpright ? b : c;
    triangles[i + 2] = isUpright ? c : b;
  }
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
