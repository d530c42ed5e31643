import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** A value as queries of trees write and return it. */
export type PrimitiveValue = string | number | boolean | Date | XAndY | XYAndZ | undefined;

export const PrimitiveValue = {
  isPoint3d: (value: unknown): value is XYAndZ => isPoint(value) && "z" in value,
  isPoint2d: (value: unknown): value is XAndY => isPoint(value) && !("z" in value),
} as const;

function isPoint(value: unknown): value is object {
  return typeof value === "object" && value !== null && "x" in value && "y" in value;
}

export type PrimitiveValueType =
  "Boolean" | "Integer" | "Long" | "Double" | "DateTime" | "Point2d" | "Point3d" | "String";

interface ValueTraits {
  readonly extendedType?: string;
  /** The kind of quantity, which says what a number means. */
  readonly koqName?: string;
}

export interface TypedPrimitiveValue extends ValueTraits {
  readonly value?: PrimitiveValue;
  readonly type: PrimitiveValueType;
}

/** A value that is known, or an expression that gives one. An expression without a type gives a text. */
export type TypedValueSelectClauseProps =
  TypedPrimitiveValue | (ValueTraits & { readonly selector: string; readonly type?: PrimitiveValueType });

export const TypedValueSelectClauseProps = {
  isPrimitiveValue: (props: TypedValueSelectClauseProps): props is TypedPrimitiveValue => !("selector" in props),
} as const;
