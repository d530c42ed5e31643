import { spawn } from "node:child_process";
import { once } from "node:events";
import { appendFileSync, existsSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { SQLiteDb } from "#native/sqlite/SQLiteDb.ts";
import { CloudCache } from "./CloudCache.ts";
import { CloudContainer } from "./CloudContainer.ts";
import { CloudPrefetch } from "./CloudPrefetch.ts";
import { ContainerToken } from "./ContainerToken.ts";
import { FolderStorage } from "./FolderStorage.ts";
import { countedDb, raiseCount } from "./testing/countTogether.ts";
import { serveObjects } from "./testing/serveObjects.ts";
import { WriteLock } from "./WriteLock.ts";

const blockSize = 4096;
let folder: string;
let baseUri: string;
let open: { caches: CloudCache[]; containers: CloudContainer[] };

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "cloud-"));
  baseUri = pathToFileURL(join(folder, "store")).href;
  open = { caches: [], containers: [] };
});
afterEach(() => {
  for (const container of open.containers) container.disconnect();
  for (const cache of open.caches) cache.destroy();
  rmSync(folder, { recursive: true });
});

function makeContainer(accessToken = ""): CloudContainer {
  const container = new CloudContainer({ baseUri, containerId: "box", storageType: "", writeable: true, accessToken });
  open.containers.push(container);
  return container;
}

/** A user with a cache of his own. */
async function connect(user: string, accessToken = "", cacheSize?: string): Promise<CloudContainer> {
  const container = makeContainer(accessToken);
  const cache = new CloudCache({ name: user, rootDir: join(folder, user), cacheSize });
  open.caches.push(cache);
  await container.connect(cache);
  return container;
}

/** Makes the container, with a database of a count of 0 and some 100 blocks. */
async function createCounted(accessToken = ""): Promise<void> {
  const container = makeContainer(accessToken);
  await container.initialize({ blockSize });
  const path = join(folder, "new.db");
  const db = new SQLiteDb();
  db.createDb(path);
  db.connection.write("CREATE TABLE counter(n INT)");
  db.connection.write("INSERT INTO counter VALUES(0)");
  db.connection.write("CREATE TABLE filler AS SELECT randomblob(400000) AS bytes");
  db.saveChanges();
  db.closeDb();
  await container.acquireWriteLock("initialize");
  await container.uploadDatabase(countedDb, path);
  await container.releaseWriteLock();
  container.disconnect();
}

async function readCount(container: CloudContainer): Promise<number> {
  await container.load(countedDb);
  const db = new SQLiteDb();
  db.openDb(countedDb, OpenMode.Readonly, container);
  const count = Number(db.connection.readRow("SELECT n FROM counter")?.[0]);
  db.closeDb();
  return count;
}

function startOther(times: number) {
  const script = join(import.meta.dirname, "testing", "countTogether.ts");
  const args = [script, baseUri, "box", join(folder, `other${times}`), String(times)];
  return spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
}

const busy = expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_BUSY });

