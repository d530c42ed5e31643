import { QParams3d } from "#common/render/QPoint3d.ts";
import type { ByteStream } from "#core/bytes/ByteStream.ts";

interface ByteOffset {
  readonly byteOffset: number;
}

/** The feature table of a point cloud tile, by the names of its format. */
export interface PntsFeatureTable {
  readonly POINTS_LENGTH: number;
  readonly POSITION?: ByteOffset;
  readonly POSITION_QUANTIZED?: ByteOffset;
  readonly QUANTIZED_VOLUME_OFFSET?: readonly number[];
  readonly QUANTIZED_VOLUME_SCALE?: readonly number[];
  readonly RTC_CENTER?: readonly number[];
  readonly RGB?: ByteOffset;
  readonly RGBA?: ByteOffset;
  readonly RGB565?: ByteOffset;
  /** For all points. */
  readonly CONSTANT_RGBA?: readonly number[];
}

export interface PntsPoints {
  /** What the numbers in `points` mean. */
  readonly params: QParams3d;
  /** Three for each point. */
  readonly points: Uint16Array | Float32Array;
  /** Red, green and blue for each point. */
  readonly colors: Uint8Array | undefined;
}

/**
 * Reads the points of a point cloud tile, in place where that can be.
 * @param dataOffset Where the binary part of the feature table begins in the stream.
 * @returns `undefined` if the tile is cut short.
 */
export function readPnts(stream: ByteStream, dataOffset: number, table: PntsFeatureTable): PntsPoints | undefined {
  const count = table.POINTS_LENGTH * 3;
  const center = table.RTC_CENTER ?? [0, 0, 0];
  const { POSITION_QUANTIZED: quantized, POSITION: position } = table;
  if (quantized) {
    const bytes = readBytes(stream, dataOffset + quantized.byteOffset, count * 2, 2);
    if (!bytes) return undefined;
    const offset = table.QUANTIZED_VOLUME_OFFSET ?? [0, 0, 0];
    const scale = (table.QUANTIZED_VOLUME_SCALE ?? [0, 0, 0]).map((extent) => (extent === 0 ? 0 : 65535 / extent));
    const params = QParams3d.fromOriginAndScale(toPoint(offset.map((value, i) => value + center[i])), toPoint(scale));
    const colors = readPntsColors(stream, dataOffset, table) ?? repeatColor(table);
    return { params, points: new Uint16Array(bytes.buffer, bytes.byteOffset, count), colors };
  }
  const bytes = position && readBytes(stream, dataOffset + position.byteOffset, count * 4, 4);
  if (!bytes) return undefined;
  const params = QParams3d.fromOriginAndScale(toPoint(center), toPoint([1, 1, 1]));
  const colors = readPntsColors(stream, dataOffset, table) ?? repeatColor(table);
  return { params, points: new Float32Array(bytes.buffer, bytes.byteOffset, count), colors };
}

/** Reads the colours of a point cloud tile; `undefined` if it has none. */
export function readPntsColors(
  stream: ByteStream,
  dataOffset: number,
  { POINTS_LENGTH: count, RGB, RGBA, RGB565 }: PntsFeatureTable,
): Uint8Array | undefined {
  if (RGB) return readBytes(stream, dataOffset + RGB.byteOffset, count * 3);
  const bytes = RGBA
    ? readBytes(stream, dataOffset + RGBA.byteOffset, count * 4)
    : RGB565 && readBytes(stream, dataOffset + RGB565.byteOffset, count * 2);
  // The count may be wrong: memory is taken only for what is there.
  if (!bytes) return undefined;
  const colors = new Uint8Array(count * 3);
  if (RGBA) {
    for (let i = 0; i < count; i++) for (let k = 0; k < 3; k++) colors[i * 3 + k] = bytes[i * 4 + k];
    return colors;
  }
  for (let i = 0; i < count; i++) {
    const word = bytes[i * 2] | (bytes[i * 2 + 1] << 8);
    // Five and six bits, spread over the range of a byte.
    colors[i * 3] = Math.round(((word >> 11) * 255) / 31);
    colors[i * 3 + 1] = Math.round((((word >> 5) & 63) * 255) / 63);
    colors[i * 3 + 2] = Math.round(((word & 31) * 255) / 31);
  }
  return colors;
}

function repeatColor({ POINTS_LENGTH: count, CONSTANT_RGBA: color }: PntsFeatureTable): Uint8Array | undefined {
  if (!color || color.length < 3) return undefined;
  const colors = new Uint8Array(count * 3);
  for (let i = 0; i < colors.length; i++) colors[i] = color[i % 3];
  return colors;
}

function readBytes(stream: ByteStream, offset: number, length: number, alignment = 1): Uint8Array | undefined {
  if (!(offset >= 0) || offset + length > stream.length) return undefined;
  const position = stream.curPos;
  stream.curPos = offset;
  const bytes = stream.nextBytes(length);
  stream.curPos = position;
  return bytes.byteOffset % alignment === 0 ? bytes : bytes.slice();
}

function toPoint([x, y, z]: readonly number[]): { x: number; y: number; z: number } {
  return { x, y, z };
}
