import { findFacing } from "./facings.ts";
import type { VertexTable } from "./VertexTable.ts";

/** Smaller meshes are drawn as a whole. */
const minTriangles = 1000;
/** How many times the box of a mesh is halved, each time across its longest side. */
const numHalvings = 6;
/** The first one has the triangles that are larger than a cell. */
const numCells = 2 ** numHalvings + 1;

/** Where the triangles of a sorted mesh lie. */
export interface TriangleCells {
  /** Where the triangles of each cell begin, and where the last ones end. */
  readonly starts: Uint32Array<ArrayBuffer>;
  /** Around the triangles of each cell: the low corner, then the high one. */
  readonly boxes: Float32Array<ArrayBuffer>;
  /** Where the front of each triangle looks, see `findFacing`. Only of closed bodies that software draws, see `FrontTriangles`. */
  readonly facings?: Uint16Array<ArrayBuffer>;
}

/**
 * Sorts the triangles of a large mesh by where they lie, so that a view that shows a part of it draws little more than that.
 * @param indices three for each triangle
 * @param hasFacings whether to find out where they look
 * @returns `undefined` for small meshes, which stay as they are
 */
export function sortTriangles(
  indices: Uint16Array | Uint32Array,
  table: StoredTable,
  hasFacings = false,
): TriangleCells | undefined {
  const numTriangles = Math.floor(indices.length / 3);
  if (numTriangles < minTriangles) return undefined;
  const positions = readPositions(table);
  const { cells, boxes } = findCells(indices, positions);
  const starts = new Uint32Array(numCells + 1);
  for (let i = 0; i < numTriangles; i++) starts[cells[i] + 1]++;
  for (let cell = 0; cell < numCells; cell++) starts[cell + 1] += starts[cell];
  const next = starts.slice();
  const unsorted = indices.slice();
  for (let i = 0, from = 0; i < numTriangles; i++, from += 3) {
    const to = 3 * next[cells[i]]++;
    indices[to] = unsorted[from];
    indices[to + 1] = unsorted[from + 1];
    indices[to + 2] = unsorted[from + 2];
  }
  return { starts, boxes, ...(hasFacings && { facings: findFacings(indices, positions) }) };
}

type StoredTable = Pick<VertexTable, "data" | "numVertices" | "numRgbaPerVertex" | "qParams">;

/** The places of vertices as they are stored: `origin + step * values[stride * vertex + axis]`. */
interface StoredPositions {
  readonly values: Uint16Array | Float32Array;
  readonly stride: number;
  readonly count: number;
  readonly origin: readonly number[];
  readonly step: readonly number[];
}

function readPositions({ data, numVertices, numRgbaPerVertex, qParams }: StoredTable): StoredPositions {
  const { buffer, byteOffset, length } = data.byteOffset % 4 === 0 ? data : data.slice();
  if (!qParams) {
    const values = new Float32Array(buffer, byteOffset, length / 4);
    return { values, stride: numRgbaPerVertex, count: numVertices, origin: [0, 0, 0], step: [1, 1, 1] };
  }
  const { origin, scale } = qParams;
  return {
    values: new Uint16Array(buffer, byteOffset, length / 2),
    stride: 2 * numRgbaPerVertex,
    count: numVertices,
    origin: [origin.x, origin.y, origin.z],
    step: [scale.x, scale.y, scale.z].map((size) => (size === 0 ? 0 : 1 / size)),
  };
}

/** Returns the box around all vertices, as positions are stored. */
function findBox({ values, stride, count }: StoredPositions): { low: number[]; high: number[] } {
  let [lowX, lowY, lowZ] = [Infinity, Infinity, Infinity];
  let [highX, highY, highZ] = [-Infinity, -Infinity, -Infinity];
  for (let i = 0, at = 0; i < count; i++, at += stride) {
    const x = values[at];
    const y = values[at + 1];
    const z = values[at + 2];
    if (x < lowX) lowX = x;
    if (x > highX) highX = x;
    if (y < lowY) lowY = y;
    if (y > highY) highY = y;
    if (z < lowZ) lowZ = z;
    if (z > highZ) highZ = z;
  }
  return { low: [lowX, lowY, lowZ], high: [highX, highY, highZ] };
}

/**
 * Returns the cell of each triangle, and the boxes of the cells. Cells that lie side by side mostly have numbers that are close,
 * too.
 */
