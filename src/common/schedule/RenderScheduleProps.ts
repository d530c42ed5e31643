import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";

/** How a value goes on from an entry to the next one. The numbers are stored in scripts. */
export const Interpolation = {
  /** It stays until the time of the next entry. */
  Step: 1,
  /** It changes evenly. */
  Linear: 2,
} as const;
export type Interpolation = (typeof Interpolation)[keyof typeof Interpolation];

/** What all entries of timelines have. */
export interface TimelineEntryProps {
  /** Seconds since 1970 (UTC). */
  readonly time: number;
  /** `Step` when it is left out. */
  readonly interpolation?: Interpolation;
}

export interface VisibilityEntryProps extends TimelineEntryProps {
  /** From 0, invisible, to 100, the default. */
  readonly value?: number;
}

export interface ColorEntryProps extends TimelineEntryProps {
  /** The geometry has its own colour when it is left out. */
  readonly value?: { readonly red: number; readonly green: number; readonly blue: number };
}

/** A translation by `pivot`, then a rotation, then a translation by `position`. */
export interface TransformComponentsProps {
  readonly position?: readonly number[];
  readonly pivot?: readonly number[];
  /** A quaternion: x, y, z, w. */
  readonly orientation?: readonly number[];
}

export interface TransformEntryProps extends TimelineEntryProps {
  /** The components count when they are complete, else the matrix. */
  readonly value?: TransformComponentsProps & { readonly transform?: readonly (readonly number[])[] };
}

export interface CuttingPlaneProps {
  readonly position: XYZProps;
  /** Towards the side that is cut off. */
  readonly direction: XYZProps;
  /** Nothing is cut. */
  readonly visible?: boolean;
  /** Everything is cut. */
  readonly hidden?: boolean;
}

export interface CuttingPlaneEntryProps extends TimelineEntryProps {
  /** Nothing is cut when it is left out. */
  readonly value?: CuttingPlaneProps;
}

export interface TimelineProps {
  readonly visibilityTimeline?: readonly VisibilityEntryProps[];
  readonly colorTimeline?: readonly ColorEntryProps[];
  readonly transformTimeline?: readonly TransformEntryProps[];
  readonly cuttingPlaneTimeline?: readonly CuttingPlaneEntryProps[];
}

export interface ElementTimelineProps extends TimelineProps {
  /** Identifies the timeline within its script; 0 for none. */
  readonly batchId?: number;
  /** Empty when they have been removed. */
  elementIds?: CompressedId64Set | readonly Id64String[];
}

export interface ModelTimelineProps extends TimelineProps {
  readonly modelId: Id64String;
  /** The address of the reality model, if the timeline is for one. */
  readonly realityModelUrl?: string;
  readonly elementTimelines: readonly ElementTimelineProps[];
}

/** How the contents of a view change over time. */
export type RenderScheduleScriptProps = readonly ModelTimelineProps[];
