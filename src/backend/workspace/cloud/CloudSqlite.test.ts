/*
 * Checks how databases in cloud containers are named, versioned, locked and shared, running
 * against a cloud that `startCloud` sets up anew for each test. The tests share only the `cloud`
 * variable, whose folder also holds the local file that gets uploaded. Helpers make a container,
 * fill it under a write lock and pass on its place, so that a workspace can open the same
 * databases by another path. The later tests swap the token service for a stub, and let two
 * accessors write to one container at once.
 */
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { setOnlineStatus } from "#backend/state/onlineStatus.ts";
import { SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
import { startCloud, type TestCloud } from "#backend/workspace/testing/startCloud.ts";
import { WorkspaceImpl } from "#backend/workspace/WorkspaceImpl.ts";
import type { NativeCloudContainer } from "#native/VarnixNative.ts";
import { BlobContainer, type RequestTokenProps } from "./BlobContainerService.ts";
import { CloudCaches } from "./CloudCaches.ts";
import { CloudSqlite } from "./CloudSqlite.ts";
import { DbAccess } from "./DbAccess.ts";
import { PropertyStore } from "./PropertyStore.ts";

let cloud: TestCloud;
beforeEach(() => {
  cloud = startCloud();
});
afterEach(() => cloud[Symbol.dispose]());

const scope = { daxelId: "d" };
const metadata = { label: "test" };

describe("names and versions", () => {
  // "com10" passes because only a single digit after "com" or "lpt" makes a device name. The
  // lengths 255 and 256 lie on either side of the limit.
  test.each([
    [true, ["console", "com10", "a".repeat(255), "é b"]],
    [false, ["", "com1", "LPT9", "Nul", "a".repeat(256), "a.b", "a:1", "a/b", "a\tb", " a", "a "]],
  ])("a name can be stored everywhere: %s", (isValid, names) => {
    for (const name of names) {
      const check = () => CloudSqlite.validateDbName(name);
      if (isValid) expect(check, name).not.toThrow();
      else expect(check, name).toThrow(expect.objectContaining({ name: "invalid-name" }));
    }
  });

  // "version 2" is no strict version, so `clean` gives null and `coerce` fills the number up to
  // 2.0.0.
  test.each([
    [undefined, "0.0.0"],
    ["v1.2.3", "1.2.3"],
    ["=1.2.3-beta.1", "1.2.3-beta.1"],
    ["version 2", "2.0.0"],
  ])("version %s is %s", (text, version) => expect(CloudSqlite.validateDbVersion(text)).toBe(version));

  test("a text without a number is no version", () => {
    expect(() => CloudSqlite.validateDbVersion("new")).toThrow("invalid version specification");
  });
});

/** A connected container with empty databases of these names. */
async function createContainer(...names: string[]): Promise<NativeCloudContainer> {
  const props = await DbAccess.createBlobContainer({ scope, metadata });
  const container = CloudSqlite.createCloudContainer({ ...props, writeable: true });
  // The container needs its block size before it can be connected, and must be connected before it
  // can be locked.
  await container.initialize({ blockSize: 65536 });
  await container.connect(CloudCaches.getCache({ cacheName: "test" }));
  const localFileName = join(cloud.folder, "empty.db");
  new SQLiteDb().createDb(localFileName);
  await CloudSqlite.withWriteLock({ user: "me", container }, async () => {
    // Each name gets a copy of the same empty file. The lock is released only after
    // `withWriteLock` has uploaded the changes.
    for (const dbName of names) await CloudSqlite.transferDb("upload", container, { dbName, localFileName });
  });
  return container;
}

/**
 * Leaves out the access token, so whoever opens the container from this has to ask for one.
 */
function placeOf({ baseUri, containerId, storageType }: NativeCloudContainer) {
  return { baseUri, containerId, storageType };
}

test("databases of a container have versions", async () => {
  // "catalog:9.0.0" matches the query `cat*` too. It must be dropped by comparing base names, or
  // its 9.0.0 would win over 1.2.0.
  const container = await createContainer("cat:1.0.0", "cat:1.2.0", "cat:2.0.0-rc.1", "catalog:9.0.0", "plain");
  expect(CloudSqlite.querySemverMatch(container, { dbName: "cat" })).toBe("cat:1.2.0");
  expect(CloudSqlite.querySemverMatch(container, { dbName: "cat", includePrerelease: true })).toBe("cat:2.0.0-rc.1");
  const workspace = new WorkspaceImpl(new SettingsImpl());
  const open = async (dbName: string) => (await workspace.getWorkspaceDb({ ...placeOf(container), dbName })).dbFileName;
  expect([await open("cat"), await open("plain")]).toEqual(["cat:1.2.0", "plain"]);
  workspace.close();
  // With no version stored, the match falls back to 0.0.0 and puts it in the name, although the
  // database is stored as plain "plain".
  expect(CloudSqlite.querySemverMatch(container, { dbName: "plain" })).toBe("plain:0.0.0");
  // "^2" finds nothing because 2.0.0-rc.1 comes before 2.0.0. "newest" is no range at all, and
  // semver answers null for both.
  for (const version of ["^2", "newest"])
    expect(() => CloudSqlite.querySemverMatch(container, { dbName: "cat", version })).toThrow(
      `No version of 'cat' available for "${version}"`,
    );
  // Copying needs the write lock, so each call takes it and gives it back, also when the copy
  // fails.
  const raise = (version?: string) =>
    CloudSqlite.withWriteLock({ user: "me", container }, () =>
      CloudSqlite.createNewDbVersion(container, { fromDb: { dbName: "cat", version }, versionType: "minor" }),
    );
  expect(await raise()).toEqual({
    oldDb: { dbName: "cat", version: "1.2.0" },
    newDb: { dbName: "cat", version: "1.3.0" },
  });
  // A published version is never replaced.
  await expect(raise("~1.2.0")).rejects.toThrow("Error attempting to create new version cat:1.3.0 from cat:1.2.0");
  // The failed second attempt has left a single 1.3.0 behind.
  expect(container.queryDatabases("cat:*")).toEqual(["cat:1.0.0", "cat:1.2.0", "cat:1.3.0", "cat:2.0.0-rc.1"]);
});

test("tokens are asked of the service, unless this process is offline, and go to its store alone", async () => {
  const asked: RequestTokenProps[] = [];
  const service = BlobContainer.service;
  if (!service) throw new Error("no service");
  service.requestToken = async (props) => {
    asked.push(props);
    return { token: "t", baseUri: "https://store.test", provider: "azure" };
  };
  const request = (baseUri?: string) => CloudSqlite.requestToken({ containerId: "c", baseUri, accessLevel: "write" });
  // Only origins are compared, so the slash at the end doesn't matter.
  expect(await request("https://store.test/")).toBe("t");
  await expect(request("https://other.test")).rejects.toThrow("not at https://other.test");
  setOnlineStatus(false);
  try {
    expect(await request()).toBe("");
  } finally {
    // The status belongs to the whole process, so later tests would run offline without this.
    setOnlineStatus(true);
  }
  // The refused request counts, since the store is compared after the service has answered. The
  // offline one returns before asking.
  expect(asked).toHaveLength(2);
  expect(asked[0]).toMatchObject({ containerId: "c", accessLevel: "write", userToken: "user token" });
});

describe("DbAccess", () => {
  test("users share what they write, one at a time, and nothing of what failed", async () => {
    const props = await PropertyStore.CloudAccess.createNewContainer({ scope, metadata });
    const [one, other] = [1, 2].map(() => new PropertyStore.CloudAccess({ ...props, writeable: true }));
    expect(await other.reader.queryPropertyNames()).toEqual([]);
    // All three start together. Whatever the order between the accessors, the 3 must land after
    // the 1, as both come from `one`.
    await Promise.all([
      one.writeLocker.saveProperties({ "a/x": 1, b: { c: [true] } }),
      other.writeLocker.saveProperties({ "a/y": "two" }),
      one.writeLocker.saveProperties({ "a/x": 3 }),
    ]);
    const names = other.reader.queryPropertyNames("a/");
    expect([await names, await other.reader.getProperty("a/x"), await one.reader.getProperty("b")]).toEqual([
      ["a/x", "a/y"],
      3,
      { c: [true] },
    ]);

    const failing = one.withLockedDb({ operationName: "test" }, async () => {
      throw new Error("no");
    });
    await expect(failing).rejects.toThrow("no");
    await expect(one.reader.deleteProperties(["b"])).rejects.toThrow("reading only");
    // "none" was never saved: deleting a missing name is no error.
    await other.writeLocker.deleteProperties(["b", "none"]);
    expect(await one.reader.queryPropertyNames()).toEqual(["a/x", "a/y"]);
    await one.close();
    await other.close();
  });

  test("nothing but the operations can be called by name", async () => {
    const props = await DbAccess.createBlobContainer({ scope, metadata });
    const { writeLocker, reader } = new PropertyStore.CloudAccess(props);
    // "then" matters because a function under that name would make `await` treat the object as a
    // promise.
    for (const name of ["executeSQL", "closeDb", "nativeDb", "constructor", "__proto__", "then", "toString"])
      expect([name, Reflect.get(writeLocker, name), Reflect.get(reader, name)]).toEqual([name, undefined, undefined]);
  });
});
