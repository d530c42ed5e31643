import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { XYProps } from "#geometry/foundation/XYZProps.ts";
import type { EntityProps } from "./EntityProps.ts";
import type { RelatedElementProps } from "./RelatedElement.ts";

/** A model as it crosses between processes. It has the id of the element that it details. */
export interface ModelProps extends EntityProps {
  modeledElement: RelatedElementProps;
  /** The code value of the modeled element, for the reader's convenience. */
  name?: string;
  /** The model that holds the modeled element. */
  parentModel?: Id64String;
  /** Not to be listed for people. */
  isPrivate?: boolean;
  /** Holds what is to be copied, and is not part of the world itself. */
  isTemplate?: boolean;
}

export interface GeometricModelProps extends ModelProps {
  /** Another one whenever geometry in the model changes. */
  geometryGuid?: GuidString;
}

export interface GeometricModel3dProps extends GeometricModelProps {
  isPlanProjection?: boolean;
}

export interface GeometricModel2dProps extends GeometricModelProps {
  /** The actual coordinates of the model's (0, 0). */
  globalOrigin?: XYProps;
}
