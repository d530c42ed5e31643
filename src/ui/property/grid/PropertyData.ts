import { QoEvent } from "#core/events/QoEvent.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";

/** A heading with the properties below it. */
export interface PropertyCategory {
  /** Unique within the data. */
  readonly name: string;
  readonly label: string;
  /** Whether its properties are shown at first. */
  readonly expand: boolean;
  readonly childCategories?: readonly PropertyCategory[];
  /** Draws the category's content in place of its properties. */
  readonly renderer?: { readonly name: string };
}

/** The name of the category that holds what people have marked as favourites. */
export const favoriteCategoryName = "Favorite";

/** All that a property grid shows. */
export interface PropertyData {
  /** What the properties belong to. */
  readonly label: PropertyRecord;
  /** A second title, such as the label of the class. */
  readonly description?: string;
  readonly categories: readonly PropertyCategory[];
  /** The properties of each category by its name. */
  readonly records: Readonly<Record<string, readonly PropertyRecord[]>>;
  /** Whether categories and records stay open or closed as they were with the data before. */
  readonly reusePropertyDataState?: boolean;
}

export class PropertyDataChangeEvent extends QoEvent {}

/** Where a property grid gets its data from. */
export interface IPropertyDataProvider {
  getData(): Promise<PropertyData>;
  /** Raised when what is shown has changed. The grid then asks again. Unless it has a subject, it gives up what is being typed. */
  readonly onDataChanged: PropertyDataChangeEvent;
}

/** Data without any property. */
export function createEmptyPropertyData(): PropertyData {
  return { label: PropertyRecord.fromString("", "label"), categories: [], records: {} };
}
