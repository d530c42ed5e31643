/*
 * Pushes two changesets that insert, change, move and delete elements, then checks three ways of
 * reading them: the comparison of versions, the reader of single changes, and the summaries that
 * queries reach through the briefcase. The elements are chosen for the cases that are hard to
 * merge: one that is inserted and deleted again, and one that is changed first and deleted later.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { EntoDb } from "#backend/sqlite/entosql/EntoDb.ts";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { SharedSample } from "#backend/sync/testing/SharedSample.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { TypeOfChange } from "#common/element/TypeOfChange.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { ChangedElementsDb } from "./ChangedElementsDb.ts";
import { ChangeSummaryManager } from "./ChangeSummaryManager.ts";
import { ChangesetReader } from "./ChangesetReader.ts";

test("versions are compared by what the changesets between them have changed", async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  // Without locks, the edits below need no acquireLocks before them.
  await shared.create({ usesLocks: false });
  const db: BriefcaseDb = await shared.openBriefcase("Ann");
  const push = () => db.pushChanges({ description: "Edit" });
  const wall = findPart(db, "Wall 0.1");
  const { placement } = db.elements.getElementProps<GeometricElement3dProps>(wall);
  const gone = findPart(db, "Roof");
  const { classFullName } = db.elements.getElementProps(gone);
  // By the time the changesets are processed, the briefcase no longer has this element, so its
  // model can't be looked up for the first changeset.
  withEditTxn(db, (txn) => txn.updateElement({ id: gone, userLabel: "Changed, then deleted" }));
  const kept = withEditTxn(db, (txn) => Subject.insert(txn, "0x1", "Kept"));
  const passing = withEditTxn(db, (txn) => Subject.insert(txn, "0x1", "Passing"));
  await push();
  withEditTxn(db, (txn) => {
    txn.updateElement({ id: wall, placement: { ...placement, origin: [9, 0, 0], angles: {} } } as object);
    txn.deleteElement(passing);
    txn.deleteElement(gone);
  });
  await push();
  const targetDir = join(shared.folder, "changesets");
  mkdirSync(targetDir);
  const [first, second] = await shared.hub.downloadChangesets({ varnixId: shared.varnixId, targetDir });

  const changed = new ChangedElementsDb();
  changed.createDb(join(shared.folder, "changed.db"));
  changed.processChangesets(db, [first, second]);
  const all = changed.getChangedElements("", second.id);
  // "Passing" was inserted by the first changeset and deleted by the second, so over both of them
  // it is left out.
  expect(new Set(all.elements)).toEqual(new Set([kept, wall, gone]));
  expect(all.opcodes[all.elements.indexOf(kept)]).toBe(DbOpcode.Insert);
  const later = changed.getChangedElements(first.id, second.id);
  // Counted from the first changeset on, "Passing" did exist, and its deletion shows.
  expect(new Set(later.elements)).toEqual(new Set([wall, passing, gone]));
  // The comparison is exact: a move sets the bit for placement and none for other properties.
  expect(later.type[later.elements.indexOf(wall)]).toBe(TypeOfChange.Placement);
  const earlier = changed.getChangedElements("", first.id);
  const place = earlier.elements.indexOf(gone);
  // The change in the first changeset has the class name that the deletion in the second one
  // knows.
  expect([earlier.opcodes[place], earlier.classNames[place]]).toEqual([DbOpcode.Update, classFullName]);
  changed.closeDb();

  // Any open file with the schemas will do.
  const entoDb = new EntoDb();
  entoDb.openDb(db.pathName);
  // With the filter, the first step passes over changes of other classes and stops at the first
  // Subject, which is "Kept".
  using reader = ChangesetReader.openFile({ fileName: first.pathname, db: entoDb, classes: ["FundoCore.Subject"] });
  expect([reader.step(), reader.inserted?.$meta.instanceKey.id]).toEqual([true, kept]);
  entoDb.closeDb();

  const file = ChangeSummaryManager.openOrCreateChangesFile(db);
  const summary = ChangeSummaryManager.extractSummary(db, file, second);
  expect(ChangeSummaryManager.extractSummary(db, file, second)).toBe(summary);
  expect(ChangeSummaryManager.isSummaryAlreadyExtracted(file, first.id)).toBeUndefined();
  file.closeDb();
  ChangeSummaryManager.attachChangeCache(db);
  const query = "SELECT KyteId FROM entochange.varnixchange.ChangeSet";
  expect(db.withQueryReader(query, (reader) => [...reader])).toEqual([[second.id]]);
  ChangeSummaryManager.detachChangeCache(db);
  // The name was released by the first call, so a second one has nothing to detach.
  expect(() => ChangeSummaryManager.detachChangeCache(db)).toThrow("Failed to detach Change Cache file");
});
