/*
 * Records real changes with SQLite sessions on a database in memory, then inverts, joins, damages
 * and applies them, and compares the rows with what they should be. Recording leaves the changes
 * in the database, so a test first takes them back or deletes the rows before it applies the
 * changeset again. Each test gets a new database with the same tables.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { ChangeApplier } from "./ChangeApplier.ts";
import { ChangeGroup } from "./ChangeGroup.ts";
import type { ChangesetConflict } from "./ChangesetConflict.ts";
import { ChangesetCursor } from "./ChangesetCursor.ts";
import { invertChangeset } from "./invertChangeset.ts";

let connection: SqliteConnection;

beforeEach(() => {
  connection = new SqliteConnection(":memory:", { create: true });
  // The key of pair names its columns in another order than the table does, and its last column
  // belongs to it. Code that takes keys to be the first columns, or in the order of the table,
  // fails here.
  connection.execute(`CREATE TABLE item(Id INTEGER PRIMARY KEY, Code TEXT UNIQUE, Size REAL, Data BLOB);
    CREATE TABLE pair(A INT, Note TEXT, B TEXT, PRIMARY KEY(B,A)) WITHOUT ROWID;
    CREATE TABLE local(name TEXT UNIQUE, val)`);
});
afterEach(() => connection.close());

/**
 * The session sees only what is written between its creation and the call of changeset(), and sums
 * it up by row: several edits of one row become one change.
 */
function record(write: () => void): Uint8Array {
  const session = connection.db.createSession();
  write();
  const changeset = session.changeset();
  session.close();
  return changeset;
}

function apply(changeset: Uint8Array): void {
  new ChangeApplier(connection).apply(changeset);
}

function join(...changesets: readonly Uint8Array[]): Uint8Array {
  const group = new ChangeGroup();
  for (const changeset of changesets) group.add(changeset);
  return group.toChangeset();
}

function rows(): unknown {
  // Sorted, because applying changes may put rows back in another order than they were first
  // written in.
  return ["item", "pair"].map((table) => connection.readRows(`SELECT * FROM ${table} ORDER BY 1,2,3`));
}

