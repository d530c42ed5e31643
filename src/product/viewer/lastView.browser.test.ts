import { afterEach, beforeEach, expect, test } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { followLastView, returnToLastPlace } from "./lastView.ts";

let model: BlankConnection;
let viewport: ScreenViewport;

beforeEach(async () => {
  await NoRenderApp.startup();
  model = BlankConnection.create({
    name: "test",
    varnixId: "road",
    projectExtents: { low: [0, 0, 0], high: [9, 9, 9] },
  });
  const element = document.createElement("div");
  Object.assign(element.style, { width: "40px", height: "20px" });
  document.body.append(element);
  viewport = ScreenViewport.create(element, createView());
});

afterEach(() => {
  viewport.dispose();
  document.body.replaceChildren();
  return VarnixApp.shutdown();
});

/** Loads a view as it was saved, if it has an id. */
function createView(id?: string): SpatialViewState {
  const view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 9, y: 9, z: 9 }, Matrix3d.identity);
  const { viewDefinitionProps, ...props } = view.toProps();
  return SpatialViewState.createFromProps({ ...props, viewDefinitionProps: { ...viewDefinitionProps, id } }, model);
}

function addLayer(name: string): void {
  const settings = new ImageMapLayerSettings({ name, url: "https://maps.test/wms", formatId: "WMS" });
  settings.setCredentials("ann", "secret");
  viewport.displayStyle.attachMapLayer({ settings, mapLayerIndex: { index: 0, isOverlay: false } });
}

test("a model without saved views opens where people have last looked at it, with the layers of its map", async () => {
  for (const isFirst of [true, false]) {
    const stopFollowing = followLastView(viewport);
    if (isFirst) addLayer("Roads");
    viewport.zoomAbout(0.1, { x: 2, y: 3, z: 4 });
    stopFollowing();
    const { view } = viewport;
    const found = await returnToLastPlace(createView());
    expect(found.getCenter().isAlmostEqual(view.getCenter())).toBe(true);
    expect(found.getExtents().isAlmostEqual(view.getExtents())).toBe(true);
    expect(found.displayStyle.getMapLayers(false)).toMatchObject([{ name: "Roads" }]);
    viewport.changeView(found);
  }
});

test("each saved view keeps the map that people have chosen for it", () => {
  const stopFollowing = followLastView(viewport);
  const show = (id: string) => {
    viewport.changeView(createView(id));
    return viewport.displayStyle.getMapLayers(false);
  };
  show("0x10");
  addLayer("Roads");
  expect(show("0x11")).toEqual([]);
  addLayer("Parcels");
  expect(show("0x10")).toMatchObject([{ name: "Roads", password: "secret" }]);
  viewport.displayStyle.detachMapLayerByIndex({ index: 0, isOverlay: false });
  expect(show("0x11")).toMatchObject([{ name: "Parcels" }]);
  expect(show("0x10")).toEqual([]);
  stopFollowing();
});

test("the ground of a chosen map stays below the model when that gets another height meanwhile", () => {
  const stopFollowing = followLastView(viewport);
  const lift = (height: number) => {
    const origin = Cartographic.fromDegrees({ longitude: 7, latitude: 50, height });
    model.setEcefLocation(EcefLocation.createFromCartographicOrigin(origin).toJSON());
  };
  lift(100);
  viewport.changeView(createView("0x10"));
  viewport.displayStyle.changeBackgroundMapProps({ groundBias: 98 });
  viewport.changeView(createView("0x11"));
  lift(500);
  viewport.changeView(createView("0x10"));
  expect(viewport.displayStyle.backgroundMapSettings.groundBias).toBeCloseTo(498, 2);
  stopFollowing();
});
