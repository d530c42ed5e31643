/*
 * Removes schemas from a file in two passes. The first finds every named schema, looks for reasons
 * to refuse and gathers the tables of the classes; the second deletes rows and then tables. As all
 * refusals are thrown before writing starts, a bad name at the end of the list leaves the earlier
 * schemas whole.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { modelSchemas } from "#native/builtin/builtInSchemas.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { rebuildClassHierarchy } from "./classHierarchy.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { removeClass } from "./SchemaStore.ts";

/**
 * Removes schemas with their tables. Those that every file has, that others refer to or that have instances are
 * refused, and nothing changes then.
 */
export function dropSchemas(connection: SqliteConnection, names: readonly string[]): void {
  if (names.length === 0) return;
  const schemas = loadFileSchemas(connection);
  const dropped = names.map((name) => {
    const schema = schemas.schemas.find((found) => found.name.toLowerCase() === name.toLowerCase());
    if (!schema) throw new CorvaneError(VarnixStatus.NotFound, `There is no schema ${name}`);
    return schema;
  });
  const tables = new Set<string>();
  for (const schema of dropped) {
    if (modelSchemas.some(({ name }) => name === schema.name)) refuse(schema.name, "every file needs it");
    // A referring schema is no obstacle when it is dropped in the same call: if B refers to A,
    // dropping A alone is refused, but dropping both works in either order.
    for (const [id, name] of connection.readRows(
      "SELECT s.Id,s.Name FROM ento_SchemaReference r JOIN ento_Schema s ON s.Id=r.SchemaId WHERE r.ReferenceId=?",
      schema.id,
    ))
      if (!dropped.some((other) => other.id === Number(id))) refuse(schema.name, `${name} refers to it`);
    for (const { id, name, tables: own } of schema.classes.values()) {
      // A class without tables can have no instances, and there would be no first table to query.
      if (own.length === 0) continue;
      if (connection.readRow(`SELECT 1 FROM ${quote(own[0])} WHERE EntoClassId=? LIMIT 1`, id))
        refuse(schema.name, `${name} has instances`);
      for (const table of own) tables.add(table);
    }
  }
  connection.startWriting();
  for (const schema of dropped) {
    for (const { id } of schema.classes.values()) removeClass(connection, id);
    connection.write("DELETE FROM ento_Item WHERE SchemaId=?", schema.id);
    connection.write("DELETE FROM ento_CustomAttribute WHERE ContainerType=1 AND ContainerId=?", schema.id);
    connection.write("DELETE FROM ento_SchemaReference WHERE SchemaId=?", schema.id);
    connection.write("DELETE FROM ento_Schema WHERE Id=?", schema.id);
  }
  rebuildClassHierarchy(connection);
  for (const table of tables) {
    // Classes of several schemas can share a table, so it goes only when no mapping names it any
    // more. This must come after the classes are removed.
    if (connection.readRow("SELECT 1 FROM ento_Map WHERE TableName=? LIMIT 1", table)) continue;
    // SQLite refuses to drop a table while a statement of the same connection is still reading.
    connection.clearStatements();
    connection.execute(`DROP TABLE ${quote(table)}`);
  }
}

function refuse(name: string, reason: string): never {
  throw new CorvaneError(VarnixStatus.BadRequest, `The schema ${name} can't be dropped: ${reason}`);
}
