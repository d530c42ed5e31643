import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { RgbColor } from "#common/symbology/RgbColor.ts";
import {
  compareBooleans,
  compareNumbers,
  compareSimpleArrays,
  compareStrings,
  compareStringsOrUndefined,
} from "#core/collections/compare.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String, Uint32Pair } from "#core/ids/Id64.ts";
import { Uint32Map } from "#core/ids/Uint32Map.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipPrimitive } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import type { ElementTimelineProps, ModelTimelineProps, TimelineProps } from "./RenderScheduleProps.ts";
import { TimelineEntryList, TransformTimelineEntries, VisibilityTimelineEntries } from "./TimelineEntryList.ts";
import {
  ColorEntry,
  type CuttingPlane,
  CuttingPlaneEntry,
  type TimelineEntry,
  TransformEntry,
  VisibilityEntry,
} from "./timelineEntries.ts";

/** The feature of a tile, as feature tables have it. */
export interface ScheduledFeature {
  readonly modelId: Uint32Pair;
  readonly elementId: Uint32Pair;
}

type AnyEntryList = TimelineEntryList<TimelineEntry & { readonly value: unknown }, unknown>;

/** How something looks, and where it is, over time. Times are seconds since 1970 (UTC). Immutable. */
export class Timeline {
  /** From the first to the last entry; null without entries. */
  readonly duration: Range1d = Range1d.createNull();
  readonly visibility: VisibilityTimelineEntries | undefined;
  readonly color: TimelineEntryList<ColorEntry, RgbColor | undefined> | undefined;
  readonly transform: TransformTimelineEntries | undefined;
  readonly cuttingPlane: TimelineEntryList<CuttingPlaneEntry, CuttingPlane | undefined> | undefined;

  constructor(props: TimelineProps) {
    const { visibilityTimeline, colorTimeline, transformTimeline, cuttingPlaneTimeline } = props;
    this.visibility = visibilityTimeline
      ? new VisibilityTimelineEntries(readRecords(visibilityTimeline).map((entry) => new VisibilityEntry(entry)))
      : undefined;
    this.color = colorTimeline
      ? new TimelineEntryList(readRecords(colorTimeline).map((entry) => new ColorEntry(entry)))
      : undefined;
    this.transform = transformTimeline
      ? new TransformTimelineEntries(readRecords(transformTimeline).map((entry) => new TransformEntry(entry)))
      : undefined;
    this.cuttingPlane = cuttingPlaneTimeline
      ? new TimelineEntryList(readRecords(cuttingPlaneTimeline).map((entry) => new CuttingPlaneEntry(entry)))
      : undefined;
    for (const list of this.lists) if (list) this.duration.extendRange(list.duration);
  }

  /** Returns the visibility from 0, invisible, to 100. */
  getVisibility(time: number): number {
    const interval = this.visibility?.findInterval(time);
    if (!this.visibility || !interval) return 100;
    const value = this.visibility.getValue(interval.lowerIndex);
    return value + interval.fraction * (this.visibility.getValue(interval.upperIndex) - value);
  }

  /** `undefined` for the geometry's own colour. */
  getColor(time: number): RgbColor | undefined {
    const interval = this.color?.findInterval(time);
    const start = interval && this.color?.getValue(interval.lowerIndex);
    const end = interval && this.color?.getValue(interval.upperIndex);
    if (!start || !end || interval.fraction === 0) return start;
    const { fraction } = interval;
    return new RgbColor(
      start.r + fraction * (end.r - start.r),
      start.g + fraction * (end.g - start.g),
      start.b + fraction * (end.b - start.b),
    );
  }

  /** The plane whose normal points to what is left; `undefined` when nothing is cut, and when all is hidden. */
  getCuttingPlane(time: number): Plane3dByOriginAndUnitNormal | undefined {
    const interval = this.cuttingPlane?.findInterval(time);
    const start = interval && this.cuttingPlane?.getValue(interval.lowerIndex);
    if (!start) return undefined;
    const end = interval.fraction > 0 ? this.cuttingPlane?.getValue(interval.upperIndex) : undefined;
    const position = start.position.clone();
    const direction = Vector3d.createFrom(start.direction);
    if (end) {
      position.interpolate(interval.fraction, end.position, position);
      direction.interpolate(interval.fraction, Vector3d.createFrom(end.direction), direction);
    } else if (start.hidden || start.visible) {
      return undefined;
    }
    return Plane3dByOriginAndUnitNormal.create(position, direction.negate());
  }

  /** The clip that keeps what the cutting plane leaves; `undefined` without a plane. */
  getClipVector(time: number): ClipVector | undefined {
    const plane = this.getCuttingPlane(time);
    if (!plane) return undefined;
    const set = ConvexClipPlaneSet.createPlanes([ClipPlane.createPlane(plane)]);
    return ClipVector.createCapture([ClipPrimitive.createCapture(set)]);
  }

