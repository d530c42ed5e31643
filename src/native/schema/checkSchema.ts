/*
 * Checks one schema against the catalog that holds it and throws at the first fault, before
 * anything is stored. `checkSchema` begins with the alias, then goes through the items in one loop
 * for names, bases, constraints and property types, and resolves each full name with a local
 * `find` that also enforces the schema's references. A second loop compares redefined properties
 * with the inherited ones, which needs lines of base classes that are known to end. `typeTextOf`
 * gives the measure for that comparison and is also what upgrades are judged by.
 */
import { EntoName } from "#schema/EntoName.ts";
import {
  EntoClassModifier,
  parseClassModifier,
  parsePrimitiveType,
  parseStrengthDirection,
  SchemaItemType,
} from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type {
  CustomAttribute,
  EntityClassProps,
  EnumerationProps,
  NavigationPropertyProps,
  PropertyProps,
  RelationshipClassProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { primitiveTypeOf, propertyKindOf } from "./propertyColumns.ts";
import { type CatalogClass, type CatalogItem, isClass, type SchemaCatalog } from "./SchemaCatalog.ts";

/** What queries call by these names on every instance. */
const systemNames = new Set(["entoinstanceid", "entoclassid"]);

/** Throws with the first thing that keeps a schema of the catalog from being stored. */
export function checkSchema(schema: SchemaProps, catalog: SchemaCatalog): void {
  checkAlias(schema, catalog);
  // Only the schema itself and its direct references count; what a referenced schema refers to in
  // turn is not visible.
  const visible = new Set([schema.name, ...(schema.references ?? []).map(({ name }) => name)].map(lowerCase));
  // Gives the item or throws, so callers can use the result at once. `from` is whatever mentions
  // the name and serves only the message.
  const find = (fullName: string | undefined, from: string): CatalogItem => {
    const item = catalog.find(fullName ?? "");
    if (item && visible.has(item.schema.name.toLowerCase())) return item;
    const reason = item ? `whose schema ${schema.name} does not refer to` : "which is not there";
    return fail(EntoSchemaStatus.ClassNotFound, `${from} names ${fullName}, ${reason}`);
  };
  // Used at four levels: the schema, its classes, the ends of relationships and the properties.
  const checkAttributes = (customAttributes: readonly CustomAttribute[] | undefined, from: string) => {
    for (const { className } of customAttributes ?? [])
      if (find(className, from).type !== SchemaItemType.CustomAttributeClass)
        fail(EntoSchemaStatus.InvalidType, `${from} carries ${className}, which is no custom attribute`);
  };

  checkAttributes(schema.customAttributes, schema.name);
  for (const item of catalog.itemsOf(schema.name)) {
    if (!EntoName.validate(item.name))
      fail(EntoSchemaStatus.InvalidEntoName, `"${item.name}" in the schema ${schema.name} is not a valid name`);
    if (item.type === SchemaItemType.Enumeration) checkEnumeration(item as CatalogItem<EnumerationProps>);
    // Items that are not classes are done here: their name has been checked and, for an
    // enumeration, its type.
    if (!isClass(item)) continue;
    checkAttributes(item.props.customAttributes, item.fullName);
    checkBases(item, catalog, find);
    if (item.type === SchemaItemType.RelationshipClass) {
      for (const end of ["source", "target"] as const) {
        const constraint = (item.props as RelationshipClassProps)[end];
        // Both ends are required, whereas an end without a list of constraint classes passes.
        if (!constraint) fail(EntoSchemaStatus.InvalidEntoJson, `The relationship ${item.fullName} has no ${end}`);
        for (const name of constraint.constraintClasses ?? []) find(name, item.fullName);
        checkAttributes(constraint.customAttributes, item.fullName);
      }
    }
    // Holds the names of this class alone, in lower case, so "Width" and "width" clash. A name
    // that a base class or mixin also has is no duplicate; `checkInherited` deals with it.
    const names = new Set<string>();
    for (const property of item.props.properties ?? []) {
      const from = `${item.fullName}.${property.name}`;
      const name = property.name?.toLowerCase();
      // The name comes from JSON and may be absent despite its type, hence the fallbacks. System
      // names are refused in any case, "EntoClassId" as well as "entoclassid".
      if (!EntoName.validate(property.name ?? "") || systemNames.has(name))
        fail(EntoSchemaStatus.InvalidEntoName, `${from} is not a valid name for a property`);
      if (names.has(name)) fail(EntoSchemaStatus.DuplicateProperty, `${from} is there twice`);
      names.add(name);
      checkType(property, from, catalog, find);
      checkAttributes(property.customAttributes, from);
    }
  }
  // Waits for the loop above to finish: `checkInherited` collects whole lines of base classes, so
  // a class that derives from itself must have been refused by then.
  for (const item of catalog.itemsOf(schema.name)) if (isClass(item)) checkInherited(item, catalog);
}

/** Queries find classes by the alias of their schema: two schemas with classes can't have the same. */
function checkAlias(schema: SchemaProps, catalog: SchemaCatalog): void {
  if (!EntoName.validate(schema.alias ?? ""))
    fail(EntoSchemaStatus.InvalidSchemaAlias, `The schema ${schema.name} has the invalid alias "${schema.alias}"`);
  // Schemas without classes, for example with enumerations only, may share an alias. The test
  // comes last in the condition below, so items are looked through only when aliases are equal.
  const hasClass = ({ name }: SchemaProps) => [...catalog.itemsOf(name)].some(isClass);
  const key = schema.alias.toLowerCase();
  // The schema is told from the others by identity: it has to be the very object that the catalog
  // holds, or it would clash with its own alias.
  for (const other of catalog.allSchemas())
    if (other !== schema && other.alias?.toLowerCase() === key && hasClass(other) && hasClass(schema))
      fail(
        EntoSchemaStatus.InvalidSchemaAlias,
        `${schema.name} can't have the alias "${schema.alias}" of ${other.name}`,
      );
  // Keyed by alias in lower case, with the name of the schema that has it. Among direct references
  // the aliases must differ even if the schemas have no classes.
  const referred = new Map<string, string>();
  for (const { name } of schema.references ?? []) {
    const alias = catalog.findSchema(name)?.alias.toLowerCase() ?? "";
    const other = referred.get(alias);
    if (other !== undefined)
      fail(
        EntoSchemaStatus.InvalidSchemaAlias,
        `${schema.name} refers to both ${other} and ${name}, which have the alias "${alias}"`,
      );
    referred.set(alias, name);
  }
}

type Find = (fullName: string | undefined, from: string) => CatalogItem;

function checkBases(item: CatalogClass, catalog: SchemaCatalog, find: Find): void {
  const { baseClass } = item.props;
  if (baseClass !== undefined) {
    const base = find(baseClass, item.fullName);
    // Like derives only from like, an entity class from an entity class for instance. This also
    // makes the cast to a class below valid.
    if (base.type !== item.type)
      fail(EntoSchemaStatus.InvalidType, `${item.fullName} can't derive from ${baseClass}: one is a ${base.type}`);
    if (parseClassModifier((base as CatalogClass).props.modifier ?? "None") === EntoClassModifier.Sealed)
      fail(EntoSchemaStatus.InvalidModifier, `${item.fullName} can't derive from ${baseClass}, which is sealed`);
  }
  // With A deriving from B and B from A, the walk gives A, B, A and stops at the second A. A loop
  // that begins further up is found too, though the message then names the class where the walk
  // started.
  const line = new Set<CatalogClass>();
  for (const next of catalog.lineOf(item)) {
    if (line.has(next)) fail(EntoSchemaStatus.InvalidType, `${item.fullName} derives from itself`);
    line.add(next);
  }
  for (const name of (item.props as EntityClassProps).mixins ?? [])
    if (find(name, item.fullName).type !== SchemaItemType.Mixin)
      fail(EntoSchemaStatus.InvalidType, `${item.fullName} has the mixin ${name}, which is none`);
}

function checkEnumeration({ fullName, props }: CatalogItem<EnumerationProps>): void {
  // The comparison is exact, so "Int" is refused.
  if (props.type !== "int" && props.type !== "string")
    fail(EntoSchemaStatus.InvalidType, `The enumeration ${fullName} has the type "${props.type}", not int or string`);
}

function checkType(property: PropertyProps, from: string, catalog: SchemaCatalog, find: Find): void {
  // The kind decides what the type may be: navigation properties need a relationship, structs and
  // lists of them a struct class, and the others a primitive type or an enumeration.
  const kind = propertyKindOf(property);
  if (kind === PropertyKind.Navigation) {
    const { relationshipName, direction } = property as NavigationPropertyProps;
    if (find(relationshipName, from).type !== SchemaItemType.RelationshipClass)
      fail(EntoSchemaStatus.InvalidType, `${from} follows ${relationshipName}, which is no relationship`);
    if (parseStrengthDirection(direction ?? "") === undefined)
      fail(EntoSchemaStatus.InvalidStrengthDirection, `${from} has the direction "${direction}"`);
    // The rest is about `typeName`, which plays no part in a navigation property.
    return;
  }
  // Primitive names are tried first; only a text that is none of them is looked up as an item.
  if (parsePrimitiveType(property.typeName ?? "") === undefined) {
    const type = find(property.typeName, from);
    const isStruct = kind === PropertyKind.Struct || kind === PropertyKind.StructArray;
    if (type.type === (isStruct ? SchemaItemType.StructClass : SchemaItemType.Enumeration)) {
      // A list of structs skips this, as it may hold its own struct again.
      if (kind === PropertyKind.Struct) refuseRecursion(type as CatalogClass, catalog, from);
      return;
    }
    fail(EntoSchemaStatus.InvalidType, `${from} can't have the type ${property.typeName}`);
  }
  // Reached only with a primitive type name, which a struct property can't have.
  if (kind === PropertyKind.Struct || kind === PropertyKind.StructArray)
    fail(EntoSchemaStatus.InvalidType, `${from} has the type ${property.typeName}, which is no struct`);
}

/** A struct that holds itself would need columns without end; a list of structs may. */
function refuseRecursion(struct: CatalogClass, catalog: SchemaCatalog, from: string, outer: CatalogClass[] = []): void {
  // `outer` is the path down to this struct, not everything seen so far. If A holds B and B holds
  // A, the calls get [], [A] and [A, B], and the third finds A in its path. A struct with two
  // members of type Point is fine, since neither is inside the other.
  if (outer.includes(struct)) fail(EntoSchemaStatus.InvalidType, `${from}: ${struct.fullName} holds itself`);
  // Inherited members count as well, so a struct whose base class has a member of that struct's
  // type is refused too.
  for (const next of catalog.lineOf(struct))
    for (const member of next.props.properties ?? []) {
      const type = propertyKindOf(member) === PropertyKind.Struct && catalog.findClass(member.typeName ?? "");
      if (type) refuseRecursion(type, catalog, from, [...outer, struct]);
    }
}

/**
 * A property of a base class or mixin may be defined again, for another label or so, but not as something else: both keep
 * their values in the same columns.
 */
function checkInherited(item: CatalogClass, catalog: SchemaCatalog): void {
  const own = item.props.properties;
  if (!own) return;
  const inherited = new Map<string, PropertyProps>();
  // The columns are those of the first definition, from the top, with the mixins of a class before itself.
  for (const next of [...catalog.lineOf(item)].reverse())
    for (const source of [...catalog.mixinsOf(next), ...(next === item ? [] : [next])])
      for (const property of source.props.properties ?? []) {
        const name = property.name.toLowerCase();
        // The first definition wins. If C derives from B and B from A, the order is mixins of A,
        // A, mixins of B, B, mixins of C; C itself is left out, as its properties are what gets
        // compared.
        if (!inherited.has(name)) inherited.set(name, property);
      }
  for (const property of own) {
    // A property without a counterpart above is new and has nothing to match.
    const first = inherited.get(property.name.toLowerCase());
    if (first && typeTextOf(first, catalog) !== typeTextOf(property, catalog))
      fail(
        EntoSchemaStatus.InvalidType,
        `${item.fullName}.${property.name} has another type than the property that it inherits`,
      );
  }
}

/** Says the same for two properties whose values can take each other's place. */
export function typeTextOf(property: PropertyProps, catalog: SchemaCatalog): string {
  const kind = propertyKindOf(property);
  // The relationship is left out of the text, so whoever cares about it has to compare it
  // separately, as the upgrade check does.
  if (kind === PropertyKind.Navigation) return `${kind}`;
  // The kind in front keeps a struct and a list of the same struct apart. The name is brought to
  // one form, so that "Plant:Point" and "plant.point" are equal.
  if (kind === PropertyKind.Struct || kind === PropertyKind.StructArray)
    return `${kind} ${property.typeName?.replace(":", ".").toLowerCase()}`;
  return `${kind} ${primitiveTypeOf(property, catalog)}`;
}

const lowerCase = (text: string) => text.toLowerCase();

/**
 * Since it never returns, the compiler takes a value as present after a check such as the one for
 * a missing constraint.
 */
function fail(status: EntoSchemaStatus, message: string): never {
  throw new EntoSchemaError(status, message);
}
