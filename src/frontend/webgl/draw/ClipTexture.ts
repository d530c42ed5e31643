import type { IDisposable } from "#core/disposal/dispose.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Camera } from "./Camera.ts";
import type { ClipVolume } from "./ClipVolume.ts";

/** Several clips as a texture that shaders read: a row of planes in eye coordinates. */
export class ClipTexture implements IDisposable {
  readonly clips: readonly ClipVolume[];
  readonly numRows: number;
  readonly texture: DataTexture;
  private readonly rows: Float32Array;
  private camera?: Camera;

  constructor(context: GlContext, clips: readonly ClipVolume[]) {
    this.clips = clips;
    this.numRows = clips.reduce((sum, clip) => sum + clip.numRows, 0);
    this.rows = new Float32Array(this.numRows * 4);
    this.texture = new DataTexture(context, 1, this.numRows, this.rows, texelFormats.rgba32f);
  }

  /** Moves the planes with the camera. Does nothing while that stays. */
  update(camera: Camera): void {
    if (this.camera === camera) return;
    this.camera = camera;
    let at = 0;
    for (const clip of this.clips) at = clip.writeRows(camera, this.rows, at);
    this.texture.invalidate();
  }

  dispose(): void {
    this.texture.dispose();
  }
}
