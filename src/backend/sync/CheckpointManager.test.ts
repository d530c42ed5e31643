/*
 * Runs the checkpoint code against a shared sample model with a hub in a folder, where Ann's
 * briefcase makes the changesets. The tests cover how a version is built from an older checkpoint,
 * which files a download may replace, when the hub gets a new checkpoint, and when old copies
 * leave the disk. The last test puts a checkpoint into a cloud container and follows how tokens
 * are renewed. Hubs with other answers are made by laying a few methods over the real one, so
 * everything else still reaches the shared hub.
 */
import { copyFileSync, existsSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { hostState } from "#backend/state/hostState.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { CloudSqlite } from "#backend/workspace/cloud/CloudSqlite.ts";
import { DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
import { startCloud } from "#backend/workspace/testing/startCloud.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { CheckpointManager, type CheckpointProps } from "./CheckpointManager.ts";
import type { HubAccess } from "./hub/HubAccess.ts";
import { RpcBriefcaseUtility } from "./RpcBriefcaseUtility.ts";
import { SnapshotDb } from "./SnapshotDb.ts";
import { SharedSample } from "./testing/SharedSample.ts";
import { V2CheckpointManager } from "./V2CheckpointManager.ts";

let shared: SharedSample;
let ann: BriefcaseDb;

// Each test starts with a new model and without locks, so Ann can insert without asking for any.
beforeEach(async () => {
  shared = new SharedSample();
  await shared.create({ usesLocks: false });
  ann = await shared.openBriefcase("Ann");
});
afterEach(() => shared.dispose());

/**
 * Makes one changeset with one new subject. The nth push of a test therefore gives changeset n,
 * which the tests rely on when they ask for an index.
 */
async function push(name: string): Promise<void> {
  withEditTxn(ann, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, name));
  await ann.pushChanges({ description: name });
}

/**
 * The hub fills in the id that belongs to the index, which is needed because files are compared by
 * the id of their changeset.
 */
const checkpointAt = (index: number): Promise<CheckpointProps> =>
  CheckpointManager.toCheckpointProps({ varnixId: shared.varnixId, daxelId: ann.daxelId, changeset: { index } });

function contentOf(path: string): unknown {
  const db = new VarnixNative.QvfDb();
  db.openVarnix(path, OpenMode.Readonly);
  try {
    return readContent(db.connection);
  } finally {
    db.closeFile();
  }
}

test("a version is made of the checkpoint before it, and never replaces somebody's work", async () => {
  const { hub, varnixId, folder } = shared;
  for (const name of ["1", "2", "3"]) await push(name);
  const third = { checkpoint: await checkpointAt(3), localFile: join(folder, "third.qvf") };
  await CheckpointManager.downloadCheckpoint(third);
  // Once the first three changesets are deleted below, versions 4 and 5 can be built only from
  // this checkpoint and the changesets after it.
  await hub.uploadCheckpoint({ varnixId, changesetIndex: 3, localFile: third.localFile });
  // These aren't used any more.
  for (const { id } of await hub.queryChangesets({ varnixId })) rmSync(join(folder, "hub", varnixId, "changesets", id));
  await push("4");
  await push("5");
  // Read between the fifth and the sixth push, so this is what version 5 has to contain. The sixth
  // shows that a download stops at the version asked for.
  const content = readContent(ann.nativeDb.connection);
  await push("6");

  // Downloads of different versions to one path run one after the other.
  const localFile = join(folder, "version.qvf");
  const [fourth, fifth] = [await checkpointAt(4), await checkpointAt(5)];
  const download = (checkpoint: CheckpointProps, path = localFile) =>
    CheckpointManager.downloadCheckpoint({ checkpoint, localFile: path });
  // The first call for version 5 waits for version 4 and then replaces it as an outdated download.
  // The second one has the same key and shares the promise of the first.
  await Promise.all([download(fourth), download(fifth), download(fifth)]);
  expect(CheckpointManager.verifyCheckpoint(fifth, localFile)).toBe(true);
  expect(contentOf(localFile)).toEqual(content);
  // Nothing lies at `other.qvf`, and the first alias holds version 3. The second alias is version
  // 5 already, so the request is pointed to it and nothing is downloaded.
  const request = { checkpoint: fifth, localFile: join(folder, "other.qvf"), aliasFiles: [third.localFile, localFile] };
  await CheckpointManager.downloadCheckpoint(request);
  expect(request.localFile).toBe(localFile);

  // Half a download is no model.
  writeFileSync(localFile, readFileSync(third.localFile).subarray(0, 50_000));
  // A process has ended during another one, and has left a log.
  withEditTxn(ann, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, "Not pushed"));
  copyFileSync(`${ann.pathName}-wal`, `${localFile}.download-wal`);
  // The cut file counts as nothing and may be replaced. The log lies beside the unfinished file
  // and holds a subject that was never pushed, which must not get into the result.
  await download(fifth);
  expect(contentOf(localFile)).toEqual(content);

  // Nor is a briefcase a download, even without changes in it.
  const { pathName: clean } = await shared.openBriefcase("Ben");
  // Ben's file has the same model id, but it has a briefcase id of its own, which marks it as
  // somebody's work.
  await expect(download(fifth, clean)).rejects.toThrow("which no download replaces");
  const work = join(folder, "work.qvf");
  const { pathName } = ann;
  // Closed before the copy is made, so that the file can be copied as a whole. It still holds the
  // insert that wasn't pushed.
  ann.close();
  copyFileSync(pathName, work);
  const bytes = readFileSync(work);
  await expect(download(fifth, work)).rejects.toThrow("which no download replaces");
  // The refusal has to come before anything is written, so the bytes are compared and not just the
  // error.
  expect(readFileSync(work).equals(bytes)).toBe(true);
});

