/*
 * Takes a JSON schema document apart and checks the types of its values before handing them on as
 * props. The constructor keeps the document and reads the specification version; `getItems` or
 * `findItem` then give raw items and set `currentItem`, and the `parse` method for the item's type
 * checks the raw object. Error messages take the item's name from `currentItem`, so an item has to
 * be dealt with before the next one is fetched. Optional values go through `check` and required
 * ones through `require`. The casts that follow do nothing at run time and hold only because of
 * these checks.
 */
import { parseSchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type {
  ClassProps,
  ConstantProps,
  CustomAttribute,
  CustomAttributeClassProps,
  EntityClassProps,
  EnumerationProps,
  FormatItemProps,
  InvertedUnitProps,
  KindOfQuantityProps,
  MixinProps,
  NavigationPropertyProps,
  PhenomenonProps,
  PrimitivePropertyProps,
  PropertyCategoryProps,
  PropertyProps,
  RelationshipClassProps,
  SchemaItemProps,
  SchemaProps,
  SchemaReferenceProps,
  UnitItemProps,
} from "#schema/json/SchemaProps.ts";
import { EntoSchemaNamespaceUris, type EntoSpecVersion } from "#schema/SchemaNamespaces.ts";
import {
  AbstractParser,
  type CustomAttributeProvider,
  type ItemEntry,
  type PropertyEntry,
  type PropertyTag,
  type Typed,
} from "./AbstractParser.ts";

/** An object of a document, of whose values nothing is known yet. */
export type JsonObject = Readonly<Record<string, unknown>>;

/**
 * The first three are answers of `typeof`; `isOfType` has a case of its own for each of the
 * others. The names also appear in messages as they stand.
 */
type TypeName = "string" | "number" | "boolean" | "object" | "object[]" | "string[]" | "array";

/**
 * The base is escaped so that its dots match only dots, and the anchors at both ends refuse a URI
 * with anything before or after.
 */
const schemaUri = new RegExp(`^${RegExp.escape(EntoSchemaNamespaceUris.SCHEMAURL_JSON_BASE)}/([0-9]+)/entoschema$`);

/** The types of what a property may have. Whatever else it has is left alone. */
const propertyTypes: ReadonlyMap<string, TypeName> = new Map([
  ["label", "string"],
  ["description", "string"],
  ["isReadOnly", "boolean"],
  ["category", "string"],
  ["priority", "number"],
  ["kindOfQuantity", "string"],
  ["typeName", "string"],
  ["extendedTypeName", "string"],
  ["minLength", "number"],
  ["maxLength", "number"],
  ["minValue", "number"],
  ["maxValue", "number"],
  ["minOccurs", "number"],
  ["maxOccurs", "number"],
]);

/**
 * Reads the JSON form of a schema. What it hands on are the very objects of the document, once those of their values
 * that others rely on are known to be of the right type.
 */
export class JsonParser extends AbstractParser<JsonObject> {
  readonly specVersion: EntoSpecVersion | undefined;
  private readonly schema: JsonObject;

  /**
   * The order matters: `this.schema` has to be set before `check` runs, since the message for a
   * bad `$schema` reads the schema's name from it. A missing `$schema` passes and leaves
   * `specVersion` undefined.
   */
  constructor(schema: unknown) {
    super();
    if (!isObject(schema)) throw invalid("Invalid JSON object.");
    this.schema = schema;
    this.check(schema, "$schema", "string", "schema");
    this.specVersion = JsonParser.parseJSUri(schema.$schema as string | undefined);
  }

  /** The version of the specification that a `$schema` names: the first two digits in ".../32/entoschema". */
  static parseJSUri($schema: string | undefined): EntoSpecVersion | undefined {
    const digits = schemaUri.exec($schema ?? "")?.[1];
    // Each digit is a number of its own: "32" gives read version 3 and write version 2, which
    // `specVersionProps` passes on as the major and minor version.
    return digits === undefined ? undefined : { readVersion: Number(digits[0]), writeVersion: Number(digits[1]) };
  }

  /** The full name of the item that is being read. */
  private get itemName(): string {
    // Correct only while `currentItem` names the item at hand, which `readItem` sees to.
    return `${this.schema.name}.${this.currentItem}`;
  }

  // The schema

  parseSchema(): SchemaProps {
    const { schema } = this;
    for (const key of ["name", "version"]) this.require(schema, key, "string", "schema");
    for (const key of ["alias", "label", "description"]) this.check(schema, key, "string", "schema");
    // Picks out single values, so that the items and references of the document don't travel along
    // with the schema's props. Optional values that are missing come out as keys holding
    // `undefined`.
    const { name, version, alias, label, description } = schema as unknown as SchemaProps;
    return { name, version, alias, label, description, ...this.specVersionProps };
  }

  /**
   * As this is a generator, even the check of the list waits until the first reference is asked
   * for. References before a faulty one have been handed out by the time it throws.
   */
  *getReferences(): Generator<SchemaReferenceProps, void> {
    this.check(this.schema, "references", "object[]", "schema");
    for (const reference of (this.schema.references ?? []) as JsonObject[]) yield this.checkSchemaReference(reference);
  }

  /**
   * Doesn't use `require`, whose messages would name the current item, while references are a
   * matter of the schema as a whole.
   */
  private checkSchemaReference(reference: JsonObject): SchemaReferenceProps {
    const fault = `The schema ${this.schema.name} has an invalid 'references' attribute.`;
    for (const key of ["name", "version"]) {
      if (reference[key] === undefined)
        throw invalid(`${fault} One of the references is missing the required '${key}' attribute.`);
      if (typeof reference[key] !== "string")
        throw invalid(
          `${fault} One of the references has an invalid '${key}' attribute. It should be of type 'string'.`,
        );
    }
    return reference as unknown as SchemaReferenceProps;
  }

  *getItems(): Generator<ItemEntry<JsonObject>, void> {
    this.check(this.schema, "items", "object", "schema");
    const items = (this.schema.items ?? {}) as JsonObject;
    // `readItem` runs once per step and moves `currentItem` on. Collecting all items first and
    // parsing them afterwards would put the last item's name into every message.
    for (const name in items) yield this.readItem(name, items[name]);
  }

  findItem(name: string): ItemEntry<JsonObject> | undefined {
    const items = (this.schema.items ?? {}) as JsonObject;
    // Only the document's own keys count. A plain look-up of a name such as "toString" would find
    // what each object inherits.
    return Object.hasOwn(items, name) ? this.readItem(name, items[name]) : undefined;
  }

  private readItem(name: string, item: unknown): ItemEntry<JsonObject> {
    // Set before the first check, because the messages below already use `itemName`.
    this.currentItem = name;
    if (!isObject(item)) throw invalid(`The SchemaItem ${this.itemName} is invalid. It should be of type 'object'.`);
    this.require(item, "schemaItemType", "string", "SchemaItem");
    // Gives `undefined` for a text that names no item type, which is reported below with the text
    // as the document has it.
    const type = parseSchemaItemType(item.schemaItemType as string);
    if (type !== undefined) return [name, type, item];
    throw invalid(
      `The SchemaItem ${this.itemName} has an invalid 'schemaItemType' attribute, "${item.schemaItemType}".`,
    );
  }

  // Items

  private checkSchemaItemProps(item: JsonObject): void {
    this.check(item, "description", "string", "SchemaItem");
    this.check(item, "label", "string", "SchemaItem");
  }

  private checkClassProps(item: JsonObject): void {
    this.checkSchemaItemProps(item);
    this.check(item, "modifier", "string", "EntoClass");
    this.check(item, "baseClass", "string", "EntoClass");
    // Only the list itself is checked here. Its elements are checked in
    // `getCustomAttributeProviders`, once someone goes through them.
    this.check(item, "customAttributes", "array", "EntoClass");
  }

  parseEntityClass(item: JsonObject): EntityClassProps {
    this.checkClassProps(item);
    this.check(item, "mixins", "string[]", "EntoEntityClass");
    // The result is a shallow copy, so the version can be added without touching the document;
    // nested values are still the document's own. The version comes last and so wins over keys of
    // the same name in the item.
    return { ...item, ...this.specVersionProps };
  }

  parseMixin(item: JsonObject): MixinProps {
    this.checkClassProps(item);
    this.require(item, "appliesTo", "string", "Mixin");
    return { ...(item as unknown as MixinProps), ...this.specVersionProps };
  }

  parseStructClass(item: JsonObject): ClassProps {
    this.checkClassProps(item);
    return { ...item, ...this.specVersionProps };
  }

  parseCustomAttributeClass(item: JsonObject): CustomAttributeClassProps {
    this.checkClassProps(item);
    this.require(item, "appliesTo", "string", "CustomAttributeClass");
    return { ...(item as unknown as CustomAttributeClassProps), ...this.specVersionProps };
  }

  parseRelationshipClass(item: JsonObject): RelationshipClassProps {
    this.checkClassProps(item);
    this.check(item, "strength", "string", "RelationshipClass");
    this.check(item, "strengthDirection", "string", "RelationshipClass");
    // Each end has to be known as an object before its own values can be read.
    // `getRelationshipConstraintCustomAttributeProviders` relies on this too, as it takes both
    // ends without a check.
    for (const end of ["source", "target"]) {
      this.require(item, end, "object", "RelationshipClass");
      this.checkConstraintProps(item[end] as JsonObject, end);
    }
    return { ...(item as unknown as RelationshipClassProps), ...this.specVersionProps };
  }

  private checkConstraintProps(constraint: JsonObject, end: string): void {
    // Becomes part of the message, while the name after it is that of the relationship: "The
    // source constraint of the RelationshipClass Plant.PumpFeedsTank has an invalid 'multiplicity'
    // attribute."
    const kind = `${end} constraint of the RelationshipClass`;
    for (const key of ["multiplicity", "roleLabel", "abstractConstraint"]) this.check(constraint, key, "string", kind);
    this.check(constraint, "polymorphic", "boolean", kind);
    this.check(constraint, "constraintClasses", "string[]", kind);
  }

  parseEnumeration(item: JsonObject): EnumerationProps {
    this.checkSchemaItemProps(item);
    this.require(item, "type", "string", "Enumeration");
    this.check(item, "isStrict", "boolean", "Enumeration");
    // Has to come before the loop: it makes sure that each element is an object, which the cast
    // below takes for granted.
    this.check(item, "enumerators", "object[]", "Enumeration");
    for (const enumerator of (item.enumerators ?? []) as JsonObject[]) {
      this.require(enumerator, "name", "string", "Enumerator of the Enumeration");
      this.check(enumerator, "label", "string", "Enumerator of the Enumeration");
      this.check(enumerator, "description", "string", "Enumerator of the Enumeration");
    }
    // Handed on without a copy, unlike classes, since no version is added to it.
    return item as unknown as EnumerationProps;
  }

  parseKindOfQuantity(item: JsonObject): KindOfQuantityProps {
    this.checkSchemaItemProps(item);
    // A relative error of 0 passes, because `require` asks only whether the value is there and is
    // a number.
    this.require(item, "relativeError", "number", "KindOfQuantity");
    this.require(item, "persistenceUnit", "string", "KindOfQuantity");
    this.check(item, "presentationUnits", "string[]", "KindOfQuantity");
    return item as unknown as KindOfQuantityProps;
  }

  parsePropertyCategory(item: JsonObject): PropertyCategoryProps {
    this.checkSchemaItemProps(item);
    this.check(item, "priority", "number", "PropertyCategory");
    return item;
  }

  parseUnit(item: JsonObject): UnitItemProps {
    this.checkSchemaItemProps(item);
    // The three texts must be there, while the three numbers below may be missing. `Unit` keeps
    // such a gap as `undefined` and doesn't write it back.
    for (const key of ["phenomenon", "unitSystem", "definition"]) this.require(item, key, "string", "Unit");
    for (const key of ["numerator", "denominator", "offset"]) this.check(item, key, "number", "Unit");
    return item as unknown as UnitItemProps;
  }

  parseInvertedUnit(item: JsonObject): InvertedUnitProps {
    this.checkSchemaItemProps(item);
    // The last argument only changes the wording: "does not have the required 'invertsUnit'
    // attribute" in place of "is missing the required".
    this.require(item, "invertsUnit", "string", "InvertedUnit", "does not have");
    this.require(item, "unitSystem", "string", "InvertedUnit", "does not have");
    return item as unknown as InvertedUnitProps;
  }

  parseConstant(item: JsonObject): ConstantProps {
    this.checkSchemaItemProps(item);
    for (const key of ["phenomenon", "definition"]) this.require(item, key, "string", "Constant");
    for (const key of ["numerator", "denominator"]) this.check(item, key, "number", "Constant");
    return item as unknown as ConstantProps;
  }

  parsePhenomenon(item: JsonObject): PhenomenonProps {
    this.checkSchemaItemProps(item);
    this.require(item, "definition", "string", "Phenomenon", "does not have");
    return item as unknown as PhenomenonProps;
  }

  parseUnitSystem(item: JsonObject): SchemaItemProps {
    this.checkSchemaItemProps(item);
    return item;
  }

  /** The settings themselves are checked by the quantity format that they make. */
  parseFormat(item: JsonObject): FormatItemProps {
    this.checkSchemaItemProps(item);
    this.require(item, "type", "string", "Format");
    this.check(item, "azimuthBaseUnit", "string", "Format");
    this.check(item, "revolutionUnit", "string", "Format");
    this.check(item, "composite", "object", "Format");
    // An empty object stands in for a missing composite, so the checks below find nothing to
    // object to. The item itself isn't changed.
    const composite = (item.composite ?? {}) as JsonObject;
    this.check(composite, "spacer", "string", "composite of the Format");
    this.check(composite, "includeZero", "boolean", "composite of the Format");
    this.check(composite, "units", "object[]", "composite of the Format");
    for (const unit of (composite.units ?? []) as JsonObject[]) {
      this.require(unit, "name", "string", "unit of the Format");
      this.check(unit, "label", "string", "unit of the Format");
    }
    return item as unknown as FormatItemProps;
  }

  // Properties

  getProperties(entoClass: JsonObject, classFullName: string): PropertyEntry<JsonObject>[] {
    // Elements are tested one by one below instead of with "object[]", so that the message can say
    // which class the faulty property is in.
    this.check(entoClass, "properties", "array", "EntoClass");
    // The whole list is made at once, so a single faulty property fails the call and none are
    // returned. The values of a property are left to the `parse` method for its kind.
    return ((entoClass.properties ?? []) as unknown[]).map((property) => {
      if (!isObject(property))
        throw invalid(`An EntoProperty in ${classFullName} is invalid. It should be of type 'object'.`);
      const { name, type } = property;
      if (typeof name !== "string")
        throw invalid(`An EntoProperty in ${classFullName} is missing the required 'name' attribute.`);
      const kind = parsePropertyTag(type);
      if (kind === undefined)
        throw invalid(`The EntoProperty ${classFullName}.${name} has an invalid 'type' attribute, "${type}".`);
      return [name, kind, property];
    });
  }

  private checkPropertyProps(property: JsonObject): void {
    // Goes through the keys that the property has and not through the table, so the work grows
    // with what is written. Keys that aren't in the table, such as "name" and "type", are passed
    // over.
    for (const key in property) {
      const type = propertyTypes.get(key);
      if (type !== undefined) this.check(property, key, type, "EntoProperty");
    }
  }

  /**
   * Shared by the four kinds that name a type; `Props` follows from the return type of the caller.
   * `checkPropertyProps` already covers the type of `typeName` when it is there, so `require` adds
   * that it must be there.
   */
  private parseTypedProperty<Props extends PropertyProps>(property: JsonObject): Typed<Props> {
    this.checkPropertyProps(property);
    this.require(property, "typeName", "string", "EntoProperty");
    return property as unknown as Typed<Props>;
  }

  parsePrimitiveProperty(property: JsonObject): Typed<PrimitivePropertyProps> {
    return this.parseTypedProperty(property);
  }

  parsePrimitiveArrayProperty(property: JsonObject): Typed<PrimitivePropertyProps> {
    return this.parseTypedProperty(property);
  }

  parseStructProperty(property: JsonObject): Typed<PropertyProps> {
    return this.parseTypedProperty(property);
  }

  parseStructArrayProperty(property: JsonObject): Typed<PropertyProps> {
    return this.parseTypedProperty(property);
  }

  parseNavigationProperty(property: JsonObject): NavigationPropertyProps {
    this.checkPropertyProps(property);
    const fullName = `${this.itemName}.${property.name}`;
    // Neither key is in `propertyTypes`, so both are checked here, with messages that speak of a
    // navigation property. A `typeName` isn't required for this kind.
    for (const key of ["relationshipName", "direction"]) {
      if (property[key] === undefined)
        throw invalid(`The Navigation Property ${fullName} is missing the required '${key}' property.`);
      if (typeof property[key] !== "string")
        throw invalid(
          `The Navigation Property ${fullName} has an invalid '${key}' property. It should be of type 'string'.`,
        );
    }
    return property as unknown as NavigationPropertyProps;
  }

  // Custom attributes

  getSchemaCustomAttributeProviders(): Iterable<CustomAttributeProvider> | undefined {
    // Returns a generator even when the schema has no custom attributes; it then ends without
    // giving anything.
    return this.getCustomAttributeProviders(this.schema, "Schema", String(this.schema.name));
  }

  getClassCustomAttributeProviders(entoClass: JsonObject): Iterable<CustomAttributeProvider> | undefined {
    // Tested before the generator is made, since most properties and many classes would otherwise
    // pay for an empty one.
    if (entoClass.customAttributes === undefined) return undefined;
    return this.getCustomAttributeProviders(entoClass, "EntoClass", this.itemName);
  }

  getPropertyCustomAttributeProviders(property: JsonObject): Iterable<CustomAttributeProvider> | undefined {
    if (property.customAttributes === undefined) return undefined;
    return this.getCustomAttributeProviders(property, "EntoProperty", `${this.itemName}.${property.name}`);
  }

  getRelationshipConstraintCustomAttributeProviders(
    relationship: JsonObject,
  ): [source: Iterable<CustomAttributeProvider>, target: Iterable<CustomAttributeProvider>] {
    // Needs a relationship that has been through `parseRelationshipClass`: with an end missing,
    // the generator would fail as soon as it is read from.
    const { source, target } = relationship as Record<string, JsonObject>;
    return [
      this.getCustomAttributeProviders(source, "Source Constraint of", this.itemName),
      this.getCustomAttributeProviders(target, "Target Constraint of", this.itemName),
    ];
  }

  /**
   * Nothing is checked until the result is iterated, so a faulty list throws in the caller's loop
   * and not where the providers were requested. Attributes ahead of a faulty one have been given
   * out by then.
   */
  private *getCustomAttributeProviders(
    container: JsonObject,
    kind: string,
    name: string,
  ): Generator<CustomAttributeProvider, void> {
    const { customAttributes } = container;
    if (customAttributes === undefined) return;
    const fault = `The ${kind} ${name} has an invalid 'customAttributes' attribute. It should be of type 'object[]'.`;
    if (!Array.isArray(customAttributes)) throw invalid(fault);
    for (const customAttribute of customAttributes) {
      if (!isObject(customAttribute)) throw invalid(fault);
      const { className } = customAttribute;
      if (className === undefined)
        throw invalid(`A CustomAttribute in ${name}.customAttributes is missing the required 'className' attribute.`);
      if (typeof className !== "string")
        throw invalid(
          `A CustomAttribute in ${name}.customAttributes has an invalid 'className' attribute. It should be of type 'string'.`,
        );
      // The class that `create` is offered goes unused, because the JSON object already holds its
      // values with their types. The document's own object is returned, the same one on each call.
      yield [className, () => customAttribute as CustomAttribute];
    }
  }

  // Checks

  /** Fails when the value is there and of another type. `kind` says what the object is. */
  private check(object: JsonObject, key: string, type: TypeName, kind: string): void {
    // Only `undefined` counts as absent. A `null` in the document is a value of the wrong type for
    // each `TypeName`, so it fails here.
    const value = object[key];
    if (value === undefined || isOfType(value, type)) return;
    throw invalid(
      `The ${kind} ${this.nameOf(object, kind)} has an invalid '${key}' attribute. It should be of type '${type}'.`,
    );
  }

  private require(object: JsonObject, key: string, type: TypeName, kind: string, lacks = "is missing"): void {
    // A `null` gets past this test and is then refused by `check`, with the message about the type
    // instead of the one about a missing attribute.
    if (object[key] === undefined)
      throw invalid(`The ${kind} ${this.nameOf(object, kind)} ${lacks} the required '${key}' attribute.`);
    this.check(object, key, type, kind);
  }

  /**
   * `kind` is both text for messages and the switch between names, so "schema" and "EntoProperty"
   * have to be spelled this way by callers. Property "Width" of item "Door" in schema "Plant"
   * gives "Plant.Door.Width"; other kinds, such as the unit of a format, are reported under the
   * item.
   */
  private nameOf(object: JsonObject, kind: string): string {
    if (kind === "schema") return String(this.schema.name);
    return kind === "EntoProperty" ? `${this.itemName}.${object.name}` : this.itemName;
  }
}

/** The lengths of the texts differ, so that a comparison costs less than a look-up. */
function parsePropertyTag(type: unknown): PropertyTag | undefined {
  // The comparison is exact: "primitiveproperty" in a document gives `undefined`, and
  // `getProperties` then reports an invalid type.
  switch (type) {
    case "PrimitiveProperty":
      return "primitiveproperty";
    case "StructProperty":
      return "structproperty";
    case "PrimitiveArrayProperty":
      return "primitivearrayproperty";
    case "StructArrayProperty":
      return "structarrayproperty";
    case "NavigationProperty":
      return "navigationproperty";
    default:
      return undefined;
  }
}

/**
 * An empty array passes as "array", "object[]" and "string[]" alike, since `every` holds when
 * there are no elements.
 */
function isOfType(value: unknown, type: TypeName): boolean {
  switch (type) {
    case "object":
      return isObject(value);
    case "array":
      return Array.isArray(value);
    case "object[]":
      return Array.isArray(value) && value.every(isObject);
    case "string[]":
      return Array.isArray(value) && value.every((element) => typeof element === "string");
    // Covers "string", "number" and "boolean", whose names are what `typeof` returns.
    default:
      return typeof value === type;
  }
}

function isObject(value: unknown): value is JsonObject {
  // `typeof` answers "object" for `null` and for arrays as well, so both have to be ruled out
  // here.
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/**
 * Returns the error and leaves throwing to the caller. With `throw` written at the call, the
 * compiler knows that the code ends there and narrows the types after it.
 */
function invalid(message: string): EntoSchemaError {
  return new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, message);
}
