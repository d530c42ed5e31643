import type { Id64String } from "#core/ids/Id64.ts";
import { deleteLocalValue, queryLocalValue, saveLocalValue } from "#native/qvf/localValues.ts";
import type { TableChange } from "#native/schema/tableChanges.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";

export interface TxnProps {
  readonly id: Id64String;
  /** Whether schemas were imported in it. */
  readonly type: "Data" | "Schema";
  readonly description: string;
  /** ISO time of the save. */
  readonly timestamp: string;
  readonly isReversed: boolean;
}

/** What it takes to make the changes of a transaction again, or to take them back. */
export interface TxnChanges {
  readonly tableChanges: readonly TableChange[];
  readonly changes: Uint8Array;
}

/**
 * All ids have eight digits, so that their texts are in the order of their numbers. Lower ones are for what comes before all
 * that was made here.
 */
const firstId = 0x20000000n;
const nextId = "nextTxnId";
const lastRecovered = "lastRecoveredTxn";
/** Larger transactions are stored in several rows. In bytes. */
const pieceSize = 2 ** 22;
/**
 * Random marks tell transactions apart in all copies of a file, whatever their ids. One that others were joined into has
 * theirs too, with blanks between. Transactions of earlier versions have none in their row.
 */
export const marksColumn = "coalesce(Marks,format('%d@%.9f',Id,Time))";
const propsColumns = "Id,Type,Description,strftime('%Y-%m-%dT%H:%M:%fZ',Time),Reversed";

/**
 * The saved transactions that no changeset has yet, in the file that they changed. Their table is local: what happens
 * to it is never recorded.
 */
export class TxnStore {
  private readonly connection: SqliteConnection;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  /** The id that the next transaction gets: that of the first reversed one, which it takes the place of. */
  get currentId(): bigint {
    const { last } = this;
    if (!last) return idToInteger(queryLocalValue(this.connection, nextId) ?? "") || firstId;
    if (!last.isReversed) return last.id + 1n;
    return this.connection.readRow("SELECT min(Id) FROM qvf_Txn WHERE Reversed")?.[0] as bigint;
  }

  /** Reversed transactions always come last, so a look at this one spares a search through all. */
  private get last(): { readonly id: bigint; readonly isReversed: boolean } | undefined {
    const [id, isReversed] = this.connection.readRow("SELECT Id,Reversed FROM qvf_Txn ORDER BY Id DESC LIMIT 1") ?? [];
    return typeof id === "bigint" ? { id, isReversed: isReversed !== 0n } : undefined;
  }

  /** Whether there are transactions that are not reversed. */
  get hasAny(): boolean {
    return this.connection.readRow("SELECT 1 FROM qvf_Txn WHERE Reversed=0 LIMIT 1") !== undefined;
  }

  get isEmpty(): boolean {
    return this.connection.readRow("SELECT 1 FROM qvf_Txn LIMIT 1") === undefined;
  }

  /** Adds a transaction and returns its id. Those that are reversed can't be redone any more. */
  add(txn: TxnChanges & Pick<TxnProps, "type" | "description">): Id64String {
    const id = this.currentId;
    this.deleteReversed();
    this.insert(id, txn);
    return idFromInteger(id);
  }

  private insert(
    id: bigint,
    { type, description, tableChanges, changes }: TxnChanges & Pick<TxnProps, "type" | "description">,
    marks: string | null = null,
  ): void {
    this.connection.write(
      `INSERT INTO qvf_Txn(Id,Type,Description,Marks,Time,Ddl,Change)
        VALUES(?,?,?,coalesce(?,lower(hex(randomblob(10)))),julianday('now'),?,?)`,
      id,
      type,
      description,
      marks,
      toJson(tableChanges),
      changes.subarray(0, pieceSize),
    );
    this.writePieces(id, changes);
  }

  /** Puts a transaction before all others. What it changes is in the file already. */
  recover(txn: TxnChanges & Pick<TxnProps, "type" | "description">, marks: readonly string[]): void {
    const first = this.connection.readRow("SELECT min(Id) FROM qvf_Txn")?.[0];
    const id = (typeof first === "bigint" ? first : this.currentId) - 1n;
    if (!this.hasRecovered) saveLocalValue(this.connection, lastRecovered, idFromInteger(id));
    this.insert(id, txn, marks.join(" "));
  }

  /** Whether a transaction was put here by `recover`. */
  isRecovered(id: Id64String): boolean {
    return idToInteger(id) <= idToInteger(queryLocalValue(this.connection, lastRecovered) ?? "");
  }

  /**
   * Forgets the last recovered id. Call this when other transactions take the place of all that are there: ids come
   * again.
   */
  forgetRecovered(): void {
    deleteLocalValue(this.connection, lastRecovered);
  }

  get hasRecovered(): boolean {
    const [first] = this.connection.readRow("SELECT min(Id) FROM qvf_Txn") ?? [];
    return typeof first === "bigint" && this.isRecovered(idFromInteger(first));
  }

  /** Writes what follows the first piece. */
  private writePieces(id: bigint, changes: Uint8Array): void {
    for (let start = pieceSize; start < changes.length; start += pieceSize)
      this.connection.write(
        "INSERT INTO qvf_TxnPiece VALUES(?,?,?)",
        id,
        start / pieceSize,
        changes.subarray(start, start + pieceSize),
      );
  }

