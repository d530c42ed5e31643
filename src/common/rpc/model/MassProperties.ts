import type { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";

export const MassPropertiesOperation = {
  /** Measures curves. */
  AccumulateLengths: 0,
  /** Measures regions and surfaces. */
  AccumulateAreas: 1,
  /** Measures closed bodies. */
  AccumulateVolumes: 2,
} as const;
export type MassPropertiesOperation = (typeof MassPropertiesOperation)[keyof typeof MassPropertiesOperation];

export interface MassPropertiesRequestProps {
  readonly operation: MassPropertiesOperation;
  /** The elements that are measured together. */
  readonly candidates: readonly Id64String[];
}

/** In metres, square metres and cubic metres. */
export interface MassPropertiesResponseProps {
  /** `ERROR` when none of the elements has what was asked for. */
  readonly status: CorvaneStatus;
  readonly length?: number;
  readonly area?: number;
  readonly volume?: number;
  /** In the world. */
  readonly centroid?: XYZProps;
}