  /** Whether everything is cut away at a time. */
  isHiddenByCuttingPlane(time: number): boolean {
    const interval = this.cuttingPlane?.findInterval(time);
    const start = interval && this.cuttingPlane?.getValue(interval.lowerIndex);
    if (!interval || !start?.hidden) return false;
    return interval.fraction === 0 || !this.cuttingPlane?.getValue(interval.upperIndex);
  }

  /** `undefined` when the geometry looks as ever. */
  getFeatureAppearance(visibility: number, time: number): FeatureAppearance | undefined {
    const transparency = visibility < 100 ? 1 - visibility / 100 : undefined;
    const rgb = this.getColor(time);
    return transparency === undefined && !rgb ? undefined : FeatureAppearance.fromJSON({ rgb, transparency });
  }

  compareTo(other: Timeline): number {
    const [lists, others] = [this.lists, other.lists];
    let order =
      compareNumbers(this.duration.low, other.duration.low) || compareNumbers(this.duration.high, other.duration.high);
    for (let i = 0; order === 0 && i < lists.length; i++) order = Number(!!lists[i]) - Number(!!others[i]);
    for (let i = 0; order === 0 && i < lists.length; i++) {
      const [list, otherList] = [lists[i], others[i]];
      if (list && otherList) order = list.compareTo(otherList);
    }
    return order;
  }

  toJSON(): TimelineProps {
    return {
      ...(this.visibility && { visibilityTimeline: this.visibility.toJSON() }),
      ...(this.color && { colorTimeline: this.color.toJSON() }),
      ...(this.transform && { transformTimeline: this.transform.toJSON() }),
      ...(this.cuttingPlane && { cuttingPlaneTimeline: this.cuttingPlane.toJSON() }),
    };
  }

  private get lists(): readonly (AnyEntryList | undefined)[] {
    return [this.visibility, this.color, this.transform, this.cuttingPlane] as (AnyEntryList | undefined)[];
  }
}

/** The timeline of some elements of a model. */
export class ElementTimeline extends Timeline {
  /** Identifies the timeline within its script; 0 for none. Tiles have it as animation node id. */
  readonly batchId: number;
  private readonly ids: CompressedId64Set | readonly Id64String[];

  constructor(props: ElementTimelineProps) {
    super(props);
    this.batchId = props.batchId ?? 0;
    this.ids = props.elementIds ?? "";
  }

  static fromJSON(props: ElementTimelineProps): ElementTimeline {
    return new ElementTimeline(props);
  }

  get elementIds(): Iterable<Id64String> {
    return typeof this.ids === "string" ? CompressedId64Set.iterable(this.ids) : this.ids;
  }

  /** False when the ids were removed from the script. */
  get containsElementIds(): boolean {
    return this.ids.length > 0;
  }

  /** Whether it changes colours or transparency. */
  get containsFeatureOverrides(): boolean {
    return this.visibility !== undefined || this.color !== undefined;
  }

  get containsTransform(): boolean {
    return this.transform !== undefined;
  }

  /** Whether the elements must be told apart in tiles. */
  get requiresBatching(): boolean {
    return this.batchId !== 0 && (this.containsFeatureOverrides || this.containsTransform || !!this.cuttingPlane);
  }

  /** Adds how the elements look at a time, by their animation node id. */
  addSymbologyOverrides(overrides: FeatureOverrides, time: number): void {
    if (this.batchId === 0) return;
    const visibility = this.getVisibility(time);
    if (visibility <= 0 || this.isHiddenByCuttingPlane(time)) {
      overrides.neverDrawnAnimationNodes.add(this.batchId);
      return;
    }
    const appearance = this.getFeatureAppearance(visibility, time);
    if (appearance) overrides.animationNodeOverrides.set(this.batchId, appearance);
  }

  override compareTo(other: ElementTimeline): number {
    if (this === other) return 0;
    return (
      compareNumbers(this.batchId, other.batchId) ||
      super.compareTo(other) ||
      (typeof this.ids === "string" && typeof other.ids === "string"
        ? compareStrings(this.ids, other.ids)
        : compareSimpleArrays([...this.elementIds], [...other.elementIds]))
    );
  }

  override toJSON(): ElementTimelineProps {
    return { ...super.toJSON(), batchId: this.batchId, elementIds: this.ids };
  }
}

/** The timeline of a model, and those of its elements. */
export class ModelTimeline extends Timeline {
  readonly modelId: Id64String;
  /** The address of the reality model, if the timeline is for one. */
  readonly realityModelUrl: string | undefined;
  readonly elementTimelines: readonly ElementTimeline[];
  /** Whether the whole model is cut. */
  readonly containsModelClipping: boolean;
  /** Whether colours or transparency change. */
  readonly containsFeatureOverrides: boolean;
  /** Whether elements move. The model as a whole doesn't count. */
  readonly containsTransform: boolean;
  /** Whether elements must be told apart in tiles. */
  readonly requiresBatching: boolean;
  /** The ids of the batches whose elements move. */
  readonly transformBatchIds: readonly number[];
  /** Whether the ids of elements were removed. */
  readonly omitsElementIds: boolean;
  private timelinesByElement: Uint32Map<ElementTimeline> | undefined;
  private batchIds: ReadonlySet<number> | undefined;

