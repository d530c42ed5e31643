import type { Id64String } from "#core/ids/Id64.ts";
import type { PropertyRecord } from "./PropertyRecord.ts";

export const PropertyValueFormat = { Primitive: 0, Array: 1, Struct: 2 } as const;
export type PropertyValueFormat = (typeof PropertyValueFormat)[keyof typeof PropertyValueFormat];

/** Names an instance, as navigation properties do. */
export interface InstanceKeyValue {
  readonly className: string;
  readonly id: Id64String;
}

/** Several values that are shown as one text. */
export interface CompositeValue {
  readonly separator: string;
  readonly parts: readonly { readonly displayValue: string; readonly rawValue: RawValue; readonly typeName: string }[];
}

export type PointValue =
  { readonly x: number; readonly y: number; readonly z?: number } | readonly number[] | readonly string[];

/** What a primitive property holds. A list represents several values at once. */
export type RawValue =
  string | number | boolean | Date | PointValue | InstanceKeyValue | CompositeValue | readonly RawValue[];

/** Without `value` and `displayValue` it is empty. */
export interface PrimitiveValue {
  readonly valueFormat: typeof PropertyValueFormat.Primitive;
  readonly value?: RawValue;
  readonly displayValue?: string;
  /** How far the number may be off from being rounded. */
  readonly roundingError?: number;
}

export interface ArrayValue {
  readonly valueFormat: typeof PropertyValueFormat.Array;
  readonly items: readonly PropertyRecord[];
  /** The type of the items, also when there are none. */
  readonly itemsTypeName: string;
}

export interface StructValue {
  readonly valueFormat: typeof PropertyValueFormat.Struct;
  readonly members: Readonly<Record<string, PropertyRecord>>;
}

export type PropertyValue = PrimitiveValue | ArrayValue | StructValue;

export function isPrimitiveValue(value: PropertyValue): value is PrimitiveValue {
  return value.valueFormat === PropertyValueFormat.Primitive;
}

export function isArrayValue(value: PropertyValue): value is ArrayValue {
  return value.valueFormat === PropertyValueFormat.Array;
}

export function isStructValue(value: PropertyValue): value is StructValue {
  return value.valueFormat === PropertyValueFormat.Struct;
}
