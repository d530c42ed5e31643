/*
 * Cuts the contents of one tile into positions and attribute blocks and keeps the points and
 * values that a request wants. The request is first turned into a mask of attributes, which is
 * then passed along with it for reading a tile. There the blocks are found by walking the readers
 * in file order, the indices of wanted points are chosen, and positions and values are picked by
 * those same indices, so that they stay matched. Without thinning, an area or deletion flags to
 * apply, no indices are made and the blocks pass through as views.
 */
import { AttributeMask } from "#pointcloud/points/AttributeMask.ts";
import type { AttributeReader } from "#pointcloud/points/AttributeReader.ts";
import { AttributeTypes } from "#pointcloud/points/AttributeTypes.ts";
import type { ReadRequest } from "#pointcloud/points/ReadRequest.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";
import { type AttributeBlock, PointDataRaw } from "./PointDataRaw.ts";
import type { TileIndex } from "./TileIndex.ts";

/** Returns which of the attributes of a file a request wants. */
export function createAttributeMask(readers: readonly AttributeReader[], request: ReadRequest): AttributeMask {
  const { readColor, readIntensity, readWeight, extraAttributes } = request;
  // Standard names missing here, such as "deleted", never get into the mask, even with "*", which
  // stands for the extra attributes alone.
  const standard: Readonly<Record<string, boolean>> = {
    color: readColor,
    intensity: readIntensity,
    weight: readWeight,
  };
  return new AttributeMask(
    readers.filter((reader) => {
      const { name, isStandard } = reader.getAttribute();
      return isStandard ? standard[name] === true : extraAttributes.includes("*") || extraAttributes.includes(name);
    }),
  );
}

/**
 * Reads the points of a tile. What is wanted whole isn't copied but shares the memory of `contents`.
 * @param readers are those of all attributes, in the order of the file
 * @param contents is all that the file has of the tile
 */
export function readTilePoints(
  tile: TileIndex,
  request: ReadRequest,
  readers: readonly AttributeReader[],
  mask: AttributeMask,
  contents: Uint8Array<ArrayBuffer>,
): PointDataRaw {
  const { pointCount } = tile;
  // A Uint16Array can only start at an even byte offset, so contents at an odd one are first
  // copied into a buffer of their own.
  const aligned = contents.byteOffset % 2 === 0 ? contents : contents.slice();
  const positions = new Uint16Array(aligned.buffer, aligned.byteOffset, 3 * pointCount);
  const blocks: AttributeBlock[] = [];
  let deleted: Uint8Array | undefined;
  let offset = positions.byteLength;
  for (const reader of readers) {
    const attribute = reader.getAttribute();
    // Unwanted blocks move the offset too, or the next ones would be cut at the wrong place. With
    // 10 points the positions take 60 bytes, so a first block of colours is 60 to 90.
    const end = offset + reader.getBlockSize(pointCount);
    const bytes = aligned.subarray(offset, end);
    offset = end;
    // Deletion flags serve to choose points and aren't delivered; with `readDeleted` they are
    // dropped, which lets deleted points through. The mask is searched by identity, so it needs
    // the very readers passed here.
    if (attribute.isStandard && attribute.name === "deleted") deleted = request.readDeleted ? undefined : bytes;
    else if (mask.readers?.includes(reader)) blocks.push({ attribute, bytes });
  }
  const chosen = choosePoints(tile, positions, request, deleted);
  const pick = chosen && ((block: AttributeBlock) => pickValues(block, chosen));
  const all = pick ? blocks.map(pick) : blocks;
  const isColor = ({ attribute: { name, isStandard } }: AttributeBlock) => isStandard && name === "color";
  return new PointDataRaw(
    tile,
    chosen?.length ?? pointCount,
    request.readGeometry ? pickPositions(positions, chosen) : new Uint16Array(),
    all.find(isColor)?.bytes,
    all.filter((block) => !isColor(block)),
  );
}

/** Returns the indices of the points to read, without those that were deleted; `undefined` for all. */
function choosePoints(
  tile: TileIndex,
  positions: Uint16Array,
  { thinning, areaFilter }: ReadRequest,
  deleted: Uint8Array | undefined,
): Uint32Array | undefined {
  if (thinning <= 0 && !areaFilter && !deleted) return undefined;
  const area = areaFilter && quantize(areaFilter, tile.location.bounds);
  const chosen = new Uint32Array(tile.pointCount);
  let count = 0;
  // Thinning is how many points are skipped after each: 3 visits 0, 4, 8. A visited point that is
  // deleted or outside isn't replaced by a neighbour.
  for (let i = 0; i < tile.pointCount; i += 1 + Math.max(0, thinning)) {
    // Point 10 has its flag in bit 2 of byte 1.
    if (deleted && (deleted[i >> 3] >> (i & 7)) & 1) continue;
    if (area?.some(([low, high], axis) => positions[3 * i + axis] < low || positions[3 * i + axis] > high)) continue;
    chosen[count++] = i;
  }
  return chosen.subarray(0, count);
}

/** Returns the lowest and the highest number along each axis that a box has in a tile. */
function quantize(area: Bounds, { low, high }: Bounds): [number, number][] {
  return (["x", "y", "z"] as const).map((axis) => {
    const scale = high[axis] > low[axis] ? 65535 / (high[axis] - low[axis]) : 0;
    // A flat axis has no scale. The area either takes in its one coordinate and lets all numbers
    // pass, or gets 1 to 0, a range that no number meets.
    if (scale === 0) return area.low[axis] <= low[axis] && area.high[axis] >= low[axis] ? [0, 65535] : [1, 0];
    // On an axis from 100 to 200, an area from 125 to 150 gives 16383.75 to 32767.5. The limits
    // are only compared, so they need no rounding and may lie outside 0 to 65535.
    return [(area.low[axis] - low[axis]) * scale, (area.high[axis] - low[axis]) * scale];
  });
}

function pickPositions(positions: Uint16Array<ArrayBuffer>, chosen: Uint32Array | undefined): Uint16Array<ArrayBuffer> {
  if (!chosen) return positions;
  const picked = new Uint16Array(3 * chosen.length);
  for (let i = 0; i < chosen.length; i++) {
    for (let axis = 0; axis < 3; axis++) picked[3 * i + axis] = positions[3 * chosen[i] + axis];
  }
  return picked;
}

function pickValues({ attribute, bytes }: AttributeBlock, chosen: Uint32Array): AttributeBlock {
  const picked = new Uint8Array(AttributeTypes.getByteSize(attribute.type, chosen.length));
  if (attribute.type === AttributeTypes.TYPE_BOOLEAN) {
    // Bits are packed anew: if the tenth chosen point is 20, bit 4 of byte 2 goes to bit 1 of byte
    // 1.
    for (const [i, index] of chosen.entries()) picked[i >> 3] |= ((bytes[index >> 3] >> (index & 7)) & 1) << (i & 7);
  } else {
    const size = AttributeTypes.getByteSize(attribute.type, 1);
    for (const [i, index] of chosen.entries()) picked.set(bytes.subarray(index * size, (index + 1) * size), i * size);
  }
  return { attribute, bytes: picked };
}
