/*
 * Reads the JSON of schema documents and checks it against what the tables and the loaded
 * `FileSchemas` say independently of it. `read` gets an `Expected` for the row, and a document
 * that fails its checks is rebuilt by `mend` from the columns plus those members that still fit.
 * Checking a document looks up the items that it names, which may read and check their documents
 * in turn. Outcomes are kept in `substitutes`, and the lists of items and references are built
 * once, so an object doesn't notice later changes to names or references.
 */
import { Logger } from "#core/logging/Logger.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { BaseFormat } from "#quantity/format/BaseFormat.ts";
import {
  classModifierToString,
  EntoClassModifier,
  parseClassModifier,
  parseStrength,
  parseStrengthDirection,
  SchemaItemType,
} from "#schema/EntoObjects.ts";
import type { RelationshipClassProps } from "#schema/json/SchemaProps.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { type JsonObject, JsonParser } from "#schema/reading/JsonParser.ts";
import { listAttributes, listItemsOfProperty, listNamedItems, type NamedItem } from "./documentNames.ts";
import type { ClassModel, DocumentTable, FileSchemas, SchemaDocuments } from "./FileSchemas.ts";
import { classKinds, classTypes } from "./SchemaStore.ts";
import { tryParseJson } from "./storedJson.ts";

/** What is known of a document without reading it. */
interface Expected {
  /** For the log. */
  readonly fullName: string;
  readonly schemaId: number;
  /** Whether a document says what the file says elsewhere, and a schema can be read from it. May throw for others. */
  readonly isSound: (document: JsonObject) => boolean;
  /** Names what has to be there for it. */
  readonly listNames: (document: JsonObject) => Iterable<NamedItem>;
  /** What is left where the document can't be read; `undefined` when that is too little. */
  readonly createRest: () => JsonObject | undefined;
}

/**
 * Where the row of an item is, and what is needed to decide whether a document may name it.
 */
interface ItemPlace {
  readonly table: "ento_Class" | "ento_Item";
  readonly id: number;
  readonly schemaId: number;
  readonly type: SchemaItemType;
}

const { CustomAttributeClass, EntityClass, Enumeration, Mixin, Phenomenon } = SchemaItemType;
const { PropertyCategory, RelationshipClass, UnitSystem } = SchemaItemType;

/**
 * Selected right after `Json`. The `expect` functions take these values apart by position, so the
 * order here and there has to change together.
 */
const columns: Readonly<Record<DocumentTable, string>> = {
  ento_Schema: "Name,Alias,VersionMajor,VersionWrite,VersionMinor,DisplayLabel,Description",
  ento_Class: "Modifier,DisplayLabel,Description",
  ento_Property: "ClassId,Name,Kind,TypeName,ExtendedTypeName,DisplayLabel",
  ento_Item: "SchemaId,Name,Type,DisplayLabel",
};

/** Read a document, and throw for one that isn't of the type. */
const parsers: Readonly<Record<SchemaItemType, (parser: JsonParser, document: JsonObject) => unknown>> = {
  EntityClass: (parser, document) => parser.parseEntityClass(document),
  Mixin: (parser, document) => parser.parseMixin(document),
  StructClass: (parser, document) => parser.parseStructClass(document),
  CustomAttributeClass: (parser, document) => parser.parseCustomAttributeClass(document),
  RelationshipClass: (parser, document) => parser.parseRelationshipClass(document),
  Enumeration: (parser, document) => parser.parseEnumeration(document),
  KindOfQuantity: (parser, document) => parser.parseKindOfQuantity(document),
  PropertyCategory: (parser, document) => parser.parsePropertyCategory(document),
  Unit: (parser, document) => parser.parseUnit(document),
  InvertedUnit: (parser, document) => parser.parseInvertedUnit(document),
  Constant: (parser, document) => parser.parseConstant(document),
  Phenomenon: (parser, document) => parser.parsePhenomenon(document),
  UnitSystem: (parser, document) => parser.parseUnitSystem(document),
  // The parsed format is loaded as well, so an error from `BaseFormat` counts as damage just like
  // one from the parser.
  Format: (parser, document) => new BaseFormat("").loadFormatProperties(parser.parseFormat(document)),
};

