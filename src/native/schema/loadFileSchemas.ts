import { createHash } from "node:crypto";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { EntoClassModifier } from "#schema/EntoObjects.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import type {
  ClassKind,
  ClassModel,
  ColumnModel,
  FileSchemas,
  PropertyModel,
  SchemaModel,
  Storage,
} from "./FileSchemas.ts";
import { classKinds } from "./SchemaStore.ts";
import { StoredDocuments } from "./StoredDocuments.ts";

/**
 * Reads the schemas of a file, or of one that is attached under an alias. Classes are read at once, and what they hold
 * when it is first asked for: so the result serves as long as the file is open and its schemas stay.
 */
export function loadFileSchemas(connection: SqliteConnection, alias = "main"): FileSchemas {
  return new LoadedSchemas(connection, alias);
}

/** The token that `loadFileSchemas` would give, without loading anything. */
export function readSchemaToken(connection: SqliteConnection, alias = "main"): string {
  const from = quote(alias);
  const hash = createHash("sha1");
  for (const row of connection.readRows(
    `SELECT Id,Name,VersionMajor,VersionWrite,VersionMinor FROM ${from}.ento_Schema ORDER BY Id`,
  ))
    hash.update(row.join());
  // Ids go up with every import: so a schema that went and came back in another form is noticed too.
  const ids = connection.readRow(
    `SELECT (SELECT max(Id) FROM ${from}.ento_Class),(SELECT max(Id) FROM ${from}.ento_Property),
      (SELECT max(Id) FROM ${from}.ento_Item)`,
  );
  return hash.update(String(ids)).digest("hex").slice(0, 16);
}

class LoadedSchemas implements FileSchemas {
  readonly token: string;
  readonly schemas: readonly LoadedSchema[];
  readonly documents: StoredDocuments;
  private readonly schemasByName = new Map<string, LoadedSchema>();
  private readonly classes = new Map<number, LoadedClass>();
  private readonly tableOpeners = new Map<string, LoadedClass[]>();
  private readonly connection: SqliteConnection;
  private readonly from: string;

  constructor(connection: SqliteConnection, alias: string) {
    const from = quote(alias);
    this.connection = connection;
    this.from = from;
    this.token = readSchemaToken(connection, alias);
    this.documents = new StoredDocuments(connection, this, alias);
    const schemasById = new Map<number, LoadedSchema>();
    for (const row of connection.readRows(
      `SELECT Id,Name,Alias,VersionMajor,VersionWrite,VersionMinor FROM ${from}.ento_Schema ORDER BY Id`,
    )) {
      const schema = new LoadedSchema(row);
      schemasById.set(schema.id, schema);
      // Names go before aliases: an alias may be the name of another schema.
      this.schemasByName.set(schema.name.toLowerCase(), schema);
    }
    this.schemas = [...schemasById.values()];
    for (const row of connection.readRows(
      `SELECT Id,SchemaId,Name,Kind,Modifier,DisplayLabel FROM ${from}.ento_Class ORDER BY Id`,
    )) {
      const schema = schemasById.get(Number(row[1]));
      if (!schema) continue;
      const entoClass = new LoadedClass(this, schema, row);
      schema.classes.set(entoClass.name.toLowerCase(), entoClass);
      this.classes.set(entoClass.id, entoClass);
    }
    // What has no classes can't be meant, such as the units: it leaves its alias to others.
    for (const schema of this.schemas) {
      const alias = schema.alias.toLowerCase();
      if (schema.classes.size > 0 && !this.schemasByName.has(alias)) this.schemasByName.set(alias, schema);
    }
    for (const [id, baseId] of connection.readRows(
      `SELECT ClassId,BaseClassId FROM ${from}.ento_ClassBase ORDER BY ClassId,Ordinal`,
    )) {
      const entoClass = this.classes.get(Number(id));
      const base = this.classes.get(Number(baseId));
      if (!entoClass || !base) continue;
      entoClass.bases.push(base);
      base.derived.push(entoClass);
    }
    this.mendBases();
    // Paths that name tables sort before all others.
    for (const row of connection.readRows(
      `SELECT ClassId,TableName,Storage FROM ${from}.ento_Map WHERE Path<'0' ORDER BY ClassId,Path`,
    )) {
      const entoClass = this.classes.get(Number(row[0]));
      if (!entoClass) continue;
      const table = String(row[1]);
      entoClass.openedTables.push(table);
      if (row[2] !== "classId") entoClass.hasClassId = false;
      const openers = this.tableOpeners.get(table);
      if (openers) openers.push(entoClass);
      else this.tableOpeners.set(table, [entoClass]);
    }
  }

