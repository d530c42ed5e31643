import { type ClassInfo, PropertyValueFormat } from "#common/presentation/DescriptorProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { CategoryDescription } from "#features/presentation/content/CategoryDescription.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { combineFieldNames } from "#features/presentation/content/fieldHierarchies.ts";
import type { Field, PropertiesField } from "#features/presentation/content/fields.ts";
import {
  createFieldInfo,
  createPropertyDescriptionFromFieldInfo,
} from "#features/presentation/content/records/FieldInfo.ts";
import { sortFields } from "#features/presentation/content/sortFields.ts";
import { PresentationEditorNames } from "#features/presentation/editors/PresentationEditorNames.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";

/** A property that filters can be about. */
export interface InstanceFilterPropertyInfo {
  readonly field: PropertiesField;
  /** Its name also holds the category; see `getInstanceFilterFieldName`. */
  readonly propertyDescription: PropertyDescription;
  /** The classes whose instances have the property, or lead to it. */
  readonly sourceClassIds: readonly Id64String[];
  readonly sourceClassId: Id64String;
  /** Absent for fields without a category. */
  readonly categoryLabel?: string;
  /** Full name of the class that has the property. */
  readonly className: string;
}

/** Lists the fields of single values, also those of related instances, in the order of their categories. */
export function createInstanceFilterPropertyInfos({
  fields,
}: Pick<Descriptor, "fields">): InstanceFilterPropertyInfo[] {
  return sortFields(listSingleValues(fields)).map(createPropertyInfoFromPropertiesField);
}

function listSingleValues(fields: readonly Field[]): PropertiesField[] {
  return fields.flatMap((field) => {
    if (field.isNestedContentField()) return listSingleValues(field.nestedFields);
    return field.isPropertiesField() && field.type.valueFormat === PropertyValueFormat.Primitive ? [field] : [];
  });
}

export function createPropertyInfoFromPropertiesField(field: PropertiesField): InstanceFilterPropertyInfo {
  const category = getCategoryInfo(field.category, {});
  const parentNames = field
    .getAncestors()
    .reverse()
    .map(({ name }) => name);
  const fieldInfo = createFieldInfo(
    field,
    parentNames.reduce((all, name) => combineFieldNames(name, all), ""),
  );
  const sourceClassIds = getPropertySourceClassInfos(field).map(({ id }) => id);
  const propertyDescription = createPropertyDescriptionFromFieldInfo({
    ...fieldInfo,
    name: getCategorizedFieldName(fieldInfo.name, category.name),
  });
  return {
    field,
    // Measured numbers are typed with their units.
    propertyDescription: propertyDescription.kindOfQuantityName
      ? { ...propertyDescription, editor: { name: PresentationEditorNames.Quantity } }
      : propertyDescription,
    sourceClassIds,
    sourceClassId: sourceClassIds[0],
    ...(category.label !== undefined && { categoryLabel: category.label }),
    className: field.properties[0].property.classInfo.name,
  };
}

const separator = "/";

function getCategorizedFieldName(fieldName: string, categoryName: string | undefined): string {
  return categoryName === undefined ? fieldName : `${categoryName}${separator}${fieldName}`;
}

/** Returns the name of the field of a property, with those above it. */
export function getInstanceFilterFieldName({ name }: Pick<PropertyDescription, "name">): string {
  return name.slice(name.lastIndexOf(separator) + 1);
}

export interface CategoryInfo {
  readonly name?: string;
  readonly label?: string;
}

/** What the rules engine puts fields into that have no category. */
const rootCategoryName = "root";

/** Puts a category and those above it before what was collected below. */
export function getCategoryInfo(
  { name, label, parent }: CategoryDescription,
  categoryInfo: CategoryInfo,
): CategoryInfo {
  if (name === rootCategoryName) return categoryInfo;
  const info = {
    name: categoryInfo.name === undefined ? name : `${name}${separator}${categoryInfo.name}`,
    label: categoryInfo.label === undefined ? label : `${label} | ${categoryInfo.label}`,
  };
  return parent ? getCategoryInfo(parent, info) : info;
}

/** Returns the classes of the filtered instances that have the values of a field, or lead to them. */
export function getPropertySourceClassInfos(field: PropertiesField): ClassInfo[] {
  return getFieldClassInfos(field.getAncestors().at(-1) ?? field);
}

/** Returns the classes of the filtered instances that have a field at the top, or lead to a nested one. */
export function getFieldClassInfos(field: Field | undefined): ClassInfo[] {
  const root = field?.getAncestors().at(-1) ?? field;
  if (root?.isPropertiesField()) return root.properties.map(({ property }) => property.classInfo);
  if (!root?.isNestedContentField()) return [];
  const lastStep = root.pathToPrimaryClass.at(-1);
  return lastStep ? [lastStep.targetClassInfo] : [];
}
