import type { IDisposable } from "#core/disposal/dispose.ts";
import { ClipTexture } from "#frontend/webgl/draw/ClipTexture.ts";
import type { ClipVolume } from "#frontend/webgl/draw/ClipVolume.ts";
import { type DrawParams, type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import type { FeatureLookup } from "#frontend/webgl/draw/FeatureLookup.ts";
import { RenderType } from "#frontend/webgl/gl/Capabilities.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { MeshAnimation } from "#frontend/webgl/graphics/AuxLookup.ts";
import type { BatchTarget } from "#frontend/webgl/graphics/Graphic.ts";
import type { PlanarClassifier } from "#frontend/webgl/graphics/PlanarClassifier.ts";
import {
  type BatchUse,
  type DrawCommand,
  isVolumeClassified,
  type RenderCommands,
} from "#frontend/webgl/graphics/RenderCommands.ts";
import { SurfaceGeometry } from "#frontend/webgl/graphics/SurfaceGeometry.ts";
import { areLinesThin } from "#frontend/webgl/shaders/lines.ts";
import type { DrawProgram, Techniques } from "#frontend/webgl/shaders/Techniques.ts";
import { getModelView } from "#frontend/webgl/shaders/vertices.ts";
import type { ClassifierFeatures } from "./ClassifierFeatures.ts";
import { ClassifierMap } from "./ClassifierMap.ts";
import { VolumeMap } from "./VolumeMap.ts";

/** What differs between the draws of a list. */
export interface DrawOptions {
  readonly alphaTest?: 0 | 1 | 2;
  /** Whether programs always read how features are drawn. */
  readonly needsFeatures?: boolean;
  /** Returns what is added to the index of the command's features when they are picked. */
  readonly getBatchBase?: (command: DrawCommand) => number;
  /** Returns what is added to the numbers of a classification's elements when they are picked. */
  readonly getClassifierBase?: (features: ClassifierFeatures) => number;
}

/** What clips cut away. */
type ClippedPart = "none" | "some" | "all";

/** Draws lists of commands for one target. */
export class CommandDrawer implements IDisposable {
  private readonly context: GlContext;
  private readonly techniques: Techniques;
  /** The lookups of this target's batches are kept under this key. */
  private readonly target: BatchTarget;
  private isCulling = false;
  private isMirrored = false;
  private readonly classifierMaps = new Map<PlanarClassifier, ClassifierMap>();
  private volumeMap: VolumeMap | undefined;
  private readonly clippedCommands = new WeakMap<DrawCommand, ClippedPart>();
  private readonly clipTextures = new Map<readonly ClipVolume[], ClipTexture>();

  constructor(context: GlContext, techniques: Techniques, target: BatchTarget) {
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
      const clippedPart = this.findClippedPart(command, frame);
      if (clippedPart === "all") continue;
      const lookup = this.getLookup(command);
      const animation = getAnimation(command, frame);
      const classification = this.getClassification(command, frame);
      const params = {
        frame,
        command,
        animation,
        thematic: getThematicColors(command, frame, animation),
        contours: this.getContours(command, frame, lookup),
        lookup: lookup && (options.needsFeatures || lookup.anyOverridden) ? lookup : undefined,
        // What stays whole looks as it does without clips.
        clip: clippedPart === "some" ? this.getClip(command, frame) : undefined,
        classification,
        classifierBase: classification ? (options.getClassifierBase?.(classification.features) ?? 0) : 0,
        alphaTest: options.alphaTest ?? 0,
        batchBase: options.getBatchBase?.(command) ?? 0,
        isThin: false,
        isCulled: false,
        isOpened: false,
      };
      const isOneSided = !classification && frame.output !== ProgramOutput.Classifier && showsFrontsOnly(command);
      const mayBeOpened = isOneSided && this.mayBeOpened(command, frame);
      const isOpened = mayBeOpened && frame.openings !== undefined;
      const isCulled = isOneSided && (!mayBeOpened || (frame.output === ProgramOutput.Translucent && !isOpened));
      const draw: DrawParams = { ...params, isThin: areLinesThin(params), isCulled, isOpened };
      const next = this.techniques.findProgram(draw);
      if (next !== program) {
        if (!program && this.context.capabilities.isSoftware) this.techniques.attributeFormats.set();
        program = next;
        isUsable = program.use(frame);
      }
      if (!isUsable) continue;
      program.bindDraw(draw);
      this.setCulling(draw.isCulled);
      const { instances } = command.primitive;
      const isMirrored = command.branch.isMirrored !== (instances?.areMirrored ?? false);
      this.setMirrored(isMirrored);
      // Without that matrix, the geometry leaves it to the graphics card which triangles show their fronts.
      const toClip = animation || instances || isMirrored ? undefined : getClipMatrix(draw);
      command.primitive.draw(gl, draw.isThin, toClip, draw.isCulled);
    }
    gl.bindVertexArray(null);
    this.setCulling(false);
    this.setMirrored(false);
  }

  /** How much of a command clips cut away, as far as its box says it. */
  private findClippedPart(command: DrawCommand, { plan, output }: FrameParams): ClippedPart {
    const { branch, batch, batchBranch } = command;
    if (branch.clips.length === 0) return "none";
    // Animations may move things out of their box.
    if (!batch || batch.range.isNull || plan.analysisStyle) return "some";
    let part = this.clippedCommands.get(command);
    if (part === undefined) {
      const corners = batchBranch.transform.multiplyPoint3dArray(batch.range.corners());
      part = branch.clips.some((clip) => clip.areClipped(corners))
        ? "all"
        : branch.clips.every((clip) => clip.areKept(corners))
          ? "none"
          : "some";
      this.clippedCommands.set(command, part);
    }
    // Each surface counts as often as there are sets of the clip before or around it.
    if (output === ProgramOutput.Openings) return "some";
    // Both sides may be coloured.
    const { insideColor, outsideColor } = plan.clipStyle;
    const isColored = !branch.isClipStyleDisabled && (part === "all" ? outsideColor : insideColor) !== undefined;
    return isColored ? "some" : part;
  }

  /** Whether a clip may have cut away the front of a closed body whose back it keeps. */
  private mayBeOpened({ branch }: DrawCommand, { camera, plan }: FrameParams): boolean {
    const isColored = plan.clipStyle.outsideColor !== undefined && !branch.isClipStyleDisabled;
    return !isColored && !branch.clips.every((clip) => clip.keepsWayTo(camera));
  }

  /** Returns the closed bodies among which a clip has opened some, as seen from the viewer; none if all are whole. */
  findOpened(commands: readonly DrawCommand[], frame: FrameParams): DrawCommand[] {
    const bodies = commands.filter((command) => showsFrontsOnly(command) && this.mayBeOpened(command, frame));
    return bodies.some((command) => this.findClippedPart(command, frame) === "some") ? bodies : [];
  }

  /** Draws what surfaces are classified by, for the draws that follow. Binds frame buffers of its own. */
  updateClassifiers(commands: RenderCommands, frame: FrameParams): void {
    for (const [classifier, map] of this.classifierMaps) {
      if (commands.classifiers.has(classifier)) continue;
      map.dispose();
      this.classifierMaps.delete(classifier);
    }
    // Their textures hold numbers that only floats are fine enough for.
    if (this.context.capabilities.maxRenderType !== RenderType.TextureFloat) return;
    for (const [classifier, classifierCommands] of commands.classifiers) {
      let map = this.classifierMaps.get(classifier);
      if (!map) {
        map = new ClassifierMap(this.context, this, classifier);
        this.classifierMaps.set(classifier, map);
      }
      map.update(classifierCommands, frame);
    }
    this.updateVolumes(commands, frame);
  }

  private updateVolumes(commands: RenderCommands, frame: FrameParams): void {
    const { width, height } = frame;
    const { volumeClassifier } = commands;
    const old = this.volumeMap;
    if (old && (!volumeClassifier || old.width !== width || old.height !== height)) {
      old.dispose();
      this.volumeMap = undefined;
    }
    if (!volumeClassifier) return;
    this.volumeMap ??= new VolumeMap(this.context, this, width, height, volumeClassifier);
    this.volumeMap.classifier = volumeClassifier;
    this.volumeMap.update(commands, frame);
  }

  private getClassification(command: DrawCommand, { output }: FrameParams): ClassifierMap | VolumeMap | undefined {
    const { technique } = command.primitive.geometry;
    const isSurface = technique === "surface" || technique === "point-cloud";
    if (!isSurface || output === ProgramOutput.Depth || output === ProgramOutput.Classifier) return undefined;
    const { classifier } = command.branch;
    if (classifier) return this.classifierMaps.get(classifier);
    return this.volumeMap && isVolumeClassified(command) ? this.volumeMap : undefined;
  }

  /** Whether anything that the command draws stands out. */
  isEmphasized(command: DrawCommand): boolean {
    const lookup = this.getLookup(command);
    if (lookup && (lookup.anyHilited || lookup.anyFlashed || lookup.anyEmphasized)) return true;
    const { classifier } = command.branch;
    const map = classifier ? this.classifierMaps.get(classifier) : this.volumeMap;
    return map?.features.anyEmphasized === true && (classifier !== undefined || isVolumeClassified(command));
  }

  /** Whether a theme may make parts of an opaque surface translucent. */
  hasTranslucentTheme(command: DrawCommand, frame: FrameParams): boolean {
    const { layers, geometry } = command.primitive;
    // Pictures on terrain and measured points stay as opaque as they are.
    if (!command.branch.viewFlags.transparency || layers || geometry.technique !== "surface") return false;
    return getThematicColors(command, frame, getAnimation(command, frame))?.isTranslucent === true;
  }

  getBatchLookup({ batch, look }: BatchUse): FeatureLookup {
    return batch.getLookup(this.target, look);
  }

  getLookup({ batch, look }: DrawCommand): FeatureLookup | undefined {
    return batch?.getLookup(this.target, look);
  }

  /** Forgets the clips of earlier scenes. */
  releaseClips(): void {
    for (const texture of this.clipTextures.values()) texture.dispose();
    this.clipTextures.clear();
  }

  get clipBytesUsed(): number {
    return this.clipTextures.values().reduce((sum, { texture }) => sum + texture.bytesUsed, 0);
  }

  /** How much memory the maps of classifiers take. */
  get classifierBytesUsed(): number {
    const maps = [...this.classifierMaps.values(), ...(this.volumeMap ? [this.volumeMap] : [])];
    return maps.reduce((sum, map) => sum + map.bytesUsed, 0);
  }

  dispose(): void {
    for (const map of this.classifierMaps.values()) map.dispose();
    this.classifierMaps.clear();
    this.volumeMap?.dispose();
    this.volumeMap = undefined;
    this.releaseClips();
  }

  private setCulling(isOn: boolean): void {
    if (isOn === this.isCulling) return;
    this.isCulling = isOn;
    const { gl } = this.context;
    if (isOn) gl.enable(gl.CULL_FACE);
    else gl.disable(gl.CULL_FACE);
  }

  /** In a mirror, the corners of a front go round the other way. */
  private setMirrored(isMirrored: boolean): void {
    if (isMirrored === this.isMirrored) return;
    this.isMirrored = isMirrored;
    const { gl } = this.context;
    gl.frontFace(isMirrored ? gl.CW : gl.CCW);
  }

  private getContours({ primitive }: DrawCommand, { contours }: FrameParams, lookup: FeatureLookup | undefined) {
    if (!contours || primitive.geometry.technique !== "surface") return undefined;
    const groups = lookup?.getContourGroups(this.context, contours) ?? contours.findGroup();
    return groups === -1 ? undefined : { lines: contours, groups };
  }

  private getClip({ branch }: DrawCommand, frame: FrameParams): ClipTexture {
    const { clips } = branch;
    let texture = this.clipTextures.get(clips);
    if (!texture) {
      texture = new ClipTexture(this.context, clips);
      this.clipTextures.set(clips, texture);
    }
    texture.update(frame.camera);
    return texture;
  }
}

