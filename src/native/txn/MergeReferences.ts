import { DbOpcode } from "#core/database/DbOpcode.ts";
import { type ChangedTable, ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { partTable } from "#native/qvf/instances/placementColumns.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import { findReferenceColumns } from "#native/schema/referenceColumns.ts";
import { quote } from "#native/sqlite/quote.ts";

/** Names an instance by its root table and id: "fundo_Element 5". */
export type InstanceName = string;

interface Reference {
  /** The place of the column in the rows of a changeset. */
  readonly index: number;
  readonly column: string;
  /** The root table of what the column refers to. */
  readonly targetTable: string;
  /** The classes that have this reference, where others use the same column for another one. */
  readonly classIds: ReadonlySet<number> | undefined;
}

interface TrackedTable {
  /** `undefined` for tables that hold no instances. */
  readonly rootTable: string | undefined;
  readonly references: readonly Reference[];
}

/** A row that needs an instance as long as it has that value. */
interface Claim {
  readonly table: string;
  readonly id: bigint;
  readonly column: string;
  readonly value: bigint;
}

/** Rows in these tables are deleted with the element that they belong to, and never keep it from being deleted. */
const belongings = new Set(["fundo_ElementAspect", "fundo_ElementLink"]);

/**
 * Finds references between two histories that are merged: local changes that refer to what others have deleted, and
 * others' changes that refer to what local transactions delete. Each history is sound by itself, so only the instances
 * that one of the two deletes have to be looked at.
 */
export class MergeReferences {
  private readonly file: EntoFile;
  private schemas: FileSchemas | undefined;
  private readonly tables = new Map<string, TrackedTable>();
  private readonly rootTables = new Map<string, string>();
  private readonly columns = new Map<string, Omit<Reference, "index">[]>();
  /** What others have deleted, and what is lost. */
  private readonly gone = new Set<InstanceName>();
  /** What local transactions could not insert. */
  private readonly lost = new Set<InstanceName>();
  /** What local transactions delete. */
  private readonly unwanted = new Set<InstanceName>();
  /** Keyed by what they need, then by their own row and column. */
  private readonly claims = new Map<InstanceName, Map<string, Claim>>();
  /** Whether others have inserted or changed elements in a way that concerns parents, models or aspects. */
  hasForeignStructure = false;
  /** The models whose geometry others have changed. */
  readonly foreignGeometry = new Set<bigint>();
  /** The definitions that others have changed, geometry parts among them. */
  readonly foreignDefinitions = new Set<bigint>();
  /** The elements that others have changed as their locks allow. */
  readonly foreignElements = new Set<bigint>();

  constructor(file: EntoFile) {
    this.file = file;
  }

  /** The instance that a changed row is a part of. For rows of other tables, this is the row itself. */
  nameOf(cursor: ChangesetCursor): InstanceName {
    const { rootTable } = this.findTable(cursor.table);
    return rootTable === undefined ? `${cursor.table.name} ${cursor.key}` : `${rootTable} ${cursor.keyValue(0)}`;
  }

  isRootRow({ table }: ChangesetCursor): boolean {
    return this.findTable(table).rootTable === table.name;
  }

  /** Call this for the changes of every local transaction, before `noteForeign`. */
  noteLocal(changes: Uint8Array): void {
    const cursor = new ChangesetCursor(changes);
    while (cursor.next())
      if (cursor.opcode === DbOpcode.Delete && this.isRootRow(cursor)) this.unwanted.add(this.nameOf(cursor));
  }

  /** Call this for each changeset of others, once it has been applied. */
  noteForeign(changes: Uint8Array): void {
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      const { opcode, table } = cursor;
      if (opcode !== DbOpcode.Delete) {
        this.addClaims(cursor, (column) => cursor.newValue(column));
        this.hasForeignStructure ||= table.name === "fundo_Element" || table.name === "fundo_ElementAspect";
        if (changesGeometry(cursor)) this.foreignGeometry.add(cursor.keyValue(0) as bigint);
        if (changesDefinition(cursor)) this.foreignDefinitions.add(cursor.keyValue(0) as bigint);
      }
      if (opcode === DbOpcode.Update || !this.isRootRow(cursor)) continue;
      if (opcode === DbOpcode.Delete) this.gone.add(this.nameOf(cursor));
      else this.gone.delete(this.nameOf(cursor));
    }
  }

  /**
   * Call this for local transactions that have come back in a changeset, once it has been applied. It may lack what
   * they have inserted: a later transaction in it can have deleted that again, and may have been undone here since.
   */
  noteArrived(changes: Uint8Array): void {
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      if (cursor.opcode !== DbOpcode.Insert || !this.isRootRow(cursor)) continue;
      const name = this.nameOf(cursor);
      if (!this.isThere(name)) this.gone.add(name);
    }
  }

  /** Call this for each row of a local transaction that is left out. */
  noteLeftOut(cursor: ChangesetCursor, isCategory: (classId: number) => boolean): void {
    if (cursor.opcode === DbOpcode.Insert) {
      if (!this.isRootRow(cursor)) return;
      this.gone.add(this.nameOf(cursor));
      this.lost.add(this.nameOf(cursor));
      return;
    }
    this.addClaims(cursor, (column) => cursor.oldValue(column));
    if (cursor.table.name !== "fundo_Element" || cursor.opcode !== DbOpcode.Delete) return;
    // A category that stays needs its default sub-category.
    const id = cursor.keyValue(0) as bigint;
    if (isCategory(Number(cursor.oldValue(1))))
      this.addClaim(`fundo_Element ${id + 1n}`, { table: "fundo_Element", id, column: "Id", value: id });
  }

  private addClaims(cursor: ChangesetCursor, read: (column: number) => unknown): void {
    if (this.unwanted.size === 0) return;
    const { table } = cursor;
    for (const reference of this.findTable(table).references) {
      const value = reference.index < table.columnCount ? read(reference.index) : undefined;
      if (typeof value !== "bigint" || !this.holds(cursor, reference)) continue;
      const id = cursor.keyValue(0) as bigint;
      this.addClaim(`${reference.targetTable} ${value}`, { table: table.name, id, column: reference.column, value });
    }
  }

  private addClaim(target: InstanceName, claim: Claim): void {
    if (!this.unwanted.has(target)) return;
    const claims = this.claims.get(target) ?? new Map<string, Claim>();
    claims.set(`${claim.table} ${claim.id} ${claim.column}`, claim);
    this.claims.set(target, claims);
  }

  /** How many instances are gone. */
  get goneCount(): number {
    return this.gone.size;
  }

  /** Whether an instance is one that a local transaction could not insert. */
  isLost(name: InstanceName): boolean {
    return this.lost.has(name);
  }

  /** Whether a local change makes its row refer to something that is gone. */
  refersToGone(cursor: ChangesetCursor): boolean {
    if (this.gone.size === 0 || cursor.opcode === DbOpcode.Delete) return false;
    for (const reference of this.findTable(cursor.table).references) {
      const value = reference.index < cursor.table.columnCount ? cursor.newValue(reference.index) : undefined;
      if (typeof value === "bigint" && this.gone.has(`${reference.targetTable} ${value}`))
        if (this.holds(cursor, reference)) return true;
    }
    return false;
  }

  /**
   * What is deleted though rows in the file still refer to it. `isOwned` says that all of these belong to it, and can
   * be deleted too.
   */
  findMissing(): { readonly name: InstanceName; readonly isOwned: boolean }[] {
    const missing: { name: InstanceName; isOwned: boolean }[] = [];
    for (const [name, claims] of this.claims) {
      if (this.isThere(name)) continue;
      const valid = [...claims.values()].filter(({ table, id, column, value }) => {
        const sql = `SELECT 1 FROM ${quote(table)} WHERE Id=? AND ${quote(column)}=?`;
        return this.file.connection.readRow(sql, id, value) !== undefined;
      });
      if (valid.length > 0) missing.push({ name, isOwned: valid.every(({ table }) => belongings.has(table)) });
    }
    return missing;
  }

  private isThere(name: InstanceName): boolean {
    const [table, id] = name.split(" ");
    return this.file.connection.readRow(`SELECT 1 FROM ${quote(table)} WHERE Id=?`, BigInt(id)) !== undefined;
  }

  /** Whether the value that a row has in the column of a reference is one. */
  private holds(cursor: ChangesetCursor, { classIds, column }: Reference): boolean {
    const { table } = cursor;
    // The scope that is stored with an element without a code value counts for nothing.
    if (column === "CodeScopeId" && cursor.newValue(codeValueIndex) === null) return false;
    if (!classIds) return true;
    const sql = `SELECT EntoClassId FROM ${quote(table.name)} WHERE Id=?`;
    const classId =
      cursor.newValue(1) ?? cursor.oldValue(1) ?? this.file.connection.readRow(sql, cursor.keyValue(0))?.[0];
    return classIds.has(Number(classId));
  }

  private findTable({ name }: ChangedTable): TrackedTable {
    if (this.schemas !== this.file.schemas) this.readSchemas();
    let table = this.tables.get(name);
    if (!table) {
      const names = this.file.connection.readRows("SELECT name FROM pragma_table_info(?) ORDER BY cid", name);
      const references = (this.columns.get(name) ?? []).map((reference) => ({
        ...reference,
        index: names.findIndex(([column]) => column === reference.column),
      }));
      table = { rootTable: this.rootTables.get(name), references };
      this.tables.set(name, table);
    }
    return table;
  }

  /** Changesets may bring new schemas during the merge. */
  private readSchemas(): void {
    const { schemas } = this.file;
    this.schemas = schemas;
    this.tables.clear();
    this.columns.clear();
    this.rootTables.clear();
    const element = { targetTable: "fundo_Element", classIds: undefined };
    this.columns.set("fundo_ElementLink", [
      { ...element, column: "SourceId" },
      { ...element, column: "TargetId" },
    ]);
    for (const { table, column, target, classIds, isShared } of findReferenceColumns(schemas)) {
      const references = this.columns.get(table) ?? [];
      references.push({ column, targetTable: target.table, classIds: isShared ? classIds : undefined });
      this.columns.set(table, references);
    }
    for (const { classes } of schemas.schemas)
      for (const { tables } of classes.values())
        for (const table of tables) if (!table.startsWith("ento_")) this.rootTables.set(table, tables[0]);
    this.rootTables.set("fundo_Geometry", "fundo_Element");
  }
}

/** The place of `CodeValue` in `fundo_Element`. */
const codeValueIndex = 7;
/** The place of `GeometryGuid` in `fundo_Model`. */
const geometryGuidIndex = 9;

/** Whether a changed row says that a model has another geometry now. */
export function changesGeometry(cursor: ChangesetCursor): boolean {
  return cursor.table.name === "fundo_Model" && cursor.newValue(geometryGuidIndex) !== undefined;
}

/** Whether the row of a definition is changed, as it is when a geometry part gets another size. */
export function changesDefinition({ table, opcode }: ChangesetCursor): boolean {
  return table.name === partTable && opcode === DbOpcode.Update;
}