  /**
   * Gives classes whose base class is gone, or derives from them, the nearest one that is left: without it, nobody could reach
   * their elements.
   */
  private mendBases(): void {
    for (const entoClass of this.classes.values()) entoClass.breakCircle();
    const orphans = Array.from(this.classes.values()).filter(({ base }) => !base);
    const hierarchy = `${this.from}.ento_cache_ClassHierarchy`;
    const rows = this.connection.readRows(
      `SELECT ClassId,BaseClassId FROM ${hierarchy} h WHERE ClassId<>BaseClassId AND ClassId IN (SELECT value FROM json_each(?))
        ORDER BY (SELECT count(*) FROM ${hierarchy} WHERE ClassId=h.BaseClassId) DESC`,
      JSON.stringify(orphans.map(({ id }) => id)),
    );
    for (const [id, baseId] of rows) {
      const base = this.classes.get(Number(baseId));
      if (base) this.classes.get(Number(id))?.adopt(base);
    }
  }

  readPropertyRows(classId: number): SqliteRow[] {
    return this.connection.readRows(
      `SELECT Id,Name,Kind,TypeName,ExtendedTypeName FROM ${this.from}.ento_Property WHERE ClassId=? ORDER BY Ordinal`,
      classId,
    );
  }

  /** The columns that a class adds to those of its base class, by their paths in lower case. */
  readColumns(classId: number): Map<string, Omit<ColumnModel, "part">> {
    const rows = this.connection.readRows(
      `SELECT lower(Path),TableName,ColumnName,Storage FROM ${this.from}.ento_Map WHERE ClassId=?`,
      classId,
    );
    return new Map(
      rows.map(([path, table, name, storage]) => [
        String(path),
        { table: String(table), name: String(name), storage: storage as Storage },
      ]),
    );
  }

  findClass(schemaNameOrAlias: string, className: string): LoadedClass | undefined {
    return this.schemasByName.get(schemaNameOrAlias.toLowerCase())?.classes.get(className.toLowerCase());
  }

  findClassByFullName(fullName: string): LoadedClass | undefined {
    const separator = fullName.search(/[.:]/);
    return separator < 0 ? undefined : this.findClass(fullName.slice(0, separator), fullName.slice(separator + 1));
  }

  classById(id: number): LoadedClass | undefined {
    return this.classes.get(id);
  }

  /** The tables whose rows all belong to the given classes. */
  tablesWithin(classIds: ReadonlySet<number>): Set<string> {
    const tables = new Set<string>();
    for (const [table, openers] of this.tableOpeners)
      if (openers.every(({ id }) => classIds.has(id))) tables.add(table);
    return tables;
  }
}

class LoadedSchema implements SchemaModel {
  readonly id: number;
  readonly name: string;
  readonly alias: string;
  readonly version: SchemaModel["version"];
  readonly classes = new Map<string, LoadedClass>();

  constructor([id, name, alias, major, write, minor]: SqliteRow) {
    this.id = Number(id);
    this.name = String(name);
    this.alias = String(alias);
    this.version = { major: Number(major), write: Number(write), minor: Number(minor) };
  }
}

class LoadedClass implements ClassModel {
  readonly id: number;
  readonly schema: LoadedSchema;
  readonly name: string;
  readonly kind: ClassKind;
  readonly isAbstract: boolean;
  readonly label?: string;
  readonly bases: LoadedClass[] = [];
  readonly derived: LoadedClass[] = [];
  readonly idColumn = "Id";
  /** The tables that the class brings in itself. */
  readonly openedTables: string[] = [];
  hasClassId = true;
  private readonly file: LoadedSchemas;
  private knownPropertyRows: readonly SqliteRow[] | undefined;
  private knownColumns: ReadonlyMap<string, Omit<ColumnModel, "part">> | undefined;
  private knownProperties: ReadonlyMap<string, PropertyModel> | undefined;
  private knownTables: readonly string[] | undefined;
  private knownDescendants: ReadonlySet<number> | undefined;
  private knownOwnTables: ReadonlySet<string> | undefined;

  constructor(file: LoadedSchemas, schema: LoadedSchema, [id, , name, kind, modifier, label]: SqliteRow) {
    this.file = file;
    this.schema = schema;
    this.id = Number(id);
    this.name = String(name);
    this.kind = classKinds[Number(kind)];
    this.isAbstract = Number(modifier) === EntoClassModifier.Abstract;
    if (label !== null) this.label = String(label);
  }

  /** The class's own properties as `ento_Property` has them. */
  get propertyRows(): readonly SqliteRow[] {
    this.knownPropertyRows ??= this.file.readPropertyRows(this.id);
    return this.knownPropertyRows;
  }

  get classIdColumn(): string | undefined {
    const root = this.root;
    return root.hasClassId && root.openedTables.length > 0 ? "EntoClassId" : undefined;
  }

  private get root(): LoadedClass {
    return this.base?.root ?? this;
  }

  get tables(): readonly string[] {
    // A class and one that it derives from may both have brought in a table, one after the other.
    this.knownTables ??= [...new Set([...(this.base?.tables ?? []), ...this.openedTables])];
    return this.knownTables;
  }

  get descendants(): ReadonlySet<number> {
    if (!this.knownDescendants) {
      const found = new Set<LoadedClass>([this]);
      // A set is walked in the order of insertion, what is added on the way included.
      for (const next of found) for (const derived of next.derived) found.add(derived);
      this.knownDescendants = new Set(Array.from(found, ({ id }) => id));
    }
    return this.knownDescendants;
  }

