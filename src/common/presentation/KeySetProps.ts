import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { NodeKeyProps } from "./NodeProps.ts";

/** Names an instance of a model. The class may be a base class; its name may have a colon or a point. */
export interface InstanceKeyProps {
  readonly className: string;
  readonly id: Id64String;
}

/** The ids of a class; "0" means the invalid id alone. */
export type InstanceKeysProps = readonly [className: string, ids: CompressedId64Set | readonly Id64String[]];

/** What a request is about. */
export interface KeySetProps {
  readonly instanceKeys: readonly InstanceKeysProps[];
  readonly nodeKeys: readonly NodeKeyProps[];
}