describe("CloudContainer", () => {
  test("two processes that write in turns lose nothing", async () => {
    await createCounted();
    const other = startOther(10);
    const container = await connect("me");
    for (let i = 0; i < 10; i++) await raiseCount(container, "me");
    if (other.exitCode === null) await once(other, "exit");
    expect(other.exitCode).toBe(0);
    await container.checkForChanges();
    expect(await readCount(container)).toBe(20);
  });

  test("a lock keeps others out until it is released or its process has died", async () => {
    await createCounted();
    const container = await connect("me");
    const other = startOther(0);
    await once(other.stdout, "data");
    await expect(container.acquireWriteLock("me")).rejects.toThrow(busy);
    expect(container.writeLockHeldBy).toBe("other");
    other.kill("SIGKILL");
    await once(other, "exit");
    await container.acquireWriteLock("me");
    const second = makeContainer();
    await expect(second.acquireWriteLock("me")).rejects.toThrow(busy);
    await expect(second.initialize({ blockSize })).rejects.toThrow(busy);
    await container.releaseWriteLock();
    expect(container.writeLockHeldBy).toBeUndefined();
    await second.acquireWriteLock("me");
    await second.releaseWriteLock();
  });

  test("a lock is given back when the container can't be read", async () => {
    await createCounted();
    const [first, second] = [await connect("me"), await connect("you")];
    vi.spyOn(first, "checkForChanges").mockRejectedValueOnce(new Error("offline"));
    await expect(first.acquireWriteLock("me")).rejects.toThrow("offline");
    await second.acquireWriteLock("you");
  });

  test("over a network, readers keep what they have until they look for changes, and load only those", async () => {
    await using server = await serveObjects("sig=secret");
    baseUri = server.url;
    await createCounted("sig=secret");
    const [writer, reader] = [await connect("writer", "sig=secret"), await connect("reader", "sig=secret")];
    expect(await readCount(reader)).toBe(0);
    await writer.load(countedDb);
    server.requests.length = 0;
    await raiseCount(writer, "writer");
    expect(await readCount(reader)).toBe(0);
    await reader.checkForChanges();
    expect(await readCount(reader)).toBe(1);
    const transfers = server.requests.filter((request) => request.includes("/blocks/"));
    expect(transfers.length).toBeLessThan(10);

    await writer.acquireWriteLock("writer");
    await writer.copyDatabase(countedDb, "copy:1.0.0");
    await expect(writer.copyDatabase(countedDb, "copy:1.0.0")).rejects.toThrow("already");
    expect(writer.queryDatabases("c*y:*")).toEqual(["copy:1.0.0"]);
    await writer.releaseWriteLock();

    // Without the right token, the error doesn't tell the one that was used.
    const stranger = makeContainer("sig=guess");
    const refusal = await stranger.checkForChanges().catch((error: unknown) => error);
    expect(refusal).toMatchObject({ errorNumber: DbResult.QO_SQLITE_AUTH });
    expect(JSON.stringify([refusal, `${refusal}`])).not.toContain("guess");
  });

  test("without the network, what was loaded is still there", async () => {
    const server = await serveObjects("sig=secret");
    baseUri = server.url;
    await createCounted("sig=secret");
    const container = await connect("me", "sig=secret");
    await readCount(container);
    container.disconnect();
    await server[Symbol.asyncDispose]();
    await container.connect(open.caches[0]);
    expect(await readCount(container)).toBe(0);
  });

  test("a transfer that is stopped goes on where it was", { timeout: 30_000 }, async () => {
    await using server = await serveObjects("t=1");
    baseUri = server.url;
    await createCounted("t=1");
    const container = await connect("me", "t=1");
    const target = join(folder, "copy.db");
    const half = (loaded: number, total: number) => (loaded > total / 2 ? 1 : 0);
    await expect(container.downloadDatabase(countedDb, target, half)).rejects.toThrow("cancelled");
    expect(readdirSync(folder)).not.toContain("copy.db");
    server.requests.length = 0;
    appendFileSync(`${target}.part`, new Uint8Array(1_000_000));
    await container.downloadDatabase(countedDb, target);
    expect(server.requests.length).toBeLessThan(60);
    expect(statSync(target).size).toBe(statSync(join(folder, "new.db")).size);
    // Bytes that were changed in the store are refused.
    for (const [path, bytes] of server.objects) if (path.includes("blocks")) bytes.fill(0);
    await expect(container.load(countedDb)).rejects.toThrow("damaged");
    for (const path of server.objects.keys()) if (path.includes("blocks")) server.objects.delete(path);
    await expect(container.load(countedDb)).rejects.toThrow("no longer in its container");
  });

  test("a prefetch brings a database here, unless it is cancelled", async () => {
    await createCounted();
    const container = await connect("me");
    const cancelled: CloudPrefetch = new CloudPrefetch(container, countedDb, {
      onProgress: () => {
        cancelled.cancel();
        return 0;
      },
    });
    expect(await cancelled.promise).toBe(false);
    expect(() => container.localFile(countedDb, OpenMode.Readonly)).toThrow("not loaded yet");
    expect(await new CloudPrefetch(container, countedDb).promise).toBe(true);
    container.localFile(countedDb, OpenMode.Readonly);
    await expect(new CloudPrefetch(container, "none").promise).rejects.toThrow("no database none");
  });

  test("changes from before a crash are taken up, unless they were dropped", async () => {
    await createCounted();
    const container = await connect("me");
    const write = async () => {
      await container.acquireWriteLock("me");
      const path = await container.edit(countedDb);
      expect(existsSync(`${path}-journal`)).toBe(false);
      const db = new SQLiteDb();
      db.openDb(countedDb, OpenMode.ReadWrite, container);
      db.connection.write("UPDATE counter SET n=n+1");
      db.saveChanges();
      db.closeDb();
      return path;
    };
    const path = await write();
    await container.releaseWriteLock();
    writeFileSync(`${path}-journal`, "");
    await write();
    // As after a crash: nothing was uploaded, and the lock has run out.
    const storage = new FolderStorage(join(folder, "store", "box"));
    await storage.writeRecord("lock", "{}", (await storage.readRecord("lock"))?.state);
    container.disconnect();
    await container.connect(open.caches[0]);
    expect(await readCount(container)).toBe(0);
    expect(await raiseCount(container, "me")).toBe(2);
  });

  test("a database that is larger than the cache stays while it is used", { timeout: 30_000 }, async () => {
    await createCounted();
    expect(await readCount(await connect("me", "", "1K"))).toBe(0);
  });

  test.each([
    ["no store", { baseUri: "ftp://x" }, "no address of a store"],
    ["a share of another machine", { baseUri: "file://server/share" }, "no address of a store"],
    ["an id that leaves the store", { containerId: "../box" }, "no id of a container"],
  ])("refuses %s", (_, props, message) => {
    const container = { baseUri, containerId: "box", storageType: "", ...props };
    expect(() => new CloudContainer(container)).toThrow(message);
  });

  test("refuses a list of databases whose blocks lie elsewhere", async () => {
    await createCounted();
    const text = JSON.stringify({
      version: 1,
      blockSize,
      databases: [["x", { size: 1, blocks: ["../../x"] }]],
      unused: [],
    });
    await new FolderStorage(join(folder, "store", "box")).writeRecord("manifest", text, "2");
    await expect(connect("me")).rejects.toThrow("no proper name");
    expect(open.containers.at(-1)?.isConnected).toBe(false);
  });
});

