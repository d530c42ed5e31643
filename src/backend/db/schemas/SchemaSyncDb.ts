import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

/** The schemas that the copies of one model share. */
export class SchemaSyncDb extends SQLiteDb {
  static readonly operations = [
    "getSchemas",
    "saveSchemas",
    "reserveElements",
  ] as const satisfies readonly (keyof SchemaSyncDb)[];

  static createNewDb(path: string): void {
    const db = new SchemaSyncDb();
    db.createDb(path);
    db.createTable({
      tableName: "schemas",
      columns: "name TEXT NOT NULL PRIMARY KEY COLLATE NOCASE,json TEXT NOT NULL",
    });
    db.closeDb(true);
  }

  getSchemas(): SchemaProps[] {
    return this.withPreparedSqliteStatement("SELECT json FROM schemas ORDER BY name", (statement) => {
      const schemas: SchemaProps[] = [];
      while (statement.nextRow()) schemas.push(JSON.parse(statement.getValueString(0)));
      return schemas;
    });
  }

  /** Adds schemas, and replaces older versions of them. Newer ones that are there stay. */
  saveSchemas(schemas: readonly SchemaProps[]): void {
    for (const schema of findNewSchemas(schemas, this.getSchemas()))
      this.withPreparedSqliteStatement("REPLACE INTO schemas VALUES(?,?)", (statement) => {
        statement.bindValues([schema.name, JSON.stringify(schema)]);
        statement.stepForWrite();
      });
  }

  /** Reserves GUIDs of elements for a copy of the model, and returns those that others have. Then, none is reserved. */
  reserveElements(briefcaseId: number, federationGuids: readonly GuidString[]): GuidString[] {
    const { connection } = this.nativeDb;
    connection.execute(
      "CREATE TABLE IF NOT EXISTS elements(guid TEXT PRIMARY KEY,briefcaseId INT NOT NULL) WITHOUT ROWID",
    );
    const taken = federationGuids.filter((guid) => {
      const [holder] = connection.readRow("SELECT briefcaseId FROM elements WHERE guid=?", guid) ?? [];
      return holder !== undefined && Number(holder) !== briefcaseId;
    });
    if (taken.length === 0)
      for (const guid of federationGuids) connection.write("REPLACE INTO elements VALUES(?,?)", guid, briefcaseId);
    return taken;
  }
}

/** Returns the schemas that others lack, or have in an older version. */
export function findNewSchemas<T extends Pick<SchemaProps, "name" | "version">>(
  schemas: readonly T[],
  others: readonly Pick<SchemaProps, "name" | "version">[],
): T[] {
  const versions = new Map(others.map(({ name, version }) => [name.toLowerCase(), EntoVersion.fromString(version)]));
  return schemas.filter(({ name, version }) => {
    const known = versions.get(name.toLowerCase());
    return !known || EntoVersion.fromString(version).compare(known) > 0;
  });
}
