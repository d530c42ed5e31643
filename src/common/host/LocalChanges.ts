import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** A local copy of a shared model, as lists of models need it. */
export interface LocalCopyProps {
  readonly varnixId: GuidString;
  readonly daxelId: GuidString;
  readonly name: string;
  /** How many changesets it has. */
  readonly changesetIndex: number;
  /** How many elements were changed since then, and not sent. */
  readonly changedElementCount: number;
}

/** Elements of one class to which the same was done, and not sent yet. */
export interface LocalChangeGroup extends Pick<LocalElementChange, "kind" | "classFullName"> {
  readonly ids: CompressedId64Set;
  /** In the order of `ids`; `null` for an element that has none. Absent when many elements have changed. */
  readonly names?: readonly (string | null)[];
}

/** What was done to an element and not sent yet. */
export interface LocalElementChange {
  readonly id: Id64String;
  readonly kind: "added" | "changed" | "deleted";
  /** "Schema:Class". */
  readonly classFullName: string;
  /** `undefined` for an element that has none. */
  readonly name?: string;
}
