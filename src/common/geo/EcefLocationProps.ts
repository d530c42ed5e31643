import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { TransformProps } from "#geometry/matrices/Transform.ts";
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";

/** Where a model lies on the earth: in metres from the earth's centre, by axes that are fixed to the earth. */
export interface EcefLocationProps {
  readonly origin: XYZProps;
  readonly orientation: YawPitchRollProps;
  /** From the model's spatial coordinates to the earth's. */
  readonly transform?: TransformProps;
  /** The same place by longitude and latitude in radians, and metres above the ellipsoid. */
  readonly cartographicOrigin?: { readonly longitude: number; readonly latitude: number; readonly height: number };
  readonly xVector?: XYZProps;
  readonly yVector?: XYZProps;
}
