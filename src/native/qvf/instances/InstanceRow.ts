import type { CodeProps } from "#common/element/Code.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/**
 * An instance as the file reads and writes it. Properties begin with a small letter and are left out when they have
 * no value. Navigation values are `{ id, relClassName }` with "Schema:Class"; ids, GUIDs and dates are text.
 *
 * In place of their columns, geometric elements have `placement`, geometry parts `bbox`, and both `geom`, or
 * `elementGeometryBuilderParams` where the geometry was written as entries of bytes.
 */
export interface InstanceRow {
  readonly classFullName?: string;
  readonly id?: Id64String;
  readonly [property: string]: unknown;
}

/** Says which instance of which class: what the instance is read by. */
export interface InstanceKey {
  readonly id: Id64String;
  /** "Schema:Class". */
  readonly classFullName: string;
}

/** The three ways to name an instance. The last two are for elements. */
export type InstanceKeyArg =
  | { readonly partialKey: { readonly id: Id64String; readonly baseClassName: string } }
  | { readonly federationGuid: GuidString }
  | { readonly code: CodeProps };
