import type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
import type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";
import type { Range3dProps, XYZProps } from "#geometry/foundation/XYZProps.ts";

/** What the model is about as a whole. */
export interface RootSubjectProps {
  readonly name: string;
  readonly description?: string;
}

/** What holds for a model as a whole. */
export interface VarnixProps {
  readonly name?: string;
  readonly rootSubject: RootSubjectProps;
  /** The volume that holds what is in the model. */
  readonly projectExtents?: Range3dProps;
  /** Where the coordinates begin that people know, such as those of a surveyor's system. */
  readonly globalOrigin?: XYZProps;
  readonly ecefLocation?: EcefLocationProps;
  readonly geographicCoordinateSystem?: GeographicCRSProps;
}
