import { copyFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, test } from "vitest";
import { OpenMode } from "#core/database/OpenMode.ts";
import { insertModel, insertPart, renamePart } from "#native/txn/testing/modelContent.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { CheckpointManager } from "./CheckpointManager.ts";
import { SharedSample } from "./testing/SharedSample.ts";

const count = 10_000;
const first = 0x1000;
const options = { iterations: 5, warmupIterations: 1, warmupTime: 0, time: 0 };

const shared = new SharedSample();
let ann: BriefcaseDb;
let ben: BriefcaseDb;
let plain: DatabaseSync;

beforeAll(async () => {
  const version0 = join(shared.folder, "parts.qvf");
  VarnixNative.createModelFile(version0, { rootSubject: { name: "Site" } });
  const db = new VarnixNative.QvfDb();
  db.openVarnix(version0, OpenMode.ReadWrite);
  insertModel(db);
  for (let i = 0; i < count; i++) insertPart(db, first + i, i);
  db.saveChanges();
  db.closeFile();
  await shared.create({ usesLocks: false, version0 });
  ann = await shared.openBriefcase("Ann");
  ben = await shared.openBriefcase("Ben");
  const copy = join(shared.folder, "plain.db");
  copyFileSync(version0, copy);
  plain = new DatabaseSync(copy);
  plain.exec("PRAGMA journal_mode=WAL");
}, 60_000);
afterAll(() => {
  plain.close();
  shared.dispose();
});

let round = 0;
function edit(): void {
  round++;
  for (let i = 0; i < count; i++) renamePart(ann.nativeDb, first + i, `Part ${round}`);
  ann.saveChanges();
}
const push = () => ann.pushChanges({ description: "Rename" });
const pushEdit = () => {
  edit();
  return push();
};

test("10,000 changed elements", async ({ bench }) => {
  await bench("ours, pushed", { beforeEach: edit }, push).run(options);
  await bench("ours, pulled", { beforeEach: pushEdit }, () => ben.pullChanges()).run(options);
  await bench("peer: write the same rows with SQLite alone", () => {
    round++;
    plain.exec("BEGIN");
    const statement = plain.prepare("UPDATE fundo_Element SET UserLabel=?,LastMod=LastMod+1 WHERE Id=?");
    for (let i = 0; i < count; i++) statement.run(`Part ${round}`, first + i);
    plain.exec("COMMIT");
  }).run(options);
});

test("a model with 300 small changesets behind it", { timeout: 120_000 }, async ({ bench }) => {
  const { hub, varnixId, folder } = shared;
  for (let i = 0; i < 300; i++) {
    renamePart(ann.nativeDb, first + i, "Once more");
    ann.saveChanges();
    await push();
  }
  const localFile = join(folder, "latest.qvf");
  const checkpoint = await CheckpointManager.toCheckpointProps({ varnixId, daxelId: ann.daxelId });
  await bench("ours", { beforeEach: () => rmSync(localFile, { force: true }) }, () =>
    CheckpointManager.downloadCheckpoint({ checkpoint, localFile }),
  ).run(options);
  const copied = join(folder, "copied.qvf");
  const index = (await hub.queryCheckpoints({ varnixId })).at(-1) ?? 0;
  const files = await hub.downloadChangesets({ varnixId, range: { first: index + 1 }, targetDir: folder });
  await bench("peer: copy the file and apply what follows", () => {
    copyFileSync(join(folder, "hub", varnixId, "checkpoints", String(index)), copied);
    const db = new VarnixNative.QvfDb();
    db.openVarnix(copied, OpenMode.ReadWrite);
    db.changesets.beginMerge();
    for (const file of files) db.applyChangeset(file);
    db.changesets.endMerge();
    db.closeFile();
  }).run(options);
});
