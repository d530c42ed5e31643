import type { EntoSqlValueType } from "./EntoSqlValueType.ts";

/** A column of a query's result. */
export interface PropertyMetaData {
  /** As the query writes it, or the alias that it gives. */
  name: string;
  /** What a property of this name is called in records. */
  jsonName: string;
  /** The position in the row. */
  index: number;
  type: EntoSqlValueType;
  extendedType?: string;
  /** "Schema.Class" of the property that the column shows; none for one that is computed. */
  className?: string;
}

/** The columns of a query's result, in their order. */
export class PropertyMetaDataMap implements Iterable<PropertyMetaData> {
  readonly properties: readonly PropertyMetaData[];

  constructor(properties: readonly PropertyMetaData[]) {
    this.properties = properties;
  }

  get length(): number {
    return this.properties.length;
  }

  [Symbol.iterator](): Iterator<PropertyMetaData> {
    return this.properties[Symbol.iterator]();
  }
}
