import { afterEach, expect, test } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { followLastView, returnToLastPlace } from "./lastView.ts";

afterEach(() => VarnixApp.shutdown());

test("a model without saved views opens where people have last looked at it, with the layers of its map", async () => {
  await NoRenderApp.startup();
  const props = { name: "test", varnixId: "road", projectExtents: { low: [0, 0, 0], high: [9, 9, 9] } } as const;
  const model = BlankConnection.create(props);
  const createView = () =>
    SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 9, y: 9, z: 9 }, Matrix3d.identity);
  const element = document.createElement("div");
  Object.assign(element.style, { width: "40px", height: "20px" });
  document.body.append(element);
  const viewport = ScreenViewport.create(element, createView());
  const settings = new ImageMapLayerSettings({ name: "Roads", url: "https://maps.test/wms", formatId: "WMS" });
  for (const isFirst of [true, false]) {
    const stopFollowing = followLastView(viewport);
    if (isFirst) viewport.displayStyle.attachMapLayer({ settings, mapLayerIndex: { index: 0, isOverlay: false } });
    viewport.zoomAbout(0.1, { x: 2, y: 3, z: 4 });
    stopFollowing();
    const { view } = viewport;
    const found = await returnToLastPlace(createView());
    expect(found.getCenter().isAlmostEqual(view.getCenter())).toBe(true);
    expect(found.getExtents().isAlmostEqual(view.getExtents())).toBe(true);
    expect(found.displayStyle.getMapLayers(false)).toMatchObject([{ name: "Roads" }]);
    viewport.changeView(found);
  }
  viewport.dispose();
  element.remove();
});
