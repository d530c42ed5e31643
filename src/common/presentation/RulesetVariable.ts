/*
 * Describes the values that the rules of a ruleset read by id, each carrying a text that names its
 * type. That text ties `type` to `value`, so checking it narrows the value: "id64" goes with a
 * string, "int" with a number.
 */
import type { Id64String } from "#core/ids/Id64.ts";

export const VariableValueTypes = {
  Bool: "bool",
  String: "string",
  Int: "int",
  IntArray: "int[]",
  Id64: "id64",
  Id64Array: "id64[]",
} as const;
export type VariableValueTypes = (typeof VariableValueTypes)[keyof typeof VariableValueTypes];

/** A value that the rules of a ruleset read by its id. */
export type RulesetVariable = { readonly id: string } & (
  | { readonly type: typeof VariableValueTypes.Bool; readonly value: boolean }
  | { readonly type: typeof VariableValueTypes.String; readonly value: string }
  | { readonly type: typeof VariableValueTypes.Int; readonly value: number }
  | { readonly type: typeof VariableValueTypes.IntArray; readonly value: readonly number[] }
  | { readonly type: typeof VariableValueTypes.Id64; readonly value: Id64String }
  | { readonly type: typeof VariableValueTypes.Id64Array; readonly value: readonly Id64String[] }
);
