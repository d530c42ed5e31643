import type { IDisposable } from "#core/disposal/dispose.ts";
import { ClipTexture } from "#frontend/webgl/draw/ClipTexture.ts";
import type { ClipVolume } from "#frontend/webgl/draw/ClipVolume.ts";
import { type DrawParams, type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import type { FeatureLookup } from "#frontend/webgl/draw/FeatureLookup.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { DrawCommand } from "#frontend/webgl/graphics/RenderCommands.ts";
import type { DrawProgram, Techniques } from "#frontend/webgl/shaders/Techniques.ts";

/** What differs between the draws of a list. */
export interface DrawOptions {
  readonly alphaTest?: 0 | 1 | 2;
  /** Whether programs always read how features are drawn. */
  readonly needsFeatures?: boolean;
  /** Returns what is added to the index of the command's features when they are picked. */
  readonly getBatchBase?: (command: DrawCommand) => number;
}

/** Draws lists of commands for one target. */
export class CommandDrawer implements IDisposable {
  private readonly context: GlContext;
  private readonly techniques: Techniques;
  /** The lookups of this target's batches are kept under this key. */
  private readonly target: object;
  private readonly clipTextures = new Map<readonly ClipVolume[], ClipTexture>();

  constructor(context: GlContext, techniques: Techniques, target: object) {
    this.context = context;
    this.techniques = techniques;
    this.target = target;
  }

  /** Draws the commands in their order, into the frame buffer that is bound. */
  draw(commands: Iterable<DrawCommand>, frame: FrameParams, options: DrawOptions = {}): void {
    const { gl } = this.context;
    let program: DrawProgram | undefined;
    let isUsable = false;
    for (const command of commands) {
      const lookup = command.batch?.getLookup(this.target);
      const draw: DrawParams = {
        frame,
        command,
        lookup: lookup && (options.needsFeatures || lookup.anyOverridden) ? lookup : undefined,
        clip: this.getClip(command, frame),
        alphaTest: options.alphaTest ?? 0,
        batchBase: options.getBatchBase?.(command) ?? 0,
      };
      const next = this.techniques.findProgram(draw);
      if (next !== program) {
        program = next;
        isUsable = program.use(frame);
      }
      if (!isUsable) continue;
      program.bindDraw(draw);
      command.primitive.draw(gl);
    }
    gl.bindVertexArray(null);
  }

  getLookup(command: DrawCommand): FeatureLookup | undefined {
    return command.batch?.getLookup(this.target);
  }

  /** Forgets the clips of earlier scenes. */
  releaseClips(): void {
    for (const texture of this.clipTextures.values()) texture.dispose();
    this.clipTextures.clear();
  }

  dispose(): void {
    this.releaseClips();
  }

  private getClip({ branch }: DrawCommand, frame: FrameParams): ClipTexture | undefined {
    const { clips } = branch;
    if (clips.length === 0 || frame.output === ProgramOutput.Depth) return undefined;
    let texture = this.clipTextures.get(clips);
    if (!texture) {
      texture = new ClipTexture(this.context, clips);
      this.clipTextures.set(clips, texture);
    }
    texture.update(frame.camera);
    return texture;
  }
}
