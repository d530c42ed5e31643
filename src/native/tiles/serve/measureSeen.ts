/** How many cells the ground is divided into, for each box. */
const cellsPerBox = 8;
/** Limits the memory for large models, whose cells get larger instead. */
const maxCells = 2 ** 22;
/**
 * How many boxes may cover a cell on average; the others hide nothing. With more, most hold lines, and are nearly empty.
 */
const maxLayers = 64;
/** Boxes that are lower than this share of their breadth may hold a slope, which fills only half of them: they hide nothing. */
const houseHeight = 1 / 4;
/** What is larger is taken for ground, in metres: it may be steep. */
const maxHouseSize = 200;
/** The weight of the side views; the view from above has 1. */
const sideWeight = 0.5;

/**
 * Which part of each box is seen from above and from aside, from 0 to 1. What stands within others, below them or between
 * them is hidden, however much it covers by itself.
 * @param boxes low x, y, z, high x, y, z of each, the largest first
 */
export function measureSeen(boxes: Float64Array): Float32Array {
  const ground = new Ground(boxes);
  // Small ones take little of the room.
  for (let at = boxes.length - 6; at >= 0; at -= 6) ground.cover(boxes, at);
  const seen = new Float32Array(boxes.length / 6);
  for (let i = 0; i < seen.length; i++) seen[i] = measureBox(boxes, 6 * i, ground);
  return seen;
}

function measureBox(boxes: Float64Array, at: number, ground: Ground): number {
  const lowX = boxes[at];
  const lowY = boxes[at + 1];
  const highX = boxes[at + 3];
  const highY = boxes[at + 4];
  // As exact as cells are: else a box would be below others of the same height.
  const top = Math.fround(boxes[at + 5]);
  const height = top - boxes[at + 2];
  const width = highX - lowX;
  const depth = highY - lowY;
  const x = (lowX + highX) / 2;
  const y = (lowY + highY) / 2;
  // Others that stand beside it may lie in the same cell.
  if (width < ground.step || depth < ground.step) return ground.isHidden(x, y, top) ? 0 : 1;
  // Along its middle, from end to end.
  const [stepX, stepY] = width > depth ? [0.35 * width, 0] : [0, 0.35 * depth];
  const slack = top + 1e-3 * (width + depth);
  let openTop = 0;
  if (ground.topAt(x - stepX, y - stepY) <= slack) openTop += 1 / 3;
  if (ground.topAt(x, y) <= slack) openTop += 1 / 3;
  if (ground.topAt(x + stepX, y + stepY) <= slack) openTop += 1 / 3;
  const near = ground.step / 2;
  // Across a narrow gap, hardly anybody sees a side.
  const far = Math.max(near, Math.min(3 * near, height / 2));
  const left = Math.max(ground.topAt(lowX - near, y), ground.topAt(lowX - far, y));
  const right = Math.max(ground.topAt(highX + near, y), ground.topAt(highX + far, y));
  const front = Math.max(ground.topAt(x, lowY - near), ground.topAt(x, lowY - far));
  const back = Math.max(ground.topAt(x, highY + near), ground.topAt(x, highY + far));
  const openX = limit(top - left, height) + limit(top - right, height);
  const openY = limit(top - front, height) + limit(top - back, height);
  const all = width * depth + 2 * sideWeight * height * (width + depth);
  return (openTop * width * depth + sideWeight * (openX * depth + openY * width)) / all;
}

function limit(value: number, most: number): number {
  return Math.min(Math.max(value, 0), most);
}

/** The height of the highest box in each cell of a grid. */
class Ground {
  /** The side of a cell, in metres. */
  readonly step: number;
  private readonly lowX: number;
  private readonly lowY: number;
  private readonly columns: number;
  private readonly rows: number;
  private readonly tops: Float32Array;
  /** How many cells may still be raised. */
  private room: number;

  constructor(boxes: Float64Array) {
    let [lowX, lowY, highX, highY] = [Infinity, Infinity, -Infinity, -Infinity];
    for (let at = 0; at < boxes.length; at += 6) {
      lowX = Math.min(lowX, boxes[at]);
      lowY = Math.min(lowY, boxes[at + 1]);
      highX = Math.max(highX, boxes[at + 3]);
      highY = Math.max(highY, boxes[at + 4]);
    }
    const [width, depth] = [Math.max(highX - lowX, 1e-3), Math.max(highY - lowY, 1e-3)];
    const cells = Math.min((cellsPerBox * boxes.length) / 6, maxCells);
    this.step = Math.max(Math.sqrt((width * depth) / cells), Math.max(width, depth) / cells);
    this.lowX = lowX;
    this.lowY = lowY;
    this.columns = Math.ceil(width / this.step);
    this.rows = Math.ceil(depth / this.step);
    this.tops = new Float32Array(this.columns * this.rows).fill(-Infinity);
    this.room = maxLayers * this.tops.length;
  }

  /** Raises all cells whose middle lies in a box. */
  cover(boxes: Float64Array, at: number): void {
    const width = boxes[at + 3] - boxes[at];
    const depth = boxes[at + 4] - boxes[at + 1];
    const height = boxes[at + 5] - boxes[at + 2];
    const isFloor = height > 0 && height < this.step / 2;
    const isHouse = height >= houseHeight * Math.min(width, depth) && Math.max(width, depth) < maxHouseSize;
    if (!isFloor && !isHouse) return;
    const top = boxes[at + 5];
    const { step, lowX, lowY, columns, tops } = this;
    const firstColumn = Math.ceil((boxes[at] - lowX) / step - 0.5);
    const endColumn = Math.ceil((boxes[at + 3] - lowX) / step - 0.5);
    const firstRow = Math.ceil((boxes[at + 1] - lowY) / step - 0.5);
    const endRow = Math.ceil((boxes[at + 4] - lowY) / step - 0.5);
    this.room -= (endRow - firstRow) * (endColumn - firstColumn);
    if (this.room < 0) return;
    for (let row = firstRow; row < endRow; row++)
      for (let cell = row * columns + firstColumn; cell < row * columns + endColumn; cell++)
        if (tops[cell] < top) tops[cell] = top;
  }

  /** Whether a point is below the middles of all four cells around it, and so below what covers them. */
  isHidden(x: number, y: number, height: number): boolean {
    const half = this.step / 2;
    return (
      this.topAt(x - half, y - half) > height &&
      this.topAt(x + half, y - half) > height &&
      this.topAt(x - half, y + half) > height &&
      this.topAt(x + half, y + half) > height
    );
  }

  topAt(x: number, y: number): number {
    const column = Math.floor((x - this.lowX) / this.step);
    const row = Math.floor((y - this.lowY) / this.step);
    if (column < 0 || row < 0 || column >= this.columns || row >= this.rows) return -Infinity;
    return this.tops[row * this.columns + column];
  }
}
