import type { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { GraphicBranch, GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
import { type GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { RenderGraphicOwner } from "#frontend/render/RenderGraphicOwner.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { BatchOptions } from "#frontend/render/RenderSystem.ts";
import { FeatureLookup } from "#frontend/webgl/draw/FeatureLookup.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RenderCommands } from "./RenderCommands.ts";

/** A graphic that WebGL draws. */
export abstract class Graphic extends RenderGraphic {
  /** Adds what is to be drawn to a frame's commands. */
  abstract addCommands(commands: RenderCommands): void;
  /** Whether anything in it has features that can be located. */
  abstract get isPickable(): boolean;
}

/** Returns the graphic itself behind its owners; `undefined` if another render system made it. */
export function findGraphic(graphic: RenderGraphic): Graphic | undefined {
  let inner = graphic;
  while (inner instanceof RenderGraphicOwner) inner = inner.graphic;
  return inner instanceof Graphic ? inner : undefined;
}

/** Draws several graphics, and owns them. */
export class GraphicsArray extends Graphic {
  private readonly graphics: GraphicList;

  constructor(graphics: GraphicList) {
    super();
    this.graphics = graphics;
  }

  override get isPickable(): boolean {
    return this.graphics.some((graphic) => findGraphic(graphic)?.isPickable);
  }

  override addCommands(commands: RenderCommands): void {
    for (const graphic of this.graphics) commands.addGraphic(graphic);
  }

  override dispose(): void {
    for (const graphic of this.graphics.splice(0)) graphic.dispose();
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const graphic of this.graphics) graphic.collectStatistics(statistics);
  }

  override unionRange(range: Range3d): void {
    for (const graphic of this.graphics) graphic.unionRange(range);
  }
}

/** Draws one graphic, with something added by a class below. */
abstract class GraphicWrapper extends Graphic {
  readonly graphic: RenderGraphic;

  constructor(graphic: RenderGraphic) {
    super();
    this.graphic = graphic;
  }

  override get isPickable(): boolean {
    return findGraphic(this.graphic)?.isPickable === true;
  }

  override dispose(): void {
    this.graphic.dispose();
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    this.graphic.collectStatistics(statistics);
  }

  override unionRange(range: Range3d): void {
    this.graphic.unionRange(range);
  }
}

/** Draws a branch's graphics under a transform, and owns the branch. */
export class Branch extends Graphic {
  readonly branch: GraphicBranch;
  readonly transform: Transform;
  readonly options: GraphicBranchOptions;

  constructor(branch: GraphicBranch, transform: Transform, options: GraphicBranchOptions = {}) {
    super();
    this.branch = branch;
    this.transform = transform;
    this.options = options;
  }

  override get isPickable(): boolean {
    return this.branch.entries.some((graphic) => findGraphic(graphic)?.isPickable);
  }

  override addCommands(commands: RenderCommands): void {
    commands.addBranch(this);
  }

  override dispose(): void {
    this.branch.dispose();
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const entry of this.branch.entries) entry.collectStatistics(statistics);
  }

  override unionRange(range: Range3d): void {
    const own = Range3d.createNull();
    for (const entry of this.branch.entries) entry.unionRange(own);
    if (!own.isNull) range.extendRange(this.transform.multiplyRange(own));
  }
}

/** Draws the features of batches in its own way, as each target does. */
export interface BatchTarget {
  /** The batches that keep how it draws them. */
  readonly usedBatches: Set<Batch>;
}

/** Draws a graphic whose features can be told apart. */
export class Batch extends GraphicWrapper {
  readonly features: PackedFeatureTable;
  readonly range: Range3d;
  readonly options: BatchOptions;
  private readonly context: GlContext;
  /** How the features are drawn in each target: a lookup for each look that branches give them. */
  private readonly lookups = new Map<BatchTarget, FeatureLookup[]>();

  constructor(
    context: GlContext,
    graphic: RenderGraphic,
    features: PackedFeatureTable,
    range: Range3d,
    options: BatchOptions,
  ) {
    super(graphic);
    this.context = context;
    this.features = features;
    this.range = range;
    this.options = options;
  }

  override get isPickable(): boolean {
    return this.features.numFeatures > 0;
  }

  /** @param look see `BatchUse` */
  getLookup(target: BatchTarget, look: number): FeatureLookup {
    let lookups = this.lookups.get(target);
    if (!lookups) {
      lookups = [];
      this.lookups.set(target, lookups);
      target.usedBatches.add(this);
    }
    lookups[look] ??= new FeatureLookup(this.context, this.features, this.options);
    return lookups[look];
  }

  /** Forgets a target that is gone, or that shows something else. */
  forgetTarget(target: BatchTarget): void {
    for (const lookup of this.lookups.get(target) ?? []) lookup?.dispose();
    this.lookups.delete(target);
    target.usedBatches.delete(this);
  }

  override addCommands(commands: RenderCommands): void {
    commands.addBatch(this);
  }

  override dispose(): void {
    super.dispose();
    for (const target of [...this.lookups.keys()]) this.forgetTarget(target);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    super.collectStatistics(statistics);
    statistics.addFeatureTable(this.features.data.byteLength);
    for (const lookup of [...this.lookups.values()].flat()) statistics.addFeatureOverrides(lookup.bytesUsed);
  }

  override unionRange(range: Range3d): void {
    range.extendRange(this.range);
  }
}

/** Draws a graphic as part of a plan. Layers lie over each other by the priority of their sub-categories. */
export class Layer extends GraphicWrapper {
  readonly layerId: Id64String;

  constructor(graphic: RenderGraphic, layerId: Id64String) {
    super(graphic);
    this.layerId = layerId;
  }

  override addCommands(commands: RenderCommands): void {
    commands.addLayer(this);
  }
}

/** Draws a graphic where an animation has moved a node. */
export class AnimationTransformBranch extends GraphicWrapper {
  readonly nodeId: number;

  constructor(graphic: RenderGraphic, nodeId: number) {
    super(graphic);
    this.nodeId = nodeId;
  }

  override addCommands(commands: RenderCommands): void {
    commands.addAnimationNode(this);
  }
}