const propertyTypes: Readonly<Record<number, string>> = {
  [PropertyKind.Primitive]: "PrimitiveProperty",
  [PropertyKind.Struct]: "StructProperty",
  [PropertyKind.PrimitiveArray]: "PrimitiveArrayProperty",
  [PropertyKind.StructArray]: "StructArrayProperty",
  [PropertyKind.Navigation]: "NavigationProperty",
};

/** Return `undefined` for a text that has no meaning there. */
const textParsers = [
  ["modifier", parseClassModifier],
  ["strength", parseStrength],
  ["strengthDirection", parseStrengthDirection],
  ["direction", parseStrengthDirection],
] as const;

/** For a relationship of which nobody knows any more what it connects. */
const anyClass = { multiplicity: "(0..*)", polymorphic: true, constraintClasses: [] };

/** Checks each document when it is first read, and makes another one in place of one that is damaged. */
export class StoredDocuments implements SchemaDocuments {
  private readonly connection: SqliteConnection;
  private readonly schemas: FileSchemas;
  /**
   * Becomes part of the SQL text, since the name of a database can't be bound as a parameter.
   */
  private readonly from: string;
  /** What stands in for damaged documents, by table and id; `undefined` for one that is sound. */
  private readonly substitutes = new Map<string, { readonly document: JsonObject | undefined } | undefined>();
  private readonly parser = new JsonParser({});
  /**
   * This and the next are filled on first use.
   */
  private knownItems: ReadonlyMap<string, ItemPlace> | undefined;
  private knownReferences: ReadonlySet<string> | undefined;

  constructor(connection: SqliteConnection, schemas: FileSchemas, alias: string) {
    this.connection = connection;
    this.schemas = schemas;
    this.from = quote(alias);
  }

  /**
   * A key has three states in `substitutes`: absent means not yet checked, `undefined` means that
   * the document is used as it is, and an object means that it was found damaged. A row that
   * doesn't exist has no columns to check against, so it gets no substitute and no warning.
   */
  read<T extends object>(table: DocumentTable, id: number): T | undefined {
    const key = `${table} ${id}`;
    const isKnown = this.substitutes.has(key);
    const substitute = this.substitutes.get(key);
    // The `document` in it may be `undefined`, which means that nothing usable could be made.
    if (substitute) return substitute.document as T | undefined;
    const sql = `SELECT Json,${columns[table]} FROM ${this.from}.${table} WHERE Id=?`;
    const [json, ...row] = this.connection.readRow(sql, id) ?? [];
    const found = tryParseJson(json) as JsonObject | undefined;
    // Only substitutes are kept in memory; a document that passed is read from the file each time,
    // without another check.
    if (isKnown) return found as T | undefined;
    // Documents may name each other in a circle.
    this.substitutes.set(key, undefined);
    // The key is set before this, so a nested read of the same document returns it unchecked and
    // the recursion ends.
    const expected = row.length > 0 ? this.expect(table, id, row) : undefined;
    if (!expected || (found && this.isSound(found, expected))) return found as T | undefined;
    // Reached only on the first read, so the warning below appears once per document and object.
    const document = this.mend(found, expected);
    this.substitutes.set(key, { document });
    Logger.logWarning(
      "VarnixNative.Schemas",
      `The schema entry of ${expected.fullName} is damaged in ${this.connection.path}`,
    );
    return document as T | undefined;
  }

  /**
   * Whether the class, one of its properties or anything that it derives from, mixins included,
   * needed a substitute. Documents that weren't read yet are checked for this, which may log
   * warnings.
   */
  isDamaged(entoClass: ClassModel): boolean {
    const isMended = (table: DocumentTable, id: number) => {
      const key = `${table} ${id}`;
      if (!this.substitutes.has(key)) this.read(table, id);
      return this.substitutes.get(key) !== undefined;
    };
    if (isMended("ento_Class", entoClass.id)) return true;
    for (const { id } of entoClass.properties.values()) if (isMended("ento_Property", id)) return true;
    return entoClass.bases.some((base) => this.isDamaged(base));
  }

