/*
 * Gathers the metadata of one class from two sources: the resolved `ClassModel` gives ids, bases
 * and properties, and the stored documents give labels, descriptions and custom attributes.
 * `readClassMetadata` calls `readProperty` for each property, which leaves the part that depends
 * on the kind to `typeOf`. Optional values are spread in when they exist, so an absent one leaves
 * no key behind.
 */
import type { EntityMetaDataProps, PropertyMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { parsePrimitiveType, parseStrengthDirection, StrengthDirection } from "#schema/EntoObjects.ts";
import type {
  ClassProps,
  EnumerationProps,
  NavigationPropertyProps,
  PrimitivePropertyProps,
  RelationshipClassProps,
} from "#schema/json/SchemaProps.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import type { ClassModel, FileSchemas, PropertyModel, SchemaDocuments } from "./FileSchemas.ts";

/** What a file knows about a class, with all that it inherits. */
export function readClassMetadata(
  connection: SqliteConnection,
  { documents }: FileSchemas,
  entoClass: ClassModel,
): EntityMetaDataProps {
  // Without a document, the result still has its id, names, bases and properties, as these come
  // from the model.
  const { description, modifier, label, customAttributes }: ClassProps =
    documents.read("ento_Class", entoClass.id) ?? {};
  const properties: Record<string, PropertyMetaDataProps> = {};
  for (const property of entoClass.properties.values())
    properties[property.name] = readProperty(connection, documents, property);
  return {
    classId: idFromInteger(entoClass.id),
    entoclass: fullNameOf(entoClass),
    ...(description !== undefined && { description }),
    ...(modifier !== undefined && { modifier }),
    ...(label !== undefined && { displayLabel: label }),
    baseClasses: entoClass.bases.map(fullNameOf),
    ...(customAttributes && { customAttributes }),
    properties,
  };
}

/** "Schema:Class", as instances name their class. */
export function fullNameOf({ schema, name }: ClassModel): string {
  return `${schema.name}:${name}`;
}

function readProperty(
  connection: SqliteConnection,
  documents: SchemaDocuments,
  property: PropertyModel,
): PropertyMetaDataProps {
  const props: Partial<PrimitivePropertyProps & NavigationPropertyProps> =
    documents.read("ento_Property", property.id) ?? {};
  const { description, label, isReadOnly, kindOfQuantity, customAttributes, extendedTypeName } = props;
  // Ends up as `true` or as no key: spreading `false` or `undefined` adds nothing.
  const isCustomHandled = customAttributes?.some(({ className }) => className === "FundoCore.CustomHandledProperty");
  return {
    ...typeOf(connection, documents, property, props),
    ...(extendedTypeName !== undefined && { extendedType: extendedTypeName }),
    ...(description !== undefined && { description }),
    ...(label !== undefined && { displayLabel: label }),
    ...(isReadOnly !== undefined && { readOnly: isReadOnly }),
    ...(kindOfQuantity !== undefined && { kindOfQuantity }),
    ...(isCustomHandled && { isCustomHandled }),
    ...(customAttributes && { customAttributes }),
  };
}

function typeOf(
  connection: SqliteConnection,
  documents: SchemaDocuments,
  { kind, typeName, relationship }: PropertyModel,
  { direction = "" }: Partial<NavigationPropertyProps>,
): PropertyMetaDataProps {
  const isArray = (kind === PropertyKind.PrimitiveArray || kind === PropertyKind.StructArray) && { isArray: true };
  if (kind === PropertyKind.Struct || kind === PropertyKind.StructArray) return { structName: typeName, ...isArray };
  // A navigation property whose relationship isn't known also ends here, as there are no ends to
  // read.
  if (kind !== PropertyKind.Navigation || !relationship) {
    // "int" parses at once. "Plant.Color" doesn't, so it is looked up as an enumeration, and the
    // type that backs it is parsed instead.
    const primitiveType =
      parsePrimitiveType(typeName) ?? parsePrimitiveType(readEnumerationType(connection, documents, typeName));
    return { ...(primitiveType !== undefined && { primitiveType }), ...isArray };
  }
  const ends = documents.read<RelationshipClassProps>("ento_Class", relationship.id);
  // A direction that doesn't parse as `Forward` leads to the source end.
  const isForward = parseStrengthDirection(direction) === StrengthDirection.Forward;
  // The first class of the constraint stands for the end. "Plant.Pump" becomes "Plant:Pump", the
  // form that `fullNameOf` gives.
  const targetClass = (isForward ? ends?.target : ends?.source)?.constraintClasses?.[0]?.replace(".", ":");
  return {
    relationshipClass: fullNameOf(relationship),
    direction,
    ...(targetClass !== undefined && { targetClass }),
  };
}

/**
 * Returns the backing type of an enumeration, or an empty text when no item has that name or its
 * document gives no type. The name columns ignore case, so "plant.color" finds "Plant.Color".
 */
function readEnumerationType(connection: SqliteConnection, documents: SchemaDocuments, fullName: string): string {
  // Both separators occur in full names: "Plant:Color" and "Plant.Color" lead to the same item.
  const [schemaName, name] = fullName.split(/[.:]/);
  const sql = "SELECT i.Id FROM ento_Item i JOIN ento_Schema s ON s.Id=i.SchemaId WHERE s.Name=? AND i.Name=?";
  const row = connection.readRow(sql, schemaName, name ?? "");
  return (row && documents.read<EnumerationProps>("ento_Item", Number(row[0]))?.type) ?? "";
}
