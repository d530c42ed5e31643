/*
 * Covers the life of the host and what depends on it: startup and shutdown, settings of a project,
 * messages to and from a page, undoing of changes, and access to files. Each test has a fresh
 * temporary folder. Where a page is needed, a fake socket records what is sent, and the test
 * answers in its place. The host, the environment and the service for containers belong to the
 * whole process, so tests put back what they change.
 */
import { existsSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { copySample, findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { BlobContainer } from "#backend/workspace/cloud/BlobContainerService.ts";
import { FolderBlobService } from "#backend/workspace/cloud/FolderBlobService.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
import type { IpcListener, IpcSocketBackend } from "#common/ipc/IpcSocket.ts";
import { getTxnsIpcChannel } from "#common/ipc/ipcChannels.ts";
import { IpcAppHandler } from "./IpcAppHandler.ts";
import { IpcHost } from "./IpcHost.ts";
import { VarnixHost } from "./VarnixHost.ts";
import { VarnixJsFs } from "./VarnixJsFs.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "host-"));
});
afterEach(async () => {
  // The host keeps its files in the folder, so it must end before the folder goes. This runs after
  // tests that never started a host as well.
  await IpcHost.shutdown();
  rmSync(folder, { recursive: true });
});

test("starts with a folder and a profile, and leaves nothing behind in the process", async () => {
  const { XDG_CACHE_HOME } = process.env;
  process.env.XDG_CACHE_HOME = folder;
  const events: string[] = [];
  // The listener reads the workspace while the event is raised, which shows that it is set by
  // then.
  const removers = [
    VarnixHost.onWorkspaceStartup.addListener(() => events.push(`workspace ${VarnixHost.appWorkspace?.containerDir}`)),
    VarnixHost.onBeforeShutdown.addListener(() => events.push("shutdown")),
  ];
  try {
    await VarnixHost.startup();
    // The refused second startup must leave the running host as it is: the folders read below are
    // still those of the first.
    await expect(VarnixHost.startup()).rejects.toThrow("runs already");
    const { cacheDir, profileDir } = VarnixHost;
    // The variable counts on Linux; elsewhere only the relation of the two folders is checked.
    if (process.platform === "linux") expect(cacheDir.startsWith(folder)).toBe(true);
    expect(profileDir).toBe(join(cacheDir, "profiles", "default"));
    expect(existsSync(profileDir)).toBe(true);
    // The second round must do nothing, so the events below hold a single "shutdown".
    for (let i = 0; i < 2; i++) await VarnixHost.shutdown();
    expect(events).toEqual([`workspace ${join(cacheDir, "Workspace")}`, "shutdown"]);
    expect([VarnixHost.appWorkspace, VarnixHost.settingsSchemas]).toEqual([undefined, undefined]);
  } finally {
    for (const remove of removers) remove();
    // Assigning undefined would store the text "undefined" in the environment, so a variable that
    // wasn't set has to be deleted.
    if (XDG_CACHE_HOME === undefined) delete process.env.XDG_CACHE_HOME;
    else process.env.XDG_CACHE_HOME = XDG_CACHE_HOME;
  }
});

test("settings of a project win over those of the application, whose schemas give the defaults", async () => {
  const authorizationClient = { getAccessToken: async () => "token" };
  await VarnixHost.startup({ cacheDir: folder, authorizationClient });
  // Replaces the service that startup has installed. Shutdown clears only its own, so the test
  // clears this one itself.
  BlobContainer.service = new FolderBlobService(join(folder, "cloud"));
  try {
    const settings = VarnixHost.appWorkspace?.settings;
    VarnixHost.settingsSchemas?.addGroup({
      schemaPrefix: "map",
      settingDefs: { color: { type: "string", default: "red" }, size: { type: "integer" } },
    });
    // No dictionary has a value yet: color falls back on the schema's "red", and size, which has
    // no default, is undefined.
    expect([settings?.getSetting("map/color"), settings?.getSetting("map/size")]).toEqual(["red", undefined]);
    const { organization, application, daxel, varnix } = SettingsPriority;
    expect(() => settings?.addDictionary({ name: "x", priority: organization }, {})).toThrow("Use VarnixSettings");

    // Opens the project's workspace anew each time and closes it, so that each reading shows what
    // is stored by then.
    const readColor = async () => {
      const workspace = await VarnixHost.getDaxelWorkspace("project");
      for (const priority of [application, varnix])
        expect(() => workspace.settings.addDictionary({ name: "x", priority }, {})).toThrow(
          `Settings with priority ${priority} cannot be added to an Daxel workspace.`,
        );
      workspace.settings.addDictionary({ name: "x", priority: daxel }, {});
      const color = workspace.settings.getSetting("map/color");
      workspace.close();
      return color;
    };
    // Deleting a dictionary that was never saved must not fail.
    await VarnixHost.deleteSettingDictionary("project", "map");
    expect(await readColor()).toBe("red");
    await VarnixHost.saveSettingDictionary("project", "map", { "map/color": "blue" });
    expect(await readColor()).toBe("blue");
    // Without a project the model sees the application's "red". Once it has the project's id,
    // loading again brings the project's "blue".
    const model = openSample();
    await model.loadWorkspaceSettings();
    expect(model.workspace.settings.getSetting("map/color")).toBe("red");
    model.daxelId = "project";
    await model.loadWorkspaceSettings();
    expect(model.workspace.settings.getSetting("map/color")).toBe("blue");
    await VarnixHost.deleteSettingDictionary("project", "map");
    expect(await readColor()).toBe("red");

    const missing = { baseUri: "", storageType: "", containerId: "missing" };
    await expect(VarnixHost.getDaxelWorkspace([missing])).rejects.toThrow(
      "attempting to load workspace settings for the supplied settings workspace db properties",
    );
  } finally {
    BlobContainer.service = undefined;
  }
});

