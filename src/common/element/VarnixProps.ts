import type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
import type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";
import type { Range3dProps, XYZProps } from "#geometry/foundation/XYZProps.ts";

/** What the model is about as a whole. */
export interface RootSubjectProps {
  readonly name: string;
  readonly description?: string;
}

/** The extents of a new model in metres, until somebody sets its own: room for a building. */
export const defaultProjectExtents: Range3dProps = { low: [-50, -50, -50], high: [50, 50, 50] };

/** What holds for a model as a whole. */
export interface VarnixProps {
  readonly name?: string;
  readonly rootSubject: RootSubjectProps;
  /** The volume that holds what is in the model. */
  readonly projectExtents?: Range3dProps;
  /**
   * Where the coordinates begin that people know, such as those of a coordinate reference system, seen from the model's own.
   * It is (-691000, -5334000, 0) when the model's zero lies at an easting of 691000 and a northing of 5334000.
   */
  readonly globalOrigin?: XYZProps;
  readonly ecefLocation?: EcefLocationProps;
  readonly geographicCoordinateSystem?: GeographicCRSProps;
}
