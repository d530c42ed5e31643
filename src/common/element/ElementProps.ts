import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { CodeProps } from "./Code.ts";
import type { EntityProps } from "./EntityProps.ts";
import type { ElementGeometryBuilderParams, GeometryStreamProps } from "./GeometryStreamProps.ts";
import type { Placement2dProps } from "./Placement2d.ts";
import type { Placement3dProps } from "./Placement3d.ts";
import type { RelatedElementProps } from "./RelatedElement.ts";

/** An element as it crosses between processes. */
export interface ElementProps extends EntityProps {
  /** The model that holds the element. */
  model: Id64String;
  code: CodeProps;
  parent?: RelatedElementProps;
  federationGuid?: GuidString;
  userLabel?: string;
}

/** Names an element in one of three ways, and says how much of it to read. */
export interface ElementLoadProps {
  readonly id?: Id64String;
  readonly federationGuid?: GuidString;
  readonly code?: CodeProps;
  /** Adds the geometry stream, which may be large. */
  readonly wantGeometry?: boolean;
}

export interface GeometricElementProps extends ElementProps {
  /** The id of the category. */
  category: Id64String;
  geom?: GeometryStreamProps;
  /** Geometry on its way to the database, in place of `geom`. */
  elementGeometryBuilderParams?: ElementGeometryBuilderParams;
  typeDefinition?: RelatedElementProps;
}

export interface GeometricElement3dProps extends GeometricElementProps {
  placement?: Placement3dProps;
}

export interface GeometricElement2dProps extends GeometricElementProps {
  placement?: Placement2dProps;
}
