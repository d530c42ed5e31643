import { FileIds } from "#native/qvf/FileIds.ts";
import { queryLocalValue, saveLocalValue } from "#native/qvf/localValues.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** The tables whose instances take their ids from one row of numbers. */
const tables = ["fundo_Element", "fundo_ElementAspect", "fundo_ElementLink"];
const localBits = 40n;
const lastId = "lastInstanceId";

/**
 * Gives out ids that no copy of the model gives to anything else: the briefcase id above a number that counts on.
 * A number is never given out twice, even when the instance is gone.
 */
export class InstanceIds {
  private readonly connection: SqliteConnection;
  /** The last id given out; unknown until one is needed. */
  private last: bigint | undefined;
  /** The transaction that the last id was given out in, and what others had saved by then. */
  private transactionNumber = 0;
  private foreignChanges = 0n;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  /** The first of `count` ids in a row. Within a transaction, so that no other call gets the same ones. */
  next(count = 1): bigint {
    const { transactionNumber } = this.connection;
    if (transactionNumber !== this.transactionNumber) {
      this.transactionNumber = transactionNumber;
      const { foreignChanges } = this.connection;
      if (foreignChanges !== this.foreignChanges) this.last = undefined;
      this.foreignChanges = foreignChanges;
    }
    const first = (this.last ?? this.findLast()) + 1n;
    this.last = first + BigInt(count - 1);
    return first;
  }

  /** The number of the last id that this briefcase has given out and saved, without the briefcase id above it. */
  get lastSaved(): number {
    return Number(BigInt.asUintN(Number(localBits), this.findLast()));
  }

  /**
   * Stores the last id. Call this before a transaction is saved: the file itself shows only the ids that are still in
   * use.
   */
  save(): void {
    if (this.last !== undefined && this.transactionNumber === this.connection.transactionNumber)
      saveLocalValue(this.connection, lastId, idFromInteger(this.last));
  }

  /**
   * Forgets the last id, which is then looked for anew. Call this when the file becomes another briefcase, or may have
   * got instances of this one from elsewhere.
   */
  reset(): void {
    this.last = undefined;
  }

  private findLast(): bigint {
    const base = BigInt.asIntN(64, BigInt(new FileIds(this.connection).briefcaseId) << localBits);
    const end = base + (1n << localBits);
    let last = base;
    for (const table of tables) {
      const found = this.connection.readRow(`SELECT max(Id) FROM ${table} WHERE Id>=? AND Id<?`, base, end)?.[0];
      if (typeof found === "bigint" && found > last) last = found;
    }
    const saved = idToInteger(queryLocalValue(this.connection, lastId) ?? "0");
    return saved > last && saved < end ? saved : last;
  }
}
