/*
 * Walks the JSON documents of schema items and properties and yields the names of other items
 * found there, with the item types that would be acceptable for each. Nothing is looked up or
 * refused here: a caller resolves the names and compares the types. The generators for items and
 * for properties both pass on what the one for custom attributes yields, and they work lazily, so
 * a caller that stops early leaves the rest unread.
 */
import { getItemNamesFromFormatString } from "#quantity/format/parseFormatString.ts";
import { parsePrimitiveType, SchemaItemType } from "#schema/EntoObjects.ts";
import { formatUnitSettings } from "#schema/model/quantities/Format.ts";
import type { JsonObject } from "#schema/reading/JsonParser.ts";

/** A name in a document, with what it may be the name of. */
export type NamedItem = readonly [fullName: unknown, ...types: SchemaItemType[]];

const { CustomAttributeClass, EntityClass, Enumeration, Format, InvertedUnit, KindOfQuantity, Mixin } = SchemaItemType;
const { Phenomenon, PropertyCategory, RelationshipClass, StructClass, Unit, UnitSystem } = SchemaItemType;

/** The classes of custom attributes. */
export function* listAttributes({ customAttributes = [] }: JsonObject): Iterable<NamedItem> {
  for (const { className } of customAttributes as readonly JsonObject[]) yield [className, CustomAttributeClass];
}

/** What the document of an item names, except for its base class. */
export function* listNamedItems(type: SchemaItemType, document: JsonObject): Iterable<NamedItem> {
  // A missing list counts as an empty one.
  const list = (names: unknown) => (names ?? []) as readonly string[];
  yield* listAttributes(document);
  if (type === EntityClass) for (const name of list(document.mixins)) yield [name, Mixin];
  if (type === Mixin) yield [document.appliesTo, EntityClass];
  if (type === RelationshipClass)
    for (const end of [document.source, document.target] as readonly JsonObject[]) {
      // Both ends must be there by now: taking apart an undefined end throws a TypeError.
      yield* listAttributes(end);
      for (const name of list(end.constraintClasses)) yield [name, EntityClass, Mixin, RelationshipClass];
      if (end.abstractConstraint !== undefined) yield [end.abstractConstraint, EntityClass, Mixin, RelationshipClass];
    }
  if (document.phenomenon) yield [document.phenomenon, Phenomenon];
  if (document.unitSystem) yield [document.unitSystem, UnitSystem];
  if (type === InvertedUnit) yield [document.invertsUnit, Unit];
  if (type === Format) {
    for (const { name } of ((document.composite as JsonObject | undefined)?.units ?? []) as readonly JsonObject[])
      yield [name, Unit, InvertedUnit];
    for (const setting of formatUnitSettings)
      if (document[setting] !== undefined) yield [document[setting], Unit, InvertedUnit];
  }
  if (type !== KindOfQuantity) return;
  if (document.persistenceUnit) yield [document.persistenceUnit, Unit, InvertedUnit];
  for (const text of list(document.presentationUnits)) {
    // The first name is the format and the rest are units that override its own, so they are
    // yielded with different types.
    const [format, ...units] = getItemNamesFromFormatString(text);
    yield [format, Format];
    for (const unit of units) yield [unit, Unit, InvertedUnit];
  }
}

/** What the document of a property names. */
export function* listItemsOfProperty(document: JsonObject): Iterable<NamedItem> {
  const { typeName, relationshipName, category, kindOfQuantity } = document;
  yield* listAttributes(document);
  // A relationship name is tried first, as the type name may then be missing, and String would
  // turn that into the word "undefined". A primitive type yields nothing, even for a struct
  // property, so that mismatch has to be found elsewhere.
  if (relationshipName !== undefined) yield [relationshipName, RelationshipClass];
  else if (parsePrimitiveType(String(typeName)) === undefined) yield [typeName, Enumeration, StructClass];
  if (category !== undefined) yield [category, PropertyCategory];
  if (kindOfQuantity !== undefined) yield [kindOfQuantity, KindOfQuantity];
}
