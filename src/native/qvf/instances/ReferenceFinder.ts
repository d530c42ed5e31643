import { idFromInteger } from "#native/ids.ts";
import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { findNavigationTarget, type NavigationTarget } from "./navigationTargets.ts";

interface Use {
  readonly target: NavigationTarget;
  /** The property that refers, as people know it: "Category". */
  readonly name: string;
  readonly sql: string;
}

/** The scope of codes is searched by the index of codes. */
const codeScopeSql = `SELECT Id FROM fundo_Element INDEXED BY ix_Element_Code
  WHERE CodeSpecId IN (SELECT Id FROM fundo_CodeSpec) AND CodeScopeId=?1 AND CodeValue IS NOT NULL AND Id NOT IN (?1,?2) LIMIT 1`;

/** Knows by which navigation properties an instance may be in use, and looks them up. Serves as long as schemas stay. */
export class ReferenceFinder {
  private readonly connection: SqliteConnection;
  private readonly uses: readonly Use[];
  private readonly usesByClass = new Map<number, readonly Use[]>();

  constructor(connection: SqliteConnection, schemas: FileSchemas) {
    this.connection = connection;
    const uses: Use[] = [];
    for (const schema of schemas.schemas)
      for (const entoClass of schema.classes.values()) {
        if (entoClass.kind !== "Entity" || entoClass.tables.length === 0) continue;
        for (const property of entoClass.properties.values()) {
          const column = property.columns.at(0);
          if (property.kind !== PropertyKind.Navigation || property.definedBy !== entoClass || !column) continue;
          const target = findNavigationTarget(connection, schemas, property);
          if (!target || target.isOwner) continue;
          const isScope = column.table === "fundo_Element" && column.name === "CodeScopeId";
          const general = `SELECT Id FROM ${quote(column.table)} WHERE ${quote(column.name)}=?1 AND Id NOT IN (?1,?2) LIMIT 1`;
          uses.push({ target, name: property.name, sql: isScope ? codeScopeSql : general });
        }
      }
    this.uses = uses;
  }

  /**
   * Something that refers to an instance without belonging to it, in words; nothing when it is free. `companion` is
   * another instance that doesn't count.
   */
  findUser(table: string, classId: number, id: bigint, companion = id): string | undefined {
    let uses = this.usesByClass.get(classId);
    if (!uses) {
      uses = this.uses.filter(({ target }) => target.table === table && target.classIds.has(classId));
      this.usesByClass.set(classId, uses);
    }
    for (const { name, sql } of uses) {
      const user = this.connection.readRow(sql, id, companion)?.[0];
      if (typeof user === "bigint") return `${idFromInteger(user)} has it as its "${name}"`;
    }
    return undefined;
  }
}