  delete(id: Id64String): void {
    this.deleteWhere("Id=?", idToInteger(id));
  }

  private deleteWhere(condition: string, ...values: bigint[]): void {
    const ids = `(SELECT Id FROM qvf_Txn WHERE ${condition})`;
    this.connection.write(`DELETE FROM qvf_TxnPiece WHERE TxnId IN ${ids}`, ...values);
    this.connection.write(`DELETE FROM qvf_Txn WHERE ${condition}`, ...values);
  }

  /** Deletes a transaction whose changes are a part of another one now. */
  deleteJoined(id: Id64String, into: Id64String): void {
    const marks = [...this.readMarks(into), ...this.readMarks(id)].join(" ");
    this.connection.write("UPDATE qvf_Txn SET Marks=? WHERE Id=?", marks, idToInteger(into));
    this.delete(id);
  }

  /** What changesets list a transaction by. */
  readMarks(id: Id64String): string[] {
    const marks = this.connection.readRow(`SELECT ${marksColumn} FROM qvf_Txn WHERE Id=?`, idToInteger(id))?.[0];
    return String(marks).split(" ");
  }

  readProps(id: Id64String): TxnProps | undefined {
    const row = this.connection.readRow(`SELECT ${propsColumns} FROM qvf_Txn WHERE Id=?`, idToInteger(id));
    return row && toProps(row);
  }

  /** Returns the latest transaction that is not reversed. */
  readLast(): TxnProps | undefined {
    const row = this.connection.readRow(
      `SELECT ${propsColumns} FROM qvf_Txn WHERE Reversed=0 ORDER BY Id DESC LIMIT 1`,
    );
    return row && toProps(row);
  }

  /** Returns the reversed transactions, or the others, in the order in which they were saved. */
  readAll(isReversed: boolean): TxnProps[] {
    const sql = `SELECT ${propsColumns} FROM qvf_Txn WHERE Reversed=? ORDER BY Id`;
    return this.connection.readRows(sql, isReversed ? 1 : 0).map(toProps);
  }

  /** The bytes that the changes of a transaction take up. */
  readSize(id: Id64String): number {
    const sql = `SELECT length(Change)+(SELECT total(length(Change)) FROM qvf_TxnPiece WHERE TxnId=Id) FROM qvf_Txn WHERE Id=?`;
    return Number(this.connection.readRow(sql, idToInteger(id))?.[0] ?? 0);
  }

  readChanges(id: Id64String): TxnChanges {
    const [tableChanges, changes] =
      this.connection.readRow("SELECT Ddl,Change FROM qvf_Txn WHERE Id=?", idToInteger(id)) ?? [];
    return {
      tableChanges: typeof tableChanges === "string" ? JSON.parse(tableChanges) : [],
      changes: changes instanceof Uint8Array ? this.joinPieces(idToInteger(id), changes) : new Uint8Array(),
    };
  }

  private joinPieces(id: bigint, first: Uint8Array): Uint8Array {
    if (first.length < pieceSize) return first;
    const [count, size] = this.connection.readRow(
      "SELECT count(*),total(length(Change)) FROM qvf_TxnPiece WHERE TxnId=?",
      id,
    ) as [bigint, number];
    const changes = Buffer.allocUnsafe(first.length + size);
    changes.set(first);
    for (let piece = 1; piece <= count; piece++) {
      const sql = "SELECT Change FROM qvf_TxnPiece WHERE TxnId=? AND Piece=?";
      changes.set(this.connection.readRow(sql, id, piece)?.[0] as Uint8Array, piece * pieceSize);
    }
    return changes;
  }

  writeChanges(id: Id64String, { type, tableChanges, changes }: TxnChanges & Pick<TxnProps, "type">): void {
    const sql = "UPDATE qvf_Txn SET Type=?,Ddl=?,Change=? WHERE Id=?";
    this.connection.write(sql, type, toJson(tableChanges), changes.subarray(0, pieceSize), idToInteger(id));
    this.connection.write("DELETE FROM qvf_TxnPiece WHERE TxnId=?", idToInteger(id));
    this.writePieces(idToInteger(id), changes);
  }

  setReversed(id: Id64String, isReversed: boolean): void {
    this.connection.write("UPDATE qvf_Txn SET Reversed=? WHERE Id=?", isReversed ? 1 : 0, idToInteger(id));
  }

  deleteReversed(): void {
    if (!this.last?.isReversed) return;
    this.deleteWhere("Reversed");
  }

  /** Deletes all transactions. Ids go on from where they were. */
  deleteAll(): void {
    this.keepNextId();
    this.deleteWhere("1");
  }

  /** Makes sure that no id is used twice. Call this before deleting transactions that may be the last ones. */
  keepNextId(): void {
    saveLocalValue(this.connection, nextId, idFromInteger(this.currentId));
  }
}

function toJson(tableChanges: readonly TableChange[]): string | null {
  return tableChanges.length > 0 ? JSON.stringify(tableChanges) : null;
}

function toProps([id, type, description, timestamp, isReversed]: SqliteRow): TxnProps {
  return {
    id: idFromInteger(id as bigint),
    type: type === "Schema" ? "Schema" : "Data",
    description: String(description ?? ""),
    timestamp: String(timestamp),
    isReversed: isReversed !== 0n,
  };
}