function findCells(
  indices: Uint16Array | Uint32Array,
  positions: StoredPositions,
): { cells: Uint8Array; boxes: Float32Array<ArrayBuffer> } {
  const { values, stride, origin, step } = positions;
  const { low, high } = findBox(positions);
  const axes = divideBox(high.map((value, axis) => step[axis] * (value - low[axis])));
  // For each axis: where the box begins and how large a cell is, as positions are stored, and the number's bits.
  const [x, y, z] = axes.map(({ bits, size }, axis) => {
    const scale = step[axis] === 0 ? 0 : 1 / step[axis];
    return { start: low[axis], size: size * scale || 1, bits, last: bits.length - 1 };
  });
  const cells = new Uint8Array(indices.length / 3);
  const boxes = new Float32Array(6 * numCells);
  for (let at = 0; at < boxes.length; at++) boxes[at] = at % 6 < 3 ? Infinity : -Infinity;
  for (let i = 0, corner = 0; i < cells.length; i++, corner += 3) {
    const a = stride * indices[corner];
    const b = stride * indices[corner + 1];
    const c = stride * indices[corner + 2];
    const lowX = Math.min(values[a], values[b], values[c]);
    const lowY = Math.min(values[a + 1], values[b + 1], values[c + 1]);
    const lowZ = Math.min(values[a + 2], values[b + 2], values[c + 2]);
    const highX = Math.max(values[a], values[b], values[c]);
    const highY = Math.max(values[a + 1], values[b + 1], values[c + 1]);
    const highZ = Math.max(values[a + 2], values[b + 2], values[c + 2]);
    const isLarge = highX - lowX > x.size || highY - lowY > y.size || highZ - lowZ > z.size;
    const cell = isLarge
      ? 0
      : 1 +
        x.bits[Math.min(((lowX - x.start) / x.size) | 0, x.last)] +
        y.bits[Math.min(((lowY - y.start) / y.size) | 0, y.last)] +
        z.bits[Math.min(((lowZ - z.start) / z.size) | 0, z.last)];
    cells[i] = cell;
    const box = 6 * cell;
    if (lowX < boxes[box]) boxes[box] = lowX;
    if (lowY < boxes[box + 1]) boxes[box + 1] = lowY;
    if (lowZ < boxes[box + 2]) boxes[box + 2] = lowZ;
    if (highX > boxes[box + 3]) boxes[box + 3] = highX;
    if (highY > boxes[box + 4]) boxes[box + 4] = highY;
    if (highZ > boxes[box + 5]) boxes[box + 5] = highZ;
  }
  for (let at = 0; at < boxes.length; at++) boxes[at] = origin[at % 3] + step[at % 3] * boxes[at];
  return { cells, boxes };
}

function findFacings(
  indices: Uint16Array | Uint32Array,
  { values, stride, step: [stepX, stepY, stepZ] }: StoredPositions,
): Uint16Array<ArrayBuffer> {
  const facings = new Uint16Array(indices.length / 3);
  for (let i = 0, corner = 0; i < facings.length; i++, corner += 3) {
    const a = stride * indices[corner];
    const b = stride * indices[corner + 1];
    const c = stride * indices[corner + 2];
    const x1 = (values[b] - values[a]) * stepX;
    const y1 = (values[b + 1] - values[a + 1]) * stepY;
    const z1 = (values[b + 2] - values[a + 2]) * stepZ;
    const x2 = (values[c] - values[a]) * stepX;
    const y2 = (values[c + 1] - values[a + 1]) * stepY;
    const z2 = (values[c + 2] - values[a + 2]) * stepZ;
    facings[i] = findFacing(y1 * z2 - z1 * y2, z1 * x2 - x1 * z2, x1 * y2 - y1 * x2);
  }
  return facings;
}

/**
 * Halves a box across its longest side, again and again.
 * @returns for each axis the size of a cell, and what each of its steps adds to the number of a cell
 */
function divideBox(sizes: readonly number[]): { size: number; bits: number[] }[] {
  const axes = sizes.map((size) => ({ size, bits: [0] }));
  for (let bit = 2 ** (numHalvings - 1); bit >= 1; bit /= 2) {
    const longest = axes.reduce((a, b) => (b.size > a.size ? b : a));
    longest.size /= 2;
    longest.bits = longest.bits.flatMap((sum) => [sum, sum + bit]);
  }
  return axes;
}
