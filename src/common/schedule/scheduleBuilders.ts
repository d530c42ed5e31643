import type { RgbColor } from "#common/symbology/RgbColor.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import {
  type ColorEntryProps,
  type CuttingPlaneEntryProps,
  type CuttingPlaneProps,
  type ElementTimelineProps,
  Interpolation,
  type ModelTimelineProps,
  type RenderScheduleScriptProps,
  type TimelineEntryProps,
  type TimelineProps,
  type TransformEntryProps,
  type VisibilityEntryProps,
} from "./RenderScheduleProps.ts";
import type { TransformComponents } from "./timelineEntries.ts";

/** Collects the entries of a timeline. They are to be added in ascending order of their times. */
export class TimelineBuilder {
  private readonly visibility: VisibilityEntryProps[] = [];
  private readonly color: ColorEntryProps[] = [];
  private readonly transform: TransformEntryProps[] = [];
  private readonly cuttingPlane: CuttingPlaneEntryProps[] = [];

  /** Adds a visibility from 0, invisible, to 100, which is also meant by `undefined`. */
  addVisibility(time: number, visibility: number | undefined, interpolation?: Interpolation): void {
    this.visibility.push({
      ...toEntry(time, interpolation),
      ...(visibility !== undefined && visibility !== 100 && { value: visibility }),
    });
  }

  /** `undefined` for the geometry's own colour. */
  addColor(time: number, color: RgbColor | undefined, interpolation?: Interpolation): void {
    const value = color && { red: color.r, green: color.g, blue: color.b };
    this.color.push({ ...toEntry(time, interpolation), ...(value && { value }) });
  }

  /** The components, if they are given, are what counts between two entries. */
  addTransform(
    time: number,
    transform: Transform,
    components?: TransformComponents,
    interpolation?: Interpolation,
  ): void {
    const value = { ...components?.toJSON(), transform: transform.toRows() };
    this.transform.push({ ...toEntry(time, interpolation), value });
  }

  /** `undefined` when nothing is cut. */
  addCuttingPlane(time: number, plane: CuttingPlaneProps | undefined, interpolation?: Interpolation): void {
    this.cuttingPlane.push({ ...toEntry(time, interpolation), ...(plane && { value: plane }) });
  }

  /** Leaves out empty lists. */
  finish(): TimelineProps {
    return {
      ...(this.visibility.length > 0 && { visibilityTimeline: [...this.visibility] }),
      ...(this.color.length > 0 && { colorTimeline: [...this.color] }),
      ...(this.transform.length > 0 && { transformTimeline: [...this.transform] }),
      ...(this.cuttingPlane.length > 0 && { cuttingPlaneTimeline: [...this.cuttingPlane] }),
    };
  }
}

/** Collects the timeline of some elements. */
export class ElementTimelineBuilder extends TimelineBuilder {
  readonly batchId: number;
  readonly elementIds: CompressedId64Set;

  constructor(batchId: number, elementIds: CompressedId64Set) {
    super();
    this.batchId = batchId;
    this.elementIds = elementIds;
  }

  override finish(): ElementTimelineProps {
    return { ...super.finish(), batchId: this.batchId, elementIds: this.elementIds };
  }
}

/** Collects the timeline of a model, and those of its elements. */
export class ModelTimelineBuilder extends TimelineBuilder {
  readonly modelId: Id64String;
  /** The address of the reality model, if the timeline is for one. */
  realityModelUrl?: string;
  private readonly getNextBatchId: () => number;
  private readonly elements: ElementTimelineBuilder[] = [];

  constructor(modelId: Id64String, getNextBatchId: () => number) {
    super();
    this.modelId = modelId;
    this.getNextBatchId = getNextBatchId;
  }

  /** The ids may be in any order. */
  addElementTimeline(elementIds: Iterable<Id64String>): ElementTimelineBuilder {
    const ids = typeof elementIds === "string" ? elementIds : CompressedId64Set.sortAndCompress(elementIds);
    const builder = new ElementTimelineBuilder(this.getNextBatchId(), ids);
    this.elements.push(builder);
    return builder;
  }

  override finish(): ModelTimelineProps {
    return {
      ...super.finish(),
      modelId: this.modelId,
      ...(this.realityModelUrl !== undefined && { realityModelUrl: this.realityModelUrl }),
      elementTimelines: this.elements.map((element) => element.finish()),
    };
  }
}

/** Collects a script. Each timeline of elements gets a batch id of its own. */
export class ScriptBuilder {
  private nextBatchId = 1;
  private readonly models: ModelTimelineBuilder[] = [];

  addModelTimeline(modelId: Id64String): ModelTimelineBuilder {
    const builder = new ModelTimelineBuilder(modelId, () => this.nextBatchId++);
    this.models.push(builder);
    return builder;
  }

  finish(): RenderScheduleScriptProps {
    return this.models.map((model) => model.finish());
  }
}

function toEntry(time: number, interpolation: Interpolation | undefined): TimelineEntryProps {
  return { time, ...(interpolation === Interpolation.Linear && { interpolation }) };
}
