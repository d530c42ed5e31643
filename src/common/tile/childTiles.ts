import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { ContentIdProvider } from "./ContentIdProvider.ts";
import type { TileProps } from "./TileProps.ts";

/** What is measured as one pixel of a tile is smaller by this factor than the tile's own size says. */
export const minToleranceRatioMultiplier = 2;

/** The size in pixels that a tile is meant to be seen in, unless its tree says otherwise. */
export const defaultTileScreenSize = 512;

/** Halves the range along its longest side; `takeUpper` keeps the lower half. */
export function bisectTileRange3d(range: Range3d, takeUpper: boolean): void {
  const { low, high } = range;
  const [x, y, z] = [range.xLength(), range.yLength(), range.zLength()];
  bisect(low, high, x > y && x > z ? "x" : y > z ? "y" : "z", takeUpper);
}

/** Like `bisectTileRange3d`, but never along z. */
export function bisectTileRange2d(range: Range3d, takeUpper: boolean): void {
  bisect(range.low, range.high, range.xLength() > range.yLength() ? "x" : "y", takeUpper);
}

function bisect(low: Range3d["low"], high: Range3d["high"], axis: "x" | "y" | "z", takeUpper: boolean): void {
  const middle = (low[axis] + high[axis]) / 2;
  if (takeUpper) high[axis] = middle;
  else low[axis] = middle;
}

export interface ChildTileRange {
  readonly range: Range3d;
  readonly isEmpty: boolean;
}

/** The ranges of a tile's children: 8, or 4 in a 2D tree, with i counting slowest and k fastest. */
export function computeChildTileRanges(
  tile: { readonly range: Range3d; readonly emptySubRangeMask?: number },
  root: { readonly is2d: boolean },
): ChildTileRange[] {
  const mask = tile.emptySubRangeMask ?? 0;
  const children: ChildTileRange[] = [];
  for (let i = 0; i < 2; i++)
    for (let j = 0; j < 2; j++)
      for (let k = 0; k < (root.is2d ? 1 : 2); k++) {
        const range = tile.range.clone();
        halveTileRange(range, i, j, k, root.is2d);
        children.push({ range, isEmpty: (mask & (1 << (i + 2 * j + 4 * k))) !== 0 });
      }
  return children;
}

/** Makes the range that of one of its children. */
export function halveTileRange(range: Range3d, i: number, j: number, k: number, is2d: boolean): void {
  const halve = is2d ? bisectTileRange2d : bisectTileRange3d;
  halve(range, i === 0);
  halve(range, j === 0);
  if (!is2d) halve(range, k === 0);
}

/** How many times in a row the curves of a tile get twice as fine without a tile between. */
const maxSkippedSteps = 2;

/**
 * The multiplier for `ParentTile` of a tile whose child should be as fine as a view wants.
 * @param missingDetail how many times finer it would have to be
 */
export function skipMultipliers(sizeMultiplier: number, missingDetail: number): number {
  // The child is twice as fine as this says, or its own child if that isn't enough.
  const steps = Math.min(Math.max(Math.ceil(Math.log2(missingDetail)) - 1, 0), maxSkippedSteps);
  return sizeMultiplier * 2 ** steps;
}

export interface ParentTile {
  readonly contentId: string;
  readonly range: Range3d;
  readonly isLeaf: boolean;
  /** Set when the tile has one child, which is the same with finer curves. */
  readonly sizeMultiplier?: number;
  readonly emptySubRangeMask?: number;
}

/** The children of a tile whose content is known, without those that are empty. */
export function computeChildTileProps(
  parent: ParentTile,
  idProvider: ContentIdProvider,
  root: { readonly is2d: boolean; readonly tileScreenSize?: number },
): { children: TileProps[]; numEmpty: number } {
  if (parent.isLeaf) return { children: [], numEmpty: 0 };
  const maximumSize = root.tileScreenSize ?? defaultTileScreenSize;
  if (parent.sizeMultiplier !== undefined) {
    const sizeMultiplier = 2 * parent.sizeMultiplier;
    const contentId = idProvider.idFromParentAndMultiplier(parent.contentId, sizeMultiplier);
    return { children: [{ contentId, range: toProps(parent.range), maximumSize, sizeMultiplier }], numEmpty: 0 };
  }
  const { depth, i, j, k, multiplier } = idProvider.parse(parent.contentId);
  const ranges = computeChildTileRanges(parent, root);
  const children: TileProps[] = [];
  for (const [index, { range, isEmpty }] of ranges.entries()) {
    if (isEmpty) continue;
    const [di, dj, dk] = root.is2d ? [index >> 1, index & 1, 0] : [index >> 2, (index >> 1) & 1, index & 1];
    const contentId = idProvider.computeId(depth + 1, 2 * i + di, 2 * j + dj, 2 * k + dk, multiplier);
    children.push({ contentId, range: toProps(range), maximumSize });
  }
  return { children, numEmpty: ranges.length - children.length };
}

function toProps({ low, high }: Range3d): Range3dProps {
  return { low: [low.x, low.y, low.z], high: [high.x, high.y, high.z] };
}

/** How far curves of a tile may be off, in metres; 0 for an empty range. */
export function computeTileChordTolerance(
  tile: { readonly range: Range3d; readonly sizeMultiplier?: number },
  is3d: boolean,
  tileScreenSize: number,
): number {
  const { range } = tile;
  if (range.isNull) return 0;
  const distance = Math.hypot(range.xLength(), range.yLength(), is3d ? range.zLength() : 0);
  return distance / (tileScreenSize * minToleranceRatioMultiplier * Math.max(tile.sizeMultiplier ?? 1, 1));
}
