import { randomInt } from "node:crypto";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import { FileIds } from "#native/qvf/FileIds.ts";
import { queryLocalValue, saveLocalValue } from "#native/qvf/localValues.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** The tables whose instances take their ids from one row of numbers. */
const tables = ["fundo_Element", "fundo_ElementAspect", "fundo_ElementLink"];
const localBits = 40n;
/** Gaps take up half of the ids at most, and each of them a small part of what is left of that: 2^27 ids at first. */
const gapBits = 12n;
const lastId = "lastInstanceId";

/**
 * Gives out ids that no copy of the model gives to anything else: the briefcase id above a number that counts on.
 * A number is never given out twice, even when the instance is gone.
 *
 * A briefcase can have copies itself, on another computer or in a backup that is put back. All of them would go on from the
 * same number, so each leaves a gap of random size before it gives out the first one.
 */
export class InstanceIds {
  private readonly connection: SqliteConnection;
  /** The last id given out; unknown until one is needed. */
  private last: bigint | undefined;
  /** Whether there is a gap before the ids that were given out since the file was opened. */
  private hasGap = false;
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
    const first = (this.last ?? this.findStart()) + 1n;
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
   * Forgets the last id, which is then looked for again. Call this when the file becomes another briefcase, or may have got
   * instances of this one from elsewhere.
   */
  reset(): void {
    this.last = undefined;
  }

  /** The last id, or the end of the gap after it. */
  private findStart(): bigint {
    const last = this.findLast();
    const { briefcaseId } = new FileIds(this.connection);
    // A higher id than the one that was saved here comes from a copy, which goes on from there too.
    if (briefcaseId === BriefcaseIdValue.Unassigned || (this.hasGap && last === this.readSaved())) return last;
    this.hasGap = true;
    const room = (1n << (localBits - 1n)) - BigInt.asUintN(Number(localBits), last);
    return room > 0n ? last + BigInt(randomInt(Number(room >> gapBits) + 1)) : last;
  }

  private readSaved(): bigint {
    return idToInteger(queryLocalValue(this.connection, lastId) ?? "0");
  }

  private findLast(): bigint {
    const base = BigInt.asIntN(64, BigInt(new FileIds(this.connection).briefcaseId) << localBits);
    const end = base + (1n << localBits);
    let last = base;
    for (const table of tables) {
      const found = this.connection.readRow(`SELECT max(Id) FROM ${table} WHERE Id>=? AND Id<?`, base, end)?.[0];
      if (typeof found === "bigint" && found > last) last = found;
    }
    const saved = this.readSaved();
    return saved > last && saved < end ? saved : last;
  }
}
