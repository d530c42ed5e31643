import type { GlContext } from "./GlContext.ts";

/**
 * Waits until the graphics card has drawn all that it was given. The page goes on meanwhile. Resolves to whether it was drawn:
 * not when the context was lost.
 * @param pollInterval how often to check, in milliseconds
 */
export async function waitUntilDrawn({ gl }: GlContext, pollInterval: number): Promise<boolean> {
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
  gl.flush();
  if (!fence) return false;
  try {
    let status: GLenum = gl.TIMEOUT_EXPIRED;
    while (status === gl.TIMEOUT_EXPIRED) {
      await new Promise((resolve) => setTimeout(resolve, pollInterval));
      status = gl.isContextLost() ? gl.WAIT_FAILED : gl.clientWaitSync(fence, 0, 0);
    }
    return status !== gl.WAIT_FAILED;
  } finally {
    gl.deleteSync(fence);
  }
}
