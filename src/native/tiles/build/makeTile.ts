import { defaultTileScreenSize } from "#common/tile/childTiles.ts";
import { crowdPixels, limitCrowdDetail, minElementPixels } from "#common/tile/crowdedTiles.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { ElementAdder, findPivot, finestTolerance2d, finestTolerance3d } from "./ElementAdder.ts";
import { type ElementPlace, type PieceRecord, PieceRecorder } from "./PieceRecorder.ts";
import { RecordedElement } from "./RecordedPieces.ts";
import { TileBuilder } from "./TileBuilder.ts";
import { computePixelSize, measureSide, meetsTile, type TileContents } from "./TileContents.ts";
import type { TileElement } from "./TileElement.ts";

/** A tile with more triangles than this leaves the rest to its children. */
const maxTriangles = 200_000;
/** With more elements, a tile that needs only finer curves is divided all the same. */
const maxMagnifiedElements = 200;
/** Elements that are smaller aren't cut in the tile where their middle lies, so that no gaps open in them. In pixels. */
const wholePixels = 16;

/** How fine a tile is. All sizes are in metres. */
interface TileDetail {
  readonly pixel: number;
  /** How far curves and meshes may be off. */
  readonly tolerance: number;
  /** Smaller elements aren't cut. */
  readonly wholeSize: number;
  /** In how much of its full size the tile can be seen until elements are missed, of which those it has not are smaller. */
  detailWithout(size: number): number;
}

function findDetail({ range, is2d, multiplier, crowd, coarseness = 1, ...contents }: TileContents): TileDetail {
  const pixel = coarseness * computePixelSize(range, multiplier, is2d);
  // What is left out is too small to be missed until the tile is seen larger than this.
  const detailWithout = (size: number) => {
    if (size === 0) return 1;
    if (!crowd) return Math.min(1, (minElementPixels * pixel) / size);
    return Math.min(1, (Math.max(minElementPixels / size, crowdPixels / crowd.spacing) * pixel) / coarseness);
  };
  const tolerance =
    contents.tolerance ?? pixel / Math.max(detailWithout(contents.leftOutSize), crowd?.clarity ?? 0, 0.5);
  return { pixel, tolerance, wholeSize: is2d ? 0 : (wholePixels * pixel) / coarseness, detailWithout };
}

/** The content of a tile; `undefined` when it was cancelled. */
export function makeTile(contents: TileContents): Uint8Array<ArrayBuffer> | undefined {
  const { range, is2d, multiplier, emptySubRangeMask, crowd, coarseness = 1 } = contents;
  const { pixel, tolerance, wholeSize, detailWithout } = findDetail(contents);
  // Whole bodies reach beyond the box that quantized positions span.
  const isUnquantized = contents.isUnquantized || contents.hasWholeBodies;
  const finestTolerance = is2d ? finestTolerance2d : finestTolerance3d;
  const mayNeedFineSteps =
    !isUnquantized &&
    contents.leftOutSize === 0 &&
    !contents.hidesSome &&
    measureSide(range) > (65535 * finestTolerance) / 4;
  const options = { ...contents, isUnquantized, isPlanar: is2d, margin: wholeSize, mayNeedFineSteps };
  const builder = new TileBuilder(range, options);
  const adder = new ElementAdder(contents, builder, tolerance);
  // The size of those for which there is no room, large ones among them.
  let omittedSize = 0;
  for (const stored of contents.elements) {
    if (contents.isCanceled?.()) return undefined;
    const element = stored instanceof RecordedElement ? stored : expandElement(stored, contents.expansion);
    const place = element instanceof RecordedElement ? element.place : findPlace(element, contents, wholeSize);
    if (!place) continue;
    if (builder.triangleCount <= maxTriangles) {
      if (element instanceof RecordedElement) adder.addRecorded(element, builder);
      else adder.add(element, place === "whole");
      continue;
    }
    const fewer = omittedSize === 0 && contents.chooseFewer?.(adder.elementCount);
    if (fewer) return makeTile(fewer);
    omittedSize = Math.max(omittedSize, ...element.range.diagonal().toArray());
  }

  // Seen larger than this, details would be missed that are twice as large as a pixel.
  const coarseDetail = Math.min(1, 2 / coarseness);
  const detail = detailWithout(contents.leftOutSize);
  const shownDetail = crowd ? limitCrowdDetail(coarseDetail, detail, crowd.clarity) : detail * coarseDetail;
  const omittedDetail = omittedSize > 0 ? (minElementPixels * pixel) / omittedSize : 1;
  const isComplete = contents.leftOutSize + omittedSize === 0 && !contents.hidesSome;
  const isLeaf = isComplete && (!adder.isCoarse || tolerance <= finestTolerance);
  // Twice as fine, those next to the limit would lack some of their elements.
  const hasRoom = builder.triangleCount <= maxTriangles / 8;
  const isMagnified =
    isComplete && !isLeaf && hasRoom && !adder.hasLargeMesh && adder.elementCount <= maxMagnifiedElements;
  const description = {
    isLeaf,
    contentRange: adder.shownRange,
    maximumSize: defaultTileScreenSize * multiplier * Math.min(shownDetail, omittedDetail),
    sizeMultiplier: isMagnified ? multiplier : undefined,
    emptySubRangeMask,
  };
  // What has no children is seen from any distance.
  return builder.finish(description, [...adder.incompleteElements], isLeaf ? finestTolerance / 4 : tolerance / 32);
}

/**
 * Records the pieces of some of a tile's elements, so that `makeTile` has little to do with them in another thread. Leaves the
 * rest out when there are too many triangles. `undefined` when the tile was cancelled.
 */
export function recordPieces(contents: TileContents): PieceRecord | undefined {
  const { tolerance, wholeSize } = findDetail(contents);
  const recorder = new PieceRecorder();
  const adder = new ElementAdder(contents, recorder, tolerance);
  for (const stored of contents.elements) {
    if (contents.isCanceled?.()) return undefined;
    if (recorder.triangleCount > maxTriangles) break;
    if (stored instanceof RecordedElement) continue;
    const element = expandElement(stored, contents.expansion);
    adder.record(element, findPlace(element, contents, wholeSize), recorder);
  }
  return recorder.finish();
}

function expandElement(element: TileElement, distance = 0): TileElement {
  if (distance === 0) return element;
  const range = element.range.clone();
  range.expandInPlace(distance);
  return { ...element, range };
}

/** `undefined` for an element that the tile doesn't show. */
function findPlace(
  element: TileElement,
  { range, hasWholeBodies, is2d }: TileContents,
  wholeSize: number,
): ElementPlace {
  const isNeverCut = hasWholeBodies || element.isStandIn === true || findPivot(element, is2d) !== undefined;
  if ((isNeverCut || measureSide(element.range) < wholeSize) && isCenterInTile(element.range, range)) return "whole";
  // Neighbours show what of it lies in them all the same: a finer one for this tile would have only its own part.
  return isNeverCut || !meetsTile(element.range, range) ? undefined : "cut";
}

/** Each element is in one tile of a level, whole. */
function isCenterInTile({ center: { x, y, z } }: Range3d, { low, high }: Range3d): boolean {
  return x >= low.x && x < high.x && y >= low.y && y < high.y && z >= low.z && z < high.z;
}
