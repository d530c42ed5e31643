import {
  type EnumerationInfo,
  type FieldProps,
  type PropertyValueConstraints,
  PropertyValueFormat,
  type TypeDescription,
} from "#common/presentation/DescriptorProps.ts";
import { combineFieldNames } from "#features/presentation/content/fieldHierarchies.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";

/** What is known of a field, as properties are described by it. */
export interface FieldInfo {
  /** With the names of the fields above it. */
  readonly name: string;
  readonly label: string;
  /** The names of plain types are in lower case. */
  readonly type: TypeDescription;
  readonly isReadonly?: boolean;
  readonly editor?: FieldProps["editor"];
  readonly renderer?: FieldProps["renderer"];
  readonly enum?: EnumerationInfo;
  readonly koqName?: string;
  readonly constraints?: PropertyValueConstraints;
}

export function createFieldInfo(field: Field, parentFieldName?: string): FieldInfo {
  const { label, isReadonly, editor, renderer } = field;
  const property = field.isPropertiesField() ? field.properties.at(0)?.property : undefined;
  return {
    name: combineFieldNames(field.name, parentFieldName),
    label,
    type: field.isNestedContentField() ? field.type : { ...field.type, typeName: field.type.typeName.toLowerCase() },
    isReadonly,
    ...(editor && { editor }),
    ...(renderer && { renderer }),
    ...(property?.enumerationInfo && { enum: property.enumerationInfo }),
    ...(property?.kindOfQuantity && { koqName: property.kindOfQuantity.name }),
    ...(property?.constraints && { constraints: property.constraints }),
  };
}

/** Describes a property for components that show or edit it. */
export function createPropertyDescriptionFromFieldInfo(info: FieldInfo): PropertyDescription {
  const { name, label, type, editor, renderer, koqName, constraints } = info;
  return {
    name,
    displayLabel: label,
    // The choices of an enumeration are found by this type.
    typename: info.enum && type.valueFormat === PropertyValueFormat.Primitive ? "enum" : type.typeName,
    ...(editor && { editor }),
    ...(renderer && { renderer }),
    ...(info.enum && { enum: info.enum }),
    ...(koqName && { kindOfQuantityName: koqName }),
    ...(constraints && { constraints }),
  };
}
