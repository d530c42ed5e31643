/*
 * Checks views of sheets, drawings and sections against a running backend and real model files,
 * without rendering to a screen. One sample model is opened for the whole file and only read.
 * Tests that need other contents write a file of their own into the backend's folder and open it
 * by name. Viewports are created off screen where a view must be shown, and are disposed by the
 * test that made them.
 */
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { HitDetail, HitSource } from "#frontend/tools/input/HitDetail.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { requestSnap } from "#frontend/tools/locate/requestSnap.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createModelWithoutViews } from "#testing/createModelWithoutViews.ts";
import { createSampleSheet, type SampleSheet } from "#testing/createSampleSheet.ts";
import { createDefaultView } from "./createDefaultView.ts";
import { createViewAttachmentRenderer } from "./createViewAttachmentRenderer.ts";
import { DrawingViewState } from "./DrawingViewState.ts";
import { SheetViewState } from "./SheetViewState.ts";
import { ViewCreator2d } from "./ViewCreator2d.ts";
import { ViewCreator3d } from "./ViewCreator3d.ts";

const backend = new BackendUnderTest();
/**
 * Set in `beforeAll`, so neither this nor `sample` can be used outside of a running test, for
 * example in the table of `test.each`.
 */
let model: VarnixConnection;
let sample: SampleSheet;

// The order matters: the app talks to the backend that was started before it, and the sample has
// to be in the model folder before it is opened by its name.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  await NoRenderApp.startup();
  sample = createSampleSheet(join(backend.modelFolder, "sheet.qvf"));
  model = await VarnixConnection.openSnapshot("sheet.qvf");
});
// The app goes first, while the backend that it talks to is still there.
afterAll(async () => {
  await VarnixApp.shutdown();
  await backend.dispose();
});

test("a sheet loads with the views that are placed on it, but without other sheets", async () => {
  const view = (await model.views.load(sample.sheetView)) as SheetViewState;
  expect(view).toBeInstanceOf(SheetViewState);
  const defaultView = await model.views.queryDefaultViewId();
  // The whole list is compared, so a further attachment would fail the test as well as a missing
  // one.
  expect(view.viewAttachments.infos?.map(({ props, attachedView }) => [props.id, attachedView.id])).toEqual([
    [sample.attachment, defaultView],
  ]);
  expect(view.toProps()).toMatchObject({
    sheetAttachments: [sample.attachment],
    sheetProps: { width: 0.42, height: 0.297, scale: 1, model: "", code: { spec: "", scope: "", value: "" } },
  });
  // A clone refers to the same saved view but holds a state of its own, so that changing one
  // sheet's attachment leaves the other's alone.
  const [clone] = view.clone().viewAttachments.infos ?? [];
  expect(clone.attachedView.id).toBe(defaultView);
  expect(clone.attachedView).not.toBe(view.viewAttachments.infos?.[0].attachedView);
});

// Works on a separate file, as the edit would otherwise reach the tests that share the sample.
test("a sheet that is shown follows the changes of what is placed on it", async () => {
  const { attachment, sheetView } = createSampleSheet(join(backend.modelFolder, "edited.qvf"));
  const edited = await BriefcaseConnection.openFile({ fileName: "edited.qvf" });
  const view = (await edited.views.load(sheetView)) as SheetViewState;
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 60, 40) });
  await backend.methods.updateElements(edited.key, [{ id: attachment, userLabel: "Front" }]);
  // The news of the change arrives some time after the update has returned, so the label is
  // polled, for at most a minute.
  await vi.waitUntil(() => view.viewAttachments.infos?.[0].props.userLabel === "Front", { timeout: 60_000 });
  viewport.dispose();
  await edited.close();
});

