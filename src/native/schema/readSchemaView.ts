/*
 * Turns the stored documents of a file's schemas into a fragment and encodes it as a blob.
 * `readSchemaView` first reads strictly, so that damage throws, and then falls back to the
 * documents of `FileSchemas`, which stand in for damaged ones. In either case a `FragmentWriter`
 * loads the whole file into a catalog and two maps of ids, and its `write` picks the schemas and
 * builds their records from these.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import {
  PrimitiveType,
  parseClassModifier,
  parsePrimitiveType,
  parseStrength,
  parseStrengthDirection,
  SchemaItemType,
  StrengthDirection,
  StrengthType,
} from "#schema/EntoObjects.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type {
  ClassProps,
  CustomAttribute,
  EntityClassProps,
  EnumerationProps,
  KindOfQuantityProps,
  NavigationPropertyProps,
  PrimitivePropertyProps,
  PropertyCategoryProps,
  RelationshipClassProps,
  RelationshipConstraintProps,
  SchemaItemProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";
import { RelationshipMultiplicity } from "#schema/model/classes/RelationshipMultiplicity.ts";
import { unbounded } from "#schema/model/properties/Property.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { encodeSchemaView } from "#schema/view/encodeSchemaView.ts";
import type { SchemaSelection } from "#schema/view/SchemaSelection.ts";
import type { SchemaViewBlob } from "#schema/view/SchemaViewBlob.ts";
import { ClassType } from "#schema/view/SchemaViewData.ts";
import type {
  FragmentClass,
  FragmentConstraint,
  FragmentProperty,
  FragmentSchema,
  SchemaViewFragment,
} from "#schema/view/SchemaViewFragment.ts";
import type { FileSchemas, SchemaDocuments } from "./FileSchemas.ts";
import { primitiveTypeOf, propertyKindOf } from "./propertyColumns.ts";
import { readAllSchemaProps } from "./readSchemaProps.ts";
import { type CatalogClass, type CatalogItem, isClass, SchemaCatalog } from "./SchemaCatalog.ts";

/** Writes schemas of a file as a blob for `SchemaView`. The token stays the same as long as the file's schemas do. */
export function readSchemaView(
  connection: SqliteConnection,
  schemas: FileSchemas,
  selection: SchemaSelection,
): SchemaViewBlob {
  // Makes a new writer for each attempt, so nothing that a failed strict attempt has loaded gets
  // into the second one.
  const write = (documents?: SchemaDocuments) =>
    encodeSchemaView(new FragmentWriter(connection, schemas, documents).write(selection));
  const { token, documents } = schemas;
  // Returns before any document is checked or parsed. "all" has a length of 3, so it goes on.
  if (selection.wanted.length === 0) return { data: encodeSchemaView(noSchemas), schemaToken: token };
  try {
    // Checking each document takes longer than opening most models.
    if (areNamesSound(connection)) return { data: write(), schemaToken: token };
  } catch {
    // Something is damaged.
  }
  // Reached after an error and also when names don't match. Nothing catches what this attempt
  // throws: a wanted schema that doesn't exist fails in the `try` as well, but its `NotFound`
  // reaches the caller from here.
  return { data: write(documents), schemaToken: token };
}

/** Whether documents say the names by which queries know things. Throws for what can't be read at all. */
function areNamesSound(connection: SqliteConnection): boolean {
  // `IS NOT` counts a missing name as a difference, where `<>` would give NULL and let it pass.
  // `->>` fails on malformed JSON, which the caller catches. The relationship comes first in
  // `coalesce` because `TypeName` holds it for navigation properties. `Name` ignores case, but
  // `TypeName` has to match exactly.
  const sql = `SELECT 1 FROM ento_Schema WHERE Json->>'name' IS NOT Name
    UNION ALL SELECT 1 FROM ento_Property WHERE Json->>'name' IS NOT Name
      OR coalesce(Json->>'relationshipName',Json->>'typeName') IS NOT TypeName LIMIT 1`;
  return connection.readRow(sql) === undefined;
}

