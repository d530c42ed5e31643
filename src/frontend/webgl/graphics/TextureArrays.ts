import type { IDisposable } from "#core/disposal/dispose.ts";
import type { TextureLayer } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { ImageArray, ImageTexture } from "#frontend/webgl/gl/TextureHandle.ts";
import { Texture } from "./Texture.ts";

/** The largest array. It is sent again when it grows, and its smaller versions are made again with each new image. */
const maxTexels = 2 ** 21;
/** Larger images stay alone: of these, a surface seldom shows many. */
const minLayers = 4;
/** Each device takes this many. */
const layerLimit = 256;

/** Puts the images of a connection together, those of one size into one texture, so that one draw can show them all. */
export class TextureArrays implements IDisposable {
  private readonly context: GlContext;
  private readonly layers = new Map<Texture, TextureLayer>();
  private readonly arrays = new Set<Texture>();
  /** Arrays with room for more images, keyed by what their images have in common. */
  private readonly openArrays = new Map<string, Texture<ImageArray>>();

  constructor(context: GlContext) {
    this.context = context;
  }

  /** Returns where the image of a texture is: in the texture itself, if it stays alone. */
  findLayer(texture: Texture): TextureLayer {
    let layer = this.layers.get(texture);
    if (!layer) {
      layer = this.addLayer(texture);
      this.layers.set(texture, layer);
    }
    return layer;
  }

  private addLayer(texture: Texture): TextureLayer {
    const { handle, type, transparency } = texture;
    const { width, height } = handle;
    const maxLayers = Math.min(Math.floor(maxTexels / (width * height)), layerLimit);
    if (!(handle instanceof ImageTexture) || maxLayers < minLayers) return { texture, layer: 0 };
    const key = `${width} ${height} ${type} ${transparency}`;
    let array = this.openArrays.get(key);
    if (!array || array.handle.numLayers >= maxLayers) {
      const images = new ImageArray(this.context, width, height, handle.repeats, maxLayers);
      array = new Texture(images, { type, transparency, hasOwner: true });
      this.openArrays.set(key, array);
      this.arrays.add(array);
    }
    return { texture: array, layer: array.handle.add(handle.source) };
  }

  dispose(): void {
    for (const array of this.arrays) array.dispose();
    this.arrays.clear();
    this.openArrays.clear();
    this.layers.clear();
  }
}