const clipMatrix = new Float32Array(16);

/** Returns the matrix from a geometry to clip space, column after column. It is good until the next call. */
function getClipMatrix(draw: DrawParams): Float32Array {
  const { projection: p } = draw.frame;
  const m = getModelView(draw);
  for (let at = 0; at < 16; at += 4)
    for (let row = 0; row < 4; row++)
      clipMatrix[at + row] = p[row] * m[at] + p[4 + row] * m[at + 1] + p[8 + row] * m[at + 2] + p[12 + row] * m[at + 3];
  return clipMatrix;
}

function getAnimation({ primitive }: DrawCommand, { plan, analysisFraction }: FrameParams): MeshAnimation | undefined {
  return plan.analysisStyle && primitive.geometry.vertices.aux?.getAnimation(plan.analysisStyle, analysisFraction);
}

function getThematicColors(
  { primitive, branch }: DrawCommand,
  frame: FrameParams,
  animation: MeshAnimation | undefined,
) {
  const { technique } = primitive.geometry;
  if (technique !== "surface" && technique !== "point-cloud") return undefined;
  if (animation?.scalar && frame.analysisColors) return frame.analysisColors;
  const thematic = branch.viewFlags.thematicDisplay ? frame.thematic : undefined;
  // Measured points have no slope, and no side that lies in the sun.
  return technique === "surface" || thematic?.appliesToPoints ? thematic : undefined;
}

/** Returns whether the fronts of the triangles are all that is seen, unless a clip cuts them: those of closed bodies, also of glass. */
function showsFrontsOnly({ primitive: { geometry } }: DrawCommand): boolean {
  return geometry instanceof SurfaceGeometry && geometry.surface.isClosed === true;
}