/** For those who want to know the token alone. */
const noSchemas: SchemaViewFragment = {
  schemas: [],
  enumerations: [],
  kindsOfQuantity: [],
  propertyCategories: [],
  classes: [],
};

const classTypes: Readonly<Partial<Record<SchemaItemType, ClassType>>> = {
  EntityClass: ClassType.Entity,
  RelationshipClass: ClassType.Relationship,
  Mixin: ClassType.Mixin,
  StructClass: ClassType.Struct,
  CustomAttributeClass: ClassType.CustomAttribute,
};

/**
 * Loads every schema even when few are wanted, since a property or constraint can name an item of
 * a schema that isn't selected, and that name still has to lead to an id.
 */
class FragmentWriter {
  private readonly file: FileSchemas;
  /**
   * Decides in `completeEnds` whether a relationship end without classes is an error or gets
   * filled in.
   */
  private readonly isMended: boolean;
  private readonly catalog = new SchemaCatalog();
  /**
   * Keyed by the name as stored, so unlike in `itemIds`, case matters in a lookup.
   */
  private readonly schemaIds = new Map<string, string>();
  /** The ids of classes and other items by full name in lower case. */
  private readonly itemIds = new Map<string, string>();

  /** Without `documents`, whatever is damaged throws. */
  constructor(connection: SqliteConnection, file: FileSchemas, documents?: SchemaDocuments) {
    this.file = file;
    this.isMended = documents !== undefined;
    for (const schema of readAllSchemaProps(connection, documents)) this.catalog.add(schema);
    for (const [id, name] of connection.readRows("SELECT Id,Name FROM ento_Schema"))
      this.schemaIds.set(String(name), idFromInteger(id as bigint));
    // One map is enough for both tables, as their ids come from one sequence. A class Pump of the
    // schema Plant is kept under "plant.pump".
    const items = connection.readRows(`SELECT i.Id,s.Name||'.'||i.Name FROM ento_Schema s
      JOIN (SELECT Id,SchemaId,Name FROM ento_Class UNION ALL SELECT Id,SchemaId,Name FROM ento_Item) i ON i.SchemaId=s.Id`);
    for (const [id, name] of items) this.itemIds.set(String(name).toLowerCase(), idFromInteger(id as bigint));
  }

  write(selection: SchemaSelection): SchemaViewFragment {
    const schemas = this.selectSchemas(selection);
    const items = schemas.flatMap(({ name }) => [...this.catalog.itemsOf(name)]);
    // The cast holds as long as `T` is the document type that belongs to `type`; the compiler
    // doesn't check that the two match.
    const ofType = <T extends SchemaItemProps>(type: SchemaItemType) =>
      items.filter((item) => item.type === type) as CatalogItem<T>[];
    return {
      schemas: schemas.map((schema) => this.schemaRecord(schema)),
      enumerations: ofType<EnumerationProps>(SchemaItemType.Enumeration).map((item) => {
        const { type, isStrict, enumerators } = item.props;
        // Whatever doesn't parse as an integer type is written as a string enumeration, a missing
        // type included.
        const isInteger = parsePrimitiveType(type) === PrimitiveType.Integer;
        const valueType = isInteger ? PrimitiveType.Integer : PrimitiveType.String;
        return { ...this.itemRecord(item), type: valueType, isStrict, enumerators };
      }),
      kindsOfQuantity: ofType<KindOfQuantityProps>(SchemaItemType.KindOfQuantity).map((item) => {
        const { persistenceUnit, presentationUnits, relativeError } = item.props;
        return { ...this.itemRecord(item), persistenceUnit, presentationUnits, relativeError };
      }),
      propertyCategories: ofType<PropertyCategoryProps>(SchemaItemType.PropertyCategory).map((item) => ({
        ...this.itemRecord(item),
        priority: item.props.priority,
      })),
      classes: items.filter(isClass).map((item) => this.classRecord(item)),
    };
  }

