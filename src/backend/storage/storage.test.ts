/*
 * Runs the storage classes against a local Azurite process, so that signatures, expiry and
 * permissions are judged by a server and not by mocks. The setup starts the process, reads its
 * address from its output and registers two named storages for the same account. The tests share
 * this store and the "site" container, and reuse one reference, so the first two upload their own
 * content before they read. The last one checks registration and sends nothing to the store.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { TileStorage } from "#backend/state/TileStorage.ts";
import { take } from "#clients/models/EntityListIterator.ts";
import { AzureClientStorage } from "./azure/AzureClientStorage.ts";
import { AzureServerStorageDependency } from "./azure/AzureServerStorageDependency.ts";
import { MemoryContainer } from "./dependencies/DIContainer.ts";
import type { ObjectReference } from "./objects.ts";
import type { ServerStorage } from "./ServerStorage.ts";
import { Types } from "./Types.ts";
import { downloadFromUrl, uploadToUrl } from "./transfers.ts";

/**
 * Serves as the server's working directory and holds the files that the tests transfer.
 */
const folder = mkdtempSync(join(tmpdir(), "storage-"));
const accountName = "lumaro";
/**
 * The server expects account keys in Base64.
 */
const accountKey = Buffer.from("only for this test").toString("base64");
const container = new MemoryContainer();
let store: ReturnType<typeof spawn>;
let storage: ServerStorage;

/** Runs a real server of the provider's protocol on a port of its own. */
beforeAll(async () => {
  const script = join(import.meta.dirname, "../../../node_modules/azurite/dist/src/blob/main.js");
  // Port 0 lets the system choose a free one, so parallel runs don't collide. Blobs stay in memory
  // and vanish with the process.
  const options = ["--blobPort", "0", "--inMemoryPersistence", "--skipApiVersionCheck", "--disableTelemetry"];
  store = spawn(process.execPath, [script, ...options], {
    cwd: folder,
    env: { ...process.env, AZURITE_ACCOUNTS: `${accountName}:${accountKey}` },
  });
  let output = "";
  // Output arrives in pieces, so it is collected and searched as a whole. Both streams are read,
  // which also shows the address if it is written to the error stream.
  for (const stream of [store.stdout, store.stderr]) stream?.on("data", (text) => (output += text));
  // Polls until the pattern matches. The first element of the match is the whole text and is
  // skipped.
  const [, address] = await vi.waitUntil(() => /(http:\/\/[\d.]+:\d+)/.exec(output));
  const dependency = await AzureServerStorageDependency.load();
  const config = { accountName, accountKey, baseUrl: `${address}/${accountName}` };
  // Two names for one account give two separate instances, which the copy below needs as source
  // and target.
  for (const instanceName of ["photos", "tiles"]) dependency.registerInstance(container, { ...config, instanceName });
  storage = container.resolve(Types.Server.serverStorage, "photos");
  await storage.createBaseDirectory("site");
});

afterAll(async () => {
  store.kill();
  // The process must be gone before its working directory is removed. `exit` is emitted later than
  // the call of `kill`, so listening after it misses nothing.
  await once(store, "exit");
  rmSync(folder, { recursive: true });
});

/**
 * The space in the name and the nested directory make the tests cover encoding and splitting of
 * paths.
 */
const reference: ObjectReference = { baseDirectory: "site", relativeDirectory: "2026/may", objectName: "crane 1.txt" };

test("buffers, streams and files are kept under their names, with what is known of them", async () => {
  // Nothing here creates "new": the local download has to, and the later `writeFileSync` relies on
  // it.
  const path = join(folder, "new", "crane.txt");
  const headers = { contentType: "text/plain" };
  await storage.upload(reference, Buffer.from("one"), { author: "ines" }, headers);
  // "one" has 3 bytes. Further properties, such as the time of the last change, are ignored by
  // `toMatchObject`.
  expect(await storage.getObjectProperties(reference)).toMatchObject({
    size: 3,
    metadata: { author: "ines" },
    ...headers,
  });
  expect(await storage.download(reference, "local", path)).toBe(path);
  writeFileSync(path, "from a file");
  await storage.uploadInMultipleParts(reference, path);
  expect((await storage.download(reference, "buffer")).toString()).toBe("from a file");
  // Two chunks show that a stream is joined in order. The upload also replaces what the file left
  // under the same name.
  await storage.upload(reference, Readable.from([Buffer.from("from "), Buffer.from("a stream")]));
  expect((await storage.download(reference, "buffer")).toString()).toBe("from a stream");

  const copy = { baseDirectory: "site", objectName: "copy" };
  await storage.copyObject(container.resolve(Types.Server.serverStorage, "tiles"), reference, copy);
  const found = await take(storage.listObjects({ baseDirectory: "site" }), 10);
  // Blobs are listed by name, and "2026/…" sorts before "copy". The object without a directory
  // must come back without the property.
  expect(found).toEqual([reference, copy]);
  await storage.deleteObject(copy);
  expect(await storage.objectExists(copy)).toBe(false);

  writeFileSync(path, "");
  await expect(storage.upload(reference, path)).rejects.toThrow("is empty");
  const missing = { ...reference, objectName: "missing" };
  // The cast gets a wrong type past the compiler. Since the object is missing too, the message
  // shows that the type is checked before the store is asked.
  await expect(storage.download(missing, "file" as "buffer")).rejects.toThrow("Type 'file' is not supported");
  // The file at `path` is still empty, so this error shows that the directory is checked before
  // the file.
  await expect(storage.upload({ ...reference, relativeDirectory: "../other" }, path)).rejects.toThrow('"../other"');
});

