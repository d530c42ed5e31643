import { RenderTextureType } from "#common/render/RenderTexture.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import { compareBooleans, compareNumbers, compareStrings } from "#core/collections/compare.ts";
import {
  type Gltf,
  GltfDataType,
  type GltfId,
  type GltfMaterial,
  type GltfSampler,
  GltfTechniqueState,
  GltfWrapMode,
  getGltfObject,
} from "./gltfSchema.ts";

export interface GltfLineStyle {
  /** In pixels. */
  readonly width?: number;
  readonly linePixels?: LinePixels;
}

export function isMaterialTransparent(glTF: Gltf, material: GltfMaterial): boolean {
  if (material.technique !== undefined) {
    const technique = getGltfObject(glTF.techniques, material.technique);
    return technique?.states?.enable?.includes(GltfTechniqueState.Blend) === true;
  }
  return material.alphaMode === "BLEND";
}

/** Returns the colour of a material, white if it has none. */
export function colorFromMaterial(material: GltfMaterial, isTransparent: boolean): ColorDef {
  const color = getScreenColor(material) ?? toScreenColor(getMaterialLight(material));
  const [red, green, blue, alpha = 1] = color.map((part) => Math.round(Math.min(1, Math.max(0, part)) * 255));
  return ColorDef.from(red, green, blue, isTransparent ? 255 - alpha : 0);
}

/** The colour of a material that gives it as it looks on a screen. */
export function getScreenColor({ values, extensions }: GltfMaterial): readonly number[] | undefined {
  return [values?.color, extensions?.KHR_techniques_webgl?.values?.u_color].find(isColor);
}

/** Returns how much light a material of version 2 reflects or emits, as red, green, blue and alpha from 0 to 1. */
export function getMaterialLight(material: GltfMaterial): readonly number[] {
  const {
    pbrMetallicRoughness: { baseColorFactor, baseColorTexture } = {},
    emissiveFactor,
    emissiveTexture,
  } = material;
  const [red, green, blue, alpha = 1] = isColor(baseColorFactor) ? baseColorFactor : whiteColor;
  const emitted = isColor(emissiveFactor) ? emissiveFactor : [0, 0, 0];
  if (baseColorTexture) return [red, green, blue, alpha];
  // A picture that shines is shown in place of the colour.
  if (emissiveTexture) return emitted.some((part) => part > 0) ? [...emitted.slice(0, 3), alpha] : whiteColor;
  return [...[red, green, blue].map((part, i) => Math.min(1, part + emitted[i])), alpha];
}

function toScreenColor([red, green, blue, alpha = 1]: readonly number[]): readonly number[] {
  return [toScreenBrightness(red), toScreenBrightness(green), toScreenBrightness(blue), alpha];
}

/** Half of the light is three quarters of a screen's brightness, by IEC 61966-2-1 (sRGB). */
export function toScreenBrightness(light: number): number {
  return light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
}

const whiteColor: readonly number[] = [1, 1, 1, 1];

function isColor(value: unknown): value is readonly number[] {
  return Array.isArray(value) && value.length >= 3 && value.every((part) => typeof part === "number");
}

/** Returns the texture that a material shows; `undefined` if it shows none. */
export function extractTextureId(glTF: Gltf, material: unknown): GltfId | undefined {
  if (typeof material !== "object" || material === null) return undefined;
  const { diffuse, values, extensions, pbrMetallicRoughness, emissiveTexture }: GltfMaterial = material;
  if (isGltfId(diffuse)) return diffuse;
  if (isGltfId(values?.tex)) return values.tex;
  return (
    findWebglTexture(glTF, extensions?.KHR_techniques_webgl) ??
    pbrMetallicRoughness?.baseColorTexture?.index ??
    emissiveTexture?.index
  );
}

/** How a material places its texture; `undefined` for one of version 1. */
const getTextureInfo = ({ pbrMetallicRoughness, emissiveTexture }: GltfMaterial) =>
  pbrMetallicRoughness?.baseColorTexture ?? emissiveTexture;

