import type { GlContext } from "./GlContext.ts";

/** In milliseconds. */
const pollInterval = 1;

/**
 * Reads pixels of four unsigned integers from the frame buffer that is bound, once the graphics card has drawn them.
 * The page goes on meanwhile. Resolves to whether they were read: not after the context was lost.
 */
export async function readWordsLater(
  { gl }: GlContext,
  x: number,
  y: number,
  width: number,
  height: number,
  words: Uint32Array<ArrayBuffer>,
): Promise<boolean> {
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.bufferData(gl.PIXEL_PACK_BUFFER, words.byteLength, gl.STREAM_READ);
  gl.readPixels(x, y, width, height, gl.RGBA_INTEGER, gl.UNSIGNED_INT, 0);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
  gl.flush();
  try {
    if (!fence) return false;
    let status: GLenum = gl.TIMEOUT_EXPIRED;
    while (status === gl.TIMEOUT_EXPIRED) {
      await new Promise((resolve) => setTimeout(resolve, pollInterval));
      status = gl.isContextLost() ? gl.WAIT_FAILED : gl.clientWaitSync(fence, 0, 0);
    }
    if (status === gl.WAIT_FAILED) return false;
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
    gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, words);
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
    return true;
  } finally {
    gl.deleteSync(fence);
    gl.deleteBuffer(buffer);
  }
}
