import { Range3d } from "#geometry/foundation/Range3d.ts";

/** What an outline says of the tiles below one. */
export const OutlineKind = {
  /** Only the content of the tile tells. */
  Unknown: 0,
  /** The children divide its range. */
  Divided: 1,
  /** It shows so little that a finer tile for the same range is better than several for its parts. */
  Refined: 2,
} as const;
export type OutlineKind = (typeof OutlineKind)[keyof typeof OutlineKind];

/** The number of the first tile of a tree. */
export const rootNode = 0;
/** The number of a tile that an outline doesn't have. */
export const noNode = -1;

/**
 * Its kind, a bit for each child that isn't empty, low x, y, z, high x, y, z of its content in parts of its range, and the
 * logarithms of the numbers of its elements and of those that it should show.
 */
const nodeSize = 10;
/** How many steps the logarithm has from one power of two to the next. */
const countSteps = 8;
/** Places within a range are stored in a byte. */
const steps = 255;

/**
 * Where a tree has tiles, as far as that is known before they are made. So a view can ask for the tiles that it needs without
 * those above them. Tiles have numbers, level by level.
 */
export class TreeOutline {
  private readonly bytes: Uint8Array;
  /** For each tile the number of its first child. */
  private readonly firstChildren: Uint32Array;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
    const count = Math.floor(bytes.length / nodeSize);
    this.firstChildren = new Uint32Array(count);
    for (let node = 0, next = 1; node < count; node++) {
      this.firstChildren[node] = next;
      if (this.getKind(node) === OutlineKind.Divided) next += countBits(bytes[node * nodeSize + 1]);
    }
  }

  getKind(node: number): OutlineKind {
    return (this.bytes[node * nodeSize] ?? OutlineKind.Unknown) as OutlineKind;
  }

  /** Bit i + 2j + 4k is set for each child of a divided tile that shows nothing. */
  getEmptySubRangeMask(node: number): number {
    return ~this.bytes[node * nodeSize + 1] & 0xff;
  }

  /** The child in the lower or upper half along each of the three cuts. */
  findChild(node: number, i: number, j: number, k: number): number {
    if (node === noNode || this.getKind(node) !== OutlineKind.Divided) return noNode;
    const mask = this.bytes[node * nodeSize + 1];
    const bit = 1 << (i + 2 * j + 4 * k);
    return mask & bit ? this.firstChildren[node] + countBits(mask & (bit - 1)) : noNode;
  }

  /** About how many elements a tile has that are large enough to be seen. */
  getElementCount(node: number): number {
    return 2 ** (this.bytes[node * nodeSize + 8] / countSteps) - 1;
  }

  /** About how many of those a tile should show: not those that lie deep within a crowd. */
  getWantedCount(node: number): number {
    return 2 ** (this.bytes[node * nodeSize + 9] / countSteps) - 1;
  }

  /** Around what a tile shows. */
  readContentRange(node: number, { low, high }: Range3d): Range3d {
    const at = node * nodeSize + 2;
    const read = (offset: number, from: number, to: number) => from + (this.bytes[at + offset] / steps) * (to - from);
    return new Range3d(
      read(0, low.x, high.x),
      read(1, low.y, high.y),
      read(2, low.z, high.z),
      read(3, low.x, high.x),
      read(4, low.y, high.y),
      read(5, low.z, high.z),
    );
  }
}

/** Writes the bytes of an outline, tile by tile. */
export class TreeOutlineWriter {
  private bytes = new Uint8Array(1024 * nodeSize);
  private _count = 0;

  get count(): number {
    return this._count;
  }

  /**
   * @param contentRange within `range`
   * @param elementCount of those that are large enough to be seen
   * @param wantedCount without those that lie deep within a crowd
   */
  add(range: Range3d, contentRange: Range3d, elementCount: number, wantedCount = elementCount): number {
    const node = this._count++;
    const at = node * nodeSize;
    if (at === this.bytes.length) {
      const more = new Uint8Array(2 * at);
      more.set(this.bytes);
      this.bytes = more;
    }
    const { low, high } = range;
    const toSteps = (value: number, from: number, to: number) =>
      to > from ? ((value - from) / (to - from)) * steps : 0;
    this.bytes[at + 2] = Math.floor(toSteps(contentRange.low.x, low.x, high.x));
    this.bytes[at + 3] = Math.floor(toSteps(contentRange.low.y, low.y, high.y));
    this.bytes[at + 4] = Math.floor(toSteps(contentRange.low.z, low.z, high.z));
    this.bytes[at + 5] = Math.ceil(toSteps(contentRange.high.x, low.x, high.x));
    this.bytes[at + 6] = Math.ceil(toSteps(contentRange.high.y, low.y, high.y));
    this.bytes[at + 7] = Math.ceil(toSteps(contentRange.high.z, low.z, high.z));
    this.bytes[at + 8] = Math.round(countSteps * Math.log2(elementCount + 1));
    this.bytes[at + 9] = Math.round(countSteps * Math.log2(wantedCount + 1));
    return node;
  }

  /** @param childMask bit i + 2j + 4k is set for each child that shows something */
  setKind(node: number, kind: OutlineKind, childMask = 0): void {
    this.bytes[node * nodeSize] = kind;
    this.bytes[node * nodeSize + 1] = childMask;
  }

  finish(): Uint8Array<ArrayBuffer> {
    return this.bytes.slice(0, this._count * nodeSize);
  }
}

function countBits(mask: number): number {
  let count = 0;
  for (let rest = mask; rest > 0; rest &= rest - 1) count++;
  return count;
}
