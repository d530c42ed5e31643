import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import { findReferenceColumns, holdsReference, type ReferenceColumn } from "#native/schema/referenceColumns.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

interface Use {
  readonly reference: ReferenceColumn;
  readonly sql: string;
  /** The query for a JSON list of instances. One may be the user of another. */
  readonly manySql: string;
}

/** The scope of codes is searched by the index of codes. */
const codeScopeSql = `SELECT Id FROM fundo_Element INDEXED BY ix_Element_Code
  WHERE CodeSpecId IN (SELECT Id FROM fundo_CodeSpec) AND CodeScopeId=?1 AND CodeValue IS NOT NULL AND Id NOT IN (?1,?2) LIMIT 1`;

const codeScopesSql = `SELECT Id FROM fundo_Element INDEXED BY ix_Element_Code
  WHERE CodeSpecId IN (SELECT Id FROM fundo_CodeSpec) AND CodeScopeId IN (SELECT value FROM json_each(?))
    AND CodeValue IS NOT NULL AND Id<>CodeScopeId LIMIT 1`;

/** Finds out whether an instance is in use by navigation properties of others. Valid until schemas change. */
export class ReferenceFinder {
  private readonly connection: SqliteConnection;
  private readonly uses: readonly Use[];
  private readonly usesByClass = new Map<number, readonly Use[]>();

  constructor(connection: SqliteConnection, schemas: FileSchemas) {
    this.connection = connection;
    this.uses = findReferenceColumns(schemas)
      .filter(({ target }) => !target.isOwner)
      .map((reference) => {
        const { table, column } = reference;
        const select = `SELECT Id FROM ${quote(table)} t WHERE ${holdsReference(reference, "t")}`;
        const manySql = `${select} AND ${quote(column)} IN (SELECT value FROM json_each(?)) AND Id<>${quote(column)} LIMIT 1`;
        if (table === "fundo_Element" && column === "CodeScopeId")
          return { reference, sql: codeScopeSql, manySql: codeScopesSql };
        return { reference, sql: `${select} AND ${quote(column)}=?1 AND Id NOT IN (?1,?2) LIMIT 1`, manySql };
      });
  }

  /**
   * Describes an instance that refers to the given one without belonging to it; `undefined` when there is none.
   * `companion` is another instance that doesn't count.
   */
  findUser(table: string, classId: number, id: bigint, companion = id): string | undefined {
    for (const { reference, sql } of this.findUses(table, classId)) {
      const user = this.connection.readRow(sql, id, companion)?.[0];
      if (typeof user === "bigint") return `${idFromInteger(user)} has it as its "${reference.name}"`;
    }
    return undefined;
  }

  /** Whether anything refers to one of some instances without belonging to it. `ids` is a JSON list. */
  hasUsers(table: string, classIds: readonly number[], ids: string): boolean {
    const uses = new Set(classIds.flatMap((classId) => this.findUses(table, classId)));
    return uses.values().some(({ manySql }) => this.connection.readRow(manySql, ids) !== undefined);
  }

  private findUses(table: string, classId: number): readonly Use[] {
    let uses = this.usesByClass.get(classId);
    if (!uses) {
      uses = this.uses.filter(({ reference: { target } }) => target.table === table && target.classIds.has(classId));
      this.usesByClass.set(classId, uses);
    }
    return uses;
  }
}
