import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type RowOptions, RowReader } from "#native/entosql/RowReader.ts";
import { typeOfProperty, widthOf } from "#native/entosql/Value.ts";
import type { InstanceKey } from "#native/qvf/instances/InstanceRow.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { ClassModel, FileSchemas, PropertyModel } from "#native/schema/FileSchemas.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import type { ChangedRowReader } from "./ChangedRowReader.ts";

/** What a changed row says of its instance, which may have rows in other tables too. */
export interface ChangedPart {
  readonly key: InstanceKey;
  readonly classId: Id64String;
  /** The properties that the change has values for, by their names in records. */
  readonly properties: Readonly<Record<string, unknown>>;
}

interface StoredProperty {
  readonly key: string;
  /** Where the columns are in the table; a fixed relationship has its id instead. */
  readonly sources: readonly (number | bigint)[];
}

/** The properties of a class that lie in one table. */
interface TableLayout {
  readonly entoClass: ClassModel;
  readonly properties: readonly StoredProperty[];
  readonly reader: RowReader;
}

/** Turns changed rows into what they are to the schemas of a file: parts of instances, before and after the change. */
export class ChangedInstances {
  private readonly file: EntoFile;
  private readonly options: RowOptions;
  private readonly isWanted: (property: PropertyModel) => boolean;
  private schemas: FileSchemas | undefined;
  private readonly layouts = new Map<string, TableLayout | undefined>();
  private readonly columnNames = new Map<string, readonly string[]>();

  constructor(file: EntoFile, options: RowOptions, isWanted: (property: PropertyModel) => boolean) {
    this.file = file;
    this.options = options;
    this.isWanted = isWanted;
  }

  /** `undefined` when the row has no such side, or belongs to no instance that the file knows. */
  read(row: ChangedRowReader, side: "old" | "new"): ChangedPart | undefined {
    if (this.schemas !== this.file.schemas) {
      this.schemas = this.file.schemas;
      this.layouts.clear();
      this.columnNames.clear();
    }
    const valueAt = (column: number) => (side === "old" ? row.getOldValue(column) : row.getNewValue(column));
    const id = row.getOldValue(0) ?? row.getNewValue(0);
    const hasSide = Array.from({ length: row.columnCount }, (_, column) => column).some(
      (i) => valueAt(i) !== undefined,
    );
    if (typeof id !== "bigint" || !hasSide) return undefined;
    const layout = this.findLayout(row, id);
    if (!layout) return undefined;
    const values: SqliteValue[] = [];
    const isGiven = layout.properties.map(({ sources }) => {
      const found = sources.map((source) => (typeof source === "bigint" ? source : valueAt(source)));
      const given = found.filter((value, i) => value !== undefined && typeof sources[i] !== "bigint").length;
      // An update has only the coordinates of a point that changed: the others are in the file.
      const isPart = given > 0 && found.includes(undefined);
      values.push(
        ...found.map((value, i) => value ?? (isPart ? this.readStored(row.tableName, id, Number(sources[i])) : null)),
      );
      return given > 0;
    });
    const read = layout.reader.read(values);
    const properties: Record<string, unknown> = {};
    for (const [i, { key }] of layout.properties.entries())
      if (isGiven[i] && read[i] !== null) properties[key] = read[i];
    const { entoClass } = layout;
    const key = { id: idFromInteger(id), classFullName: fullNameOf(entoClass) };
    return { key, classId: idFromInteger(entoClass.id), properties };
  }

  private readStored(table: string, id: bigint, column: number): SqliteValue {
    const name = this.columnsOf(table)[column];
    return this.file.connection.readRow(`SELECT ${quote(name)} FROM ${quote(table)} WHERE Id=?`, id)?.[0] ?? null;
  }

  private columnsOf(table: string): readonly string[] {
    let names = this.columnNames.get(table);
    if (!names) {
      const rows = this.file.connection.readRows("SELECT name FROM pragma_table_info(?) ORDER BY cid", table);
      names = rows.map(([name]) => String(name));
      this.columnNames.set(table, names);
    }
    return names;
  }

  private findLayout(row: ChangedRowReader, id: bigint): TableLayout | undefined {
    const { tableName } = row;
    const classColumn = this.columnsOf(tableName).indexOf("EntoClassId");
    if (classColumn < 0) return undefined;
    const classId =
      row.getNewValue(classColumn) ??
      row.getOldValue(classColumn) ??
      this.readStored(tableName, id, classColumn) ??
      this.findOwner(tableName);
    if (typeof classId !== "bigint") return undefined;
    const key = `${tableName} ${classId}`;
    if (!this.layouts.has(key)) this.layouts.set(key, this.makeLayout(tableName, Number(classId)));
    return this.layouts.get(key);
  }

  /** The class that all instances in a table have in common: of one that was deleted since, a change says no more. */
  private findOwner(table: string): bigint | undefined {
    const classes = this.file.schemas.schemas.flatMap((schema) => [...schema.classes.values()]);
    const stored = classes.filter(({ tables }) => tables.includes(table));
    if (stored.length === 0) return undefined;
    return BigInt(stored.reduce((a, b) => (b.descendants.size > a.descendants.size ? b : a)).id);
  }

  private makeLayout(table: string, classId: number): TableLayout | undefined {
    const entoClass = this.file.schemas.classById(classId);
    if (!entoClass) return undefined;
    const names = this.columnsOf(table);
    const stored = [...entoClass.properties.values()].filter(
      (property) => property.columns.at(0)?.table === table && this.isWanted(property),
    );
    const properties = stored.map((property) => {
      const sources: (number | bigint)[] = property.columns.map(({ name }) => names.indexOf(name));
      // A navigation value has two columns in rows, also where its relationship is always the same.
      const width = widthOf(typeOfProperty(property, ""));
      if (sources.length < width) sources.push(BigInt(property.relationship?.id ?? 0));
      return { key: EntoJsNames.toJsName(property.name), sources };
    });
    const columns = stored.map((property) => ({
      name: property.name,
      value: { type: typeOfProperty(property, ""), columns: [] },
      isAliased: false,
    }));
    const context = { schemasOf: () => this.file.schemas, readInstance: () => null };
    return { entoClass, properties, reader: new RowReader(columns, { useJsName: true, ...this.options }, context) };
  }
}
