import type { Field, NestedContentField, PropertiesField } from "#features/presentation/content/fields.ts";

// Favourites are stored by names that say all that a field is: the way to it, its class and its property. So a name stays
// the same whatever else the content has.

/** The name under which people have marked a field, and the class of what it names. */
export interface FavoriteName {
  readonly name: string;
  /** Missing for what is neither a property nor related content. */
  readonly parentClassName?: string;
}

/** The names that a field has as a favourite: one for each of its properties. */
export function getFieldInfos(field: Field): FavoriteName[] {
  const names = getNames(field);
  return names.map((name) =>
    field.isPropertiesField() || field.isNestedContentField()
      ? { name, parentClassName: getPropertyClassName(name) }
      : { name },
  );
}

function getNames(field: Field): string[] {
  if (field.isPropertiesField()) return getPropertiesFieldPropertyNames(field);
  return [field.isNestedContentField() ? getNestedContentFieldPropertyName(field) : field.name];
}

/** "Schema:Class:Property", behind the way from the record. */
export function getPropertiesFieldPropertyNames(field: PropertiesField): string[] {
  const prefix = getNestingPrefix(field);
  return field.properties.map(({ property }) => `${prefix}${property.classInfo.name}:${property.name}`);
}

/** "Schema:Class", behind the way from the record. */
export function getNestedContentFieldPropertyName(field: NestedContentField): string {
  return `${getNestingPrefix(field)}${field.pathToPrimaryClass.at(0)?.sourceClassInfo.name ?? field.name}`;
}

/** The full name of the class that a stored name belongs to. */
export function getPropertyClassName(name: string): string {
  return name
    .slice(name.lastIndexOf("-") + 1)
    .split(":", 2)
    .join(":");
}

/** Spells the relationships that lead to a field; empty for what belongs to the record itself. */
export function getNestingPrefix(field: Field): string {
  const steps: string[] = [];
  for (const next of [field, ...field.getAncestors()]) {
    if (!next.isNestedContentField()) continue;
    for (const { isForwardRelationship, relationshipInfo, targetClassInfo } of next.pathToPrimaryClass)
      steps.push(`${isForwardRelationship ? "B" : "F"}:${relationshipInfo.name}`, targetClassInfo.name);
  }
  return steps.length > 0 ? `${steps.reverse().join("-")}-` : "";
}
