import { computeDimensions } from "#common/render/computeDimensions.ts";
import type { AuxChannelTable } from "#common/render/table/AuxChannelTable.ts";
import type { VertexTable } from "#common/render/table/VertexTable.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { findAttribute } from "#frontend/webgl/gl/attributes.ts";
import { type BufferAttribute, GpuBuffer } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { AuxLookup } from "./AuxLookup.ts";

/** This many colours have room in uniforms. */
export const maxFewColors = 64;

/**
 * Vertices on the graphics card, shared by the surface of a mesh and its edges. Surfaces go through them one after the
 * other: they read them from a buffer, which is faster. Edges and lines look them up in a texture.
 */
export class VertexLookup {
  /** Without colours, see `packVertices`. Its data may be on the graphics card only. */
  table: VertexTable;
  /** The colours of the vertices, if they have different ones. */
  readonly palette: Palette | undefined;
  /** The same colours as numbers from 0 to 1, or the one colour, if they are few. */
  readonly fewColors: Float32Array | undefined;
  readonly texture: DataTexture;
  /** For meshes that are animated. */
  readonly aux: AuxLookup | undefined;
  /** For surfaces. */
  readonly attributes: readonly BufferAttribute[];
  private readonly buffer: GpuBuffer;

  constructor(context: GlContext, table: VertexTable, auxChannels?: AuxChannelTable) {
    const hasColors = !table.uniformColor && table.data.length > 0;
    this.palette = hasColors ? new Palette(context, table) : undefined;
    this.fewColors = this.palette ? this.palette.fewColors : toNumbers(table.uniformColor);
    this.table = this.palette ? packVertices(table, this.palette, context.capabilities.maxTextureSize) : table;
    this.aux = auxChannels && new AuxLookup(context, auxChannels);
    const buffer = new GpuBuffer(context, this.table.data);
    const { width, height } = this.table;
    this.texture = new DataTexture(context, width, height, () => buffer.read(), texelFormats.rgba8ui);
    this.buffer = buffer;
    this.attributes = getAttributes(context.gl, this.table, buffer);
  }

  /** Keeps the vertices on the graphics card only. */
  forgetSources(): void {
    if (!this.buffer.isUploaded) return;
    this.buffer.forgetSource();
    this.table = { ...this.table, data: new Uint8Array() };
  }

  /** Whether the corners of each triangle have the same normal. Ask before `forgetSources`. */
  hasFacets(indices: Uint16Array | Uint32Array): boolean {
    const { data, numRgbaPerVertex, qParams, uniformColor } = this.table;
    const { buffer, byteOffset, length } = data.byteOffset % 4 === 0 ? data : data.slice();
    const values = new Uint16Array(buffer, byteOffset, length >> 1);
    const stride = 2 * numRgbaPerVertex;
    const normalAt = getNormalOffset(qParams !== undefined, uniformColor !== undefined) / 2;
    for (let i = 0; i < indices.length; i += 3) {
      const normal = values[stride * indices[i] + normalAt];
      if (values[stride * indices[i + 1] + normalAt] !== normal) return false;
      if (values[stride * indices[i + 2] + normalAt] !== normal) return false;
    }
    return true;
  }

  /** What is on the graphics card. */
  get bytesUsed(): number {
    return [this.buffer, this.texture].reduce(
      (sum, { isUploaded, bytesUsed }) => sum + (isUploaded ? bytesUsed : 0),
      0,
    );
  }

  dispose(): void {
    this.texture.dispose();
    this.palette?.texture.dispose();
    this.aux?.texture.dispose();
    this.buffer.dispose();
  }

