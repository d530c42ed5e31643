import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import type { ColorIndex } from "#common/render/ColorIndex.ts";
import { computeDimensions } from "#common/render/computeDimensions.ts";
import { type FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { QParams2d, QPoint2d } from "#common/render/QPoint2d.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** How whole numbers of 16 bits become coordinates: `origin + number / scale`; with scale 0, `origin`. */
export interface QuantizedSpace<T extends XAndY = XYAndZ> {
  readonly origin: T;
  readonly scale: T;
}

/**
 * The vertices of a primitive as the texels of a texture, then its colours. Render systems may pack them further.
 *
 * | texel | quantized | unquantized |
 * |---|---|---|
 * | 0 | x, y | x (32-bit float) |
 * | 1 | z; colour index, or the normal if there is one colour | y |
 * | 2 | feature index (3 bytes), rank (the 5 highest bits) | z |
 * | 3 | with a colour table: normal; textured: u, v | feature index, rank |
 * | 4 | | colour index, normal; textured: u, v |
 * | 5 | | the normal, if there is one colour |
 *
 * With `hasLayers`, one more texel follows: the layer of the texture that the vertex shows, 0.
 *
 * Numbers have 16 bits unless another size is given, the low byte first. Colours are premultiplied by their alpha. Of
 * surfaces that lie in one plane, the one with the lowest rank is seen. The rank of a line says how far it is from those that
 * run beside it, in half powers of two from a centimetre on; 0 for single ones.
 */
export interface VertexTable {
  readonly data: Uint8Array<ArrayBuffer>;
  /** In texels of 4 bytes. */
  readonly width: number;
  readonly height: number;
  readonly numVertices: number;
  readonly numRgbaPerVertex: number;
  /** Absent when the positions are 32-bit floats. */
  readonly qParams?: QuantizedSpace;
  /** Present when the vertices have texture coordinates. */
  readonly uvParams?: QuantizedSpace<XAndY>;
  /** Whether each vertex names a layer of its texture, which has several. */
  readonly hasLayers?: boolean;
  /** Absent when each vertex has a colour of its own. */
  readonly uniformColor?: ColorDef;
  /** Whether the colours are translucent: either all are, or none is. */
  readonly hasTranslucency: boolean;
  /** Whether the primitive belongs to no feature, to one, or to one for each vertex. */
  readonly featureIndexType: FeatureIndexType;
  /** The index of the one feature, if there is one. */
  readonly uniformFeatureId?: number;
}

/** What a vertex table is made of. */
export interface VertexTableArgs {
  readonly points: QPoint3dList | readonly XYAndZ[];
  /** One `OctEncodedNormal` for each point. */
  readonly normals?: ArrayLike<number>;
  /** Texture coordinates for each point. Only for one colour. */
  readonly uvs?: readonly XAndY[];
  /** The layer of the texture that each point shows, if that has several. */
  readonly layers?: ArrayLike<number>;
  readonly colors: ColorIndex;
  readonly features: FeatureIndex;
}

/** Texels that a vertex takes. */
export function countRgbaPerVertex(
  quantized: boolean,
  hasNormals: boolean,
  hasUvs: boolean,
  oneColor: boolean,
): number {
  if (quantized) return hasUvs || (hasNormals && !oneColor) ? 4 : 3;
  if (hasNormals && oneColor) return 6;
  return hasUvs || !oneColor ? 5 : 4;
}

/** Returns the largest number of vertices that a table of this width and height holds. Their indices have 24 bits. */
export function maxVerticesOfTable(maxDimension: number, numRgbaPerVertex: number, numColors: number): number {
  const width = maxDimension - (maxDimension % numRgbaPerVertex);
  return Math.min(Math.floor((width * maxDimension - numColors) / numRgbaPerVertex), 2 ** 24);
}

/**
 * Writes a vertex table.
 * @param maxDimension The largest width and height of a texture.
 * @returns `undefined` without points, or when they don't fit into a table, as the log says: see `divideMesh`.
 */
export function buildVertexTable(args: VertexTableArgs, maxDimension: number): VertexTable | undefined {
  const { points, normals, uvs, layers, colors, features } = args;
  const quantized = points instanceof QPoint3dList;
  const numVertices = points.length;
  const colorTable = colors.nonUniform;
  if (uvs && colorTable) throw new Error("A textured mesh has one colour");
  const numColors = colorTable ? colorTable.colors.length : 0;
  const numRgba = countRgbaPerVertex(quantized, !!normals, !!uvs, !colorTable) + (layers ? 1 : 0);
  const maxVertices = maxVerticesOfTable(maxDimension, numRgba, numColors);
  if (numVertices > maxVertices) {
    const message = `Something with ${numVertices} vertices isn't drawn: it may have ${maxVertices}`;
    Logger.logError(CommonLoggerCategory.Render, message);
  }
  if (numVertices === 0 || numVertices > maxVertices) return undefined;

  const { width, height } = computeDimensions(numVertices, numRgba, numColors, maxDimension);
  const data = new Uint8Array(width * height * 4);
  // In 16-bit words: all sizes are whole texels. The machines that run this are little-endian, as the table is.
  const words = new Uint16Array(data.buffer);
  const stride = numRgba * 2;

  if (quantized) {
    const coordinates = points.toTypedArray();
    for (let i = 0, from = 0, to = 0; i < numVertices; i++, from += 3, to += stride) {
      words[to] = coordinates[from];
      words[to + 1] = coordinates[from + 1];
      words[to + 2] = coordinates[from + 2];
    }
  } else {
    const floats = new Float32Array(data.buffer);
    for (let i = 0, to = 0; i < numVertices; i++, to += numRgba) {
      const { x, y, z } = points[i];
      floats[to] = x;
      floats[to + 1] = y;
      floats[to + 2] = z;
    }
  }

  const featureAt = quantized ? 4 : 6;
  if (features.type === FeatureIndexType.Uniform) {
    for (let i = 0, to = featureAt; i < numVertices; i++, to += stride) {
      words[to] = features.featureID & 0xffff;
      words[to + 1] = features.featureID >>> 16;
    }
  } else if (features.featureIDs) {
    const ids = features.featureIDs;
    for (let i = 0, to = featureAt; i < numVertices; i++, to += stride) {
      words[to] = ids[i] & 0xffff;
      words[to + 1] = ids[i] >>> 16;
    }
  }

  if (colorTable) {
    writeWords(words, quantized ? 3 : 8, stride, colorTable.indices, numVertices);
    writeColors(data, numVertices * numRgba * 4, colorTable.colors);
  }
  if (normals) writeWords(words, quantized ? (colorTable ? 6 : 3) : colorTable ? 9 : 10, stride, normals, numVertices);
  if (layers) writeWords(words, stride - 2, stride, layers, numVertices);
  const uvParams = uvs && QParams2d.fromRange(Range2d.createArray(uvs));
  if (uvs && uvParams) {
    const uv = new QPoint2d();
    for (let i = 0, to = quantized ? 6 : 8; i < numVertices; i++, to += stride) {
      QPoint2d.create(uvs[i], uvParams, uv);
      words[to] = uv.x;
      words[to + 1] = uv.y;
    }
  }

  return {
    data,
    width,
    height,
    numVertices,
    numRgbaPerVertex: numRgba,
    qParams: quantized ? points.params : undefined,
    uvParams,
    ...(layers && { hasLayers: true }),
    uniformColor: colors.uniform,
    hasTranslucency: colors.hasAlpha,
    featureIndexType: features.type,
    uniformFeatureId: features.type === FeatureIndexType.Uniform ? features.featureID : undefined,
  };
}

function writeWords(words: Uint16Array, first: number, stride: number, values: ArrayLike<number>, count: number): void {
  for (let i = 0, to = first; i < count; i++, to += stride) words[to] = values[i];
}

/** Writes `ColorDef.tbgr` numbers as red, green, blue and alpha, premultiplied. */
function writeColors(data: Uint8Array, at: number, colors: Uint32Array): void {
  for (const tbgr of colors) {
    const alpha = 255 - (tbgr >>> 24);
    data[at] = Math.round(((tbgr & 0xff) * alpha) / 255);
    data[at + 1] = Math.round((((tbgr >> 8) & 0xff) * alpha) / 255);
    data[at + 2] = Math.round((((tbgr >> 16) & 0xff) * alpha) / 255);
    data[at + 3] = alpha;
    at += 4;
  }
}
