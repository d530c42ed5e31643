import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** Writes again which class derives from which, itself and mixins included. Call this whenever the classes have changed. */
export function rebuildClassHierarchy(connection: SqliteConnection): void {
  connection.write("DELETE FROM ento_cache_ClassHierarchy");
  connection.write(`INSERT INTO ento_cache_ClassHierarchy(ClassId,BaseClassId)
    WITH RECURSIVE line(ClassId,BaseClassId) AS (SELECT Id,Id FROM ento_Class
      UNION SELECT line.ClassId,b.BaseClassId FROM line JOIN ento_ClassBase b ON b.ClassId=line.BaseClassId)
    SELECT ClassId,BaseClassId FROM line`);
}
