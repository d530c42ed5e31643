import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { EdgeDisplay } from "#frontend/render/RenderPlan.ts";
import type { SceneView } from "#frontend/tiles/TileUser.ts";
import type { VxtlTimeline } from "#frontend/tiles/vxtl/VxtlDecoder.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** The animation of one model. */
export interface ModelTimeline extends VxtlTimeline {
  readonly requiresBatching: boolean;
  readonly containsTransform: boolean;
  /** Whether the timeline says nothing of the elements that it animates. */
  readonly omitsElementIds: boolean;
  /** The nodes whose elements move. */
  readonly transformBatchIds: readonly number[];
}

/** The animation of a view's models. */
export interface ScheduleScript {
  readonly requiresBatching: boolean;
  /** In seconds since the start of 1970. */
  readonly duration: { readonly low: number };
  find(modelId: string): ModelTimeline | undefined;
  getTransform(modelId: string, nodeId: number, time: number): Transform | undefined;
}

/** A script with the element that it comes from, if there is one. */
export interface ScheduleScriptReference {
  readonly sourceId: string;
  readonly script: ScheduleScript;
}

/** How a model is drawn as a plan. */
export interface PlanProjectionSettings {
  /** The height of the plan, in metres; where its elements lie when absent. */
  readonly elevation?: number;
  /** From 0 (opaque) to 1. */
  readonly transparency?: number;
  /** Whether the plan is drawn over all else. */
  readonly overlay?: boolean;
  /** Whether the priority of sub-categories decides what covers what. */
  readonly enforceDisplayPriority?: boolean;
}

/** What the references of models' tile trees read of a view. */
export interface ModelTreeView extends SceneView {
  readonly displayStyle: {
    readonly viewFlags: ViewFlags;
    readonly scheduleScriptReference?: ScheduleScriptReference;
    readonly settings: {
      /** Where the animation is, in seconds since the start of 1970; at its start when absent. */
      readonly timePoint?: number;
      readonly planProjectionSettings?: ReadonlyMap<string, PlanProjectionSettings>;
      readonly hiddenLineSettings?: EdgeDisplay;
    };
  };
}

/** What they read of a model. `GeometricModelState` has it. */
export interface TreeModel {
  readonly id: string;
  readonly is3d: boolean;
  /** Whether the model is a plan wherever it is shown. */
  readonly isPlanProjection?: boolean;
}
