/** What an expression compares with. Integers that a number can't hold are `bigint`, a missing value is `null`. */
export type Constant = string | number | bigint | boolean | null;

/** A list asks whether a value is in it. */
export type Comparand = Constant | readonly Constant[];

/** A value of the instance that a filter looks at. */
export type InstanceValue =
  | {
      /** `this.Property`, `this.Struct.Member`, or with another alias that of a related instance. */
      readonly kind: "property";
      readonly alias: string;
      readonly names: readonly string[];
    }
  | { readonly kind: "field"; readonly name: string }
  | { readonly kind: "label" };

/** `CompareDoubles(value, number)`: 0 when they are equal except for rounding, else -1 or 1. */
export interface DoublesOperand {
  readonly kind: "doubles";
  readonly value: InstanceValue;
  readonly number: number;
}

export type ComparisonOperator = "=" | "<>" | ">" | ">=" | "<" | "<=" | "~";

export interface Comparison {
  readonly kind: "comparison";
  readonly left: InstanceValue | DoublesOperand;
  readonly operator: ComparisonOperator;
  readonly right: Comparand;
}

export interface ClassTest {
  readonly kind: "classTest";
  readonly alias: string;
  /** "Schema:Class". */
  readonly classNames: readonly string[];
}

export interface ExpressionGroup {
  readonly kind: "group";
  readonly operator: "AND" | "OR";
  readonly members: readonly ExpressionNode[];
}

/** What compares constants alone is decided already. */
export type ExpressionNode = boolean | ExpressionGroup | Comparison | ClassTest;