test("others get at objects for as long as they may, and only for what they may", async () => {
  await storage.upload(reference, Buffer.from("mine"));
  const expiry = { expiresInSeconds: 60 };
  const url = await storage.getDownloadUrl(reference, expiry);
  expect(await downloadFromUrl({ transferType: "buffer", url })).toEqual(Buffer.from("mine"));
  // Azure requires this header when a blob is put by a plain HTTP request.
  const blob = { "x-ms-blob-type": "BlockBlob" };
  await expect(uploadToUrl(url, Buffer.from("no"), blob), "a read access doesn't write").rejects.toThrow("status 403");
  const path = join(folder, "theirs.txt");
  writeFileSync(path, "theirs");
  await uploadToUrl(await storage.getUploadUrl(reference, expiry), path, blob);
  // A date in the past is signed like any other, so it is the server that refuses the address.
  const late = await storage.getDownloadUrl(reference, { expiresOn: new Date(Date.now() - 1000) });
  await expect(downloadFromUrl({ transferType: "local", url: late, localPath: path })).rejects.toThrow("status 403");
  // The refused download was aimed at this very file, which must not be emptied or overwritten by
  // the error's body.
  expect(readFileSync(path, "utf8"), "a refused download leaves the file").toBe("theirs");

  const transferConfig = await storage.getDownloadConfig({ baseDirectory: "site" }, expiry);
  // The configuration goes to others, so it may hold a signature made with the key, but not the
  // key.
  expect(JSON.stringify(transferConfig)).not.toContain(accountKey);
  const client = new AzureClientStorage();
  const input = { transferConfig, reference };
  // Reads what was uploaded through the signed address above, so the order of these steps matters.
  expect(await client.download({ ...input, transferType: "buffer" })).toEqual(Buffer.from("theirs"));
  await expect(client.upload({ ...input, data: Buffer.from("no") })).rejects.toThrow();
  // The address itself is valid for reading. Only the provider's name is wrong, and that alone
  // must stop the download.
  const foreign = { url, storageType: "other", transferType: "buffer" } as const;
  await expect(client.download(foreign)).rejects.toThrow('"other"');
  // The signal is aborted before the call, so the outcome doesn't depend on timing.
  const aborted = { ...input, transferType: "buffer", abortSignal: AbortSignal.abort() } as const;
  await expect(client.download(aborted)).rejects.toMatchObject({ name: "AbortError" });
});

test("tiles of models are put there, each model in its own place", async () => {
  const tiles = new TileStorage(storage);
  const varnixId = "7c7e1c4c-4f47-4b8f-8a6c-7c6f0c0d7f5a";
  await tiles.initialize(varnixId);
  // The second call must succeed although the container is there already.
  await tiles.initialize(varnixId);
  await tiles.uploadTile(varnixId, "c1", "4_0-E:4_0x1c", "-1-0-0-0-0-1", Buffer.from("tile"));
  // The expected layout has the model as the container, and the tile's name at the end of the
  // path.
  const relativeDirectory = "tiles/4_0-E:4_0x1c/c1";
  const tile = { baseDirectory: varnixId, relativeDirectory, objectName: "-1-0-0-0-0-1" };
  expect((await storage.download(tile, "buffer")).toString()).toBe("tile");
});

test("instances need a name, and are found by it only", async () => {
  const dependency = await AzureServerStorageDependency.load();
  // Nothing listens at this address, and nothing needs to: the missing name is refused before a
  // storage is made.
  const config = { accountName, accountKey, baseUrl: "http://localhost" };
  expect(() => dependency.registerInstance(new MemoryContainer(), config)).toThrow('"instanceName"');
  // Both storages were bound with names, so a lookup without one finds nothing, not the first of
  // them.
  expect(() => container.resolve(Types.Server.serverStorage)).toThrow("Nothing is bound");
  expect(container.resolve(Types.Server.serverStorage, "tiles")).not.toBe(storage);
});