test("the image of a view is cut where its place on the sheet is too narrow, not squeezed", async () => {
  const view = await model.views.load(await model.views.queryDefaultViewId());
  const sheetView = await model.views.load(sample.sheetView);
  const sheetViewport = OffScreenViewport.create({ view: sheetView, viewRect: new ViewRect(0, 0, 60, 40) });
  const { x, y } = view.getExtents();
  const [info] = (sheetView as SheetViewState).viewAttachments.infos ?? [];
  // At a scale of 100 the box covers half the width of the view and all its height. A view of 40
  // by 30 gets a box of 0.2 by 0.3, which is 20 by 30 in the view. The `id` has to come along with
  // the other props, since there is no renderer without it.
  const props = {
    ...info.props,
    placement: { origin: [0, 0], angle: 0, bbox: { low: [0, 0], high: [x / 200, y / 100] } },
    jsonProperties: { scale: 100, displayOptions: { drawAsRaster: true } },
  } as const;
  const place = { backgroundColor: ColorDef.white, sheetModelId: "0x1", sheetViewport, front: 0 };
  const image = createViewAttachmentRenderer({ props, view, ...place });
  // A squeezed image would still have the full width `x` here.
  expect(image?.view.getExtents()).toMatchObject({ x: expect.closeTo(x / 2, 9), y: expect.closeTo(y, 9) });
  image?.dispose();
  sheetViewport.dispose();
});

test("new views show all of a model's space, a sheet or a drawing, like the views that there are", async () => {
  const defaultView = await model.views.load(await model.views.queryDefaultViewId());
  const spatial = await new ViewCreator3d(model).createDefaultView({ vpAspect: 2 });
  expect(spatial.categorySelector.categories).toEqual(defaultView.categorySelector.categories);
  expect(spatial.displayStyle.equalState(defaultView.displayStyle)).toBe(true);
  // The style equals the saved one, yet the ids are those of elements that aren't saved, because
  // the copy drops them.
  expect([spatial.id, spatial.displayStyle.id, spatial.modelSelector.id]).toEqual(["0", "0", "0"]);
  const frustum = spatial.calculateFrustum();
  expect(frustum?.toRange().containsPoint(model.projectExtents.center)).toBe(true);

  const creator = new ViewCreator2d(model);
  const sheet = (await creator.getViewForModel(sample.sheet)) as SheetViewState;
  expect([sheet.sheetSize.x, sheet.attachmentIds]).toEqual([0.42, [sample.attachment]]);
  // Wider than the 0.42 of the sheet itself, so its edges are within the view.
  expect(sheet.getExtents().x).toBeGreaterThan(0.42);
  const drawing = await creator.getViewForModel(sample.emptyDrawing);
  expect([drawing.isDrawingView(), drawing.baseModelId]).toEqual([true, sample.emptyDrawing]);
  // The two errors differ: "0x1" is found but is neither a sheet nor a drawing, while there is no
  // model "0x999".
  await expect(creator.getViewForModel("0x1")).rejects.toMatchObject({ errorNumber: VarnixStatus.WrongClass });
  await expect(creator.getViewForModel("0x999")).rejects.toMatchObject({ errorNumber: VarnixStatus.BadModel });
});

// Both cases should end in a view built from all models and used categories: in the first there is
// no view to copy, in the second loading it fails and the error is handled.
test.each([
  ["without saved views", createModelWithoutViews],
  ["whose saved views are damaged", createModelWithDamagedViews],
])("a model %s is shown whole", async (name, create) => {
  create(join(backend.modelFolder, `${name}.qvf`));
  const plain = await VarnixConnection.openSnapshot(`${name}.qvf`);
  const view = (await createDefaultView(plain, { vpAspect: 2 })) as SpatialViewState;
  // The expected lists come from the intact sample, whose default view serves as the measure for
  // both files.
  const defaultView = (await model.views.load(await model.views.queryDefaultViewId())) as SpatialViewState;
  expect(view.modelSelector.models).toEqual(defaultView.modelSelector.models);
  expect(view.categorySelector.categories).toEqual(defaultView.categorySelector.categories);
  const map = view.computeWorldToNpc();
  const corners = plain.projectExtents.corners();
  map?.transform0.multiplyPoint3dArrayQuietNormalize(corners);
  // The view spans 0 to 1 in these coordinates, with its middle at 0.5. A limit of 0.55 lets a
  // corner lie between -0.05 and 1.05, so it may stick out by a twentieth at most.
  for (const { x, y } of corners) expect(Math.max(Math.abs(x - 0.5), Math.abs(y - 0.5))).toBeLessThan(0.55);
  await plain.close();
});

