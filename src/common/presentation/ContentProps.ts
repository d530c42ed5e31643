import type { ClassInfo, DescriptorProps } from "./DescriptorProps.ts";
import type { InstanceKeyProps, InstanceKeysProps } from "./KeySetProps.ts";
import type { LabelDefinition } from "./LabelDefinition.ts";

export type PrimitiveValueProps = string | number | boolean;

/** Raw values: primitive ones; points, structs and the keys of instances; lists; related records. */
export type ValueProps =
  | PrimitiveValueProps
  | { readonly [member: string]: ValueProps }
  | readonly ValueProps[]
  | readonly NestedRecordProps[];

export type DisplayValueProps =
  string | { readonly [member: string]: DisplayValueProps } | readonly DisplayValueProps[];

/** Values by the names of fields. A missing value has no member. */
export interface RecordValuesProps {
  readonly primaryKeys: readonly InstanceKeyProps[];
  readonly values: Readonly<Record<string, ValueProps>>;
  readonly displayValues: Readonly<Record<string, DisplayValueProps>>;
  /** The fields in which the instances of the record differ. */
  readonly mergedFieldNames: readonly string[];
}

/** A record inside the value of a nested content field. */
export type NestedRecordProps = RecordValuesProps;

/** A record of one instance, or of several that were merged. */
export interface ItemProps extends RecordValuesProps {
  readonly label: LabelDefinition;
  /** Missing when the instances are of several classes. */
  readonly classInfo?: ClassInfo;
  readonly extendedData?: Readonly<Record<string, unknown>>;
}

/** A merged record on its way to the page. It may represent hundreds of thousands of instances. */
export interface MergedItemProps extends Omit<ItemProps, "primaryKeys"> {
  readonly instanceKeys: readonly InstanceKeysProps[];
}

export interface ContentProps {
  readonly descriptor: DescriptorProps;
  readonly contentSet: readonly ItemProps[];
}

/** All values of a field that look the same. */
export interface DisplayValueGroupProps {
  readonly displayValue: string;
  /** `null` means instances without a value. */
  readonly groupedRawValues: readonly (ValueProps | null)[];
}
