/*
 * Runs workspace databases, settings and shared cloud containers against real files on disk. Hooks
 * build a new cloud and a new workspace around each test, so a test can rename folders or replace
 * files freely. For local databases, `createLocalDb` writes a file below the workspace's
 * `containerDir` and returns the props with which the test then asks for it. For the cloud,
 * `SettingsEditor` first has to make the settings container, and `getDaxelSettingsSources` then
 * gives the props that lead to it. Tests that need a schema put it into the shared `hostState`
 * themselves.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { hostState } from "#backend/state/hostState.ts";
import { BlobContainer } from "#backend/workspace/cloud/BlobContainerService.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { getDaxelSettingsSources, SettingsEditor } from "./SettingsEditor.ts";
import { SettingsImpl } from "./SettingsImpl.ts";
import { SettingsPriority } from "./SettingsPriority.ts";
import { constructSettingsSchemas } from "./SettingsSchemasImpl.ts";
import { startCloud, type TestCloud } from "./testing/startCloud.ts";
import { isSafeFileExtension, type WorkspaceDbImpl, type WorkspaceDbProps } from "./WorkspaceDbImpl.ts";
import { throwWorkspaceDbLoadErrors, type WorkspaceDbLoadError, WorkspaceImpl } from "./WorkspaceImpl.ts";
import { WorkspaceSqliteDb } from "./WorkspaceSqliteDb.ts";

let cloud: TestCloud;
let workspace: WorkspaceImpl;
beforeEach(() => {
  cloud = startCloud();
  workspace = new WorkspaceImpl(new SettingsImpl());
});
afterEach(() => {
  // The workspace goes first, while the cloud that its containers may be connected to still
  // exists.
  workspace.close();
  cloud[Symbol.dispose]();
});

const local = { baseUri: "", storageType: "" };

/** Fills a database of a local container. */
function createLocalDb(containerId: string, fill: (db: WorkspaceSqliteDb) => void = () => {}): WorkspaceDbProps {
  // Has to be the path that `resolveDbFileName` builds for a local container: `containerDir`, then
  // the id, then `workspace-db.db`, because the returned props name no database and so get the
  // default name.
  const path = join(workspace.containerDir, containerId, "workspace-db.db");
  mkdirSync(dirname(path), { recursive: true });
  WorkspaceSqliteDb.createNewDb(path);
  const db = new WorkspaceSqliteDb();
  db.openDb(path, OpenMode.ReadWrite);
  fill(db);
  db.closeDb(true);
  return { ...local, containerId };
}

/**
 * `table` becomes part of the SQL text, since a parameter can't stand for a table; `id` and
 * `value` are bound. One statement serves both `strings` and `blobs` because they have the same
 * two columns.
 */
function insert(db: WorkspaceSqliteDb, table: string, id: string, value: string | Uint8Array): void {
  db.withSqliteStatement(`INSERT INTO ${table}(id,value) VALUES(?,?)`, (statement) => {
    statement.bindValues([id, value]);
    statement.stepForWrite();
  });
}