test("the hub gets one new checkpoint when many changesets have come since the last one", async () => {
  const { hub, varnixId } = shared;
  // Holds back the first upload until the second push is done, so that the second push surely
  // meets an upload under way.
  const pushed = Promise.withResolvers<void>();
  // Only these two methods differ. Checkpoints that are uploaded still land in the real hub, where
  // the test looks for them.
  hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, {
    // As if the last one were 500 changesets ago.
    queryCheckpoints: async () => [-499],
    uploadCheckpoint: async (arg: Parameters<HubAccess["uploadCheckpoint"]>[0]) => {
      await pushed.promise;
      await hub.uploadCheckpoint(arg);
    },
  });
  // 1 - (-499) is 500, which is just enough for a new checkpoint.
  await push("1");
  await push("2");
  pushed.resolve();
  // The second push found the model among the running uploads and started none, so there is no
  // checkpoint 2. The upload runs in the background, hence the waiting.
  await vi.waitFor(async () => expect(await hub.queryCheckpoints({ varnixId })).toEqual([0, 1]));
  const checkpoint = await checkpointAt(1);
  const file = await hub.findCheckpointFile(checkpoint);
  expect(CheckpointManager.verifyCheckpoint(checkpoint, file ?? "")).toBe(true);
  // The next push looks again.
  await push("3");
  // 3 - (-499) is 502, so a checkpoint is due again, and the model is no longer marked as
  // uploading.
  await vi.waitFor(async () => expect(await hub.queryCheckpoints({ varnixId })).toEqual([0, 1, 3]), 20_000);
});

test("versions that nobody has looked at for long don't stay on the disk", async () => {
  for (const name of ["1", "2", "3"]) await push(name);
  // `attach` gives the path of a copy in the profile folder, because this hub has no checkpoint
  // file for these versions.
  const open = async (index: number) => (await CheckpointManager.attach(await checkpointAt(index))).dbName;
  const [first, second] = [await open(1), await open(2)];
  // Far beyond the 30 days after which an unused copy is deleted.
  const lastYear = new Date(Date.now() - 365 * 86_400_000);
  for (const path of [first, second]) utimesSync(path, lastYear, lastYear);
  // Opening sets the time of the second copy to now before old files are deleted. The first one
  // keeps its old time and goes.
  await open(2);
  // The third version is opened while the array is built, so all three paths are checked after the
  // last cleanup.
  expect([first, second, await open(3)].map(existsSync)).toEqual([false, true, true]);
});

