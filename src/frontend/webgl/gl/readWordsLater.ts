import type { GlContext } from "./GlContext.ts";
import { waitUntilDrawn } from "./waitUntilDrawn.ts";

/** In milliseconds. */
const pollInterval = 1;

/**
 * Reads pixels of four unsigned integers from the frame buffer that is bound, once the graphics card has drawn them.
 * The page goes on meanwhile. Resolves to whether they were read: not after the context was lost.
 */
export async function readWordsLater(
  context: GlContext,
  x: number,
  y: number,
  width: number,
  height: number,
  words: Uint32Array<ArrayBuffer>,
): Promise<boolean> {
  const { gl } = context;
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.bufferData(gl.PIXEL_PACK_BUFFER, words.byteLength, gl.STREAM_READ);
  gl.readPixels(x, y, width, height, gl.RGBA_INTEGER, gl.UNSIGNED_INT, 0);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
  try {
    if (!(await waitUntilDrawn(context, pollInterval))) return false;
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
    gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, words);
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
    return true;
  } finally {
    gl.deleteBuffer(buffer);
  }
}
