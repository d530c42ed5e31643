import type { TypeDescription } from "#common/presentation/DescriptorProps.ts";
import type { CategoryDescription } from "./CategoryDescription.ts";
import type { DisplayValue, Item, Value } from "./Content.ts";
import type { Descriptor } from "./Descriptor.ts";
import type { FieldHierarchy } from "./fieldHierarchies.ts";
import type { Field } from "./fields.ts";

interface ValuePlace {
  /** The names of the fields above the value; see `combineFieldNames`. */
  readonly parentFieldName?: string;
}

/** A list or a struct that the walk goes into. */
export interface CompositeValueProps extends ValuePlace {
  readonly hierarchy: FieldHierarchy;
  readonly valueType: TypeDescription;
}

export interface ArrayValueProps extends CompositeValueProps {
  /** One value for each entry. Related records are maps of their values. */
  readonly rawValues: readonly Value[];
  readonly displayValues: readonly DisplayValue[];
}

export interface MergedValueProps extends ValuePlace {
  /** The field in which the instances of the record differ: the requested one, or one that it is in. */
  readonly mergedField: Field;
  readonly requestedField: Field;
}

export interface PrimitiveValueProps extends ValuePlace {
  readonly field: Field;
  readonly valueType: TypeDescription;
  /** `undefined` when there is no value. */
  readonly rawValue: Value;
  readonly displayValue: DisplayValue;
}

/**
 * Called with each value of some records. When a "start" returns false, what it opens is left out, and its "finish"
 * isn't called; otherwise that is called even when the walk fails.
 */
export interface ContentVisitor {
  startContent(props: { readonly descriptor: Descriptor }): boolean;
  finishContent(): void;
  /** May change the list: what is in it then is visited. Called once for a descriptor. */
  processFieldHierarchies(props: { readonly hierarchies: FieldHierarchy[] }): void;
  startItem(props: { readonly item: Item }): boolean;
  finishItem(): void;
  /** Called for all categories of a field, from the outermost. */
  startCategory(props: { readonly category: CategoryDescription }): boolean;
  finishCategory(): void;
  startField(props: ValuePlace & { readonly hierarchy: FieldHierarchy }): boolean;
  finishField(): void;
  startStruct(props: CompositeValueProps): boolean;
  finishStruct(): void;
  startArray(props: ArrayValueProps): boolean;
  finishArray(): void;
  processMergedValue(props: MergedValueProps): void;
  processPrimitiveValue(props: PrimitiveValueProps): void;
}