  /**
   * An exception from a parser is an answer here, not an error: it means that the document isn't
   * sound.
   */
  private isSound(document: JsonObject, { schemaId, isSound, listNames }: Expected): boolean {
    try {
      if (!isSound(document)) return false;
      // These members are optional, but a text that has no meaning for them makes the document
      // unsound.
      for (const [key, parse] of textParsers)
        if (document[key] !== undefined && parse(String(document[key])) === undefined) return false;
      for (const item of listNames(document)) if (!this.hasItem(schemaId, item)) return false;
      return true;
    } catch {
      return false;
    }
  }

  /** Keeps all of a document that goes with what is known without it. */
  private mend(found: JsonObject = {}, expected: Expected): JsonObject | undefined {
    // What the columns give has to pass the same checks. It fails, for example, for a property
    // whose type no longer exists, and then there is no document at all.
    let mended = expected.createRest();
    if (!mended || !this.isSound(mended, expected)) return undefined;
    // Members are tried one by one in the order of the document, each on top of those that were
    // kept. If `label` fits but `typeName` differs from the column, the label is taken over and
    // the type name from the column stays. A member that would fit only together with a later one
    // is lost.
    for (const [key, value] of Object.entries(found)) {
      const more: JsonObject = { ...mended, [key]: value };
      if (this.isSound(more, expected)) mended = more;
    }
    return mended;
  }

  private expect(table: DocumentTable, id: number, row: SqliteRow): Expected | undefined {
    switch (table) {
      case "ento_Schema":
        return expectSchema(id, row);
      case "ento_Class":
        return this.expectClass(id, row);
      case "ento_Property":
        return this.expectProperty(row);
      case "ento_Item":
        return this.expectItem(row);
    }
  }

  private expectClass(id: number, [modifier, label, description]: SqliteRow): Expected | undefined {
    const entoClass = this.schemas.classById(id);
    // The type comes from the loaded class and not from the document, which might be wrong about
    // it.
    const type = this.findItem(entoClass && nameOf(entoClass))?.type;
    if (!entoClass || type === undefined) return undefined;
    const { schema, base, bases } = entoClass;
    const baseClass = base && nameOf(base);
    return {
      fullName: nameOf(entoClass),
      schemaId: schema.id,
      isSound: (document) => {
        parsers[type](this.parser, document);
        // Compared as keys, so "Road:Lane" and "road.lane" are the same base class. Without a base
        // class on either side both keys are `undefined`, which is equal too.
        return document.schemaItemType === type && toKey(document.baseClass) === toKey(baseClass);
      },
      listNames: (document) => listNamedItems(type, document),
      // Integer columns arrive as `bigint`, and a strict comparison with a plain number would
      // never find them equal. `bases` contains the base class along with the mixins, so it is
      // filtered out for `mixins`. What the file doesn't say elsewhere gets the widest meaning:
      // "Any" for custom attributes, and any class at both ends of a relationship.
      createRest: () => ({
        schemaItemType: type,
        ...(modifier !== BigInt(EntoClassModifier.None) && {
          modifier: classModifierToString(Number(modifier) as EntoClassModifier),
        }),
        ...(label !== null && { label }),
        ...(description !== null && { description }),
        ...(baseClass !== undefined && { baseClass }),
        ...(type === EntityClass && { mixins: bases.filter((mixin) => mixin !== base).map(nameOf) }),
        ...(type === Mixin && { appliesTo: this.findOwner(entoClass) }),
        ...(type === CustomAttributeClass && { appliesTo: "Any" }),
        ...(type === RelationshipClass && { source: anyClass, target: anyClass }),
      }),
    };
  }

  /** The full name of a class that has a mixin. */
  private findOwner(mixin: ClassModel): string | undefined {
    // The first entity class found is enough, since a mixin needs some class that it applies to.
    for (const id of mixin.descendants) {
      const entoClass = this.schemas.classById(id);
      if (entoClass?.kind === "Entity") return nameOf(entoClass);
    }
    return undefined;
  }

