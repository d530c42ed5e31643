/*
 * Renders the elements of a classifier into square textures through a camera of its own, and
 * provides the matrix that leads from eye coordinates into them. Each update cuts the range of the
 * commands to the view, writes the matrix anew, and keeps the textures as long as the commands and
 * a key of area and feature looks stay the same. Drawing goes back through the CommandDrawer that
 * owns the map, with feature numbers from ClassifierFeatures.
 */
import { SpatialClassifierInsideDisplay, SpatialClassifierOutsideDisplay } from "#common/display/SpatialClassifiers.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Camera, writeEyeToMap } from "#frontend/webgl/draw/Camera.ts";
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
import type { PlanarClassifier } from "#frontend/webgl/graphics/PlanarClassifier.ts";
import type { ClassifierCommands, RenderCommands } from "#frontend/webgl/graphics/RenderCommands.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { ClassifierFeatures } from "./ClassifierFeatures.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";

/**
 * The order counts, since later passes are drawn over earlier ones. findRange measures these same
 * passes, so the map covers what is drawn.
 */
const passes = [RenderPass.Layers, RenderPass.Opaque, RenderPass.Translucent, RenderPass.Linear];

/** The elements of a planar classifier, its mask or its image as they are seen from above. */
export class ClassifierMap implements IDisposable, Classification {
  readonly kind: ClassificationKind;
  readonly color: AttachmentTexture;
  readonly marks: AttachmentTexture;
  readonly eyeToMap = new Float32Array(16);
  readonly features: ClassifierFeatures;
  mask: AttachmentTexture | undefined;
  private readonly context: GlContext;
  private readonly drawer: CommandDrawer;
  private readonly classifier: PlanarClassifier;
  private readonly depth: AttachmentTexture;
  private readonly frameBuffer: FrameBuffer;
  private readonly maskTexture: AttachmentTexture;
  private readonly maskBuffer: FrameBuffer;
  private drawn: { readonly commands: ClassifierCommands; readonly key: string } | undefined;

  constructor(context: GlContext, drawer: CommandDrawer, classifier: PlanarClassifier) {
    this.context = context;
    this.drawer = drawer;
    this.classifier = classifier;
    this.features = new ClassifierFeatures(drawer);
    this.kind = classifier.isDrape ? ClassificationKind.Drape : ClassificationKind.Planar;
    const size = context.capabilities.isSoftware ? 1024 : 2048;
    this.color = new AttachmentTexture(context, size, size, texelFormats.rgba8, classifier.isDrape);
    this.marks = new AttachmentTexture(context, size, size, texelFormats.rgba32f);
    this.depth = new AttachmentTexture(context, size, size, texelFormats.depth32f);
    this.maskTexture = new AttachmentTexture(context, size, size, texelFormats.rgba8);
    this.frameBuffer = new FrameBuffer(
      context,
      classifier.isDrape ? [this.color] : [this.color, this.marks],
      this.depth,
    );
    // Sharing the depth texture works because the two buffers are drawn one after the other and
    // each layer clears depth first.
    this.maskBuffer = new FrameBuffer(context, [this.maskTexture], this.depth);
  }

  get maskSettings() {
    return this.classifier.content.mask?.settings;
  }

  get inside(): SpatialClassifierInsideDisplay {
    return this.classifier.content.classifier?.inside ?? SpatialClassifierInsideDisplay.On;
  }

  get outside(): SpatialClassifierOutsideDisplay {
    return this.classifier.content.classifier?.outside ?? SpatialClassifierOutsideDisplay.On;
  }

  get bytesUsed(): number {
    const textures = [this.color, this.marks, this.depth, this.maskTexture];
    return textures.reduce((sum, texture) => sum + (texture.isUploaded ? texture.bytesUsed : 0), 0);
  }