/** Makes the sample building, whose views have lost the lists of their categories. */
function createModelWithDamagedViews(path: string): void {
  createSampleSheet(path);
  const file = new DatabaseSync(path);
  // Points the views at a selector that doesn't exist. Rows without a selector stay as they are.
  file.exec("UPDATE fundo_DefinitionElement SET CategorySelectorId=99999 WHERE CategorySelectorId IS NOT NULL");
  file.close();
}

test("a section drawing can show what it is a section of, where it belongs", async () => {
  // Loads the view anew on each call, because the test changes the static setting between the two
  // calls.
  const load = async () => {
    const view = (await model.views.load(sample.sectionView)) as DrawingViewState;
    const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 600, 400) });
    return { view, viewport };
  };
  const plain = await load();
  expect(plain.view.secondaryViewports).toEqual([]);
  plain.viewport.dispose();
  // The setting is shared by all drawing views, so `finally` has to put it back even when an
  // expectation fails.
  DrawingViewState.alwaysDisplaySpatialView = true;
  try {
    const { view, viewport } = await load();
    const [section] = view.secondaryViewports.map((secondary) => secondary.view);
    const args = { modelId: "0x1", inSectionDrawingAttachment: true };
    const inDrawing = view.computeDisplayTransform(args)?.multiplyXYZ(5, 9, 4);
    // The world point (5, 9, 4) lands at x 5 and y 3 of the drawing. The third coordinate isn't
    // compared, as it is only depth there.
    expect([inDrawing?.x, inDrawing?.y]).toEqual([expect.closeTo(5, 9), expect.closeTo(3, 9)]);
    // In front of the section nothing is left.
    const isSeen = (y: number) => section.getViewClip()?.classifyPointContainment([Point3d.create(5, y, 4)]);
    // The points differ only in y, and the cutting plane runs between 7 and 9.
    expect([isSeen(9), isSeen(7)]).toEqual([ClipPlaneContainment.StronglyInside, ClipPlaneContainment.StronglyOutside]);

    // Tools find its exact points in the drawing.
    const reader = model.createQueryReader("SELECT EntoInstanceId, Model.Id FROM SampleBuilding.Column LIMIT 1");
    const [[sourceId, modelId]] = (await reader.toArray()) as [string, string][];
    const [placement] = await model.elements.getPlacements(sourceId);
    const corner = Placement3d.fromJSON(placement as Placement3dProps).calculateRange().high;
    const inPicture = view.computeDisplayTransform(args)?.multiplyPoint3d(corner) ?? corner;
    // The hit lies 0.01 beside the corner, already in the coordinates of the drawing. The snap has
    // to return the corner itself within 0.000001, so handing back the hit point would fail.
    const hit = new HitDetail({
      ...{ sourceId, modelId, inSectionDrawingAttachment: true, viewport: viewport as unknown as ScreenViewport },
      ...{ hitPoint: inPicture.plus({ x: -0.01, y: 0, z: 0 }), hitSource: HitSource.Ferrix, priority: 0 },
      ...{ distXY: 0, distFraction: 0.5 },
    });
    const snap = await requestSnap(hit, [SnapMode.NearestKeypoint], 0.2, 1, undefined, new LocateResponse());
    expect(snap?.snapPoint.distance(inPicture)).toBeLessThan(1e-6);
    viewport.dispose();
  } finally {
    DrawingViewState.alwaysDisplaySpatialView = false;
  }
});

test("a view goes to elements where it shows them", async () => {
  const view = (await model.views.load(await model.views.queryDefaultViewId())) as SpatialViewState;
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 600, 400) });
  const reader = model.createQueryReader("SELECT EntoInstanceId FROM SampleBuilding.Column LIMIT 1");
  const [[id]] = (await reader.toArray()) as [string][];
  const findTarget = async () => {
    await viewport.zoomToElements(id);
    return view.getTargetPoint();
  };
  // Measured before the provider is set, as the starting point for the comparison.
  const before = await findTarget();
  view.modelDisplayTransformProvider = {
    getModelDisplayTransform: () => Transform.createTranslationXYZ(0, 0, 90),
  };
  // The elements themselves haven't moved, so the difference of 90 in z can only come from the
  // display transform.
  expect((await findTarget()).minus(before).toArray()).toEqual([0, 0, 90].map((moved) => expect.closeTo(moved, 6)));
  viewport.dispose();
});
