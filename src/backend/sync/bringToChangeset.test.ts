/*
 * Checks bringToChangeset by content: one element gets a new label in three pushes, the content of
 * the model is read after each, and a copy of the briefcase file is then taken back and forth and
 * compared. Place i in the list of contents is the model at changeset index i, with the unedited
 * model at 0.
 */
import { copyFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import { bringToChangeset } from "./bringToChangeset.ts";
import { SharedSample } from "./testing/SharedSample.ts";

test("a file is brought to any version, be it later or earlier", async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create();
  const db = await shared.openBriefcase("Ann");
  const id = findPart(db, "Wall 0.1");
  const versions = [readContent(db.nativeDb.connection)];
  const fileName = join(shared.folder, "file.qvf");
  for (const userLabel of ["first", "second", "third"]) {
    await db.locks.acquireLocks({ exclusive: id });
    withEditTxn(db, (txn) => txn.updateElement({ id, userLabel }));
    await db.pushChanges({ description: userLabel });
    versions.push(readContent(db.nativeDb.connection));
  }
  db.close();
  copyFileSync(db.pathName, fileName);
  // The copy starts at 3, so the steps are back to 1, on to 3, back to 0 and on to 2. Both
  // directions are run, over two or three changesets at a time.
  for (const index of [1, 3, 0, 2]) {
    await bringToChangeset(shared.hub, { varnixId: shared.varnixId, changeset: { id: "", index }, fileName });
    const connection = new SqliteConnection(fileName);
    expect(readContent(connection), `version ${index}`).toEqual(versions[index]);
    connection.close();
  }
});