  /** Each schema after those that it refers to. */
  private selectSchemas({ wanted, known }: SchemaSelection): SchemaProps[] {
    // Names that are done with, in lower case. Known schemas start in here, so they are neither
    // selected nor searched for references, also when "all" is wanted.
    const left = new Set(known.map((name) => name.toLowerCase()));
    const selected: SchemaProps[] = [];
    const select = (name: string) => {
      if (left.has(name.toLowerCase())) return;
      // Has to come before the references are followed: otherwise schemas that refer to each other
      // would recurse without end.
      left.add(name.toLowerCase());
      const schema = this.catalog.findSchema(name);
      if (!schema) throw new CorvaneError(VarnixStatus.NotFound, `There is no schema ${name}`);
      // References go first, which gives the order. If Plant refers to Units, wanting Plant
      // selects Units, then Plant; with Units known, it selects Plant alone. A reference to a
      // schema that the catalog lacks throws like a wanted one.
      for (const reference of schema.references ?? []) select(reference.name);
      selected.push(schema);
    };
    const names = wanted === "all" ? Array.from(this.catalog.allSchemas(), ({ name }) => name) : wanted;
    for (const name of names) select(name);
    return selected;
  }

  private schemaRecord({ name, alias, label, description, version }: SchemaProps): FragmentSchema {
    const { read, write, minor } = EntoVersion.fromString(version);
    // "0" is written when the file has no id under this name; `itemRecord` does the same.
    return { id: this.schemaIds.get(name) ?? "0", name, label, description, alias, version: [read, write, minor] };
  }

  private itemRecord({ schema, name, fullName, props }: CatalogItem) {
    return {
      id: this.itemIds.get(fullName.toLowerCase()) ?? "0",
      schema: this.schemaIds.get(schema.name) ?? "0",
      name,
      label: props.label,
      description: props.description,
    };
  }

  private classRecord(item: CatalogClass): FragmentClass {
    const { modifier, properties, customAttributes } = item.props;
    // The base is taken from the resolved class model and not from the document, so it doesn't
    // depend on what the document says.
    const base = this.file.findClassByFullName(item.fullName)?.base;
    // Other kinds of classes have no mixins in their documents, so the value stays `undefined` for
    // them.
    const { mixins } = item.props as EntityClassProps;
    return {
      ...this.itemRecord(item),
      type: classTypes[item.type] ?? ClassType.Entity,
      modifier: parseClassModifier(modifier ?? "None") ?? 0,
      baseClass: base && [base.schema.name, base.name],
      mixins: mixins?.map(splitName),
      isHidden: isHidden(customAttributes, "HiddenClass"),
      properties: (properties ?? []).map((property) => this.propertyRecord(property as AnyProperty)),
      relationship:
        item.type === SchemaItemType.RelationshipClass ? this.completeEnds(relationshipRecord(item.props)) : undefined,
    };
  }

  /** Rules that follow a relationship need a class at each end, also when the file has lost which. */
  private completeEnds(relationship: RelationshipRecord): RelationshipRecord {
    // In a strict attempt, an end without classes, or with one that the catalog lacks, counts as
    // damage. The error makes `readSchemaView` start again with the mended documents.
    if (!this.isMended) {
      for (const { classes } of [relationship.source, relationship.target])
        if (classes.length === 0 || !classes.every((name) => this.catalog.findClass(name.join("."))))
          throw new Error("The classes at one end of a relationship aren't known");
      return relationship;
    }
    // Without this class in the catalog there is nothing valid to fill in, so the ends stay as
    // they are.
    if (!this.catalog.findClass("FundoCore.Element")) return relationship;
    // Replaces an empty list alone: an end that names classes keeps them, even if the catalog
    // doesn't know them.
    const complete = (end: FragmentConstraint): FragmentConstraint =>
      end.classes.length > 0 ? end : { ...end, classes: [["FundoCore", "Element"]] };
    return { ...relationship, source: complete(relationship.source), target: complete(relationship.target) };
  }