test("one process at a time has a cache folder, which keeps to its size", async () => {
  const cache = new CloudCache({ name: "a", rootDir: folder, cacheSize: "1K" });
  expect(() => new CloudCache({ name: "b", rootDir: folder })).toThrow(busy);
  const [used, arriving] = ["used", "arriving"].map((name) => join(cache.folderOf("", "a"), name));
  const unused = join(cache.folderOf("", "b"), "unused");
  for (const path of [used, arriving, unused]) writeFileSync(path, new Uint8Array(1000));
  cache.users.add(() => [used]);
  cache.transfers.set(arriving, Promise.resolve());
  await cache.trim();
  expect(readdirSync(cache.folderOf("", "a")).sort()).toEqual(["arriving", "used"]);
  expect(readdirSync(cache.folderOf("", "b"))).toEqual([]);
  cache.destroy();
  new CloudCache({ name: "c", rootDir: folder }).destroy();
  expect(() => new CloudCache({ name: "d", rootDir: folder, cacheSize: "much" })).toThrow("50G");
});

describe("after a while", () => {
  beforeEach(() => void vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] }));
  afterEach(() => void vi.useRealTimers());

  test("a write lock is still held by whoever goes on writing", async () => {
    const storage = new FolderStorage(folder);
    const lock = new WriteLock(storage);
    await lock.acquire("Ann");
    for (let minute = 0; minute < 7; minute++) {
      const before = await storage.readRecord("lock");
      vi.advanceTimersByTime(60_000);
      for (let i = 0; i < 1000 && (await storage.readRecord("lock"))?.state === before?.state; i++);
    }
    await expect(new WriteLock(storage).acquire("Ben")).rejects.toThrow("locked by Ann");
    // As somebody on another machine has it, whose process has a number that none has here.
    const record = await storage.readRecord("lock");
    const holder = { ...JSON.parse(record?.text ?? ""), user: "Cleo", host: "elsewhere", processId: 2 ** 30 };
    await storage.writeRecord("lock", JSON.stringify(holder), record?.state);
    await expect(new WriteLock(storage).acquire("Ben")).rejects.toThrow("locked by Cleo");
    await lock.release();
    expect(vi.getTimerCount()).toBe(0);
  });

  test("a renewal that comes late leaves the next lock alone", async () => {
    const storage = new FolderStorage(folder);
    const lock = new WriteLock(storage);
    await lock.acquire("Ann");
    const late = Promise.withResolvers<undefined>();
    vi.spyOn(storage, "writeRecord").mockReturnValueOnce(late.promise);
    const renewal = lock.renew();
    await lock.release();
    await lock.acquire("Ann");
    late.resolve(undefined);
    await renewal;
    expect(lock.isHeld).toBe(true);
    await lock.release();
  });

  test("the blocks of an earlier state go, and not before: somebody may still be reading it", async () => {
    await createCounted();
    const [writer, reader] = [await connect("me"), await connect("you")];
    const countBlocks = () => readdirSync(join(folder, "store", "box", "blocks")).length;
    const before = countBlocks();
    await raiseCount(writer, "me");
    const replaced = countBlocks() - before;
    for (let count = 2; count <= 4; count++) await raiseCount(writer, "me");
    expect([countBlocks(), await readCount(reader)]).toEqual([before + 4 * replaced, 0]);
    vi.advanceTimersByTime(25 * 3_600_000);
    await raiseCount(writer, "me");
    expect(countBlocks()).toBe(before + replaced);
  });

  test("the blocks of a state that has come back stay", async () => {
    await createCounted();
    const writer = await connect("me");
    await raiseCount(writer, "me");
    await writer.acquireWriteLock("me");
    await writer.uploadDatabase(countedDb, join(folder, "new.db"));
    vi.advanceTimersByTime(25 * 3_600_000);
    await writer.copyDatabase(countedDb, "copy");
    expect(await readCount(await connect("you"))).toBe(0);
  });

  test("a container has a new token, each time that the last one is old", async () => {
    let count = 0;
    const token = new ContainerToken({ accessToken: "0", tokenRefreshSeconds: 60, tokenFn: async () => `${++count}` });
    const tokens: string[] = [];
    for (let i = 0; i < 5; i++) {
      tokens.push(await token.getFresh());
      vi.advanceTimersByTime(31_000);
    }
    expect(tokens).toEqual(["0", "0", "1", "1", "2"]);
  });
});

test("of several who change a record, the first one wins, and nobody who knew an old state", async () => {
  const storage = new FolderStorage(folder);
  let known: string | undefined;
  for (let round = 0; round < 5; round++) {
    const writes = Array.from({ length: 8 }, (_, i) => storage.writeRecord("r", `${round}.${i}`, known));
    const written = (await Promise.all(writes)).filter((record) => record !== undefined);
    expect(written).toHaveLength(1);
    expect(await storage.readRecord("r")).toEqual(written[0]);
    known = written[0].state;
  }
  for (const old of [undefined, "1", "4"]) expect(await storage.writeRecord("r", "late", old)).toBeUndefined();
  expect((await storage.readRecord("r"))?.state).toBe(known);
});