describe("WorkspaceDbImpl", () => {
  test("reads texts and bytes, and lists their names", async () => {
    const props = createLocalDb("plain", (db) => {
      for (const id of ["b/2", "a/1", "b/1"]) insert(db, "strings", id, `text of ${id}`);
      insert(db, "blobs", "logo", Uint8Array.of(1, 2, 3, 4));
    });
    const db = await workspace.getWorkspaceDb(props);
    expect([db.getString("a/1"), db.getString("x"), db.getBlob("x")]).toEqual(["text of a/1", undefined, undefined]);
    expect(db.getBlob("logo")).toEqual(Uint8Array.of(1, 2, 3, 4));
    // `getString` and `getBlob` open the database for themselves, but a blob reader outlives the
    // call that makes it, so the database has to be held open here until the reader is closed.
    db.open();
    const reader = db.getBlobReader("logo");
    // Offset first, then length: two bytes from offset 1 of 1, 2, 3, 4 are 2 and 3.
    expect(reader.read(1, 2)).toEqual(Uint8Array.of(2, 3));
    reader.close();
    expect(() => db.getBlobReader("x")).toThrow('no blob "x"');
    db.close();

    const list = (args: object) => {
      const names: string[] = [];
      // The spread reads all names inside the callback. They come from a generator that steps the
      // statement, which is in use only until the callback returns.
      db.queryResources({ ...args, callback: (found) => names.push(...found) });
      // The query has no ORDER BY, so the order of the rows is not something to compare.
      return names.sort();
    };
    expect(list({})).toEqual(["a/1", "b/1", "b/2"]);
    expect(list({ namePattern: "b/%", nameCompare: "LIKE" })).toEqual(["b/1", "b/2"]);
    expect(list({ type: "blob", namePattern: "logo" })).toEqual(["logo"]);
    // The operator is put into the SQL text unbound, which is why it must be one of the listed
    // ones, whatever the declared type says.
    expect(() => list({ namePattern: "x", nameCompare: "=1 OR 1=" })).toThrow("compares no names");
    expect(() => db.prefetch()).toThrow("no cloud container to prefetch");
  });

  test("extracts a file once, and again when it isn't the same any more", async () => {
    const source = join(cloud.folder, "note.txt");
    writeFileSync(source, "hello");
    const props = createLocalDb("files", (db) => {
      db.nativeDb.embedFile("../../notes/?", source);
      db.nativeDb.embedFile("plain", source);
    });
    const db = await workspace.getWorkspaceDb(props);
    const path = db.getFile("../../notes/?") ?? "";
    // The name itself can't be a path, so the file is called by a SHA-1 in 40 hex digits, and only
    // the extension survives. The first "files" is the container's id, "Files" its `filesDir`; the
    // points between match either kind of path separator.
    expect(path).toMatch(/files.Files.[0-9a-f]{40}\.txt$/);
    expect(db.getFile("plain")).not.toBe(path);
    expect([readFileSync(path, "utf8"), statSync(path).mode & 0o777]).toEqual(["hello", 0o444]);
    const { ino } = statSync(path);
    expect(db.getFile("../../notes/?")).toBe(path);
    // An extraction puts a new file in place of the old one, so an unchanged inode shows that the
    // second call wrote nothing.
    expect(statSync(path).ino).toBe(ino);

    const target = join(cloud.folder, "own", "copy");
    mkdirSync(dirname(target));
    // As long as "hello", five bytes, so the size can't tell the two apart; only the modification
    // time set below makes `getFile` replace it.
    writeFileSync(target, "other");
    utimesSync(target, 5, 5);
    expect(db.getFile("plain", target)).toBe(target);
    expect(readFileSync(target, "utf8")).toBe("hello");
    // The file with the random suffix, under which the content was extracted, must be gone.
    expect(readdirSync(dirname(target))).toEqual(["copy"]);
    expect(db.getFile("missing")).toBeUndefined();
  });

  // Sixteen is the last length allowed. Nine "é" are only 9 characters but 18 bytes in UTF-8, so
  // the byte limit refuses them.
  test.each([
    ["txt", true],
    ["", true],
    ["a".repeat(16), true],
    ["txt.", false],
    ["a:b", false],
    ["../x", false],
    ["é".repeat(9), false],
  ])("extension %j is safe: %s", (extension, isSafe) => expect(isSafeFileExtension(extension)).toBe(isSafe));
});

