import type { IDisposable } from "#core/disposal/dispose.ts";
import type { PixelBuffer } from "#frontend/render/Pixel.ts";
import type { ScreenSpaceEffectContext } from "#frontend/render/ScreenSpaceEffectBuilder.ts";
import { FrameBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { AttachmentTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { PixelRect } from "./PickBuffer.ts";
import type { ScreenPrograms } from "./ScreenPrograms.ts";
import type { Effect } from "./ScreenSpaceEffects.ts";

/** Pixels of a finished picture, and where they were before effects moved them. */
export interface MovedPixels {
  /** Holds all places that the pixels come from. */
  readonly source: PixelRect;
  /** Returns the pixels of the picture, from those of `source`. */
  toShown(sources: PixelBuffer): PixelBuffer;
}

/**
 * Finds out where effects take pixels from, so that people pick what they see: the effects move a picture whose colours
 * are the places of its pixels.
 */
export class PixelOrigins implements IDisposable {
  private readonly context: GlContext;
  private readonly programs: ScreenPrograms;
  /** The places as they are, then two to draw into by turns. */
  private readonly textures: readonly AttachmentTexture[];
  private readonly frameBuffers: readonly FrameBuffer[];
  /** The generation of the context in which the first texture was drawn. */
  private generation = 0;

  constructor(context: GlContext, programs: ScreenPrograms, width: number, height: number) {
    this.context = context;
    this.programs = programs;
    this.textures = [0, 1, 2].map(() => new AttachmentTexture(context, width, height, texelFormats.rgba32f));
    this.frameBuffers = this.textures.map((texture) => new FrameBuffer(context, [texture]));
  }

  /** `effects` all move pixels. Returns `undefined` when nothing of the rectangle lies in the picture. */
  find(rect: PixelRect, effects: readonly Effect[], context: ScreenSpaceEffectContext): MovedPixels | undefined {
    const { gl, generation } = this.context;
    const { width, height } = this.textures[0];
    const [left, top] = [rect.left, rect.top].map((value) => Math.max(0, Math.floor(value)));
    const columns = Math.min(width, Math.ceil(rect.right)) - left;
    const rows = Math.min(height, Math.ceil(rect.bottom)) - top;
    if (columns <= 0 || rows <= 0) return undefined;
    gl.disable(gl.BLEND);
    gl.disable(gl.DEPTH_TEST);
    if (this.generation !== generation) {
      this.frameBuffers[0].bind();
      this.programs.draw("pixelPlaces", {});
      this.generation = generation;
    }
    let drawn = 0;
    for (const { program } of effects) {
      const next = drawn === 1 ? 2 : 1;
      this.frameBuffers[next].bind();
      gl.bindVertexArray(null);
      if (!program.use({ picture: this.textures[drawn], context, isReadingPixels: true })) continue;
      gl.drawArrays(gl.TRIANGLES, 0, 3);
      drawn = next;
    }
    const places = new Float32Array(columns * rows * 4);
    this.frameBuffers[drawn].bind();
    gl.readPixels(left, height - top - rows, columns, rows, gl.RGBA, gl.FLOAT, places);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    const findPlace = (x: number, y: number) => {
      const at = ((rows - 1 - (Math.floor(y) - top)) * columns + Math.floor(x) - left) * 4;
      // Rows of WebGL go upwards. Effects may look beyond the border of the picture.
      return places[at + 3] > 0 ? { x: Math.floor(places[at]), y: height - 1 - Math.floor(places[at + 1]) } : undefined;
    };
    const source = { left: width, top: height, right: 0, bottom: 0, selector: rect.selector };
    for (let y = top; y < top + rows; y++) {
      for (let x = left; x < left + columns; x++) {
        const place = findPlace(x, y);
        if (!place) continue;
        source.left = Math.min(source.left, place.x);
        source.top = Math.min(source.top, place.y);
        source.right = Math.max(source.right, place.x + 1);
        source.bottom = Math.max(source.bottom, place.y + 1);
      }
    }
    return {
      source,
      toShown: (sources) => ({
        getPixel(x, y) {
          const isInside = x >= left && x < left + columns && y >= top && y < top + rows;
          const place = isInside ? findPlace(x, y) : undefined;
          return place ? sources.getPixel(place.x, place.y) : sources.getPixel(-1, -1);
        },
      }),
    };
  }

  dispose(): void {
    for (const resource of [...this.frameBuffers, ...this.textures]) resource.dispose();
  }
}