  /** Draws what has changed since the last time. */
  update(commands: ClassifierCommands, frame: FrameParams): void {
    const { elements, mask } = commands;
    const range = findRange([...elements, ...(mask ? [mask] : [])]);
    const batches = elements.flatMap((layer) => [...layer.batches]);
    const seen = frame.camera.frustum.toRange();
    // What lies above and below the view counts too.
    seen.low.z = range.low.z;
    seen.high.z = range.high.z;
    // Only the overlap of elements and view is mapped, so no texels are spent elsewhere: elements
    // from x = 0 to 100 in a view from 40 to 300 give a map from 40 to 100.
    const shown = range.intersect(seen);
    this.mask = mask && this.maskTexture;
    if (shown.isNull) {
      // Nothing lies in the map: everything is outside.
      this.eyeToMap.fill(0).set([-1, -1, 0, 1], 12);
      this.features.clear();
      // The features were just emptied, so the key must go too: otherwise the same area coming
      // back into view would return early without numbered features.
      this.drawn = undefined;
      return;
    }
    // Keeps a flat box or a single point from having no extent: a diagonal of 1000 gives a margin
    // of about 1, a point one of 0.000001.
    const margin = 0.001 * shown.low.distance(shown.high) + 1e-6;
    shown.expandInPlace(margin);
    const isZeroToOne = this.context.capabilities.clipControl !== undefined;
    const camera = new Camera(Frustum.fromRange(shown), this.color.width, isZeroToOne);
    // Has to happen before the early return below, because the viewer's camera can change while
    // the map itself stays valid.
    writeEyeToMap(frame.camera, camera, isZeroToOne, this.eyeToMap);
    const { low, high } = shown;
    // Heights are left out because they come from the commands alone, which are compared by
    // identity.
    const key = [low.x, low.y, high.x, high.y, this.context.generation, this.features.getVersion(batches)].join(" ");
    if (this.drawn?.commands === commands && this.drawn.key === key) return;
    this.drawn = { commands, key };
    // Must precede the draws, which look up their bases here. Two batches of 5 and 3 features get
    // the bases 1 and 6; a command whose batch isn't listed gets 0.
    this.features.collect(batches);
    const { width, height } = this.color;
    const above: FrameParams = {
      ...frame,
      output: this.classifier.isDrape ? ProgramOutput.Color : ProgramOutput.Classifier,
      camera,
      projection: camera.projection,
      width,
      height,
      pixelRatio: 1,
      isVolume: false,
      contours: undefined,
    };
    this.draw(this.frameBuffer, elements, above);
    if (mask) this.draw(this.maskBuffer, [mask], { ...above, output: ProgramOutput.Color });
  }

  private draw(frameBuffer: FrameBuffer, layers: readonly RenderCommands[], frame: FrameParams): void {
    const { gl } = this.context;
    frameBuffer.bind();
    gl.depthMask(true);
    gl.clearBufferfv(gl.COLOR, 0, [0, 0, 0, 0]);
    // Only the frame buffer of a planar classifier has this second attachment; drapes and masks
    // use the Color output and have one.
    if (frame.output === ProgramOutput.Classifier) gl.clearBufferfv(gl.COLOR, 1, [0, 0, 0, 0]);
    gl.enable(gl.DEPTH_TEST);
    // Depth is cleared to 0 and greater values win, so what is nearer has the greater depth.
    gl.depthFunc(gl.GEQUAL);
    if (frame.output === ProgramOutput.Color) {
      gl.enable(gl.BLEND);
      gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    } else gl.disable(gl.BLEND);
    const options = { needsFeatures: true, getBatchBase: this.features.getBase };
    for (const commands of layers) {
      // Colours stay but depth starts over, so a later layer covers an earlier one even where it
      // lies lower.
      gl.clearBufferfv(gl.DEPTH, 0, [0]);
      for (const pass of passes) this.drawer.draw(commands.getCommands(pass), frame, options);
    }
  }

  dispose(): void {
    this.frameBuffer.dispose();
    this.maskBuffer.dispose();
    for (const texture of [this.color, this.marks, this.depth, this.maskTexture]) texture.dispose();
  }
}

/** Returns the box of all batches in the world. */
function findRange(lists: readonly RenderCommands[]): Range3d {
  const range = Range3d.createNull();
  const own = Range3d.createNull();
  for (const commands of lists) {
    for (const pass of passes) {
      for (const { batch, batchBranch, branch, primitive } of commands.getCommands(pass)) {
        // A batch's range goes with the transform of batchBranch, a primitive's with that of
        // branch, so box and transform must be chosen by the same test.
        const isKnown = batch !== undefined && !batch.range.isNull;
        const box = isKnown ? batch.range : primitive.computeRange();
        const { transform } = isKnown ? batchBranch : branch;
        if (!box.isNull) range.extendRange(transform.multiplyRange(box, own));
      }
    }
  }
  return range;
}
