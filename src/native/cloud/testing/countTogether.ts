import { setTimeout as wait } from "node:timers/promises";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CloudCache } from "#native/cloud/CloudCache.ts";
import { CloudContainer, type CloudContainerProps } from "#native/cloud/CloudContainer.ts";
import { SQLiteDb } from "#native/sqlite/SQLiteDb.ts";

// Run as a process of its own, with the address of a store, a container, a cache folder and a number: raises the count
// in the container's database that often, each time under the lock. With 0 it keeps the lock until somebody ends it.

export const countedDb = "counted";

/** Raises the count by 1 and returns it. Waits for the lock as long as others have it. */
export async function raiseCount(container: CloudContainer, user: string): Promise<number> {
  await lock(container, user);
  try {
    await container.edit(countedDb);
    const db = new SQLiteDb();
    db.openDb(countedDb, OpenMode.ReadWrite, container);
    db.connection.write("UPDATE counter SET n=n+1");
    const count = Number(db.connection.readRow("SELECT n FROM counter")?.[0]);
    db.saveChanges();
    db.closeDb();
    await container.uploadChanges();
    return count;
  } finally {
    await container.releaseWriteLock();
  }
}

async function lock(container: CloudContainer, user: string): Promise<void> {
  for (;;) {
    try {
      return await container.acquireWriteLock(user);
    } catch (error) {
      if (!(error instanceof CorvaneError) || error.errorNumber !== DbResult.QO_SQLITE_BUSY) throw error;
      await wait(1 + Math.random() * 5);
    }
  }
}

if (process.argv[1] === import.meta.filename) {
  const [baseUri, containerId, rootDir, times] = process.argv.slice(2);
  const props: CloudContainerProps = { baseUri, containerId, storageType: "folder", writeable: true };
  const container = new CloudContainer(props);
  await container.connect(new CloudCache({ name: "other", rootDir }));
  for (let i = 0; i < Number(times); i++) await raiseCount(container, "other");
  if (times === "0") {
    await lock(container, "other");
    process.stdout.write("locked");
    await wait(10_000);
  }
  process.exit();
}
