import { FrameBuffer, MultisampleBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { AttachmentTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { ScreenPrograms } from "./ScreenPrograms.ts";

/**
 * Returns from the middle of each pixel to where it has the depth that `FrameBuffer.blitTo` copies, in pixels. Renderers
 * differ in it, and none tells: one pixel is drawn and read, once for each number of samples. Changes what is bound, blending
 * and the use of depths.
 */
export function findDepthPlace(
  context: GlContext,
  programs: ScreenPrograms,
  samples: number,
): readonly [x: number, y: number] {
  const known = context.depthPlaces.get(samples);
  if (known) return known;
  const { gl, capabilities } = context;
  const depth = new AttachmentTexture(context, 1, 1, texelFormats.depth32f);
  const color = new AttachmentTexture(context, 1, 1, texelFormats.rgba8);
  const sampledDepth = new MultisampleBuffer(context, 1, 1, texelFormats.depth32f, samples);
  const sampled = new FrameBuffer(context, [], sampledDepth);
  const single = new FrameBuffer(context, [], depth);
  const output = new FrameBuffer(context, [color]);
  gl.disable(gl.BLEND);
  gl.depthMask(true);
  gl.depthFunc(gl.ALWAYS);
  const bytes = new Uint8Array(4);
  const measure = (isUpward: boolean) => {
    gl.enable(gl.DEPTH_TEST);
    sampled.bind();
    programs.draw("depthRamp", { isUpward });
    sampled.blitTo(single, gl.DEPTH_BUFFER_BIT);
    gl.disable(gl.DEPTH_TEST);
    output.bind();
    programs.draw("copy", { color: depth });
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
    const value = bytes[0] / 255;
    return (capabilities.clipControl ? value : 2 * value - 1) - 0.5;
  };
  const place = [measure(false), measure(true)] as const;
  gl.depthFunc(gl.GEQUAL);
  for (const resource of [sampled, single, output, sampledDepth, depth, color]) resource.dispose();
  if (!context.isLost) context.depthPlaces.set(samples, place);
  return place;
}
