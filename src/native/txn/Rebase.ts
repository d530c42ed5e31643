import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { ConflictRules } from "#native/changeset/ChangeApplier.ts";
import type { ChangesetConflict } from "#native/changeset/ChangesetConflict.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { joinChangesets } from "#native/changeset/joinChangesets.ts";
import { selectTables } from "#native/changeset/selectTables.ts";
import { deleteBelongings } from "#native/qvf/instances/Elements.ts";
import { renewPartUsers } from "#native/qvf/instances/geometryBoxes.ts";
import type { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { Models } from "#native/qvf/instances/Models.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { findLockedElement } from "./findNeededLocks.ts";
import { importAgain } from "./importAgain.ts";
import { changesDefinition, changesGeometry, type InstanceName, type MergeReferences } from "./MergeReferences.ts";
import { findDuplicateAspects, findParentCycles, moveChildrenToParents } from "./mergedStructure.ts";
import { findMissingTableChanges, makeChanges, takeChangesBack } from "./replayChanges.ts";
import type { TxnArchive } from "./TxnArchive.ts";
import type { TxnChanges, TxnProps } from "./TxnStore.ts";
import type { Txns } from "./Txns.ts";
import type { UnkeptChange } from "./UnkeptChange.ts";
import { isDriven, updateDrivenElements } from "./updateDrivenElements.ts";
import { writeInstancePatches } from "./writeInstancePatches.ts";

/** The changes of one or more transactions as they have to be made. */
type WantedChanges = TxnChanges & Pick<TxnProps, "type">;

/**
 * Makes local transactions again on top of what a merge has brought. The changes of an instance, which may span several
 * tables, are made as a whole or left out as a whole, and nothing in the file refers to what is gone.
 */
export class Rebase {
  private readonly file: EntoFile;
  private readonly txns: Txns;
  private readonly instances: InstanceStore;
  private readonly references: MergeReferences;
  /** The transactions that still have to be made, in order. */
  private readonly waiting: TxnProps[];
  private readonly unkept: UnkeptChange[] = [];
  private readonly archive: TxnArchive | undefined;
  /** The instances whose changes by the current transaction are left out. */
  private leftOut = new Set<InstanceName>();
  /** The elements of which the current transaction keeps nothing, since others have changed them too. */
  private givenUp = new Set<bigint>();
  /** The instances that were reported because the schemas have no place for some of their values. */
  private readonly incomplete = new Set<InstanceName>();
  /** Whether a local transaction has changed the geometry of a model. */
  private hasGeometry = false;
  /** What the schemas have changed that the current transaction has imported again. */
  private imported: TxnChanges[] = [];

  /** With an archive, transactions are made again from what it says of them, and their schemas imported again. */
  constructor(
    file: EntoFile,
    txns: Txns,
    instances: InstanceStore,
    references: MergeReferences,
    local: readonly TxnProps[],
    archive: TxnArchive | undefined,
  ) {
    this.file = file;
    this.txns = txns;
    this.instances = instances;
    this.references = references;
    this.waiting = [...local];
    this.archive = archive;
  }

  /** Returns what couldn't be kept. */
  run(noUpdateLoop: boolean): UnkeptChange[] {
    const { recorder, database } = this.txns;
    const wasIndirect = recorder.isIndirect;
    // Changes are as direct as they were first.
    recorder.isIndirect = false;
    try {
      for (let txn = this.waiting.shift(); txn; txn = this.waiting.shift()) {
        database?.txns?._onRebaseTxnBegin?.(txn);
        this.rebase(txn, noUpdateLoop);
        database?.txns?._onRebaseTxnEnd?.(txn);
      }
    } finally {
      recorder.isIndirect = wasIndirect;
    }
    return this.unkept;
  }

  /** Makes a transaction again and stores what it changes now. */
  private rebase(txn: TxnProps, noUpdateLoop: boolean): void {
    const { txns, file, references } = this;
    const { store, recorder, database } = txns;
    const listener = database?.txns;
    const isKept = listener?._isTxnKept?.(txn) ?? true;
    const joined = [txn];
    const original = this.makeAgain(joined, isKept);
    for (const each of joined) listener?._onTxnMade?.(each);
    if (!isKept) references.noteArrived(store.readChanges(txn.id).changes);
    if (listener && !noUpdateLoop) updateDrivenElements(file, recorder, listener, true);
    this.renewGeometry();
    const made = recorder.read();
    recorder.stop();
    copyIndirectMarks(original.changes, made);
    const changes = joinChangesets([...this.imported.map((schemas) => schemas.changes), made]);
    const tableChanges = [...this.imported.flatMap((schemas) => schemas.tableChanges), ...original.tableChanges];
    if (changes.length === 0) store.delete(txn.id);
    else store.writeChanges(txn.id, { type: original.type, tableChanges, changes });
    txns.noteChanges(changes);
  }

  /**
   * What was drawn of a model before is out of date when both have changed it. So are the boxes of elements that show a part
   * which the other has changed.
   */
  private renewGeometry(): void {
    const { references, instances } = this;
    const { foreignGeometry, foreignDefinitions } = references;
    if (foreignGeometry.size === 0 && foreignDefinitions.size === 0) return;
    const models = new Set<bigint>();
    const definitions = new Set<bigint>();
    const cursor = new ChangesetCursor(this.txns.recorder.read());
    while (cursor.next()) {
      const id = cursor.keyValue(0);
      if (typeof id !== "bigint") continue;
      if (changesDefinition(cursor)) definitions.add(id);
      if (!changesGeometry(cursor)) continue;
      this.hasGeometry = true;
      if (foreignGeometry.has(id)) models.add(id);
    }
    // Looking for the elements that show a part takes a while: once, when all local ones are there.
    if (this.hasGeometry && this.waiting.length === 0) for (const id of foreignDefinitions) definitions.add(id);
    for (const id of definitions)
      if (instances.isA(instances.findClassId("fundo_Element", id) ?? 0, "GeometryPart")) renewPartUsers(instances, id);
    const written = new Models(instances);
    for (const id of models) written.updateGeometryGuid(idFromInteger(id));
  }

  /**
   * Repeats a transaction until everything in it fits, and returns what was to be made. The recorder is left running.
   * `joined` gets the later transactions that had to be made with it. When it isn't kept, only its schemas are imported.
   */
  private makeAgain(joined: TxnProps[], isKept: boolean): WantedChanges {
    const [txn] = joined;
    const { recorder, store } = this.txns;
    const answers = new Map<string, DbConflictResolution | undefined>();
    this.leftOut = new Set();
    this.givenUp = new Set(Array.from(this.txns.database?.givenUp ?? [], idToInteger));
    this.imported = [];
    let wanted = this.readWanted(joined, joined);
    if (!isKept) wanted = { ...wanted, changes: new Uint8Array() };
    this.leaveOutGivenUp(wanted.changes, txn);
    for (;;) {
      const { type, changes } = wanted;
      // Others may have imported the same schemas.
      const tableChanges = findMissingTableChanges(this.file.connection, wanted.tableChanges);
      this.leaveOutBroken(changes, txn);
      const countBefore = this.leftOut.size;
      let next = -1;
      const onRefused: ConflictRules["onRefused"] = (rows) => {
        next = this.findNextChange(new Set(Array.from(rows, rowName)));
        return next >= 0;
      };
      recorder.start();
      makeChanges(this.file, { type, tableChanges, changes }, { ...this.rulesFor(txn, answers), onRefused });
      if (next < 0 && !this.hasFaults(txn, changes, countBefore)) {
        for (const { id } of joined.slice(1)) store.deleteJoined(id, txn.id);
        return { type: joined.some((other) => other.type === "Schema") ? "Schema" : "Data", tableChanges, changes };
      }
      const made = recorder.read();
      recorder.stop();
      takeChangesBack(this.file, { type, tableChanges, changes: made });
      if (next < 0) continue;
      // A later transaction may have made room already: what they add up to has to fit, not each of them.
      const added = this.waiting.splice(0, next + 1);
      joined.push(...added);
      wanted = this.readWanted(joined, added);
    }
  }

  /** Joins the changes of transactions. Those in `added` weren't asked for before. */
  private readWanted(txns: readonly TxnProps[], added: readonly TxnProps[]): WantedChanges {
    const { archive } = this;
    const { store } = this.txns;
    if (!archive) {
      const parts = txns.map(({ id }) => store.readChanges(id));
      return {
        type: txns.some(({ type }) => type === "Schema") ? "Schema" : "Data",
        tableChanges: parts.flatMap(({ tableChanges }) => tableChanges),
        changes: joinChangesets(parts.map(({ changes }) => changes)),
      };
    }
    for (const txn of added) if (txn.type === "Schema") this.importSchemas(txn, archive);
    const changes = joinChangesets(txns.map((txn) => this.readMeant(txn, archive)));
    return { type: "Data", tableChanges: [], changes };
  }

  private importSchemas({ id }: TxnProps, archive: TxnArchive): void {
    const { recorder } = this.txns;
    const later = this.waiting.filter(({ type }) => type === "Schema").flatMap((txn) => archive.readSchemas(txn.id));
    recorder.start();
    const { tableChanges } = importAgain(this.file, archive.readSchemas(id), later);
    this.imported.push({ tableChanges, changes: recorder.read() });
    recorder.stop();
  }

  /** The changes of a transaction in the tables that the schemas lead to now. */
  private readMeant(txn: TxnProps, archive: TxnArchive): Uint8Array {
    const { file } = this;
    const { changes } = this.txns.store.readChanges(txn.id);
    const instances = writeInstancePatches(file, archive.readPatches(txn.id), ({ id, opcode }, entoClass) => {
      const name = `${entoClass?.tables[0] ?? "fundo_Element"} ${idToInteger(id)}`;
      if (entoClass) this.noteLostValues(name, opcode, txn);
      else this.leaveOut(name, opcode, DbConflictCause.NotFound, txn);
    });
    return Buffer.concat([selectTables(changes, (table) => holdsPlainRows(file.connection, table)), instances]);
  }

  private rulesFor(txn: TxnProps, answers: Map<string, DbConflictResolution | undefined>): ConflictRules {
    const { references, leftOut } = this;
    const { database } = this.txns;
    return {
      isLeftOut: (cursor) => leftOut.size > 0 && leftOut.has(references.nameOf(cursor)),
      onConflict: (conflict, cursor) => {
        // Each change of an element leaves its mark on the model.
        if (conflict.cause === DbConflictCause.Data && isMarkOfChange(conflict)) return DbConflictResolution.Replace;
        // A transaction may have to be repeated: the handler decides once for each row.
        const question = `${conflict.cause} ${rowName(cursor)}`;
        if (!answers.has(question)) {
          const id = findLockedElement(this.file, references, cursor);
          const isForeign = id !== undefined && references.foreignElements.has(id);
          const lockedElement = isForeign ? idFromInteger(id) : undefined;
          const answer = database?.onChangesetConflict?.({ ...conflict, txnId: txn.id, lockedElement });
          if (isForeign && answer === DbConflictResolution.Skip && database?.keepsTheirs) this.givenUp.add(id);
          answers.set(question, answer);
        }
        const answer = answers.get(question);
        if (answer !== undefined) return answer;
        if (database?.keepsTheirs && isCodeClash(conflict)) return DbConflictResolution.Skip;
        this.refuseClash(conflict, cursor);
        if (isSharedDefinition(conflict))
          throw new CorvaneError(
            VarnixStatus.InvalidId,
            "A font or line style that was added here has the id of another one that somebody else has added. Undo the local changes, pull, and make them again",
          );
        // Others have related the same two elements in the same way.
        const isSameLink = conflict.tableName === "fundo_ElementLink" && conflict.cause === DbConflictCause.Constraint;
        // What others have written to an element stays. What drives it is followed again.
        const isFollowing = conflict.cause === DbConflictCause.Data && this.isFollowing(cursor);
        return isSameLink || isFollowing ? DbConflictResolution.Skip : undefined;
      },
      onSkipped: (cursor, cause) => {
        const name = references.nameOf(cursor);
        if (this.isFollowing(cursor)) leftOut.add(name);
        else this.leaveOut(name, cursor.opcode, cause, txn);
      },
    };
  }

  /** Throws when an instance has the id or the code of another one: nobody but the user can decide what to do. */
  private refuseClash(conflict: ChangesetConflict, cursor: ChangesetCursor): void {
    const kind = kinds[this.references.nameOf(cursor).split(" ")[0]];
    if (!kind) return;
    const id = idFromInteger(cursor.keyValue(0) as bigint);
    // Ids are given out once. The row in the root table may be the same, as for two remarks about one element.
    if (conflict.cause === DbConflictCause.Conflict && this.isNewInstance(cursor))
      throw new CorvaneError(
        VarnixStatus.InvalidId,
        `The new ${kind} ${id} has the id of one that is in the history of the model, as happens when an older copy of ${this.file.connection.path} is put back. Undo the local changes, pull, and make them again`,
      );
    if (isCodeClash(conflict))
      throw new CorvaneError(
        DbResult.QO_SQLITE_CONSTRAINT,
        `Somebody else has used the code "${conflict.newValues.CodeValue}" meanwhile: give the element ${id} another one, and pull again`,
      );
  }

  /** Whether the changes in which a row is inserted insert the whole instance. */
  private isNewInstance({ bytes, start }: ChangesetCursor): boolean {
    const { references } = this;
    const cursor = new ChangesetCursor(bytes);
    const inserted = new Set<InstanceName>();
    let name: InstanceName | undefined;
    while (cursor.next()) {
      if (cursor.start === start) name = references.nameOf(cursor);
      if (cursor.opcode === DbOpcode.Insert && references.isRootRow(cursor)) inserted.add(references.nameOf(cursor));
    }
    return name !== undefined && inserted.has(name);
  }

  private leaveOut(name: InstanceName, opcode: DbOpcode, cause: DbConflictCause, txn: TxnProps): void {
    if (this.leftOut.has(name)) return;
    this.leftOut.add(name);
    this.noteUnkept(name, opcode, cause, txn);
  }

  /** Reports an instance that is kept without some of its values. */
  private noteLostValues(name: InstanceName, opcode: DbOpcode, txn: TxnProps): void {
    if (this.incomplete.has(name)) return;
    this.incomplete.add(name);
    this.noteUnkept(name, opcode, DbConflictCause.NotFound, txn);
  }

  /** Whether a change was made because what drives the element had changed. */
  private isFollowing(cursor: ChangesetCursor): boolean {
    const [table, id] = this.references.nameOf(cursor).split(" ");
    return cursor.isIndirect && table === "fundo_Element" && isDriven(this.file, BigInt(id));
  }

  private noteUnkept(name: InstanceName, opcode: DbOpcode, cause: DbConflictCause, txn: TxnProps): void {
    const [tableName, id] = name.split(" ");
    const isInstance = /^-?\d+$/.test(id);
    this.unkept.push({
      txnId: txn.id,
      tableName,
      id: isInstance ? idFromInteger(BigInt(id)) : undefined,
      opcode,
      cause,
    });
  }

  /** Leaves out what refers to things that are gone, what refers to that in turn, and so on. */
  private leaveOutBroken(changes: Uint8Array, txn: TxnProps): void {
    const { references, leftOut } = this;
    const isCategory = (classId: number) => this.instances.isA(classId, "Category");
    for (let count = -1; count !== leftOut.size + references.goneCount; ) {
      count = leftOut.size + references.goneCount;
      if (count === 0) return;
      const cursor = new ChangesetCursor(changes);
      while (cursor.next()) {
        const name = references.nameOf(cursor);
        if (references.isLost(name)) leftOut.add(name);
        else if (references.refersToGone(cursor)) this.leaveOut(name, cursor.opcode, DbConflictCause.ForeignKey, txn);
        if (leftOut.has(name)) references.noteLeftOut(cursor, isCategory);
      }
    }
  }

  /** Leaves out all that a transaction does to elements that are given up, such as their aspects. */
  private leaveOutGivenUp(changes: Uint8Array, txn: TxnProps): void {
    const { file, references, givenUp, leftOut } = this;
    if (givenUp.size === 0) return;
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      const element = findLockedElement(file, references, cursor);
      if (element === undefined || !givenUp.has(element)) continue;
      const name = references.nameOf(cursor);
      // People are told of the elements alone.
      if (name === `fundo_Element ${element}`) this.leaveOut(name, cursor.opcode, DbConflictCause.Data, txn);
      else leftOut.add(name);
    }
  }

  /** Looks for faults in what has just been made, and leaves out their causes for the next time. */
  private hasFaults(txn: TxnProps, changes: Uint8Array, countBefore: number): boolean {
    const { references, leftOut, instances } = this;
    const { recorder } = this.txns;
    if (leftOut.size > countBefore) {
      this.leaveOutGivenUp(changes, txn);
      // Rows of these may have been changed in other tables before the conflict came up.
      const cursor = new ChangesetCursor(recorder.read());
      while (cursor.next()) if (leftOut.has(references.nameOf(cursor))) return true;
      const count = leftOut.size;
      this.leaveOutBroken(changes, txn);
      if (leftOut.size > count) return true;
    }
    const count = leftOut.size;
    const leaveOut = (name: InstanceName, opcode: DbOpcode, cause: DbConflictCause) =>
      this.leaveOut(name, opcode, cause, txn);
    for (const { name, isOwned } of references.findMissing()) {
      if (isOwned) deleteBelongings(instances, `[${name.split(" ")[1]}]`);
      else leaveOut(name, DbOpcode.Delete, DbConflictCause.ForeignKey);
    }
    if (references.hasForeignStructure) {
      const made = recorder.read();
      for (const name of findDuplicateAspects(instances, made))
        leaveOut(name, DbOpcode.Insert, DbConflictCause.Constraint);
      for (const name of findParentCycles(instances, made)) leaveOut(name, DbOpcode.Update, DbConflictCause.Constraint);
      moveChildrenToParents(instances, made);
    }
    return leftOut.size > count;
  }

  /**
   * The place of the first waiting transaction that deletes one of the rows or changes a value that only one row may
   * have; -1 when there is none.
   */
  private findNextChange(rows: ReadonlySet<string>): number {
    const uniqueColumns = new Map<string, readonly number[]>();
    return this.waiting.findIndex(({ id }) => {
      const cursor = new ChangesetCursor(this.txns.store.readChanges(id).changes);
      while (cursor.next()) {
        if (!rows.has(rowName(cursor))) continue;
        const { name } = cursor.table;
        const columns = uniqueColumns.get(name) ?? this.readUniqueColumns(name);
        uniqueColumns.set(name, columns);
        if (cursor.opcode !== DbOpcode.Update || columns.some((column) => cursor.newValue(column) !== undefined))
          return true;
      }
      return false;
    });
  }

  private readUniqueColumns(table: string): number[] {
    const sql = `SELECT DISTINCT c.cid FROM pragma_index_list(?) i JOIN pragma_index_info(i.name) c WHERE i."unique"`;
    return this.file.connection.readRows(sql, table).map(([column]) => Number(column));
  }
}

