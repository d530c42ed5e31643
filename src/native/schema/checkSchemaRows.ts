import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { readAllSchemaProps } from "./readSchemaProps.ts";

/** Each answers with the name of a class that something is wrong with. */
const faults = {
  "has no column for a property": `SELECT c.Name FROM ento_Map m JOIN ento_Class c ON c.Id=m.ClassId WHERE NOT EXISTS
    (SELECT 1 FROM pragma_table_info(m.TableName) t WHERE t.name=m.ColumnName COLLATE NOCASE)`,
  "derives from a class that is gone": `SELECT c.Name FROM ento_ClassBase b JOIN ento_Class c ON c.Id=b.ClassId
    WHERE b.BaseClassId NOT IN (SELECT Id FROM ento_Class)`,
} as const;

/**
 * Throws when the schemas in a file are damaged: nobody could work with their elements then, or import a schema that mends
 * them.
 */
export function checkSchemaRows(connection: SqliteConnection): void {
  readAllSchemaProps(connection);
  for (const [fault, sql] of Object.entries(faults)) {
    const row = connection.readRow(`${sql} LIMIT 1`);
    if (row) throw new CorvaneError(DbResult.QO_SQLITE_CORRUPT, `The class ${row[0]} ${fault}`);
  }
}