  private propertyRecord(property: AnyProperty): FragmentProperty {
    const { name, label, description, priority, isReadOnly, minOccurs, maxOccurs, customAttributes } = property;
    // One lookup serves enumerations and structs. The type of the item found decides which of the
    // two fields gets an id; the other stays `undefined`.
    const type = this.catalog.find(property.typeName ?? "");
    // Keys have the form "schema.name" in lower case, so "Plant:Pump" is looked up as
    // "plant.pump". A missing name becomes an empty text, which is never a key, since each key
    // contains a dot.
    const idOf = (fullName: string | undefined) => this.itemIds.get(fullName?.replace(":", ".").toLowerCase() ?? "");
    const kind = propertyKindOf(property);
    // An array without `maxOccurs` has no upper bound. For other kinds the value is dropped, even
    // if the document has one.
    const isArray = kind === PropertyKind.PrimitiveArray || kind === PropertyKind.StructArray;
    return {
      name,
      kind,
      label,
      description,
      priority,
      primitiveType: primitiveTypeOf(property, this.catalog),
      extendedType: property.extendedTypeName,
      enumeration: type?.type === SchemaItemType.Enumeration ? idOf(type.fullName) : undefined,
      structClass: type?.type === SchemaItemType.StructClass ? idOf(type.fullName) : undefined,
      kindOfQuantity: idOf(property.kindOfQuantity),
      category: idOf(property.category),
      isReadOnly,
      isHidden: isHidden(customAttributes, "HiddenProperty"),
      minOccurs,
      maxOccurs: isArray ? (maxOccurs ?? unbounded) : undefined,
      relationship: idOf(property.relationshipName),
      direction: property.direction === undefined ? undefined : parseStrengthDirection(property.direction),
    };
  }
}

/**
 * Joins the members of both kinds of properties, so that `propertyRecord` can read them without
 * telling the kinds apart first.
 */
type AnyProperty = PrimitivePropertyProps & Partial<NavigationPropertyProps>;

type RelationshipRecord = NonNullable<FragmentClass["relationship"]>;

/**
 * Expects the document of a relationship class, which `classRecord` checks before the call. A
 * strength or direction that is missing or doesn't parse becomes `Referencing` or `Forward`.
 */
function relationshipRecord(props: ClassProps): RelationshipRecord {
  const { strength, strengthDirection, source, target } = props as RelationshipClassProps;
  return {
    strength: parseStrength(strength ?? "") ?? StrengthType.Referencing,
    direction: parseStrengthDirection(strengthDirection ?? "") ?? StrengthDirection.Forward,
    source: constraintRecord(source),
    target: constraintRecord(target),
  };
}

/**
 * A multiplicity that is missing or can't be parsed counts as zero to one. The blob writes 0 for
 * an upper limit without bound: "(1..*)" gives 1 and 0, while "(0..1)" gives 0 and 1.
 */
function constraintRecord(props: RelationshipConstraintProps): FragmentConstraint {
  const { lowerLimit, upperLimit } =
    RelationshipMultiplicity.fromString(props.multiplicity ?? "") ?? RelationshipMultiplicity.zeroOne;
  return {
    multiplicityLower: lowerLimit,
    multiplicityUpper: upperLimit === unbounded ? 0 : upperLimit,
    polymorphic: props.polymorphic ?? false,
    roleLabel: props.roleLabel,
    abstractConstraint: props.abstractConstraint === undefined ? undefined : splitName(props.abstractConstraint),
    classes: (props.constraintClasses ?? []).map(splitName),
  };
}

/** Hidden unless the mark says to show; `undefined` without the mark. */
function isHidden(customAttributes: readonly CustomAttribute[] | undefined, mark: string): boolean | undefined {
  const attribute = customAttributes?.find(({ className }) => className === `CoreCustomAttributes.${mark}`);
  // A mark without `Show`, or with `Show` set to false, gives `true`; `Show: true` gives `false`.
  // Keeping `undefined` apart from `false` tells "not marked" from "marked to be shown".
  return attribute && attribute.Show !== true;
}

/**
 * Takes either separator: "Plant.Pump" and "Plant:Pump" both give "Plant" and "Pump". The name has
 * to contain one of them, or the second part is `undefined` despite its type.
 */
function splitName(fullName: string): [schema: string, name: string] {
  const [schema, name] = fullName.split(/[.:]/);
  return [schema, name];
}
