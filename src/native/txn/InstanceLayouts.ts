import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { ClassModel, ColumnModel, FileSchemas, PropertyModel, Storage } from "#native/schema/FileSchemas.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";

/** A column that holds a value of an instance. */
export interface ValuePlace {
  /** Where the value stands in the instance: "Origin.X". */
  readonly path: string;
  readonly table: string;
  /** The place of the column in the table. */
  readonly column: number;
  readonly storage: Storage;
}

export interface InstanceTable {
  readonly columnCount: number;
  readonly idColumn: number;
  /** Negative for a table that holds no instances. */
  readonly classIdColumn: number;
}

/** Where the instances of a class have their values. */
export interface InstanceLayout {
  /** Keyed by path in lower case. */
  readonly places: ReadonlyMap<string, ValuePlace>;
  /** Keyed by table, then by column. */
  readonly columns: ReadonlyMap<string, readonly (ValuePlace | undefined)[]>;
}

const partNames: Readonly<Record<ColumnModel["part"], string>> = {
  "": "",
  x: ".X",
  y: ".Y",
  z: ".Z",
  id: ".Id",
  relClassId: ".RelEntoClassId",
};

/** Finds the columns of values by names that don't depend on the file, with the schemas that it has at the time. */
export class InstanceLayouts {
  private readonly file: EntoFile;
  private schemas: FileSchemas | undefined;
  private readonly layouts = new Map<number, InstanceLayout>();
  private readonly columns = new Map<string, readonly { readonly name: string; readonly type: string }[]>();

  constructor(file: EntoFile) {
    this.file = file;
  }

  /** `undefined` when there is no such table. */
  findTable(name: string): InstanceTable | undefined {
    const names = this.columnsOf(name).map((column) => column.name);
    if (names.length === 0) return undefined;
    return { columnCount: names.length, idColumn: names.indexOf("Id"), classIdColumn: names.indexOf("EntoClassId") };
  }

  layoutOf(entoClass: ClassModel): InstanceLayout {
    this.lookForNewSchemas();
    let layout = this.layouts.get(entoClass.id);
    if (!layout) {
      layout = this.makeLayout(entoClass);
      this.layouts.set(entoClass.id, layout);
    }
    return layout;
  }

  private lookForNewSchemas(): void {
    if (this.schemas === this.file.schemas) return;
    this.schemas = this.file.schemas;
    this.layouts.clear();
    this.columns.clear();
  }

  private columnsOf(table: string): readonly { readonly name: string; readonly type: string }[] {
    this.lookForNewSchemas();
    let columns = this.columns.get(table);
    if (!columns) {
      const rows = this.file.connection.readRows("SELECT name,type FROM pragma_table_info(?) ORDER BY cid", table);
      columns = rows.map(([name, type]) => ({ name: String(name), type: String(type) }));
      this.columns.set(table, columns);
    }
    return columns;
  }

  private makeLayout(entoClass: ClassModel): InstanceLayout {
    const columns = new Map<string, (ValuePlace | undefined)[]>();
    const add = (path: string, table: string, column: number, storage: Storage) => {
      const places = columns.get(table) ?? [];
      columns.set(table, places);
      places[column] ??= { path, table, column, storage };
    };
    const addProperties = (properties: Iterable<PropertyModel>, prefix: string) => {
      for (const { name, kind, members, columns: own } of properties) {
        if (kind === PropertyKind.Struct) addProperties(members ?? [], `${prefix}${name}.`);
        else
          for (const { table, name: columnName, storage, part } of own) {
            const column = this.columnsOf(table).findIndex((other) => other.name === columnName);
            if (column >= 0) add(prefix + name + partNames[part], table, column, storage);
          }
      }
    };
    addProperties(entoClass.properties.values(), "");
    // Some columns repeat what others say, so that queries needn't look there.
    for (const table of new Set([...entoClass.tables, ...columns.keys()]))
      for (const [column, { name, type }] of this.columnsOf(table).entries())
        if (name !== "Id" && name !== "EntoClassId")
          add(`${table}.${name}`, table, column, type === "INT" ? "integer" : type === "REAL" ? "double" : "string");
    const places = new Map<string, ValuePlace>();
    for (const place of [...columns.values()].flat()) if (place) places.set(place.path.toLowerCase(), place);
    return { places, columns };
  }
}