/** Returns the name of the attribute that places the texture of a material. */
export function getTexCoordName(material: GltfMaterial = {}): string {
  const info = getTextureInfo(material);
  return `TEXCOORD_${info?.extensions?.KHR_texture_transform?.texCoord ?? info?.texCoord ?? 0}`;
}

/** Moves texture coordinates to where a material wants them. Changes them in place. */
export function transformTexCoords(uvs: Float32Array, material: GltfMaterial): void {
  const transform = getTextureInfo(material)?.extensions?.KHR_texture_transform;
  if (!transform) return;
  const { offset: [x, y] = [0, 0], rotation = 0, scale: [scaleU, scaleV] = [1, 1] } = transform;
  const [cosine, sine] = [Math.cos(rotation), Math.sin(rotation)];
  for (let i = 0; i + 1 < uvs.length; i += 2) {
    const [u, v] = [uvs[i] * scaleU, uvs[i + 1] * scaleV];
    uvs[i] = cosine * u + sine * v + x;
    uvs[i + 1] = cosine * v - sine * u + y;
  }
}

function findWebglTexture(
  glTF: Gltf,
  own: NonNullable<GltfMaterial["extensions"]>["KHR_techniques_webgl"],
): GltfId | undefined {
  const technique = own?.values && glTF.extensions?.KHR_techniques_webgl?.techniques?.[own.technique ?? 0];
  for (const [name, { type }] of Object.entries(technique?.uniforms ?? {})) {
    if (type !== GltfDataType.Sampler2d) continue;
    const value = own?.values?.[name];
    const index = typeof value === "object" && value !== null && "index" in value ? value.index : undefined;
    return isGltfId(index) ? index : undefined;
  }
  return undefined;
}

function isGltfId(value: unknown): value is GltfId {
  return typeof value === "number" || typeof value === "string";
}

/** Returns how lines and edges of a material are drawn; `undefined` if it doesn't say. */
export function getMaterialLineStyle(material: GltfMaterial): GltfLineStyle | undefined {
  const style = material.extensions?.CORVANE_materials_line_style;
  if (!style) return undefined;
  const width = typeof style.width === "number" ? Math.max(1, Math.trunc(style.width)) : undefined;
  const linePixels = linePixelsFromGltfPattern(style.pattern);
  return width === undefined && linePixels === undefined ? undefined : { width, linePixels };
}

/** Returns the line pattern of a number. 16 bits are repeated; 0 is none. */
export function linePixelsFromGltfPattern(pattern: number | undefined): LinePixels | undefined {
  const bits = Math.trunc(pattern ?? 0) >>> 0;
  if (bits === 0) return undefined;
  // Any pattern can be drawn, not only those with a name.
  return (bits <= 0xffff ? ((bits << 16) | bits) >>> 0 : bits) as LinePixels;
}

/** A texture that doesn't repeat in one direction counts as a part of a picture. */
export function getTextureType(sampler: GltfSampler | undefined, defaultWrapMode: number): RenderTextureType {
  const isDefault = sampler?.wrapS === undefined && sampler?.wrapT === undefined;
  const [wrapS, wrapT] = isDefault ? [defaultWrapMode, defaultWrapMode] : [sampler?.wrapS, sampler?.wrapT];
  const isClamped = wrapS === GltfWrapMode.ClampToEdge || wrapT === GltfWrapMode.ClampToEdge;
  return isClamped ? RenderTextureType.TileSection : RenderTextureType.Normal;
}

/** A texture made for opaque or for translucent surfaces. */
export interface TextureKey {
  readonly id: GltfId;
  readonly isTransparent: boolean;
}

export function compareTextureKeys(lhs: TextureKey, rhs: TextureKey): number {
  const order = compareBooleans(lhs.isTransparent, rhs.isTransparent);
  if (order !== 0) return order;
  if (typeof lhs.id === "number" && typeof rhs.id === "number") return compareNumbers(lhs.id, rhs.id);
  return compareStrings(String(lhs.id), String(rhs.id));
}
