import { Logger } from "#core/logging/Logger.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { EntoClassModifier } from "#schema/EntoObjects.ts";
import { classKinds } from "./SchemaStore.ts";

/** Where the name of the class begins in the full name of the base class of `d`. */
const nameStart = "instr(replace(d.Json->>'baseClass',':','.'),'.')+1";

/** What is missing, and the statement that adds it. Classes that derive from a missing one know its name. */
const restorations = [
  [
    "SELECT DISTINCT SchemaId FROM ento_Class WHERE SchemaId NOT IN (SELECT Id FROM ento_Schema)",
    `WITH known AS (SELECT coalesce((SELECT substr(d.Json->>'baseClass',1,${nameStart}-2) FROM ento_Class c
        JOIN ento_ClassBase b ON b.BaseClassId=c.Id AND b.Ordinal=0 JOIN ento_Class d ON d.Id=b.ClassId AND json_valid(d.Json)
        WHERE c.SchemaId=?1 LIMIT 1),'Schema'||?1) AS Name)
      INSERT OR IGNORE INTO ento_Schema(Id,Name,Alias,VersionMajor,VersionWrite,VersionMinor,Json)
        SELECT ?1,Name,Name,1,0,0,'{}' FROM known`,
  ],
  [
    `SELECT ClassId FROM (SELECT ClassId FROM ento_ClassBase UNION SELECT BaseClassId FROM ento_ClassBase WHERE Ordinal=0)
      WHERE ClassId NOT IN (SELECT Id FROM ento_Class)`,
    // Ids go up from schema to schema: the class before it is in the same one, unless it was the first there.
    `INSERT OR IGNORE INTO ento_Class(Id,SchemaId,Name,Kind,Modifier,Json)
      SELECT ?1,(SELECT SchemaId FROM ento_Class WHERE Id<?1 ORDER BY Id DESC LIMIT 1),
        coalesce((SELECT substr(d.Json->>'baseClass',${nameStart}) FROM ento_ClassBase b
          JOIN ento_Class d ON d.Id=b.ClassId AND json_valid(d.Json) WHERE b.BaseClassId=?1 AND b.Ordinal=0 LIMIT 1),'Class'||?1),
        coalesce((SELECT c.Kind FROM ento_ClassBase b JOIN ento_Class c ON c.Id=b.BaseClassId
          WHERE b.ClassId=?1 ORDER BY b.Ordinal LIMIT 1),
          (SELECT d.Kind FROM ento_ClassBase b JOIN ento_Class d ON d.Id=b.ClassId WHERE b.BaseClassId=?1 AND b.Ordinal=0 LIMIT 1),
          ${classKinds.indexOf("Entity")}),${EntoClassModifier.None},'{}'`,
  ],
] as const;

/**
 * Adds rows for schemas and classes that a file has lost while others refer to them: without them, nobody could reach their
 * elements. The rows count as damaged, so all that is left of them is used. Call this while no changes are recorded:
 * other copies of the model have the true rows.
 */
export function restoreLostRows(connection: SqliteConnection): void {
  for (const [findLost, restore] of restorations)
    for (const [id] of connection.readRows(findLost)) {
      connection.writeLocal(restore, id);
      Logger.logWarning("VarnixNative.Schemas", `${connection.path} has lost the schema entry with the id ${id}`);
    }
}