  private constructor(props: ModelTimelineProps) {
    super(props);
    this.modelId = props.modelId;
    this.realityModelUrl = props.realityModelUrl;
    this.elementTimelines = props.elementTimelines.map(ElementTimeline.fromJSON);
    const { elementTimelines: elements } = this;
    for (const element of elements) this.duration.extendRange(element.duration);
    this.containsModelClipping = this.cuttingPlane !== undefined;
    this.containsFeatureOverrides =
      this.visibility !== undefined || this.color !== undefined || elements.some((e) => e.containsFeatureOverrides);
    this.containsTransform = elements.some((element) => element.containsTransform);
    this.requiresBatching = elements.some((element) => element.requiresBatching);
    this.transformBatchIds = elements.filter((e) => e.containsTransform && e.batchId !== 0).map((e) => e.batchId);
    this.omitsElementIds = elements.length > 0 && !elements.some((element) => element.containsElementIds);
  }

  /** Throws when the list of element timelines is missing. */
  static fromJSON(props: ModelTimelineProps): ModelTimeline {
    if (!Array.isArray(props.elementTimelines)) {
      throw new Error(`The timeline of model ${props.modelId} has no list of element timelines`);
    }
    return new ModelTimeline(props);
  }

  /** The batch ids of elements that must be drawn apart from the others: they move, or are cut. */
  get discreteBatchIds(): ReadonlySet<number> {
    this.batchIds ??= new Set([
      ...this.transformBatchIds,
      ...this.elementTimelines.filter((e) => !e.containsTransform && e.cuttingPlane).map((e) => e.batchId),
    ]);
    return this.batchIds;
  }

  /** The last timeline that names the element. */
  getTimelineForElement(idLower: number, idUpper: number): ElementTimeline | undefined {
    if (!this.timelinesByElement) {
      this.timelinesByElement = new Uint32Map();
      for (const timeline of this.elementTimelines) {
        for (const id of timeline.elementIds) this.timelinesByElement.setById(id, timeline);
      }
    }
    return this.timelinesByElement.get(idLower, idUpper);
  }

  /** The batch id of a feature of this model; 0 when it isn't animated. */
  getBatchIdForFeature({ elementId }: ScheduledFeature): number {
    return this.getTimelineForElement(elementId.lower, elementId.upper)?.batchId ?? 0;
  }

  /**
   * How elements have moved at a time: with their timeline, and with the whole model. `undefined` when they haven't.
   * 0 means elements without a timeline.
   */
  getTransform(batchId: number, time: number): Transform | undefined {
    const model = this.transform?.getTransform(time);
    const timeline = batchId === 0 ? undefined : this.elementTimelines.find((each) => each.batchId === batchId);
    const element = timeline?.transform?.getTransform(time);
    return model && element ? model.multiplyTransformTransform(element) : (model ?? element);
  }

  /** Adds how the model and its elements look at a time. */
  addSymbologyOverrides(overrides: FeatureOverrides, time: number): void {
    const appearance = this.getFeatureAppearance(this.getVisibility(time), time);
    if (appearance) overrides.override({ modelId: this.modelId, appearance });
    for (const timeline of this.elementTimelines) timeline.addSymbologyOverrides(overrides, time);
  }

  override compareTo(other: ModelTimeline): number {
    return compareOnce(this, other, () => {
      const [elements, others] = [this.elementTimelines, other.elementTimelines];
      let order =
        compareStrings(this.modelId, other.modelId) ||
        compareStringsOrUndefined(this.realityModelUrl, other.realityModelUrl) ||
        compareNumbers(elements.length, others.length) ||
        compareBooleans(this.containsFeatureOverrides, other.containsFeatureOverrides) ||
        compareBooleans(this.containsModelClipping, other.containsModelClipping) ||
        compareBooleans(this.containsTransform, other.containsTransform) ||
        super.compareTo(other);
      for (let i = 0; order === 0 && i < elements.length; i++) order = elements[i].compareTo(others[i]);
      return order;
    });
  }

  override toJSON(): ModelTimelineProps {
    return {
      ...super.toJSON(),
      modelId: this.modelId,
      ...(this.realityModelUrl !== undefined && { realityModelUrl: this.realityModelUrl }),
      elementTimelines: this.elementTimelines.map((timeline) => timeline.toJSON()),
    };
  }
}

/** Results by both objects. Weak, so that old scripts can go. */
const results = new WeakMap<object, WeakMap<object, number>>();

/** Compares immutable objects, which may take long, and remembers the result for both orders. */
export function compareOnce<T extends object>(a: T, b: T, compare: () => number): number {
  if (a === b) return 0;
  const known = results.get(a)?.get(b);
  if (known !== undefined) return known;
  const order = compare();
  remember(a, b, order);
  remember(b, a, order === 0 ? 0 : -order);
  return order;
}

function remember(a: object, b: object, order: number): void {
  const orders = results.get(a) ?? new WeakMap<object, number>();
  orders.set(b, order);
  results.set(a, orders);
}
