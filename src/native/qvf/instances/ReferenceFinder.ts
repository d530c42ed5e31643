import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import { findReferenceColumns, holdsReference, type ReferenceColumn } from "#native/schema/referenceColumns.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

interface Use {
  readonly reference: ReferenceColumn;
  readonly sql: string;
}

/** The scope of codes is searched by the index of codes. */
const codeScopeSql = `SELECT Id FROM fundo_Element INDEXED BY ix_Element_Code
  WHERE CodeSpecId IN (SELECT Id FROM fundo_CodeSpec) AND CodeScopeId=?1 AND CodeValue IS NOT NULL AND Id NOT IN (?1,?2) LIMIT 1`;

/** Finds out whether an instance is in use by navigation properties of others. Valid until schemas change. */
export class ReferenceFinder {
  private readonly connection: SqliteConnection;
  private readonly uses: readonly Use[];
  private readonly usesByClass = new Map<number, readonly Use[]>();

  constructor(connection: SqliteConnection, schemas: FileSchemas) {
    this.connection = connection;
    this.uses = findReferenceColumns(connection, schemas)
      .filter(({ target }) => !target.isOwner)
      .map((reference) => {
        const { table, column } = reference;
        if (table === "fundo_Element" && column === "CodeScopeId") return { reference, sql: codeScopeSql };
        const isUse = `${quote(column)}=?1 AND Id NOT IN (?1,?2) AND ${holdsReference(reference, "t")}`;
        return { reference, sql: `SELECT Id FROM ${quote(table)} t WHERE ${isUse} LIMIT 1` };
      });
  }

  /**
   * Describes an instance that refers to the given one without belonging to it; `undefined` when there is none.
   * `companion` is another instance that doesn't count.
   */
  findUser(table: string, classId: number, id: bigint, companion = id): string | undefined {
    let uses = this.usesByClass.get(classId);
    if (!uses) {
      uses = this.uses.filter(({ reference: { target } }) => target.table === table && target.classIds.has(classId));
      this.usesByClass.set(classId, uses);
    }
    for (const { reference, sql } of uses) {
      const user = this.connection.readRow(sql, id, companion)?.[0];
      if (typeof user === "bigint") return `${idFromInteger(user)} has it as its "${reference.name}"`;
    }
    return undefined;
  }
}
