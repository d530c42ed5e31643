/*
 * Counts, for each pixel of a view, the closed classifier bodies around the point shown there.
 * `update` first draws the depth of the geometry that volumes classify, then draws the bodies
 * against that depth and sums their faces into two float textures. Both steps share one depth
 * texture, which the second only tests. The result is kept until the commands, the camera or the
 * key of context generation and feature version changes.
 */
import type { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import { BatchType } from "#common/render/BatchType.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import {
  type Classification,
  ClassificationKind,
  type FrameParams,
  ProgramOutput,
} from "#frontend/webgl/draw/DrawParams.ts";
import { RenderPass } from "#frontend/webgl/draw/RenderPass.ts";
import { FrameBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { AttachmentTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import { isVolumeClassified, type RenderCommands } from "#frontend/webgl/graphics/RenderCommands.ts";
import { ClassifierFeatures } from "./ClassifierFeatures.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";

/**
 * Which closed bodies hold the points that a view shows. A point lies in a body when more of its backs than of its fronts
 * lie behind the point: adding the backs and subtracting the fronts leaves the bodies around it, however many there are.
 */
export class VolumeMap implements IDisposable, Classification {
  readonly kind = ClassificationKind.Volume;
  readonly color: AttachmentTexture;
  readonly marks: AttachmentTexture;
  readonly mask = undefined;
  readonly maskSettings = undefined;
  readonly eyeToMap = new Float32Array(16);
  readonly features: ClassifierFeatures;
  /**
   * The textures get this size once, in the constructor, so a view of another size needs another
   * map.
   */
  readonly width: number;
  readonly height: number;
  /**
   * Can be exchanged at any time: `inside` and `outside` read it anew at each access, and `update`
   * doesn't compare it itself.
   */
  classifier: SpatialClassifier;
  private readonly context: GlContext;
  private readonly drawer: CommandDrawer;
  private readonly depth: AttachmentTexture;
  private readonly depthBuffer: FrameBuffer;
  private readonly frameBuffer: FrameBuffer;
  private drawn: { readonly commands: RenderCommands; readonly camera: unknown; readonly key: string } | undefined;

  constructor(context: GlContext, drawer: CommandDrawer, width: number, height: number, classifier: SpatialClassifier) {
    this.context = context;
    this.drawer = drawer;
    this.width = width;
    this.height = height;
    this.classifier = classifier;
    this.features = new ClassifierFeatures(drawer);
    this.color = new AttachmentTexture(context, width, height, texelFormats.rgba32f);
    this.marks = new AttachmentTexture(context, width, height, texelFormats.rgba32f);
    this.depth = new AttachmentTexture(context, width, height, texelFormats.depth32f);
    this.depthBuffer = new FrameBuffer(context, [], this.depth);
    // The order of the textures fixes the indices used for clearing: 0 is `color`, 1 is `marks`.
    this.frameBuffer = new FrameBuffer(context, [this.color, this.marks], this.depth);
  }

  get inside() {
    return this.classifier.inside;
  }

  get outside() {
    return this.classifier.outside;
  }

  get bytesUsed(): number {
    return this.color.bytesUsed + this.marks.bytesUsed + this.depth.bytesUsed;
  }

  /** Draws the map unless the last one still holds. */
  update(commands: RenderCommands, frame: FrameParams): void {
    const { gl, generation } = this.context;
    const bodies = [...commands.batches].filter(({ batch }) => batch.features.type === BatchType.VolumeClassifier);
    const key = `${generation} ${this.features.getVersion(bodies)}`;
    const { drawn } = this;
    // Commands and camera are compared by identity, so a new camera object causes a redraw even if
    // it holds the same values.
    if (drawn?.commands === commands && drawn.camera === frame.camera && drawn.key === key) return;
    this.drawn = { commands, camera: frame.camera, key };
    this.features.collect(bodies);
    gl.disable(gl.BLEND);
    gl.enable(gl.DEPTH_TEST);
    // Has to come before the clearing below, as depth is only cleared while writing it is enabled.
    gl.depthMask(true);
    gl.depthFunc(gl.GEQUAL);
    this.depthBuffer.bind();
    // Greater depths are nearer here, so 0 is the farthest and any surface passes GEQUAL against
    // it.
    gl.clearBufferfv(gl.DEPTH, 0, [0]);
    // Both draws use the camera's own projection instead of the frame's, so that the depths they
    // compare come from the same matrix.
    const { projection } = frame.camera;
    const depthFrame = { ...frame, projection, output: ProgramOutput.Depth };
    for (const pass of [RenderPass.Opaque, RenderPass.PointCloud]) {
      this.drawer.draw(commands.getCommands(pass).filter(isVolumeClassified), depthFrame);
    }

    this.frameBuffer.bind();
    gl.clearBufferfv(gl.COLOR, 0, [0, 0, 0, 0]);
    gl.clearBufferfv(gl.COLOR, 1, [0, 0, 0, 0]);
    // Faces must not hide each other: every one behind the point has to count, so depth is tested
    // but not written.
    gl.depthMask(false);
    // LESS passes what lies behind the point. With backs as +1 and fronts as -1, a point inside
    // one body gets only the back, 1. A point before the body gets both, 0, and a point beyond it
    // gets neither, 0. Float textures can hold the negative sums that arise in between.
    gl.depthFunc(gl.LESS);
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ONE, gl.ONE);
    // Relies on `collect` having run above for these bodies, since the base of each batch is taken
    // from `features`.
    this.drawer.draw(
      commands.getCommands(RenderPass.VolumeClassifier),
      { ...frame, projection, output: ProgramOutput.Classifier, isVolume: true },
      { needsFeatures: true, getBatchBase: this.features.getBase },
    );
    // Only the comparison is put back. Blending stays on and depth writing off, so whatever draws
    // next has to set them.
    gl.depthFunc(gl.GEQUAL);
  }

  dispose(): void {
    this.depthBuffer.dispose();
    this.frameBuffer.dispose();
    for (const texture of [this.color, this.marks, this.depth]) texture.dispose();
  }
}
