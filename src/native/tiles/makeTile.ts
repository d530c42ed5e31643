import { defaultTileScreenSize, minToleranceRatioMultiplier } from "#common/tile/childTiles.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Appearances } from "./Appearances.ts";
import { type Body, type PartReference, plainLook, type StreamContent } from "./Body.ts";
import { tileSideSlack } from "./cutShape.ts";
import { type LineShape, type Matrix3x4, multiplyMatrices, type Shape } from "./Shape.ts";
import { TileBuilder, type TileBuilderOptions } from "./TileBuilder.ts";
import type { TileElement } from "./TileElement.ts";

/** What a tile is made of. */
export interface TileContents extends Omit<TileBuilderOptions, "isPlanar"> {
  /** In the tree's coordinates. */
  readonly range: Range3d;
  /** The largest first or in any other order; those that lie outside the range are left out. */
  readonly elements: Iterable<TileElement>;
  readonly appearances: Appearances;
  /** The geometry that elements share. */
  findPart(part: string): StreamContent | undefined;
  readonly is2d: boolean;
  /** How many times as large as usual the tile is meant to be seen. */
  readonly multiplier: number;
  /** The size that all elements which were left out are smaller than; 0 when the tile has all of them. */
  readonly leftOutSize: number;
  readonly emptySubRangeMask: number;
  /** How far curves may be off, in metres, unless the size of the tile says it. */
  readonly tolerance?: number;
  /** Whether nobody waits for the tile any more; asked between elements. */
  isCanceled?(): boolean;
}

/** Elements that measure less aren't in a tile, in its pixels. */
export const minElementPixels = 2;
/** A tile with more triangles than this leaves the rest to its children. */
const maxTriangles = 200_000;
/** With more elements, a tile that needs only finer curves is divided all the same. */
const maxMagnifiedElements = 200;
/** Curves that are off by less aren't made finer, in metres. */
const finestTolerance3d = 0.5e-3;
const finestTolerance2d = 0.02e-3;
/** Bodies that measure less have no edges, in pixels: they would be nothing but edges. */
const minEdgePixels = 12;

/** One pixel of a tile in metres. */
export function computePixelSize(range: Range3d, multiplier: number, is2d: boolean): number {
  const diagonal = Math.hypot(range.xLength(), range.yLength(), is2d ? 0 : range.zLength());
  return diagonal / (defaultTileScreenSize * minToleranceRatioMultiplier * multiplier);
}

/** The content of a tile; `undefined` when it was cancelled. */
export function makeTile(contents: TileContents): Uint8Array<ArrayBuffer> | undefined {
  const { range, appearances, is2d, multiplier, emptySubRangeMask } = contents;
  const pixel = computePixelSize(range, multiplier, is2d);
  let { leftOutSize } = contents;
  // What is left out is too small to be missed until the tile is seen larger than this.
  const detail = leftOutSize > 0 ? Math.min(1, (minElementPixels * pixel) / leftOutSize) : 1;
  const tolerance = contents.tolerance ?? pixel / Math.max(detail, 0.5);
  const builder = new TileBuilder(range, { ...contents, isPlanar: is2d });
  const contentRange = new Range3d();
  let elementCount = 0;
  let hasCurves = false;

  const addBody = (body: Body, element: TileElement, matrix: Matrix3x4, reach: Range3d | undefined) => {
    const shape = (is2d && body.getOutline?.(tolerance)) || body.getShape(tolerance);
    if (!shape) return;
    hasCurves ||= body.isCurved;
    const subCategory = Appearances.subCategoryOf(body.look, element.category);
    const symbology = appearances.getSymbology(body.look, subCategory);
    const feature = builder.addFeature(element.id, subCategory, body.look.geometryClass);
    let placed = multiplyMatrices(matrix, body.matrix);
    // In drawings, what has a higher priority lies on top.
    if (is2d) placed = placed.with(11, Math.min(Math.max(symbology.priority / 32768, -1), 1));
    if (isLineShape(shape)) builder.addLines(shape, placed, symbology, feature, reach);
    else builder.addShape(shape, placed, symbology, feature, 2 * body.radius >= minEdgePixels * tolerance, reach);
  };
  const addPart = ({ part, matrix: toStream, look }: PartReference, element: TileElement, reach?: Range3d) => {
    const matrix = multiplyMatrices(element.matrix, toStream);
    for (const body of contents.findPart(part)?.bodies ?? [])
      addBody(body.look === plainLook ? { ...body, look } : body, element, matrix, reach);
  };

  for (const element of contents.elements) {
    if (contents.isCanceled?.()) return undefined;
    if (!meetsTile(element.range, range)) continue;
    if (builder.triangleCount > maxTriangles) {
      const { range: box } = element;
      leftOutSize = Math.max(leftOutSize, box.xLength(), box.yLength(), box.zLength());
      continue;
    }
    elementCount++;
    contentRange.extendRange(element.range);
    const reach = isWithin(element.range, range) ? undefined : element.range;
    for (const body of element.content.bodies) addBody(body, element, element.matrix, reach);
    for (const part of element.content.parts) addPart(part, element, reach);
  }

  const isComplete = leftOutSize === 0;
  const finest = is2d ? finestTolerance2d : finestTolerance3d;
  const isLeaf = isComplete && (!hasCurves || tolerance <= finest);
  const sizeMultiplier = isComplete && !isLeaf && elementCount <= maxMagnifiedElements ? multiplier : undefined;
  const shown = contentRange.intersect(range);
  const finalDetail = leftOutSize > 0 ? Math.min(1, (minElementPixels * pixel) / leftOutSize) : 1;
  return builder.finish({
    isLeaf,
    contentRange: shown.isNull ? undefined : shown,
    maximumSize: defaultTileScreenSize * multiplier * finalDetail,
    sizeMultiplier,
    emptySubRangeMask,
  });
}

function isLineShape(shape: Shape | LineShape): shape is LineShape {
  return "lines" in shape;
}

/** Where the side of a tile touches an element, only one of the neighbours shows it. */
export function meetsTile(element: Range3d, tile: Range3d): boolean {
  const meets = (low: number, high: number, tileLow: number, tileHigh: number) =>
    low < tileHigh - tileSideSlack && (high > tileLow + tileSideSlack || low >= tileLow - tileSideSlack);
  return (
    meets(element.low.x, element.high.x, tile.low.x, tile.high.x) &&
    meets(element.low.y, element.high.y, tile.low.y, tile.high.y) &&
    meets(element.low.z, element.high.z, tile.low.z, tile.high.z)
  );
}

/** Whether nothing of the element has to be cut off. */
function isWithin({ low, high }: Range3d, tile: Range3d): boolean {
  return (
    low.x >= tile.low.x - tileSideSlack &&
    low.y >= tile.low.y - tileSideSlack &&
    low.z >= tile.low.z - tileSideSlack &&
    high.x <= tile.high.x + tileSideSlack &&
    high.y <= tile.high.y + tileSideSlack &&
    high.z <= tile.high.z + tileSideSlack
  );
}
