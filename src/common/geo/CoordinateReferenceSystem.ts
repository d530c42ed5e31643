import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";

/** A surveyor's coordinate system to choose, as a registry has it. */
export interface CoordinateReferenceSystem {
  /** Such as "EPSG:25832". */
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  /** The unit of its coordinates: "m", "ft" or the like. */
  readonly unit?: string;
  /** Whether another one has taken its place. */
  readonly deprecated?: boolean;
  /** Whether it takes a grid of corrections that isn't there: models can't be placed by it. */
  readonly needsGrid?: boolean;
  /** How exactly its places are known, in metres. Absent if they are exact, or nobody knows. */
  readonly accuracy?: number;
  /** Where it is meant to be used, in degrees. Across 180° it goes on eastwards, beyond 180. */
  readonly crsExtent: LowAndHighXY;
}
