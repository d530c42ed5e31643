import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";

/** Elements with the boxes around them, in the order of the set. */
export interface ElementIdsAndRangesProps {
  readonly ids: CompressedId64Set;
  readonly ranges: Range3dProps[];
}

/** What happened to the geometry of one model's elements. A kind of change that didn't happen is left out. */
export interface ElementGeometryChangesProps {
  readonly inserted?: ElementIdsAndRangesProps;
  readonly updated?: ElementIdsAndRangesProps;
  readonly deleted?: CompressedId64Set;
}

/** The changes of one model, and what the model is like after them. */
export interface ModelGeometryChangesProps extends ElementGeometryChangesProps {
  readonly id: Id64String;
  readonly geometryGuid: GuidString;
  readonly range: Range3dProps;
}