test("checkpoints in cloud containers are opened there, or downloaded", async () => {
  using cloud = startCloud();
  await push("1");
  const { hub, varnixId, folder } = shared;
  const checkpoint = await checkpointAt(1);
  const localFileName = join(folder, "first.qvf");
  // This file of version 1 is what gets uploaded into the container further down.
  await CheckpointManager.downloadCheckpoint({ checkpoint, localFile: localFileName });
  await push("2");

  const scope = { daxelId: ann.daxelId, varnixId };
  const props = await DbAccess.createBlobContainer({ scope, metadata: { label: "Checkpoints" } });
  const container = CloudSqlite.createCloudContainer({ ...props, writeable: true });
  await container.initialize({ blockSize: 65536 });
  await container.connect(CloudCaches.getCache({ cacheName: "upload" }));
  // The database can be transferred only under the write lock, which is given back when the upload
  // ends.
  await CloudSqlite.withWriteLock({ user: "hub", container }, () =>
    CloudSqlite.transferDb("upload", container, { dbName: "first", localFileName }),
  );
  const inCloud: HubAccess = Object.assign(Object.create(hub), {
    // Version 1 is found directly. For version 2 there is an answer only when an earlier
    // checkpoint will do, which leads to a download that is brought forward by one changeset.
    queryV2Checkpoint: async ({
      changeset,
      allowPreceding,
    }: Parameters<Required<HubAccess>["queryV2Checkpoint"]>[0]) =>
      changeset.index === 1 || allowPreceding ? { ...props, dbName: "first", sasToken: "" } : undefined,
  });
  hostState.hubAccess = inCloud;
  hostState.profileDir = join(cloud.folder, "profile");
  // Version 1 is opened in its container and version 2 from a downloaded copy. Each must report
  // its own index and contain as many of the two subjects as that index says.
  for (const index of [1, 2]) {
    const db = await SnapshotDb.attachAndOpenCheckpoint(await checkpointAt(index));
    const subjects = db.queryEntityIds({ from: "FundoCore.Subject", where: "CodeValue IN ('1','2')" });
    expect([db.changeset.index, subjects.size]).toEqual([index, index]);
    db.close();
  }

  // Whoever goes on reading brings a new token when the old one ends soon.
  const askedBy: unknown[] = [];
  // Five minutes ahead: the token is still valid, but near enough to its end to be renewed.
  const end = new Date(Date.now() + 300_000).toISOString();
  // Notes who asked each time, and signs every token differently so that no two are alike.
  inCloud.queryV2Checkpoint = async ({ accessToken }) => {
    askedBy.push(accessToken);
    return { ...props, dbName: "first", sasToken: `se=${end}&sig=${askedBy.length}` };
  };
  const db = await SnapshotDb.openCheckpointFromRpc({ ...checkpoint, accessToken: "Ann" });
  // Opening may ask more than once, so the requests are counted here and the later ones are
  // compared apart from them.
  const asked = askedBy.length;
  const read = () => RpcBriefcaseUtility.findOpenVarnix("Ben", db);
  // Three reads at once have to share one renewal, and the fourth below must not start another.
  // The list of later requests therefore holds Ben once.
  expect(await Promise.all([read(), read(), read()])).toEqual([db, db, db]);
  await read();
  expect([new Set(askedBy.slice(0, asked)), askedBy.slice(asked)]).toEqual([new Set(["Ann"]), ["Ben"]]);
  db.close();
  // Ends what the cloud checkpoints have kept open, before the cloud of this test goes away.
  V2CheckpointManager.cleanup();
});
