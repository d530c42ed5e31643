import type { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import { BatchType } from "#common/render/BatchType.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";
import { compareStrings } from "#core/collections/compare.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { PrimitiveVisibility } from "#frontend/render/DebugControls.ts";
import type { Decorations } from "#frontend/render/Decorations.ts";
import type { GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { AnimationBranchStates } from "#frontend/render/RenderTarget.ts";
import { BranchState, identityTransform } from "#frontend/webgl/draw/BranchState.ts";
import { ClipVolume } from "#frontend/webgl/draw/ClipVolume.ts";
import { numRenderPasses, RenderPass } from "#frontend/webgl/draw/RenderPass.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { type AnimationTransformBranch, type Batch, type Branch, findGraphic, type Layer } from "./Graphic.ts";
import type { PlanarClassifier } from "./PlanarClassifier.ts";
import type { Primitive } from "./Primitive.ts";
import type { Sky } from "./Sky.ts";

/** Layers lie over each other by their height, then by the priority of their sub-categories, then by their ids. */
interface LayerOrder {
  readonly elevation: number;
  readonly priority: number;
  readonly id: Id64String;
}

/**
 * A batch with the branch that draws it. Branches that overrule features differently, such as two views on one sheet, give
 * one batch several looks, numbered from 0.
 */
export interface BatchUse {
  readonly batch: Batch;
  readonly branch: BranchState;
  readonly look: number;
}

/** One draw with all that holds for it. */
export interface DrawCommand {
  readonly primitive: Primitive;
  readonly branch: BranchState;
  readonly batch: Batch | undefined;
  /** What the batch stands in, and its range with it. `branch` may lie within the batch. */
  readonly batchBranch: BranchState;
  /** The look of the batch, see `BatchUse`. */
  readonly look: number;
  /** For what belongs to a plan. */
  readonly layer: LayerOrder | undefined;
}

/** What a planar classifier draws. */
export interface ClassifierCommands {
  /** The version of the classifier when the commands were made. */
  readonly version: number;
  /** The lowest layer first. */
  readonly elements: readonly RenderCommands[];
  readonly mask: RenderCommands | undefined;
}

/** Returns whether the bodies of a volume classifier colour what the command draws. */
export function isVolumeClassified({ branch }: DrawCommand): boolean {
  return branch.reality !== undefined && branch.classifier === undefined;
}

/**
 * What a target draws, in a list for each pass. Each command knows its branch and its batch, so that commands can be left
 * out, sorted and drawn again without walking through the graphics.
 */
export class RenderCommands {
  private readonly lists: DrawCommand[][] = Array.from({ length: numRenderPasses }, () => []);
  private readonly animations: AnimationBranchStates | undefined;
  private readonly base: BranchState;
  private branch: BranchState;
  private batchUse: BatchUse | undefined;
  private batchBranch: BranchState | undefined;
  private layer: Layer | undefined;
  private forcedPass: RenderPass | undefined;
  /** What fills the view behind everything. */
  sky: Sky | undefined;
  /** Leaves out instances, or all else, of what is added from then on. */
  primitiveVisibility: PrimitiveVisibility = PrimitiveVisibility.All;
  /** All batches that were met, once for each look. */
  readonly batches = new Set<BatchUse>();
  /** Also those of the classifiers' own commands, so that no two looks have one number. */
  private readonly uses: Map<Batch, BatchUse[]>;
  /** Whether any surface shows images. */
  hasImages = false;
  /** What is laid over surfaces from above. */
  readonly classifiers = new Map<PlanarClassifier, ClassifierCommands>();

  /** Whose bodies colour what they hold. */
  readonly volumeClassifier: SpatialClassifier | undefined;

  constructor(
    base: BranchState,
    animations?: AnimationBranchStates,
    volumeClassifier?: SpatialClassifier,
    uses = new Map<Batch, BatchUse[]>(),
  ) {
    this.uses = uses;
    this.volumeClassifier = volumeClassifier;
    this.base = base;
    this.branch = base;
    this.animations = animations;
  }

  getCommands(pass: RenderPass): readonly DrawCommand[] {
    return this.lists[pass];
  }

  hasCommands(pass: RenderPass): boolean {
    return this.lists[pass].length > 0;
  }

  addGraphics(graphics: GraphicList | undefined, pass?: RenderPass): void {
    if (!graphics) return;
    const outer = this.forcedPass;
    this.forcedPass = pass ?? outer;
    for (const graphic of graphics) this.addGraphic(graphic);
    this.forcedPass = outer;
  }

  addGraphic(graphic: RenderGraphic): void {
    findGraphic(graphic)?.addCommands(this);
  }

  /** Adds graphics under a branch state of their own, as decorations have. */
  addUnderState(state: BranchState, graphics: GraphicList | undefined, pass: RenderPass): void {
    const outer = this.branch;
    this.branch = state;
    this.addGraphics(graphics, pass);
    this.branch = outer;
  }

  /** Adds the decorations that lie behind the model or among it. */
  addSceneDecorations(decorations: Decorations, viewState: BranchState): void {
    if (decorations.viewBackground) {
      this.addUnderState(viewState, [decorations.viewBackground], RenderPass.Background);
    }
    if (decorations.skyBox) this.addGraphics([decorations.skyBox], RenderPass.SkyBox);
  }

  addBranch({ branch, transform, options }: Branch): void {
    const animation = branch.animationId === undefined ? undefined : this.animations?.get(branch.animationId);
    if (animation?.omit) return;
    const clips = [options.clipVolume, options.viewClip, animation?.clip].filter((clip) => clip instanceof ClipVolume);
    const { branch: outer, batchBranch } = this;
    const state = outer.derive(branch, transform, options, clips);
    this.branch = state;
    if (animation?.transform) this.moveBy(animation.transform);
    if (state.classifier && !this.classifiers.has(state.classifier)) this.addClassifier(state.classifier);
    for (const entry of branch.entries) this.addGraphic(entry);
    this.branch = outer;
    this.batchBranch = batchBranch;
  }

  /** An animation moves in the world, wherever its branch lies within others. */
  private moveBy(transform: Transform): void {
    this.branch = this.branch.moveBy(transform);
    this.batchBranch = this.batchBranch?.moveBy(transform);
  }

  /** Whether the classifiers still show what they did when the commands were made. */
  get areClassifiersCurrent(): boolean {
    for (const [classifier, { version }] of this.classifiers) if (classifier.version !== version) return false;
    return true;
  }

  private addClassifier(classifier: PlanarClassifier): void {
    const { base, animations } = this;
    const viewFlags = base.viewFlags.copy({
      renderMode: RenderMode.SmoothShade,
      lighting: false,
      visibleEdges: false,
      clipVolume: false,
      whiteOnWhiteReversal: false,
      // Elements tell parts apart by their own colours.
      materials: classifier.isDrape && base.viewFlags.materials,
    });
    const state = new BranchState({ viewFlags, transform: identityTransform, overrides: base.overrides, clips: [] });
    const { content, version } = classifier;
    const createCommands = (graphics: GraphicList) => {
      const commands = new RenderCommands(state, animations, undefined, this.uses);
      commands.addGraphics(graphics);
      commands.finish();
      for (const use of commands.batches) this.batches.add(use);
      return commands;
    };
    const mask = content.mask && createCommands(content.mask.graphics);
    this.classifiers.set(classifier, { version, elements: classifier.layers.map(createCommands), mask });
  }

  addBatch(batch: Batch): void {
    const { batchUse, batchBranch } = this;
    this.batchUse = this.findUse(batch);
    this.batchBranch = this.branch;
    this.batches.add(this.batchUse);
    this.addGraphic(batch.graphic);
    this.batchUse = batchUse;
    this.batchBranch = batchBranch;
  }

  private findUse(batch: Batch): BatchUse {
    const { branch } = this;
    const uses = this.uses.get(batch) ?? [];
    const known = uses.find(
      (use) => use.branch.overrides === branch.overrides && use.branch.appearanceProvider === branch.appearanceProvider,
    );
    if (known) return known;
    const use = { batch, branch, look: uses.length };
    this.uses.set(batch, [...uses, use]);
    return use;
  }

  addLayer(layer: Layer): void {
    const outer = this.layer;
    this.layer = layer;
    this.addGraphic(layer.graphic);
    this.layer = outer;
  }

  addAnimationNode(node: AnimationTransformBranch): void {
    const animation = this.animations?.get(String(node.nodeId));
    if (animation?.omit) return;
    const { branch, batchBranch } = this;
    if (animation?.transform) this.moveBy(animation.transform);
    this.addGraphic(node.graphic);
    this.branch = branch;
    this.batchBranch = batchBranch;
  }

  /** Whether surfaces show the edges of their triangles here. Decorations don't. */
  get wantsWiremesh(): boolean {
    const isClassifier = this.batchUse?.batch.features.type === BatchType.VolumeClassifier;
    return this.branch.viewFlags.wiremesh && this.forcedPass === undefined && !isClassifier;
  }

  addWiremesh(primitive: Primitive): void {
    this.lists[RenderPass.Wiremesh].push(this.createCommand(primitive));
  }

  private createCommand(primitive: Primitive): DrawCommand {
    const { branch, batchUse, batchBranch = branch, layer } = this;
    const batch = batchUse?.batch;
    return {
      primitive,
      branch,
      batch,
      batchBranch,
      look: batchUse?.look ?? 0,
      layer: layer && getLayerOrder(layer, batchBranch, batch),
    };
  }

  addPrimitive(primitive: Primitive): void {
    const { layer } = this;
    const flags = this.branch.viewFlags;
    const geometryPass = primitive.getPass(flags);
    if (geometryPass === "none") return;
    const { primitiveVisibility: shown } = this;
    if (
      shown !== PrimitiveVisibility.All &&
      (shown === PrimitiveVisibility.Instanced) !== (primitive.instances !== undefined)
    )
      return;
    const command = this.createCommand(primitive);
    if (primitive.hasImages) this.hasImages = true;
    if (this.forcedPass !== undefined) {
      this.lists[this.forcedPass].push(command);
      return;
    }
    if (command.batch?.features.type === BatchType.VolumeClassifier) {
      if (primitive.geometry.technique === "surface") this.lists[RenderPass.VolumeClassifier].push(command);
      return;
    }
    if (layer) this.lists[RenderPass.Layers].push(command);
    else if (geometryPass === "translucent") this.lists[RenderPass.Translucent].push(command);
    else if (geometryPass === "point-cloud") this.lists[RenderPass.PointCloud].push(command);
    else if (geometryPass === "linear") this.lists[RenderPass.Linear].push(command);
    else this.lists[RenderPass.Opaque].push(command);
    const hasHiddenEdges = flags.hiddenEdges && flags.renderMode !== RenderMode.Wireframe;
    if (hasHiddenEdges && primitive.geometry.isEdge) this.lists[RenderPass.HiddenEdge].push(command);
  }

  /** Puts the layers of plans in their order. Call it once all graphics are there. */
  finish(): void {
    for (const pass of [RenderPass.Layers, RenderPass.WorldOverlay]) this.lists[pass].sort(compareLayers);
  }
}

/** What belongs to no plan lies over all plans, in the order in which it was added. */
function compareLayers({ layer: a }: DrawCommand, { layer: b }: DrawCommand): number {
  if (!a || !b) return Number(!a) - Number(!b);
  return a.elevation - b.elevation || a.priority - b.priority || compareStrings(a.id, b.id);
}

function getLayerOrder({ layerId }: Layer, branch: BranchState, batch: Batch | undefined): LayerOrder {
  const { lower, upper } = Id64.getUint32Pair(layerId);
  const top = batch && !batch.range.isNull ? branch.transform.multiplyRange(batch.range).high.z : 0;
  return {
    // In millimetres: the tiles of one plan differ by rounding.
    elevation: Math.round(top * 1000),
    priority: branch.overrides?.getSubCategoryPriority(lower, upper) ?? 0,
    id: layerId,
  };
}
