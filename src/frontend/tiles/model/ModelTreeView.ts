import type { PlanProjectionSettings } from "#common/display/PlanProjectionSettings.ts";
import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import type { EdgeDisplay } from "#frontend/render/RenderPlan.ts";
import type { SceneView } from "#frontend/tiles/TileUser.ts";

/** What the references of models' tile trees read of a view. */
export interface ModelTreeView extends SceneView {
  readonly displayStyle: NonNullable<SceneView["displayStyle"]> & {
    readonly viewFlags: ViewFlags;
    readonly scheduleScriptReference?: RenderScheduleScriptReference;
    readonly settings: {
      /** Where the animation is, in seconds since the start of 1970; at its start when absent. */
      readonly timePoint?: number;
      readonly planProjectionSettings?: ReadonlyMap<string, PlanProjectionSettings>;
      readonly hiddenLineSettings?: EdgeDisplay;
      readonly clipStyle?: { readonly cutStyle: { readonly appearance?: FeatureAppearance } };
    };
  };
  /** The JSON text of the `SectionCutProps` by which bodies are closed; `undefined` while they stay open. */
  readonly closingClip?: string | undefined;
  readonly details?: {
    /** Clips of single models, in JSON form. */
    readonly modelClipGroups: readonly { readonly clip?: unknown; readonly models?: readonly string[] }[];
  };
}

/** What tile trees read of a model. `GeometricModelState` has it. */
export interface TreeModel {
  readonly id: string;
  readonly is3d: boolean;
  /** Whether the model is a plan wherever it is shown. */
  readonly isPlanProjection?: boolean;
}