  get ownTables(): ReadonlySet<string> {
    this.knownOwnTables ??= this.file.tablesWithin(this.descendants);
    return this.knownOwnTables;
  }

  get properties(): ReadonlyMap<string, PropertyModel> {
    this.knownProperties ??= this.collectProperties();
    return this.knownProperties;
  }

  /** The base class proper: mixins come after it, or alone. */
  get base(): LoadedClass | undefined {
    const first = this.bases.at(0);
    return first?.kind === this.kind ? first : undefined;
  }

  private *getLine(): Iterable<LoadedClass> {
    const line = new Set<LoadedClass>();
    for (let next: LoadedClass | undefined = this; next && !line.has(next); next = next.base) {
      line.add(next);
      yield next;
    }
  }

  /** Takes the base class away from all classes that derive from each other in a circle with this one. */
  breakCircle(): void {
    const line = [...this.getLine()];
    if (line.at(-1)?.base !== this) return;
    for (const member of line) {
      const [base] = member.bases.splice(0, 1);
      base.derived.splice(base.derived.indexOf(member), 1);
    }
  }

  /** Makes another class the base class, unless there is one, or that class derives from this one. */
  adopt(base: LoadedClass): void {
    if (this.base || base.kind !== this.kind || [...base.getLine()].includes(this)) return;
    this.bases.unshift(base);
    base.derived.push(this);
  }

  private collectProperties(): Map<string, PropertyModel> {
    const properties = new Map(this.base?.properties);
    const add = (row: SqliteRow, definedBy: LoadedClass) => {
      const name = String(row[1]).toLowerCase();
      const inherited = properties.get(name);
      const property = this.createProperty(row, definedBy, name);
      // What redefines an inherited property shares its columns.
      properties.set(
        name,
        inherited && property.columns.length === 0 ? { ...property, ...columnsOf(inherited) } : property,
      );
    };
    for (const mixin of this.bases)
      if (mixin !== this.base)
        for (const [name, { definedBy }] of mixin.properties) {
          const row = this.file
            .classById(definedBy.id)
            ?.propertyRows.find((own) => String(own[1]).toLowerCase() === name);
          if (row && !properties.has(name)) add(row, this.file.classById(definedBy.id) ?? mixin);
        }
    for (const row of this.propertyRows) add(row, this);
    return properties;
  }

  /** `path` is where the value stands in the instance, in lower case. */
  private createProperty(row: SqliteRow, definedBy: LoadedClass, path: string): PropertyModel {
    const [id, name, kindNumber, typeNameOrNull, extendedTypeName] = row;
    const kind = Number(kindNumber) as PropertyKind;
    const typeName = String(typeNameOrNull ?? "");
    const property = {
      id: Number(id),
      name: String(name),
      kind,
      typeName,
      ...(extendedTypeName !== null && { extendedTypeName: String(extendedTypeName) }),
      definedBy,
    };
    if (kind === PropertyKind.Navigation) {
      const columns = this.findColumns(path, { ".id": "id", ".relentoclassid": "relClassId" });
      const relationship = this.file.findClassByFullName(typeName);
      return { ...property, columns, ...(relationship && { relationship }) };
    }
    if (kind === PropertyKind.Struct || kind === PropertyKind.StructArray) {
      const findMembers = () => this.file.findClassByFullName(typeName)?.membersFor(this, path) ?? [];
      if (kind === PropertyKind.Struct) {
        const members = findMembers();
        return { ...property, members, columns: members.flatMap((member) => member.columns) };
      }
      return {
        ...property,
        columns: this.findColumns(path, { "": "" }),
        // A list may hold structs that have such a list themselves: so one level at a time.
        get members() {
          return findMembers();
        },
      };
    }
    return { ...property, columns: this.findColumns(path, { "": "", ".x": "x", ".y": "y", ".z": "z" }) };
  }

  /** The properties of this struct as those of a value that an instance of `owner` has at `path`. */
  private membersFor(owner: LoadedClass, path: string): PropertyModel[] {
    const inherited = this.base?.membersFor(owner, path) ?? [];
    const own = this.propertyRows.map((row) =>
      owner.createProperty(row, this, `${path}.${String(row[1]).toLowerCase()}`),
    );
    const names = new Set(own.map(({ name }) => name.toLowerCase()));
    return [...inherited.filter(({ name }) => !names.has(name.toLowerCase())), ...own];
  }

  private findColumns(path: string, parts: Readonly<Record<string, ColumnModel["part"]>>): ColumnModel[] {
    this.knownColumns ??= this.file.readColumns(this.id);
    const columns: ColumnModel[] = [];
    for (const suffix in parts) {
      const column = this.knownColumns.get(path + suffix);
      if (column) columns.push({ ...column, part: parts[suffix] });
    }
    return columns;
  }
}

function columnsOf({ columns, members }: PropertyModel): Pick<PropertyModel, "columns" | "members"> {
  return { columns, ...(members && { members }) };
}
