import type { Id64String } from "#core/ids/Id64.ts";

/** What is known of an element, by the labels of categories and properties. */
export interface ElementProperties {
  /** The label of its class. */
  readonly class: string;
  readonly id: Id64String;
  readonly label: string;
  readonly items: ElementPropertyItems;
}

export type ElementPropertyItems = Readonly<Record<string, ElementPropertyItem>>;

export interface ElementPropertyPrimitive {
  readonly type: "primitive";
  /** As people read it. */
  readonly value: string;
}

export interface ElementPropertyStruct {
  readonly type: "struct";
  readonly members: ElementPropertyItems;
}

export type ElementPropertyArray =
  | { readonly type: "array"; readonly valueType: "primitive"; readonly values: readonly string[] }
  | { readonly type: "array"; readonly valueType: "struct"; readonly values: readonly ElementPropertyItems[] };

export interface ElementPropertyCategory {
  readonly type: "category";
  readonly items: ElementPropertyItems;
}

export type ElementPropertyItem =
  ElementPropertyPrimitive | ElementPropertyStruct | ElementPropertyArray | ElementPropertyCategory;
