import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { EntoDb } from "#backend/sqlite/entosql/EntoDb.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** What the tables of a file say of its classes. */
export class EntoDbMap {
  private readonly db: VarnixDb | EntoDb;

  constructor(db: VarnixDb | EntoDb) {
    this.db = db;
  }

  /** Returns the ids of a class and of all that derive from it. Its schema goes by its name or its alias. */
  getAllDerivedClasses(classFullName: string): Id64String[] {
    const [schemaNameOrAlias, className] = classFullName.split(classFullName.includes(".") ? "." : ":");
    const sql = `SELECT format('0x%x',h.ClassId) FROM ento_cache_ClassHierarchy h JOIN ento_Class c ON c.Id=h.BaseClassId
      JOIN ento_Schema s ON s.Id=c.SchemaId WHERE ?1 IN (s.Alias,s.Name) AND c.Name=?2`;
    return this.db.withPreparedSqliteStatement(sql, (statement) => {
      statement.bindValues([schemaNameOrAlias, className ?? ""]);
      const ids: Id64String[] = [];
      while (statement.nextRow()) ids.push(statement.getValueString(0));
      return ids;
    });
  }
}
