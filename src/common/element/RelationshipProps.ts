import type { Id64String } from "#core/ids/Id64.ts";
import type { EntityProps } from "./EntityProps.ts";

/** A relationship between two elements that is an instance of its own. */
export interface RelationshipProps extends EntityProps {
  sourceId: Id64String;
  targetId: Id64String;
}

export interface ElementGroupsMembersProps extends RelationshipProps {
  memberPriority?: number;
}
