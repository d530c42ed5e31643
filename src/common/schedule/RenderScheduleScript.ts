import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { compareBooleans, compareNumbers } from "#core/collections/compare.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RenderScheduleScriptProps } from "./RenderScheduleProps.ts";
import { compareOnce, ModelTimeline, type ScheduledFeature } from "./timelines.ts";

/** How the contents of a view change over time. Immutable. */
export class RenderScheduleScript {
  readonly modelTimelines: readonly ModelTimeline[];
  /** From the first to the last entry of all timelines; null without entries. */
  readonly duration: Range1d = Range1d.createNull();
  /** Whether whole models are cut. */
  readonly containsModelClipping: boolean;
  /** Whether elements move. */
  readonly containsTransform: boolean;
  /** Whether colours or transparency change. */
  readonly containsFeatureOverrides: boolean;
  /** Whether elements must be told apart in tiles. */
  readonly requiresBatching: boolean;
  /** The ids of the batches whose elements move. */
  readonly transformBatchIds: ReadonlySet<number>;
  private batchIds: ReadonlySet<number> | undefined;
  /** The model of the last feature that was asked for: neighbours are mostly of one model. */
  private lastModel: { lower: number; upper: number; timeline: ModelTimeline | undefined } | undefined;

  private constructor(props: RenderScheduleScriptProps) {
    this.modelTimelines = props.map(ModelTimeline.fromJSON);
    const { modelTimelines: models } = this;
    for (const model of models) this.duration.extendRange(model.duration);
    this.containsModelClipping = models.some((model) => model.containsModelClipping);
    this.containsTransform = models.some((model) => model.containsTransform);
    this.containsFeatureOverrides = models.some((model) => model.containsFeatureOverrides);
    this.requiresBatching = this.containsTransform || models.some((model) => model.requiresBatching);
    this.transformBatchIds = new Set(models.flatMap((model) => model.transformBatchIds));
  }

  /** `undefined` for anything that isn't a list, or an empty one. Throws when a timeline can't be read. */
  static fromJSON(props?: RenderScheduleScriptProps): RenderScheduleScript | undefined {
    return Array.isArray(props) && props.length > 0 ? new RenderScheduleScript(props) : undefined;
  }

  /** Removes the ids of elements from a script, which may be very many. Changes `props` and returns it. */
  static removeScheduleScriptElementIds<T extends RenderScheduleScriptProps>(props: T): T {
    for (const { elementTimelines } of props) {
      for (const timeline of elementTimelines) if (timeline.elementIds) timeline.elementIds = "";
    }
    return props;
  }

  /** The batch ids of elements that must be drawn apart from the others: they move, or are cut. */
  get discreteBatchIds(): ReadonlySet<number> {
    this.batchIds ??= new Set(this.modelTimelines.flatMap((model) => [...model.discreteBatchIds]));
    return this.batchIds;
  }

  find(modelId: Id64String): ModelTimeline | undefined {
    return this.modelTimelines.find((model) => model.modelId === modelId);
  }

  /** See `ModelTimeline.getTransform`. */
  getTransform(modelId: Id64String, batchId: number, time: number): Transform | undefined {
    return this.find(modelId)?.getTransform(batchId, time);
  }

  /** 0 when the feature isn't animated. */
  getBatchIdForFeature(feature: ScheduledFeature): number {
    const { lower, upper } = feature.modelId;
    if (this.lastModel?.lower !== lower || this.lastModel.upper !== upper) {
      this.lastModel = { lower, upper, timeline: this.find(Id64.fromUint32Pair(lower, upper)) };
    }
    return this.lastModel.timeline?.getBatchIdForFeature(feature) ?? 0;
  }

  /** Adds how models and elements look at a time. */
  addSymbologyOverrides(overrides: FeatureOverrides, time: number): void {
    for (const model of this.modelTimelines) model.addSymbologyOverrides(overrides, time);
  }

  compareTo(other: RenderScheduleScript): number {
    return compareOnce(this, other, () => {
      const [models, others] = [this.modelTimelines, other.modelTimelines];
      let order =
        compareNumbers(models.length, others.length) ||
        compareBooleans(this.containsModelClipping, other.containsModelClipping) ||
        compareBooleans(this.requiresBatching, other.requiresBatching) ||
        compareBooleans(this.containsTransform, other.containsTransform) ||
        compareBooleans(this.containsFeatureOverrides, other.containsFeatureOverrides) ||
        compareNumbers(this.duration.low, other.duration.low) ||
        compareNumbers(this.duration.high, other.duration.high);
      for (let i = 0; order === 0 && i < models.length; i++) order = models[i].compareTo(others[i]);
      return order;
    });
  }

  equals(other: RenderScheduleScript): boolean {
    return this.compareTo(other) === 0;
  }

  toJSON(): RenderScheduleScriptProps {
    return this.modelTimelines.map((model) => model.toJSON());
  }
}

/** A script, and the element that it was read from. */
export class RenderScheduleScriptReference {
  /** The invalid id for a script that is stored nowhere. */
  readonly sourceId: Id64String;
  readonly script: RenderScheduleScript;

  constructor(sourceId: Id64String, script: RenderScheduleScript);
  constructor(script: RenderScheduleScript);
  constructor(first: Id64String | RenderScheduleScript, second?: RenderScheduleScript) {
    const script = typeof first === "string" ? second : first;
    if (!script) throw new Error("A reference needs a script");
    this.sourceId = typeof first === "string" ? first : Id64.invalid;
    this.script = script;
  }
}