/** Whether an element can't have its code, since others have given that to another one. */
function isCodeClash({ cause, newValues }: ChangesetConflict): boolean {
  return cause === DbConflictCause.Constraint && typeof newValues.CodeValue === "string";
}

/** What the messages call the instances whose ids are given out once, by their tables. */
const kinds: Readonly<Record<string, string>> = {
  fundo_Element: "element",
  fundo_ElementAspect: "aspect",
  fundo_ElementLink: "relationship",
};

/** Whether the rows of a table are neither parts of instances nor of schemas. */
function holdsPlainRows(connection: SqliteConnection, table: string): boolean {
  if (table.startsWith("ento_")) return false;
  const columns = connection.readRows("SELECT name FROM pragma_table_info(?)", table);
  return columns.length > 0 && !columns.some(([name]) => name === "EntoClassId");
}

/** Whether a changed row only says that the geometry of a model has changed, and when. */
function isMarkOfChange({ tableName, newValues }: ChangesetConflict): boolean {
  return (
    tableName === "fundo_Model" && Object.keys(newValues).every((name) => name === "GeometryGuid" || name === "LastMod")
  );
}

/** Whether a row is a font, an embedded font file or a component of line styles, which others refer to by number. */
function isSharedDefinition({ tableName, newValues: { Namespace } }: ChangesetConflict): boolean {
  return (
    tableName === "qvf_Font" || (tableName === "qo_Prop" && (Namespace === "qvf_Font" || Namespace === "qvf_LStyle"))
  );
}

function rowName({ table, key }: ChangesetCursor): string {
  return `${table.name} ${key}`;
}

/** Marks the changes that were indirect when they were made first. */
function copyIndirectMarks(from: Uint8Array, to: Uint8Array): void {
  const indirect = new Set<string>();
  const original = new ChangesetCursor(from);
  while (original.next()) if (original.isIndirect) indirect.add(rowName(original));
  if (indirect.size === 0) return;
  const repeated = new ChangesetCursor(to);
  while (repeated.next()) if (indirect.has(rowName(repeated))) repeated.bytes[repeated.start + 1] = 1;
}
