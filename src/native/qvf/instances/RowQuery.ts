/*
 * Builds one SELECT per class up front and runs it by id to turn a stored record into a plain row
 * object. The constructor fixes the SQL text, the member names and the reader together, and `read`
 * relies on all three following the same column order. Values that belong together, such as an
 * origin and its angles, are gathered aside and joined into one member at the end. Geometry takes
 * a second query, made only when the caller wants it.
 */
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { ClassSource } from "#native/entosql/ClassSource.ts";
import { RowReader } from "#native/entosql/RowReader.ts";
import type { SelectedColumn } from "#native/entosql/SelectTranslator.ts";
import { joinSql, writeSql } from "#native/entosql/Sql.ts";
import { unpackGeometry } from "#native/geometry/geometryStream.ts";
import type { ClassModel, FileSchemas } from "#native/schema/FileSchemas.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import { isGeometryPart, partTable } from "./placementColumns.ts";

type WritableRow = Record<string, unknown>;

/** Reads instances of one class as rows. */
export class RowQuery {
  private readonly connection: SqliteConnection;
  private readonly fullName: string;
  private readonly sql: string;
  private readonly keys: readonly string[];
  private readonly reader: RowReader;
  private readonly composer: Composer | undefined;

  constructor(connection: SqliteConnection, schemas: FileSchemas, entoClass: ClassModel) {
    this.connection = connection;
    this.fullName = fullNameOf(entoClass);
    const source = new ClassSource(entoClass, { alias: undefined, sqlAlias: "i", space: "", isOnly: true });
    // Comparing with NULL is never true in SQL, so a class without this column finds no row
    // instead of failing.
    const id = source.find(["EntoInstanceId"])?.columns ?? "NULL";
    const columns: SelectedColumn[] = [];
    for (const { name, columns: stored } of entoClass.properties.values()) {
      // Geometry lies apart, and is read on demand.
      const value = stored.at(0)?.table === "fundo_Geometry" ? undefined : source.find([name]);
      // Properties that the source can't find are left out here, before `keys` and the reader are
      // made from the same list, so their positions still agree.
      if (value) columns.push({ name, value, isAliased: false });
    }
    // A select list can't be empty: with the constant, a class without readable columns still
    // yields a row that proves the instance exists.
    const list = columns.length > 0 ? columns.flatMap(({ value }) => value.columns) : ["1"];
    const filter = () => source.filter() ?? "1";
    this.sql = writeSql([
      ["SELECT ", joinSql(list, ",")],
      [" FROM ", () => source.from(), " WHERE ", id, "=", { key: "1", expects: "id" }, " AND ", filter],
    ]).text;
    this.keys = columns.map(({ name }) => EntoJsNames.toJsName(name));
    const context = { schemasOf: () => schemas, readInstance: () => null };
    this.reader = new RowReader(columns, { useJsName: true }, context);
    // The first match wins. For "bbox" the table alone doesn't decide, and the class has to be a
    // geometry part as well.
    this.composer = composers.find(
      ({ key, table }) => entoClass.tables.includes(table) && (key !== "bbox" || isGeometryPart(entoClass)),
    );
  }

  read(id: bigint, wantGeometry: boolean): InstanceRow | undefined {
    const found = this.connection.readRow(this.sql, id);
    if (!found) return undefined;
    const row: WritableRow = { classFullName: this.fullName, id: idFromInteger(id) };
    const values = this.reader.read(found);
    const { keys, composer } = this;
    const parts: WritableRow = {};
    for (let i = 0; i < values.length; i++) {
      // A stored null becomes a missing member, so a caller sees `undefined` and not `null`.
      if (values[i] === null) continue;
      if (composer?.parts.has(keys[i])) parts[keys[i]] = values[i];
      else row[keys[i]] = values[i];
    }
    if (typeof row.jsonProperties === "string") row.jsonProperties = parseProperties(row.jsonProperties);
    const composed = composer?.compose(parts);
    // Without an origin there is no placement at all: box corners or angles stored alone are then
    // dropped from the row.
    if (composer && composed !== undefined) row[composer.key] = composed;
    if (wantGeometry) {
      const geometry = this.connection.readRow("SELECT Stream FROM fundo_Geometry WHERE Id=?", id)?.[0];
      // Runs last, so members unpacked from the stream replace those of the same name. No row or a
      // null stream adds nothing.
      if (geometry instanceof Uint8Array) Object.assign(row, unpackGeometry(geometry));
    }
    return row;
  }
}

/** Broken text must not keep an element from being read, nor be lost when it is written again. */
function parseProperties(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return json;
  }
}

/** Puts columns together that rows have as one member, for the classes with a row in a table. */
interface Composer {
  readonly table: string;
  readonly key: string;
  readonly parts: ReadonlySet<string>;
  readonly compose: (parts: WritableRow) => unknown;
}

const composers: readonly Composer[] = [
  {
    table: "fundo_GeometricElement3d",
    key: "placement",
    parts: new Set(["origin", "yaw", "pitch", "roll", "boxLow", "boxHigh"]),
    // The rest pattern leaves just the two box corners, since `parts` never holds a name outside
    // the set above. An angle that was null is `undefined` here.
    compose: ({ origin, yaw, pitch, roll, ...box }) =>
      origin && { origin, angles: { yaw, pitch, roll }, ...withBox(box) },
  },
  {
    table: "fundo_GeometricElement2d",
    key: "placement",
    parts: new Set(["origin", "rotation", "boxLow", "boxHigh"]),
    compose: ({ origin, rotation, ...box }) => origin && { origin, angle: rotation, ...withBox(box) },
  },
  {
    table: partTable,
    key: "bbox",
    parts: new Set(["boxLow", "boxHigh"]),
    compose: (box) => withBox(box)?.bbox,
  },
];

/**
 * Half a box counts as none: both corners are needed. Spreading the `undefined` result adds no
 * member.
 */
function withBox({ boxLow: low, boxHigh: high }: WritableRow): { readonly bbox: object } | undefined {
  return low && high ? { bbox: { low, high } } : undefined;
}