  private expectProperty([classId, name, kind, typeName, extendedTypeName, label]: SqliteRow): Expected | undefined {
    const owner = this.schemas.classById(Number(classId));
    if (!owner) return undefined;
    const type = propertyTypes[Number(kind)];
    const isNavigation = Number(kind) === PropertyKind.Navigation;
    // The `TypeName` column holds the relationship in the case of a navigation property.
    const typeKey = isNavigation ? "relationshipName" : "typeName";
    return {
      fullName: `${nameOf(owner)}.${name}`,
      schemaId: owner.schema.id,
      isSound: (document) => {
        if (isNavigation) this.parser.parseNavigationProperty(document);
        else this.parser.parsePrimitiveProperty(document);
        // The columns decide. A document with another name, type or type name is damaged even if
        // it can be parsed.
        return document.name === name && document.type === type && document[typeKey] === typeName;
      },
      listNames: listItemsOfProperty,
      createRest: () => ({
        name,
        type,
        [typeKey]: typeName,
        ...(isNavigation && { direction: this.findDirection(owner, String(typeName)) }),
        ...(extendedTypeName !== null && { extendedTypeName }),
        ...(label !== null && { label }),
      }),
    };
  }

  /** A navigation property leads away from the end of the relationship at which its class stands. */
  private findDirection(owner: ClassModel, relationshipName: string): string {
    // The document of the relationship may itself be a substitute without constraint classes. The
    // answer is then "Forward", as it is for a relationship that isn't found.
    const relationship = this.findItem(relationshipName);
    const document = relationship && this.read<RelationshipClassProps>("ento_Class", relationship.id);
    const classes = document?.target.constraintClasses ?? [];
    // If the target end lists a class and the owner of the property is among its descendants, the
    // property leads back to the source: "Backward".
    const isTarget = classes.some((name) => this.schemas.findClassByFullName(name)?.descendants.has(owner.id));
    return isTarget ? "Backward" : "Forward";
  }

  private expectItem([schemaId, name, typeName, label]: SqliteRow): Expected | undefined {
    const schema = this.schemas.schemas.find(({ id }) => id === Number(schemaId));
    const type = typeName as SchemaItemType;
    if (!schema) return undefined;
    const fullName = `${schema.name}.${name}`;
    return {
      fullName,
      schemaId: schema.id,
      isSound: (document) => {
        parsers[type](this.parser, document);
        // An enumeration has to have a list of enumerators, even an empty one.
        return document.schemaItemType === type && (type !== Enumeration || Array.isArray(document.enumerators));
      },
      listNames: (document) => listNamedItems(type, document),
      // Unit systems and categories need no more than type and label, and a phenomenon is defined
      // by its own name.
      createRest: () => {
        const item = { schemaItemType: type, ...(label !== null && { label }) };
        if (type === UnitSystem || type === PropertyCategory) return item;
        if (type === Phenomenon) return { ...item, definition: name };
        // With another unit in its place, values would be wrong.
        if (type !== Enumeration) return undefined;
        // The values are lost, so `isStrict: false` goes with the empty list: other values than
        // those listed may occur.
        return { ...item, type: this.findValueType(fullName), isStrict: false, enumerators: [] };
      },
    };
  }

  /** The type of an enumeration's values, as properties store them. */
  private findValueType(enumeration: string): string {
    // One property of this type that is stored as an integer settles it. The answer is "string" if
    // none is, and also if no property uses the enumeration. `replace` and `lower` bring both ways
    // of writing the name together.
    const sql = `SELECT 1 FROM ${this.from}.ento_Property p JOIN ${this.from}.ento_Map m ON m.ClassId=p.ClassId AND m.Path=p.Name
      WHERE lower(replace(p.TypeName,':','.'))=lower(?) AND m.Storage='integer'`;
    return this.connection.readRow(sql, enumeration) ? "int" : "string";
  }

