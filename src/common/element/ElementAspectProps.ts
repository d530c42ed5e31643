import type { EntityProps } from "./EntityProps.ts";
import type { RelatedElementProps } from "./RelatedElement.ts";

/** More about an element, owned by it. */
export interface ElementAspectProps extends EntityProps {
  element: RelatedElementProps;
}

export interface ChannelRootAspectProps extends ElementAspectProps {
  /** The name of the channel. */
  owner: string;
}
