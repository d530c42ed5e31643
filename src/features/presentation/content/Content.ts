import type {
  ContentProps,
  DisplayValueProps,
  ItemProps,
  NestedRecordProps,
  PrimitiveValueProps,
  ValueProps,
} from "#common/presentation/ContentProps.ts";
import { Descriptor } from "./Descriptor.ts";

/** One record: raw and display values by the names of fields. */
export type Item = ItemProps;

export type Value = ValueProps | undefined;

export const Value = {
  isPrimitive: (value: Value): value is PrimitiveValueProps | undefined => typeof value !== "object",
  isArray: (value: Value): value is readonly ValueProps[] => Array.isArray(value),
  isMap: (value: Value): value is { readonly [member: string]: ValueProps } =>
    typeof value === "object" && !Array.isArray(value),
  /** Whether these are records of related instances. An empty list may be that, too. */
  isNestedContent: (value: Value): value is readonly NestedRecordProps[] =>
    Array.isArray(value) && value.every((record) => typeof record === "object" && "primaryKeys" in record),
} as const;

export type DisplayValue = DisplayValueProps | undefined;

export const DisplayValue = {
  isArray: (value: DisplayValue): value is readonly DisplayValueProps[] => Array.isArray(value),
  isMap: (value: DisplayValue): value is { readonly [member: string]: DisplayValueProps } =>
    typeof value === "object" && !Array.isArray(value),
} as const;

/** Records with the descriptor that says how they look. */
export class Content {
  readonly descriptor: Descriptor;
  readonly contentSet: readonly Item[];

  constructor(descriptor: Descriptor, contentSet: readonly Item[]) {
    this.descriptor = descriptor;
    this.contentSet = contentSet;
  }

  /** Reads the JSON form, also as a text. */
  static fromJSON(props: ContentProps | string | undefined): Content | undefined {
    if (!props) return undefined;
    const { descriptor: descriptorProps, contentSet } =
      typeof props === "string" ? (JSON.parse(props) as ContentProps) : props;
    const descriptor = Descriptor.fromJSON(descriptorProps);
    return descriptor && new Content(descriptor, contentSet);
  }

  toJSON(): ContentProps {
    return { descriptor: this.descriptor.toJSON(), contentSet: this.contentSet };
  }
}
