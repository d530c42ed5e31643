import { type PropertyDescription, StandardTypeNames } from "./PropertyDescription.ts";
import { type PropertyValue, PropertyValueFormat } from "./PropertyValue.ts";

/** Where links stand in a text; `end` is behind the last character. They don't overlap. */
export interface LinkRange {
  readonly start: number;
  readonly end: number;
}

export interface LinkElementsInfo {
  /** Called with the text of a link that was clicked. */
  readonly onClick: (text: string) => void;
  /** Finds the links in a text. Without it, the whole text is one. */
  readonly matcher?: (displayValue: string) => LinkRange[];
}

/** One property to show or to edit. A record that was passed to a component isn't changed: a new value is a new record. */
export class PropertyRecord {
  readonly value: PropertyValue;
  readonly property: PropertyDescription;
  /** Says more about the value. */
  description?: string;
  isReadonly?: boolean;
  isDisabled?: boolean;
  /** Whether this represents several objects with different values. */
  isMerged?: boolean;
  /** Whether what is in it is shown at first. */
  autoExpand?: boolean;
  links?: LinkElementsInfo;
  /** Names the model that the value is from, in the selection that the page shares. */
  varnixKey?: string;
  /** Data of the apps' own. */
  extendedData?: Readonly<Record<string, unknown>>;

  constructor(value: PropertyValue, property: PropertyDescription) {
    this.value = value;
    this.property = property;
  }

  /** Returns a record of a plain text. */
  static fromString(value: string, description?: string | PropertyDescription): PropertyRecord {
    const property =
      typeof description === "object"
        ? description
        : { name: description ?? "string", displayLabel: description ?? "String", typename: StandardTypeNames.String };
    return new PropertyRecord({ valueFormat: PropertyValueFormat.Primitive, value, displayValue: value }, property);
  }

  /** Returns a record with another value, and with another description if one is given. All else stays. */
  copyWithNewValue(value: PropertyValue, property: PropertyDescription = this.property): PropertyRecord {
    return Object.assign(new PropertyRecord(value, property), { ...this, value, property });
  }
}