describe("WorkspaceImpl", () => {
  test("a setting names databases: those of the dictionary that wins, or of all", async () => {
    const [low, high] = [createLocalDb("low"), createLocalDb("high")];
    const add = (priority: number, value: WorkspaceDbProps) =>
      workspace.settings.addDictionary({ name: "s", priority }, { "app/dbs": [{ ...value }] });
    add(SettingsPriority.application, low);
    add(SettingsPriority.organization, high);
    const find = (filter?: () => boolean) =>
      workspace.resolveWorkspaceDbSetting("app/dbs", filter).map(({ containerId }) => containerId);
    // Organization, 300, is above application, 200, and without a schema only the winning
    // dictionary counts.
    expect(find()).toEqual(["high"]);
    expect(find(() => false)).toEqual([]);
    hostState.settingsSchemas = constructSettingsSchemas();
    const dbs = { type: "array", combineArray: true } as const;
    hostState.settingsSchemas.addGroup({ schemaPrefix: "app", settingDefs: { dbs } });
    // The dictionaries are the same as before; `combineArray` in the schema is what adds the lower
    // one, after the higher.
    expect(find()).toEqual(["high", "low"]);
  });

  test("has databases in the folder and settings in the files that it was given", async () => {
    createLocalDb("own");
    const containerDir = join(cloud.folder, "elsewhere");
    // `createLocalDb` writes below the first workspace's folder, so moving that folder leaves the
    // database only where `given` is told to look.
    renameSync(workspace.containerDir, containerDir);
    const settingsFiles = join(cloud.folder, "app.json");
    writeFileSync(settingsFiles, '{"app/size": 4}');
    const given = new WorkspaceImpl(new SettingsImpl(), { containerDir, settingsFiles });
    expect(given.settings.getSetting("app/size")).toBe(4);
    expect((await given.getWorkspaceDb({ ...local, containerId: "own" })).dbFileName).toContain("elsewhere");
    given.close();
  });

  test("loads each database once, and tells of those that it can't load", async () => {
    const good = createLocalDb("good");
    const problems: WorkspaceDbLoadError[] = [];
    const missing = { ...local, containerId: "missing", accessToken: "secret" };
    // The third repeats the first and must add neither a database nor a problem. The last two fail
    // on names: one as container id, one as database name.
    const dbs = [good, missing, { ...good }, { ...local, containerId: "../good" }, { ...good, dbName: "../x" }];
    const found = await workspace.getWorkspaceDbs({ dbs, problems });
    expect(found.map(({ dbName }) => dbName)).toEqual(["workspace-db"]);
    expect(problems.map(({ wsDbProps }) => wsDbProps?.containerId)).toEqual(["missing", "../good", "good"]);
    expect(() => throwWorkspaceDbLoadErrors("loading", problems)).toThrow("missing: There is no file");
    // The spread lays open each error's own enumerable fields, where a token kept with the props
    // would show.
    expect(JSON.stringify(problems.map((error) => ({ ...error })))).not.toContain("secret");
  });

  test("workspaces share a container of the cloud until the last one closes", async () => {
    await (await SettingsEditor.constructForDaxel("d")).close();
    const [source] = (await getDaxelSettingsSources("d")) ?? [];
    const other = new WorkspaceImpl(new SettingsImpl());
    const [one, two] = await Promise.all([workspace, other].map((user) => user.getWorkspaceDb(source)));
    expect(one).not.toBe(two);
    const container = one.container.cloudContainer;
    expect(two.container.cloudContainer).toBe(container);
    const { workspaceContainers } = workspace.getCloudCache();
    const close = async (db: WorkspaceDbImpl) => {
      db.container.close();
      return [container?.isConnected, workspaceContainers.size];
    };
    // Closing `one` twice must release its share once; a second release would disconnect the
    // container while `two` still uses it.
    for (let time = 0; time < 2; time++) expect(await close(one)).toEqual([true, 1]);
    expect(await close(two)).toEqual([false, 0]);
  });

  test("asks again for a container that couldn't be reached", async () => {
    await (await SettingsEditor.constructForDaxel("d")).close();
    const [source] = (await getDaxelSettingsSources("d")) ?? [];
    const props = { ...source, accessToken: "token" };
    const folder = join(fileURLToPath(source.baseUri), source.containerId);
    renameSync(folder, `${folder}.away`);
    await expect(workspace.getWorkspaceDb(props)).rejects.toThrow();
    renameSync(`${folder}.away`, folder);
    // The same props as in the failed call, so a remembered failure would be returned here again.
    expect((await workspace.getWorkspaceDb(props)).container.cloudContainer?.isConnected).toBe(true);
  });

  test("asks for a token only where one is needed", async () => {
    const service = BlobContainer.service;
    if (!service) throw new Error("no service");
    const place = await service.create({ scope: { daxelId: "d" }, metadata: { label: "" }, userToken: "" });
    const asked: string[] = [];
    service.requestToken = async ({ accessLevel }) => {
      asked.push(accessLevel);
      return undefined;
    };
    const props = { baseUri: place.baseUri, containerId: place.containerId, storageType: place.provider };
    // The container is an empty one.
    for (const more of [{ baseUri: "" }, { isPublic: true }, { accessToken: "t" }, {}])
      await workspace.getContainerAsync({ ...props, ...more }).catch(() => {});
    // Four calls, one request: the replaced `baseUri`, the public container and the token brought
    // along each make asking needless.
    expect(asked).toEqual(["read"]);
  });

  test("a project's people share settings, which have to be what their schema says", async () => {
    hostState.settingsSchemas = constructSettingsSchemas();
    hostState.settingsSchemas.addGroup({ schemaPrefix: "app", settingDefs: { size: { type: "integer" } } });
    expect(await SettingsEditor.getForDaxel("d")).toBeUndefined();
    expect(await getDaxelSettingsSources("d")).toBeUndefined();
    const editor = await SettingsEditor.constructForDaxel("d");
    await editor.updateSettingsResource("first", { "app/size": 1 }, "ann");
    // `other` has no definition, and `validateSetting` lets names without one pass.
    await editor.updateSettingsResource("second", { "app/size": 2, other: [] }, "ann");
    await editor.updateSettingsResource("third", { "app/size": 3 }, "ann");
    await expect(editor.updateSettingsResource("first", { "app/size": "big" })).rejects.toThrow("expected integer");
    await editor.removeString("third");
    await editor.close();

    const sources = (await getDaxelSettingsSources("d")) ?? [];
    await workspace.loadSettingsDictionary(sources);
    const entries = [...workspace.settings.getSettingEntries("app/size")];
    // The later resource comes first. "first" still has 1, so the refused "big" changed nothing,
    // and the removed "third" is absent.
    expect(entries.map(({ value, dictionary }) => [value, dictionary.props.name])).toEqual([
      [2, "second"],
      [1, "first"],
    ]);
    const problems: WorkspaceDbLoadError[] = [];
    // With a `problems` array, the missing resource is reported there and the call doesn't reject.
    await workspace.loadSettingsDictionary({ ...sources[0], resourceName: "third" }, problems);
    expect(problems.map(({ message }) => message)).toEqual(['settings-db has no settings "third"']);
  });
});