  /** Whether there is what a document names, in its own schema or in one that this refers to. */
  private hasItem(schemaId: number, [fullName, ...types]: NamedItem): boolean {
    const item = this.findItem(fullName);
    // The name has to lead to an item of one of the types that are allowed in that place.
    if (!item || !types.includes(item.type)) return false;
    // Only direct references count. If schema 1 refers to 2 and 2 refers to 3, the set has "1 2"
    // and "2 3", and an item of 3 isn't there for 1.
    if (item.schemaId !== schemaId && !this.references.has(`${schemaId} ${item.schemaId}`)) return false;
    // Classes other than mixins count as soon as they are in the list, without a look at their
    // documents. Mixins and other items count only if `read` has a document for them, sound or
    // mended.
    const isAlwaysThere = item.table === "ento_Class" && item.type !== Mixin;
    return isAlwaysThere || this.read(item.table, item.id) !== undefined;
  }

  private findItem(fullName: unknown): ItemPlace | undefined {
    return this.items.get(toKey(fullName) ?? "");
  }

  /** The items of all schemas by their full names in lower case. */
  private get items(): ReadonlyMap<string, ItemPlace> {
    if (this.knownItems) return this.knownItems;
    const items = new Map<string, ItemPlace>();
    for (const schema of this.schemas.schemas)
      for (const entoClass of schema.classes.values()) {
        // The two lists run parallel: "Mixin" is at 2 in `classKinds`, and so is
        // `SchemaItemType.Mixin` in `classTypes`.
        const type = classTypes[classKinds.indexOf(entoClass.kind)];
        const place: ItemPlace = { table: "ento_Class", id: entoClass.id, schemaId: schema.id, type };
        items.set(nameOf(entoClass).toLowerCase(), place);
      }
    const { from } = this;
    // Classes come from the loaded schemas above, the other items straight from their table.
    const sql = `SELECT i.Id,s.Id,i.Type,s.Name||'.'||i.Name FROM ${from}.ento_Item i JOIN ${from}.ento_Schema s ON s.Id=i.SchemaId`;
    for (const [id, schemaId, type, name] of this.connection.readRows(sql))
      items.set(String(name).toLowerCase(), {
        table: "ento_Item",
        id: Number(id),
        schemaId: Number(schemaId),
        type: type as SchemaItemType,
      });
    this.knownItems = items;
    return items;
  }

  /** The ids of schemas with those that they refer to, as "1 2". */
  private get references(): ReadonlySet<string> {
    const sql = `SELECT SchemaId||' '||ReferenceId FROM ${this.from}.ento_SchemaReference`;
    // The query runs only the first time; afterwards the set is reused.
    this.knownReferences ??= new Set(this.connection.readRows(sql).map(([pair]) => String(pair)));
    return this.knownReferences;
  }
}

function expectSchema(schemaId: number, row: SqliteRow): Expected {
  const [name, alias, major, write, minor, label, description] = row;
  // Columns with 2, 0 and 1 give "2.0.1". The version in the document is brought to the same form
  // below, so "02.00.01" matches as well.
  const version = `${major}.${write}.${minor}`;
  return {
    fullName: String(name),
    schemaId,
    isSound: (document) => {
      // `parseSchema` works on the document that its parser was made with, so the shared parser,
      // made for an empty one, won't do here.
      new JsonParser(document).parseSchema();
      return (
        document.name === name &&
        document.alias === alias &&
        String(document.version).split(".").map(Number).join(".") === version
      );
    },
    listNames: listAttributes,
    createRest: () => ({
      name,
      alias,
      version,
      ...(label !== null && { label }),
      ...(description !== null && { description }),
    }),
  };
}

function nameOf({ schema, name }: ClassModel): string {
  return `${schema.name}.${name}`;
}

/** By which items are found. */
function toKey(fullName: unknown): string | undefined {
  // `undefined` stays `undefined`, so that a missing name can be told from a written one.
  return fullName === undefined ? undefined : String(fullName).replace(":", ".").toLowerCase();
}