  /** The box of the quantized positions, or of the positions themselves. */
  computeRange(): Range3d {
    const { qParams, numVertices, numRgbaPerVertex } = this.table;
    if (qParams) {
      const { origin, scale } = qParams;
      const end = (from: number, by: number) => (by === 0 ? from : from + 0xffff / by);
      const high = { x: end(origin.x, scale.x), y: end(origin.y, scale.y), z: end(origin.z, scale.z) };
      return Range3d.create(origin, high);
    }
    const range = Range3d.createNull();
    const data = this.buffer.read();
    const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
    for (let i = 0, at = 0; i < numVertices; i++, at += numRgbaPerVertex * 4) {
      range.extendXYZ(view.getFloat32(at, true), view.getFloat32(at + 4, true), view.getFloat32(at + 8, true));
    }
    return range;
  }
}

/** Returns where the normal of a vertex is among its bytes, if it has one. */
function getNormalOffset(isQuantized: boolean, hasOneColor: boolean): number {
  if (isQuantized) return 6;
  return hasOneColor ? 20 : 16;
}

/** Returns the attributes of surfaces: the places of `VertexTable`, as the numbers that they are. */
function getAttributes(
  gl: WebGL2RenderingContext,
  { numRgbaPerVertex, qParams, uvParams, hasLayers, uniformColor }: VertexTable,
  buffer: GpuBuffer,
): BufferAttribute[] {
  const shared = { buffer, stride: numRgbaPerVertex * 4 };
  const normalAt = getNormalOffset(qParams !== undefined, uniformColor !== undefined);
  const { UNSIGNED_BYTE, UNSIGNED_SHORT, UNSIGNED_INT } = gl;
  const attributes: BufferAttribute[] = [
    {
      ...shared,
      location: findAttribute("a_position"),
      components: 3,
      type: UNSIGNED_INT,
      isInteger: true,
      offset: 0,
    },
    {
      ...shared,
      location: findAttribute("a_vertexFeature"),
      components: 1,
      type: UNSIGNED_INT,
      isInteger: true,
      offset: qParams ? 8 : 12,
    },
  ];
  // Surfaces without normals may end before the place of these.
  if (normalAt + 2 <= shared.stride) {
    attributes.push({
      ...shared,
      location: findAttribute("a_normal"),
      components: 2,
      type: UNSIGNED_BYTE,
      offset: normalAt,
    });
  }
  if (uvParams) {
    const location = findAttribute("a_uv");
    attributes.push({ ...shared, location, components: 2, type: UNSIGNED_SHORT, offset: qParams ? 12 : 16 });
  }
  if (hasLayers) {
    const location = findAttribute("a_layer");
    const offset = shared.stride - 4;
    attributes.push({ ...shared, location, components: 1, type: UNSIGNED_SHORT, isInteger: true, offset });
  }
  return attributes;
}

/** In texels. Shaders know it. */
const paletteWidth = 1024;
/** The highest ones of the number that holds the index of a feature, see `VertexTable`. */
const rankBits = 5;

/**
 * The colours of a mesh's vertices: red, green, blue and alpha, not premultiplied. Each vertex has the index of its feature,
 * that of its colour and its rank in one number.
 */
class Palette {
  readonly texture: DataTexture;
  /** How many bits the index of a feature takes, from the lowest one on. */
  readonly featureBits: number;
  /** The index of each colour of the vertex table. */
  readonly indices: Uint16Array;
  readonly fewColors: Float32Array | undefined;

  constructor(context: GlContext, table: VertexTable) {
    const { data, numVertices, numRgbaPerVertex } = table;
    const all = unmultiplyAlphas(data.slice(numVertices * numRgbaPerVertex * 4));
    const numBits = Math.clz32(findLastFeature(table)) - rankBits;
    this.featureBits = 32 - rankBits - numBits;
    let lostBits = 0;
    let distinct = findDistinctColors(all, lostBits);
    // This many features and colours share no number: then similar colours are drawn as one.
    while (distinct.colors.length > 2 ** numBits) distinct = findDistinctColors(all, ++lostBits);
    const { colors, indices } = distinct;
    this.indices = indices;
    const width = Math.min(colors.length, paletteWidth);
    const texels = new Uint32Array(width * Math.ceil(colors.length / width));
    texels.set(colors);
    const bytes = new Uint8Array(texels.buffer);
    this.texture = new DataTexture(context, width, texels.length / width, bytes, texelFormats.rgba8ui);
    if (colors.length <= maxFewColors) this.fewColors = Float32Array.from(bytes, (value) => value / 255);
  }
}

