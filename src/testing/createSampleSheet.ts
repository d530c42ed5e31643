/*
 * Extends the sample building with a sheet, a drawing and the views that show them, all in one
 * transaction. The sheet and the drawing are each an element with a model of its own, the views
 * refer to these, and the attachments on the sheet refer to the views. That fixes the order of the
 * inserts. The ids a test needs are collected on the way and returned once the file is closed.
 */
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";

registerCoreClasses();

/** What `createSampleSheet` has made. */
export interface SampleSheet {
  readonly sheet: Id64String;
  readonly sheetView: Id64String;
  /** Shows the default view of the building. */
  readonly attachment: Id64String;
  readonly emptyDrawing: Id64String;
  /** Shows that drawing: a section through the building from the west to the east, seen from the south. */
  readonly sectionView: Id64String;
}

/** Makes the sample building with a sheet of 420 by 297 mm, on which its default view and the sheet itself are placed. */
export function createSampleSheet(path: string): SampleSheet {
  createSampleModel(path);
  const db = StandaloneDb.openFile(path);
  const ids = withEditTxn(db, (txn) => {
    // Defaults for every insert. They are spread before the given properties, so an attachment can
    // name another model.
    const common = { model: "0x1", code: { spec: "0x1", scope: "0x1" } };
    const insert = (className: string, props: object = {}) =>
      txn.insertElement<ElementProps>({ classFullName: `FundoCore:${className}`, ...common, ...props });
    // In metres.
    const sheet = insert("Sheet", { width: 0.42, height: 0.297 });
    // Makes the sheet's id usable as a model, which the attachments below need.
    txn.insertModel({ classFullName: "FundoCore:SheetModel", modeledElement: { id: sheet } });
    const emptyDrawing = insert("Drawing");
    txn.insertModel({ classFullName: "FundoCore:DrawingModel", modeledElement: { id: emptyDrawing } });
    const category = insert("DrawingCategory");
    // The origin and delta cover exactly the sheet. The selector and style are inserted first,
    // while the properties are evaluated.
    const sheetView = insert("SheetViewDefinition", {
      baseModel: { id: sheet },
      categorySelector: { id: insert("CategorySelector", { categories: [category] }) },
      displayStyle: { id: insert("DisplayStyle2d") },
      ...{ origin: [0, 0], delta: [0.42, 0.297], angle: 0 },
    });
    // Shows x from -10 to 50 and y from -10 to 30 of the drawing.
    const sectionView = insert("DrawingViewDefinition", {
      baseModel: { id: emptyDrawing },
      categorySelector: { id: insert("CategorySelector", { categories: [category] }) },
      displayStyle: { id: insert("DisplayStyle2d") },
      ...{ origin: [-10, -10], delta: [60, 40], angle: 0 },
    });
    // A roll of 90 degrees about x stands the drawing upright: its y points up in the building,
    // and its x stays as it is.
    insert("SectionDrawingLocation", {
      model: [...db.queryEntityIds({ from: "FundoCore.PhysicalModel" })][0],
      category: [...db.queryEntityIds({ from: "FundoCore.SpatialCategory" })][0],
      placement: { origin: [0, 8, 1], angles: { roll: 90 } },
      sectionView: { id: sectionView },
    });
    // Used for both attachments, so they lie on top of each other. They end at 0.41 by 0.21,
    // within the sheet.
    const placement = { origin: [0.01, 0.01], angle: 0, bbox: { low: [0, 0], high: [0.4, 0.2] } };
    const attach = (view: Id64String) =>
      insert("ViewAttachment", { model: sheet, category, placement, view: { id: view } });
    const attachment = attach(db.views.getDefaultViewId());
    // The sheet shows itself here, so whoever draws attachments meets a cycle.
    attach(sheetView);
    return { sheet, sheetView, attachment, emptyDrawing, sectionView };
  });
  db.close();
  return ids;
}
