/*
 * Builds property records and a data provider for tests. Names serve as labels too, so a test can
 * look for the same text it passed in. Lists of records become categories in `createData`, and the
 * provider serves that data until `change` replaces it.
 */
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";
import {
  type IPropertyDataProvider,
  type PropertyData,
  PropertyDataChangeEvent,
} from "#ui/property/grid/PropertyData.ts";

export function createRecord(
  name: string,
  value?: RawValue,
  more: Partial<PropertyDescription> & Partial<Pick<PropertyRecord, "isMerged" | "isReadonly">> = {},
): PropertyRecord {
  const { isMerged, isReadonly, ...property } = more;
  // 5 gives "double", true gives "bool", and all else, also an absent value, gives "string". A
  // type name in `more` wins, as it is spread later.
  const typename = { number: "double", boolean: "bool" }[typeof value as string] ?? "string";
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value },
    { name, displayLabel: name, typename, ...property },
  );
  // Both flags are written even when they weren't given, and are then undefined.
  return Object.assign(record, { isMerged, isReadonly });
}

export function createArray(name: string, items: readonly PropertyRecord[]): PropertyRecord {
  return new PropertyRecord(
    { valueFormat: PropertyValueFormat.Array, items, itemsTypeName: "string" },
    { name, displayLabel: name, typename: "array" },
  );
}

export function createStruct(name: string, members: readonly PropertyRecord[]): PropertyRecord {
  // Members are keyed by name: of two with the same name, the last one stays.
  const entries = members.map((member) => [member.property.name, member] as const);
  return new PropertyRecord(
    { valueFormat: PropertyValueFormat.Struct, members: Object.fromEntries(entries) },
    { name, displayLabel: name, typename: "Struct" },
  );
}

/** Gives data that tests change. */
export class TestDataProvider implements IPropertyDataProvider {
  readonly onDataChanged = new PropertyDataChangeEvent();
  private data: PropertyData;

  constructor(records: PropertyData["records"], more?: Partial<PropertyData>) {
    this.data = createData(records, more);
  }

  async getData(): Promise<PropertyData> {
    return this.data;
  }

  change(records: PropertyData["records"], more?: Partial<PropertyData>): void {
    // Comes before the event, so a listener that asks for data at once gets the new one. What the
    // constructor got as `more` isn't kept.
    this.data = createData(records, more);
    this.onDataChanged.raiseEvent();
  }
}

/** Each list of records is a category, which is open. */
export function createData(records: PropertyData["records"], more?: Partial<PropertyData>): PropertyData {
  return {
    label: PropertyRecord.fromString("Wall 2.2"),
    categories: Object.keys(records).map((name) => ({ name, label: name, expand: true })),
    records,
    reusePropertyDataState: true,
    ...more,
  };
}
