import type { SchemaItemType } from "#schema/EntoObjects.ts";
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
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { EntoSpecVersion } from "#schema/SchemaNamespaces.ts";

export type ItemEntry<Raw> = readonly [name: string, type: SchemaItemType, rawItem: Raw];

/** How a document says what a property holds, in lower case. */
export type PropertyTag =
  "primitiveproperty" | "structproperty" | "primitivearrayproperty" | "structarrayproperty" | "navigationproperty";

/** Props of a property that says the type of its values. */
export type Typed<Props extends PropertyProps> = Props & { typeName: string };

export type PropertyEntry<Raw> = readonly [name: string, kind: PropertyTag, rawProperty: Raw];

/** The full name of the class of a custom attribute, and what makes the custom attribute once the class is found. */
export type CustomAttributeProvider = readonly [
  className: string,
  create: (customAttributeClass: EntoClass | undefined) => CustomAttribute,
];

/**
 * Takes one schema document apart, whatever form it has: it checks the types of what it finds and hands each piece on
 * as props. It looks nothing up. Generators are lazy: a faulty piece fails when it is reached.
 * `Raw` is an item or property as the document has it.
 */
export abstract class AbstractParser<Raw> {
  /** The name of the item that is being parsed, for messages. */
  currentItem = "";

  /** The version of the specification that the document declares; `undefined` when it doesn't. */
  abstract readonly specVersion: EntoSpecVersion | undefined;

  /** What the props of the schema and of classes say of the version. */
  protected get specVersionProps(): Pick<SchemaProps, "originalEntoSpecMajorVersion" | "originalEntoSpecMinorVersion"> {
    if (this.specVersion === undefined) return {};
    const { readVersion, writeVersion } = this.specVersion;
    return { originalEntoSpecMajorVersion: readVersion, originalEntoSpecMinorVersion: writeVersion };
  }

  abstract parseSchema(): SchemaProps;
  abstract getReferences(): Iterable<SchemaReferenceProps>;
  abstract getItems(): Iterable<ItemEntry<Raw>>;
  /** The item of that very name, which becomes the current one. */
  abstract findItem(name: string): ItemEntry<Raw> | undefined;

  abstract parseEntityClass(rawItem: Raw): EntityClassProps;
  abstract parseMixin(rawItem: Raw): MixinProps;
  abstract parseStructClass(rawItem: Raw): ClassProps;
  abstract parseCustomAttributeClass(rawItem: Raw): CustomAttributeClassProps;
  abstract parseRelationshipClass(rawItem: Raw): RelationshipClassProps;
  abstract parseEnumeration(rawItem: Raw): EnumerationProps;
  abstract parseKindOfQuantity(rawItem: Raw): KindOfQuantityProps;
  abstract parsePropertyCategory(rawItem: Raw): PropertyCategoryProps;
  abstract parseUnit(rawItem: Raw): UnitItemProps;
  abstract parseInvertedUnit(rawItem: Raw): InvertedUnitProps;
  abstract parseConstant(rawItem: Raw): ConstantProps;
  abstract parsePhenomenon(rawItem: Raw): PhenomenonProps;
  abstract parseUnitSystem(rawItem: Raw): SchemaItemProps;
  abstract parseFormat(rawItem: Raw): FormatItemProps;

  /** A list: a sequence that is made one by one would cost as much as the properties do. */
  abstract getProperties(rawClass: Raw, classFullName: string): readonly PropertyEntry<Raw>[];
  abstract parsePrimitiveProperty(rawProperty: Raw): Typed<PrimitivePropertyProps>;
  abstract parseStructProperty(rawProperty: Raw): Typed<PropertyProps>;
  abstract parsePrimitiveArrayProperty(rawProperty: Raw): Typed<PrimitivePropertyProps>;
  abstract parseStructArrayProperty(rawProperty: Raw): Typed<PropertyProps>;
  abstract parseNavigationProperty(rawProperty: Raw): NavigationPropertyProps;

  // These return `undefined` when there are none, as for most properties: an empty sequence costs more.

  abstract getSchemaCustomAttributeProviders(): Iterable<CustomAttributeProvider> | undefined;
  abstract getClassCustomAttributeProviders(rawClass: Raw): Iterable<CustomAttributeProvider> | undefined;
  abstract getPropertyCustomAttributeProviders(rawProperty: Raw): Iterable<CustomAttributeProvider> | undefined;
  abstract getRelationshipConstraintCustomAttributeProviders(
    rawRelationship: Raw,
  ): [source: Iterable<CustomAttributeProvider> | undefined, target: Iterable<CustomAttributeProvider> | undefined];

  /** The error to report for one that came up at `place`: a form with lines of text says where that is. */
  locateError(error: unknown, _place?: Raw): unknown {
    return error;
  }
}

/** Makes a parser for one document. */
export type ParserType<Document, Raw> = new (document: Document) => AbstractParser<Raw>;
