/*
 * Checks on a sample model that a driven element changes within the transaction of its driver, and
 * that several saved transactions can be undone from a remembered id.
 */
import { expect, test } from "vitest";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { undo } from "#native/txn/testing/undo.ts";

test("an element follows those that drive it, in the same transaction", () => {
  const db = openSample();
  const [driver, driven] = [findPart(db, "Wall 0.1"), findPart(db, "Wall 0.2")];
  const labelOf = (id: string) => db.elements.getElementProps(id).userLabel;
  const told: string[] = [];
  let txn: EditTxn | undefined;
  const Wall = db.getJsClass("SampleBuilding:Wall");
  Wall.onBeforeOutputsHandledArg = ({ elId }) => void told.push(`outputs of ${elId}`);
  Wall.onAllInputsHandledArg = ({ elId, indirectEditTxn }) => {
    told.push(`inputs of ${elId}`);
    txn = indirectEditTxn;
    // The driver's new label can already be read here, so "Gate" gives "beside Gate".
    indirectEditTxn.updateElement({ id: elId, userLabel: `beside ${labelOf(driver)}` });
  };

  const drives = { classFullName: "FundoCore:ElementDrivesElement", sourceId: driver, targetId: driven };
  withEditTxn(db, (edit) => edit.insertRelationship(drives));
  // Inserting the relationship has run the hooks too, so only the calls for the next edit are
  // compared.
  told.length = 0;
  withEditTxn(db, (edit) => edit.updateElement({ id: driver, userLabel: "Gate" }));
  expect(told).toEqual([`outputs of ${driver}`, `inputs of ${driven}`]);
  expect(labelOf(driven)).toBe("beside Gate");
  // The transaction passed to a hook takes changes only during that call, even if a reference is
  // kept.
  expect(() => txn?.updateElement({ id: driven, userLabel: "late" })).toThrow("EditTxn is not active");
  undo(db.nativeDb);
  // One undo takes back both labels. The driven one returns to what the insert gave it, not to
  // "Wall 0.2".
  expect([labelOf(driver), labelOf(driven)]).toEqual(["Wall 0.1", "beside Wall 0.1"]);
});

test("an app takes back all that was saved since a moment", async () => {
  const db = openSample();
  const id = findPart(db, "Wall 0.1");
  // Taken before any edit, this is the id that the "Gate" transaction will get.
  const start = db.txns.getCurrentTxnId();
  for (const userLabel of ["Gate", "Door"])
    withEditTxn(db, `call it ${userLabel}`, (txn) => txn.updateElement({ id, userLabel }));
  expect(db.txns.getTxnProps(start)).toMatchObject({ description: "call it Gate", isReversed: false });
  await db.txns.reverseTo(start);
  expect(db.elements.getElementProps(id).userLabel).toBe("Wall 0.1");
  expect(db.txns.getCurrentTxnId()).toBe(start);
});
