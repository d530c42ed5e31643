/*
 * Tests the views of a model file: listing and walking over them, collecting what a view is made
 * of, and storing thumbnails and the default view. Each test inserts its own views through
 * `insert` and `insertViews`, then compares what `db.views` answers with the ids it got back. The
 * last test also reads through the RPC implementation, to check the bytes that it sends.
 */
import { beforeEach, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { VarnixReadRpcImpl } from "#backend/host/VarnixReadRpcImpl.ts";
import { openSample } from "#backend/sample/testing/openSample.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import type { Id64String } from "#core/ids/Id64.ts";

let db: StandaloneDb;
let insert: (className: string, props?: object) => Id64String;

// The lists expected below are exact, so each test has to start without views. Attachments are
// deleted before the view definitions that they refer to.
beforeEach(() => {
  db = openSample();
  // The sample has views of its own, and one of them is on a sheet.
  for (const from of ["FundoCore.ViewAttachment", "FundoCore.ViewDefinition"])
    withEditTxn(db, (txn) => txn.deleteElement([...db.queryEntityIds({ from })]));
  // These are defaults: `props` is spread after them, so the attachment below can replace model
  // "0x1" with its sheet.
  const common = { model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  insert = (className, props) =>
    withEditTxn(db, (txn) =>
      txn.insertElement<ElementProps>({ classFullName: `FundoCore:${className}`, ...common, ...props }),
    );
});

/** Views of one kind, with a selector and a style of their own. */
function insertViews(className: string, styleClass: string, ...views: readonly object[]): Id64String[] {
  const categorySelector = { id: insert("CategorySelector", { categories: ["0x7"] }) };
  const displayStyle = { id: insert(styleClass) };
  // The ids come back in the order of `views`, which the tests rely on when they destructure them.
  return views.map((props) => insert(className, { categorySelector, displayStyle, ...props }));
}

test("lists the views that are for people, and walks over them", () => {
  const modelSelector = { id: insert("ModelSelector") };
  // The first view leaves the flag out, to show that it is listed like one that is explicitly not
  // private.
  const props = [{}, { isPrivate: true }, { isPrivate: false }].map((view) => ({ ...view, modelSelector }));
  const [first, hidden, last] = insertViews("SpatialViewDefinition", "DisplayStyle3d", ...props);
  const list = (...args: Parameters<typeof db.views.queryViewDefinitionProps>) =>
    db.views.queryViewDefinitionProps(...args).map(({ id }) => id);
  expect(list()).toEqual([first, last]);
  expect(list("FundoCore.ViewDefinition2d")).toEqual([]);
  // Of first, hidden and last, offset 1 skips the first and limit 2 takes the other two, the
  // private one included.
  expect(list(undefined, 2, 1, true)).toEqual([hidden, last]);

  const seen: Id64String[] = [];
  // Without `end` the callback never returns `false`, as no id equals `undefined`, so the walk
  // runs to its end.
  const visitUntil = (end?: Id64String) => (view: { readonly id: Id64String }) => {
    seen.push(view.id);
    return view.id !== end;
  };
  expect(db.views.iterateViews({ from: "FundoCore.DefinitionElement" }, visitUntil())).toBe(true);
  expect(db.views.iterateViews({ from: "FundoCore.ViewDefinition" }, visitUntil(hidden))).toBe(false);
  // The first walk adds three ids. The second adds two, because the view that stops it has been
  // visited by then.
  expect(seen).toEqual([first, hidden, last, first, hidden]);
});

test("answers a view with all that it is made of", async () => {
  const modelSelector = { id: insert("ModelSelector", { models: ["0x9"] }) };
  const [spatial] = insertViews("SpatialViewDefinition", "DisplayStyle3d", { modelSelector });
  expect(await db.views.getViewStateProps(spatial)).toMatchObject({
    viewDefinitionProps: { id: spatial },
    categorySelectorProps: { categories: ["0x7"] },
    displayStyleProps: { classFullName: "FundoCore:DisplayStyle3d" },
    modelSelectorProps: { models: ["0x9"] },
  });

  const sheet = insert("Sheet", { width: 0.8, height: 0.6 });
  // The model gets the id of the sheet, so `sheet` serves below as the attachment's model and the
  // view's base model.
  withEditTxn(db, (txn) => txn.insertModel({ classFullName: "FundoCore:SheetModel", modeledElement: { id: sheet } }));
  const [view] = insertViews("SheetViewDefinition", "DisplayStyle2d", { baseModel: { id: sheet } });
  const category = insert("DrawingCategory");
  const placement = { origin: [0, 0], angle: 0, bbox: { low: [0, 0], high: [0.5, 0.25] } };
  const attachment = insert("ViewAttachment", { model: sheet, category, placement, view: { id: spatial } });
  const { sheetProps, sheetAttachments, modelExtents } = await db.views.getViewStateProps(view);
  expect(sheetProps).toMatchObject({ width: 0.8, height: 0.6 });
  expect(sheetAttachments).toEqual([attachment]);
  // The extents come from the attachment's box, 0.5 by 0.25 at the origin, and not from the
  // sheet's size of 0.8 by 0.6.
  expect(modelExtents).toMatchObject({ high: [0.5, 0.25, 0] });
});

test("keeps thumbnails and the default view with the file, and shows them to pages", async () => {
  const { views } = db;
  expect(views.getThumbnail("0x20000000005")).toBeUndefined();
  const thumbnail = { format: "jpeg", width: 400, height: 300, image: Uint8Array.of(1, 2, 3) } as const;
  views.saveThumbnail("0x20000000005", thumbnail);
  expect(views.getThumbnail("0x20000000005")).toEqual(thumbnail);
  // Both ids have 5 as their lower 32 bits and differ in the upper ones, 0x200 and 0, so this
  // fails if a thumbnail is stored by the lower half alone.
  expect(views.getThumbnail("0x5")).toBeUndefined();
  const read = new VarnixReadRpcImpl();
  const bytes = await read.getViewThumbnail(db.getRpcProps(), "0x20000000005");
  // Four 32-bit numbers come first: image length, format, width and height. They take 16 bytes, so
  // the image starts at byte 16.
  expect([...new Uint32Array(bytes.buffer, 0, 4)]).toEqual([3, ImageSourceFormat.Jpeg, 400, 300]);
  expect([...bytes.subarray(16)]).toEqual([1, 2, 3]);
  await expect(read.getViewThumbnail(db.getRpcProps(), "0x5")).rejects.toThrow("No content");
  // It is saved already: the next transaction can start.
  withEditTxn(db, () => views.saveThumbnail("0x5", thumbnail));
  views.setDefaultViewId("0x20000000005");
  expect(await read.getDefaultViewId(db.getRpcProps())).toBe("0x20000000005");
});