describe("changesets", () => {
  test("lead from each state to every other, one by one, joined and inverted", () => {
    let seed = 7;
    const random = (count: number) => {
      // A fixed seed gives the same edits in each run, so a failure can be repeated. The product
      // stays below 2 ** 53, where numbers are still exact.
      seed = (seed * 48271) % 0x7fffffff;
      return seed % count;
    };
    const values = [
      null,
      "",
      "é€𝄞",
      "x".repeat(200),
      0,
      -1,
      2 ** 40,
      1.5,
      new Uint8Array(),
      new Uint8Array(300).fill(7),
    ];
    const value = () => values[random(values.length)];
    const edit = () => {
      const [id, other] = [random(12), random(3)];
      const kind = random(4);
      // The few ids and codes are meant to collide. Replacing can remove a second row that holds
      // the same code, so one edit may change two rows, while an update to a code in use is
      // ignored and changes nothing.
      if (kind === 0) connection.write("DELETE FROM item WHERE Id=?", id);
      else if (kind === 1)
        connection.write(
          "INSERT OR REPLACE INTO item VALUES(?,?,?,?)",
          id,
          `code ${random(12)}`,
          random(9) / 2,
          value(),
        );
      else if (kind === 2)
        connection.write("UPDATE OR IGNORE item SET Code=?,Data=? WHERE Id=?", `code ${other}`, value(), id);
      else connection.write("INSERT OR REPLACE INTO pair VALUES(?,?,?)", other, value(), `b${random(2)}`);
    };
    // The state at index n is the one before changeset n, so there is one more state than
    // changesets, and changesets from a up to b lead from state a to state b.
    const states = [rows()];
    const changesets: Uint8Array[] = [];
    for (let step = 0; step < 60; step++) {
      changesets.push(
        record(() => {
          for (let i = random(6); i >= 0; i--) edit();
        }),
      );
      states.push(rows());
    }
    // Goes back from state 60 to state 0, newest changeset first, since each inverse fits only the
    // state that its changeset led to.
    for (let at = changesets.length; at > 0; at--) {
      apply(invertChangeset(changesets[at - 1]));
      expect(rows(), `before change ${at}`).toEqual(states[at - 1]);
    }
    // Each range starts where the one before ended, as the joined changes are applied once more at
    // the end. Only the second goes back to the start, from state 60, so the tables are emptied
    // first: state 0 has no rows.
    for (const [from, to] of [
      [0, 60],
      [0, 7],
      [7, 8],
      [8, 41],
      [41, 60],
    ]) {
      const joined = join(...changesets.slice(from, to));
      if (from === 0) for (const table of ["item", "pair"]) connection.write(`DELETE FROM ${table}`);
      apply(joined);
      expect(rows(), `changes ${from} to ${to}`).toEqual(states[to]);
      apply(invertChangeset(joined));
      expect(rows(), `changes ${from} to ${to}, taken back`).toEqual(states[from]);
      apply(joined);
    }
  });

  test("let two rows exchange values that no two may have", () => {
    connection.write("INSERT INTO item VALUES(1,'a',1,NULL),(2,'b',2,NULL),(3,'c',3,NULL)");
    const changes = record(() => {
      connection.write("UPDATE item SET Code=NULL WHERE Id=1");
      connection.write("UPDATE item SET Code='a' WHERE Id=2");
      connection.write("UPDATE item SET Code='b' WHERE Id=1");
    });
    // The changeset knows only the first and last values: row 1 went from a to b, row 2 from b to
    // a. The NULL in between is lost, so whichever row is written first meets the unique code of
    // the other.
    apply(invertChangeset(changes));
    expect(connection.readRows("SELECT Id,Code,Size FROM item")).toEqual([
      [1n, "a", 1],
      [2n, "b", 2],
      [3n, "c", 3],
    ]);
  });

  test("get their values also where somebody has changed a row in between, and another one is in the way", () => {
    connection.write("INSERT INTO item VALUES(1,'a',1,NULL),(2,'b',2,NULL)");
    const changes = record(() => {
      connection.write("UPDATE item SET Code=NULL WHERE Id=1");
      connection.write("UPDATE item SET Code='a' WHERE Id=2");
      connection.write("UPDATE item SET Code='b' WHERE Id=1");
    });
    apply(invertChangeset(changes));
    // Row 1 now holds c where the change expects a, and the b it should get is still in row 2.
    // Both obstacles have to be overcome for the same row.
    connection.write("UPDATE item SET Code='c' WHERE Id=1");
    apply(changes);
    expect(connection.readRows("SELECT Id,Code FROM item ORDER BY Id")).toEqual([
      [1n, "b"],
      [2n, "a"],
    ]);
  });

  test("are indirect where all that was joined is", () => {
    const mark = (changeset: Uint8Array, isIndirect: boolean) => {
      const cursor = new ChangesetCursor(changeset);
      cursor.next();
      const marked = Uint8Array.from(changeset);
      // The byte after the opcode says whether a change is indirect. It is set in a copy, so the
      // recorded changeset stays as it was for the next combination.
      marked[cursor.start + 1] = isIndirect ? 1 : 0;
      return marked;
    };
    const first = record(() => connection.write("INSERT INTO item VALUES(1,'a',1,NULL)"));
    const second = record(() => connection.write("UPDATE item SET Size=2"));
    const isIndirect = (...marks: readonly [boolean, boolean]) => {
      const cursor = new ChangesetCursor(join(mark(first, marks[0]), mark(second, marks[1])));
      cursor.next();
      return cursor.isIndirect;
    };
    expect([isIndirect(true, true), isIndirect(true, false), isIndirect(false, true)]).toEqual([true, false, false]);
  });

  test("that were made before a table got another column still apply, alone and joined with later ones", () => {
    const first = record(() => connection.write("INSERT INTO item VALUES(1,'a',1,NULL),(2,'b',2,NULL)"));
    connection.execute("ALTER TABLE item ADD COLUMN More TEXT");
    const second = record(() => connection.write("UPDATE item SET More='new' WHERE Id=1"));
    const expected = [
      [1n, "a", 1, null, "new"],
      [2n, "b", 2, null, null],
    ];
    // The first changeset has four columns and the second five. Joined, the insert of row 1 has to
    // carry the new column too, and row 2 has to get NULL there.
    for (const changesets of [[first, second], [join(first, second)]]) {
      connection.write("DELETE FROM item");
      for (const changeset of changesets) apply(changeset);
      expect(connection.readRows("SELECT * FROM item")).toEqual(expected);
    }
  });

  const insert = "INSERT INTO item VALUES(1,'mine',1,NULL)";
  const update = "UPDATE item SET Size=5 WHERE Id=1";
  // In order: the name, what is there before, the change, what happens in between, the expected
  // cause, and the sizes after skipping and after the default. Without the last, the change can't
  // be forced: the code belongs to a row with another key, so there is none to replace.
  test.each<[string, string | undefined, string, string, DbConflictCause, unknown, unknown]>([
    ["changed values", insert, update, "UPDATE item SET Size=9", DbConflictCause.Data, [[9]], [[5]]],
    ["a missing row", insert, update, "DELETE FROM item", DbConflictCause.NotFound, [], []],
    [
      "a row that is there",
      undefined,
      insert,
      "INSERT INTO item VALUES(1,'yours',9,NULL)",
      DbConflictCause.Conflict,
      [[9]],
      [[1]],
    ],
    [
      "a value in use",
      undefined,
      insert,
      "INSERT INTO item VALUES(2,'mine',9,NULL)",
      DbConflictCause.Constraint,
      [[9]],
      undefined,
    ],
  ])("report %s, and do what they are told", (_, before, change, meanwhile, cause, skipped, replaced) => {
    if (before) connection.write(before);
    const changes = record(() => connection.write(change));
    apply(invertChangeset(changes));
    connection.write(meanwhile);
    const conflicts: ChangesetConflict[] = [];
    const resolve = (resolution: DbConflictResolution | undefined) =>
      new ChangeApplier(connection, {
        onConflict: (conflict) => {
          conflicts.push(conflict);
          return resolution;
        },
      }).apply(changes);
    // Aborting and skipping must both leave the rows as they were, because the same changeset is
    // applied three times and has to meet the same conflict each time.
    expect(() => resolve(DbConflictResolution.Abort)).toThrow("item with Id 1 ");
    resolve(DbConflictResolution.Skip);
    expect(connection.readRows("SELECT Size FROM item")).toEqual(skipped);
    if (replaced === undefined) expect(() => resolve(undefined)).toThrow("item with Id 1 ");
    else {
      resolve(undefined);
      expect(connection.readRows("SELECT Size FROM item")).toEqual(replaced);
    }
    expect(conflicts.map((conflict) => conflict.cause)).toEqual([cause, cause, cause]);
    expect(conflicts[0].newValues.Size).toBe(change === insert ? 1 : 5);
  });

  test("that are damaged, or want a table that the file doesn't track, are refused", () => {
    const changes = record(() => connection.write("INSERT INTO item VALUES(1,'a',1,x'0102')"));
    connection.write("DELETE FROM item");
    // The table's header is T, the column count, four key flags and the name up to its zero byte,
    // so the search starts at 6 and the first change at 11. Cut exactly there, the changeset names
    // a table without changes, which is valid, so that length is left out.
    const start = changes.indexOf(0, 6) + 1;
    for (let length = 1; length < changes.length; length++)
      if (length !== start) expect(() => apply(changes.subarray(0, length)), `${length} bytes`).toThrow("damaged");
    for (const name of ["othr", "locl", "sqlite_schema", 'x" y']) {
      const header = Buffer.concat([Buffer.from([0x54, 4, 1, 0, 0, 0]), Buffer.from(`${name}\0`)]);
      const forged = Buffer.concat([header, changes.subarray(start)]);
      expect(() => apply(forged), name).toThrow(`no table "${name}"`);
    }
    // A changeset may break off after its row could be read in part, yet no attempt may leave a
    // row behind.
    expect(connection.readRows("SELECT count(*) FROM item")).toEqual([[0n]]);
  });
});
