/*
 * Puts a folder into a sheet index and another of the same name into that folder, then checks the
 * parents they are stored with.
 */
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { openSample } from "#backend/sample/testing/openSample.ts";
import { Code } from "#common/element/Code.ts";
import { SheetIndexModel } from "./models/informationModels.ts";
import { SheetIndexFolder } from "./SheetIndexEntry.ts";

test("folders are made in an index or in one another, and names may come again elsewhere", () => {
  const db = openSample();
  const sheetIndexModelId = SheetIndexModel.insert(db, "0x1", "Sheets");
  const props = { classFullName: "FundoCore:SheetIndex", model: sheetIndexModelId, code: Code.createEmpty() };
  const index = db.implicitTxn.insertElement(props);
  const arg = { sheetIndexModelId, name: "Plans", priority: 2 };
  // `insert` can be called in two ways: with the database inside the argument, as here, or with a
  // transaction ahead of it, as below.
  const outer = SheetIndexFolder.insert({ ...arg, varnix: db, parentId: index });
  db.saveChanges();
  const inner = withEditTxn(db, (txn) => SheetIndexFolder.insert(txn, { ...arg, parentId: outer }));
  // The relationship to the parent depends on whether that is an index or a folder.
  expect([outer, inner].map((id) => db.elements.getElementProps(id))).toMatchObject([
    { parent: { id: index, relClassName: "FundoCore:SheetIndexOwnsEntries" }, entryPriority: 2 },
    { parent: { id: outer, relClassName: "FundoCore:SheetIndexFolderOwnsEntries" }, code: { value: "Plans" } },
  ]);
  // "Plans" was free inside the outer folder, but the index already has one.
  expect(() => SheetIndexFolder.insert({ ...arg, varnix: db, parentId: index })).toThrow("already");
});
