import type { Id64String } from "#core/ids/Id64.ts";
import type { AngleProps, Range3dProps, XYProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { ElementProps } from "./ElementProps.ts";
import type { RelatedElementProps } from "./RelatedElement.ts";

/** What a view shows, and how. Older records have bare ids beside the references. */
export interface ViewDefinitionProps extends ElementProps {
  categorySelector?: RelatedElementProps;
  categorySelectorId?: Id64String;
  displayStyle?: RelatedElementProps;
  displayStyleId?: Id64String;
  /** The models of a view of what is in space. */
  modelSelector?: RelatedElementProps;
  modelSelectorId?: Id64String;
  /** The one model that a drawing or a sheet shows. */
  baseModel?: RelatedElementProps;
  baseModelId?: Id64String;
  description?: string;
  /** Not to be listed for people. */
  isPrivate?: boolean;
}

export interface ViewDefinition3dProps extends ViewDefinitionProps {
  cameraOn?: boolean;
  /** The corner at the lower left, farthest from the viewer. */
  origin?: XYZProps;
  /** The size along the view's own axes, with a camera at its focus. */
  extents?: XYZProps;
  angles?: YawPitchRollProps;
  camera?: { readonly lens: AngleProps; readonly focusDist: number; readonly eye: XYZProps };
}

/** A view of models in space. */
export type SpatialViewDefinitionProps = ViewDefinition3dProps;

/** A view of one drawing or sheet. */
export interface ViewDefinition2dProps extends ViewDefinitionProps {
  /** The corner at the lower left. */
  origin?: XYProps;
  delta?: XYProps;
  angle?: AngleProps;
}

export interface CategorySelectorProps extends ElementProps {
  categories: Id64String[];
}

export interface ModelSelectorProps extends ElementProps {
  models: Id64String[];
}

/** A view with the elements that it is made of. */
export interface ViewStateProps {
  viewDefinitionProps: ViewDefinitionProps;
  categorySelectorProps: ElementProps;
  displayStyleProps: ElementProps;
  modelSelectorProps?: ElementProps;
  /** The sheet that the view shows, and the views that are placed on it. */
  sheetProps?: ElementProps;
  sheetAttachments?: Id64String[];
  /** The box around all that is in the one model that the view shows. */
  modelExtents?: Range3dProps;
}