function toNumbers(color: ColorDef | undefined): Float32Array | undefined {
  if (!color) return undefined;
  const { r, g, b, t } = color.colors;
  return Float32Array.of(r / 255, g / 255, b / 255, 1 - t / 255);
}

function findLastFeature({ data, numVertices, numRgbaPerVertex, qParams }: VertexTable): number {
  let last = 0;
  const end = numVertices * numRgbaPerVertex * 4;
  for (let at = qParams ? 8 : 12; at < end; at += numRgbaPerVertex * 4)
    last = Math.max(last, data[at] | (data[at + 1] << 8) | (data[at + 2] << 16));
  return last;
}

/** Returns each colour once, and where each of the given ones is among them. `lostBits` of each byte make no difference. */
function findDistinctColors(all: Uint32Array, lostBits: number): { colors: Uint32Array; indices: Uint16Array } {
  const lost = (2 ** lostBits - 1) * 0x01010101;
  const found = new Map<number, number>();
  const indices = Uint16Array.from(all, (color) => {
    const kept = (color | lost) >>> 0;
    const index = found.get(kept) ?? found.size;
    found.set(kept, index);
    return index;
  });
  return { colors: Uint32Array.from(found.keys()), indices };
}

/**
 * Puts the index of each vertex's colour beside that of its feature. The normal lies beside the last coordinate, or behind
 * the feature where positions aren't quantized.
 */
function packVertices(table: VertexTable, { featureBits, indices }: Palette, maxDimension: number): VertexTable {
  const { data, numVertices, numRgbaPerVertex, qParams } = table;
  const stride = qParams ? 3 : 5;
  const { width, height } = computeDimensions(numVertices, stride, 0, maxDimension);
  const texels = new Uint32Array(width * height);
  const { buffer, byteOffset } = data.byteOffset % 4 === 0 ? data : data.slice();
  const source = new Uint32Array(buffer, byteOffset, data.length >> 2);
  const end = numVertices * numRgbaPerVertex;
  if (qParams) {
    const hasNormals = numRgbaPerVertex > 3;
    for (let from = 0, to = 0; from < end; from += numRgbaPerVertex, to += 3) {
      const zAndColor = source[from + 1];
      texels[to] = source[from];
      texels[to + 1] = (zAndColor & 0xffff) | (hasNormals ? source[from + 3] << 16 : 0);
      texels[to + 2] = source[from + 2] | (indices[zAndColor >>> 16] << featureBits);
    }
  } else {
    for (let from = 0; from < end; from += 5) {
      const colorAndNormal = source[from + 4];
      for (let i = from; i < from + 3; i++) texels[i] = source[i];
      texels[from + 3] = source[from + 3] | (indices[colorAndNormal & 0xffff] << featureBits);
      texels[from + 4] = colorAndNormal >>> 16;
    }
  }
  return { ...table, data: new Uint8Array(texels.buffer), width, height, numRgbaPerVertex: stride };
}

/** Changes premultiplied colours to plain ones, and returns them as one number each. */
function unmultiplyAlphas(colors: Uint8Array<ArrayBuffer>): Uint32Array<ArrayBuffer> {
  for (let at = 0; at < colors.length; at += 4) {
    const alpha = colors[at + 3];
    const scale = alpha === 0 ? 0 : 255 / alpha;
    for (let i = at; i < at + 3; i++) colors[i] = colors[i] * scale + 0.5;
  }
  return new Uint32Array(colors.buffer, 0, colors.length >> 2);
}