test("the page learns what has changed in a model, and answers what it is asked until the host ends", async () => {
  const sent: unknown[][] = [];
  const listeners = new Map<string, IpcListener>();
  const socket: IpcSocketBackend = {
    send: (...message) => void sent.push(message),
    handle: () => () => {},
    addListener: (channel, listener) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
    removeListener: () => {},
  };
  await IpcHost.startup({ ipcHost: { socket }, varnixHost: { cacheDir: folder } });
  const db = StandaloneDb.openFile(copySample());
  db.rootSubject = { name: "Town hall" };
  expect(sent).toContainEqual([getTxnsIpcChannel(db.key), "notifyRootSubjectChanged", { name: "Town hall" }]);

  // Forgets the earlier notifications, so that the questions are the first messages in the list.
  sent.length = 0;
  const questions = ["open", "close", "wait"].map((name) => IpcHost.invoke("doors", name, "hall"));
  // A question is sent as channel, identifier, method name and arguments. The page returns the
  // identifier with its answer.
  const [[, first], [, second]] = sent;
  const [answer] = listeners.values();
  // The second question is answered before the first, which shows that answers are matched by
  // identifier and not by order.
  answer({}, second, { error: { message: "It is stuck" } });
  answer({}, first, { result: "open now" });
  // The third question, "wait", has no answer yet. Shutdown must reject it, or its caller would
  // wait forever.
  await IpcHost.shutdown();
  expect(sent[0]).toEqual(["doors", first, "open", "hall"]);
  expect(await Promise.allSettled(questions)).toMatchObject([
    { value: "open now" },
    { reason: { message: "It is stuck" } },
    { reason: { message: expect.stringContaining("shut down") } },
  ]);
  expect(() => IpcHost.send("doors", "open")).toThrow("no connection");
  // The end of the host closes the models that are still open.
  expect(db.isOpen).toBe(false);
});

test("all local changes of a model can be undone, with a schema that came in between", async () => {
  const db = openSample();
  const handler = new IpcAppHandler();
  // With nothing to undo, the call must simply succeed.
  await handler.reverseAllTxn(db.key);
  const id = findPart(db, "Column 0.A1");
  const rename = (userLabel: string) => withEditTxn(db, (txn) => txn.updateElement({ id, userLabel }));
  // The schema comes between two renames, so undoing has to cross a change of the schema and then
  // go on to the first rename.
  rename("First");
  db.nativeDb.importSchemas([{ name: "Town", alias: "town", version: "1.0.0" }]);
  db.saveChanges();
  rename("Second");
  expect(db.getSchemaProps("Town").name).toBe("Town");
  await handler.reverseAllTxn(db.key);
  expect(db.elements.getElementProps(id).userLabel).toBe("Column 0.A1");
  expect(db.querySchemaVersionNumbers("Town")).toBeUndefined();
  // The answer tells whether a scope is active after the call.
  expect(await handler.toggleGraphicalEditingScope(db.key, true)).toBe(true);
  expect(await handler.toggleGraphicalEditingScope(db.key, false)).toBe(false);
});

test("files are read line by line, and told from links and folders", async () => {
  const path = join(folder, "a", "b", "lines.txt");
  // The join resolves ".." in the text of the path, so this makes the folders a and b but not
  // lines.txt.
  VarnixJsFs.recursiveMkDirSync(join(path, ".."));
  // The size is 5 + 4 + 1 + 4 = 14 bytes, with the line ends counted. Mode 0o444 lacks the owner's
  // right to write, which makes the file read-only.
  writeFileSync(path, "one\r\ntwo\n\nfour", { mode: 0o444 });
  symlinkSync(path, join(folder, "link"));
  const readLines = async (name: string) => {
    const lines: string[] = [];
    for await (const line of VarnixJsFs.readLines(name)) lines.push(line);
    return lines;
  };
  // Both kinds of line end are cut off, an empty line is kept, and the last line needs no end.
  expect(await readLines(path)).toEqual(["one", "two", "", "four"]);
  // A generator runs only when it is asked for a value, so the missing file shows when the loop
  // begins.
  await expect(readLines(join(folder, "none"))).rejects.toThrow("ENOENT");
  expect(VarnixJsFs.lstatSync(path)).toMatchObject({ size: 14, isFile: true, isSymbolicLink: false, isReadOnly: true });
  expect(VarnixJsFs.lstatSync(join(folder, "link"))).toMatchObject({ isFile: false, isSymbolicLink: true });
  VarnixJsFs.removeSync(join(folder, "a"));
  expect(VarnixJsFs.lstatSync(path)).toBeUndefined();
});
