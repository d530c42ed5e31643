import type { FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
import type { MonochromeMode } from "#common/render/MonochromeMode.ts";
import type { ViewFlagProps } from "#common/render/ViewFlags.ts";
import type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import type { ColorDefProps } from "#common/symbology/ColorDef.ts";
import type { SubCategoryAppearanceProps } from "#common/symbology/SubCategoryAppearance.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { AmbientOcclusionProps } from "./AmbientOcclusionSettings.ts";
import type { AnalysisStyleProps } from "./AnalysisStyle.ts";
import type { PersistentBackgroundMapProps } from "./BackgroundMapSettings.ts";
import type { ClipStyleProps } from "./ClipStyle.ts";
import type { ContextRealityModelProps } from "./ContextRealityModels.ts";
import type { ContourDisplayProps } from "./ContourDisplay.ts";
import type { EnvironmentProps } from "./Environment.ts";
import type { HiddenLineSettingsProps } from "./HiddenLine.ts";
import type { LightSettingsProps } from "./LightSettings.ts";
import type { MapImageryProps } from "./MapImagerySettings.ts";
import type { PlanarClipMaskProps } from "./PlanarClipMaskSettings.ts";
import type { PlanProjectionSettingsProps } from "./PlanProjectionSettings.ts";
import type { SolarShadowSettingsProps } from "./SolarShadowSettings.ts";
import type { ThematicDisplayProps } from "./ThematicDisplay.ts";
import type { WhiteOnWhiteReversalProps } from "./WhiteOnWhiteReversalSettings.ts";

/** How one sub-category looks in a display style. */
export type DisplayStyleSubCategoryProps = SubCategoryAppearanceProps & { readonly subCategory?: Id64String };
/** How one model looks in a display style. */
export type DisplayStyleModelAppearanceProps = FeatureAppearanceProps & { readonly modelId?: Id64String };
/** What cuts holes into one reality model. */
export type DisplayStylePlanarClipMaskProps = PlanarClipMaskProps & { readonly modelId?: Id64String };

/** What a display style stores, under `styles` in its JSON properties. What is left out has its default. */
export interface DisplayStyleSettingsProps {
  viewflags?: ViewFlagProps;
  backgroundColor?: ColorDefProps;
  monochromeColor?: ColorDefProps;
  monochromeMode?: MonochromeMode;
  whiteOnWhiteReversal?: WhiteOnWhiteReversalProps;
  backgroundMap?: PersistentBackgroundMapProps;
  mapImagery?: MapImageryProps;
  clipStyle?: ClipStyleProps;
  analysisStyle?: AnalysisStyleProps;
  analysisFraction?: number;
  timePoint?: number;
  renderTimeline?: Id64String;
  scheduleScript?: RenderScheduleScriptProps;
  subCategoryOvr?: DisplayStyleSubCategoryProps[];
  modelOvr?: DisplayStyleModelAppearanceProps[];
  planarClipOvr?: DisplayStylePlanarClipMaskProps[];
  excludedElements?: CompressedId64Set | Id64String[];
  contextRealityModels?: ContextRealityModelProps[];
}

/** What only 3D display styles store. */
export interface DisplayStyle3dSettingsProps extends DisplayStyleSettingsProps {
  environment?: EnvironmentProps;
  hline?: HiddenLineSettingsProps;
  ao?: AmbientOcclusionProps;
  solarShadows?: SolarShadowSettingsProps;
  lights?: LightSettingsProps;
  /** Lights of older versions. */
  readonly sceneLights?: { readonly sunDir?: XYZProps };
  thematic?: ThematicDisplayProps;
  contours?: ContourDisplayProps;
  planProjections?: Record<Id64String, PlanProjectionSettingsProps>;
}

/** The JSON properties of a display style element. */
export interface DisplayStyleJsonProperties {
  styles?: DisplayStyle3dSettingsProps;
}

/** What of a display style is taken along to another. View flags, colours and light always are. */
export interface DisplayStyleOverridesOptions {
  /** Everything, also what has its default. */
  readonly includeAll?: boolean;
  /** What only makes sense in the same model: whatever names its elements, or places in it. */
  readonly includeVarnixSpecific?: boolean;
  /** What only makes sense in the same project: its reality models. */
  readonly includeDaxelSpecific?: boolean;
  readonly includeBackgroundMap?: boolean;
  /** The grid and the axes. */
  readonly includeDrawingAids?: boolean;
}
