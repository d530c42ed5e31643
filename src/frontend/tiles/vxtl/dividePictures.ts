import type { RenderTexture } from "#common/render/RenderTexture.ts";
import type { VxtlGraphicsContext } from "./decodeVxtlGraphics.ts";
import { splitByVertices } from "./splitPrimitive.ts";
import type { VxtlMeshPrimitive } from "./VxtlDocument.ts";

/** Pictures that can be drawn together. */
export interface PicturesOfTexture {
  readonly primitive: VxtlMeshPrimitive;
  /** Absent for pictures that couldn't be loaded. */
  readonly texture: RenderTexture | undefined;
}

/** Divides a surface with several pictures by the textures that these are in. Most often, one texture has them all. */
export function dividePictures(
  primitive: VxtlMeshPrimitive,
  { system, textures, varnix }: Pick<VxtlGraphicsContext, "system" | "textures" | "varnix">,
): PicturesOfTexture[] {
  const { vertices, displayParams } = primitive;
  const places = (displayParams.pictures ?? []).map(({ name }) => {
    const texture = textures.get(name);
    return texture && system.findTextureLayer(texture, varnix);
  });
  const used = [...new Set(places.map((place) => place?.texture))];
  const textureOfPicture = places.map((place) => used.indexOf(place?.texture));
  // A copy, as the pictures' numbers become those of layers. It lets go of the bytes of the whole tile, too.
  const data = vertices.data.slice();
  const view = new DataView(data.buffer);
  const layerAt = (vertex: number) => 4 * (vertices.numRgbaPerVertex * (vertex + 1) - 1);
  const groups = new Uint16Array(vertices.numVertices);
  for (let i = 0; i < vertices.numVertices; i++) {
    const picture = view.getUint16(layerAt(i), true);
    groups[i] = textureOfPicture[picture] ?? 0;
    view.setUint16(layerAt(i), places[picture]?.layer ?? 0, true);
  }
  const layered = { ...primitive, vertices: { ...vertices, data, hasLayers: true } };
  const parts = splitByVertices(layered, (vertex) => groups[vertex], system.maxTextureSize);
  return Array.from(parts, ([group, part]) => ({ primitive: part, texture: used[group] }));
}
