/*
 * Clicks on a real map view with the information tool and checks what the layers answer. One view
 * with three layers of the same test service is opened for the whole run, and the tool is started
 * once and stays active. `click` sends an event straight to the active tool and catches the data
 * it raises, from which `getNames` takes the features' names.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { MapSubLayerFeatureInfo } from "#features/maps/readers/toFeatureInfo.ts";
import { showMap } from "#features/maps/testing/showMap.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { QoButton, QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";
import { namedIcons } from "#ui/kit/icons/namedIcons.ts";
import { MapFeatureInfoTool, type MapFeatureInfoToolData } from "./MapFeatureInfoTool.ts";
import { readGraphics } from "./readSubLayerInfos.ts";

/**
 * Both are set in `beforeAll` and shared by the tests, so changes to the view carry over from one
 * test to the next.
 */
let viewport: ScreenViewport;
let close: () => Promise<void>;

beforeAll(async () => {
  const url = `${mapServerOrigin}/maps/arcgis/rest/services/Marks/FeatureServer`;
  // Each layer shows a single sublayer of the service, added in the order 2, 1, 0.
  const layers = [2, 1, 0].map(
    (id) =>
      new ImageMapLayerSettings({ formatId: "ArcGISFeature", url, name: `${id}`, subLayers: [{ id, name: "x" }] }),
  );
  ({ viewport, close } = await showMap(...layers));
  await VarnixApp.tools.run(MapFeatureInfoTool.toolId);
});
afterAll(() => close());

/**
 * Takes a place in world coordinates. The result is undefined when the click hits nothing, as the
 * tool then raises no event.
 */
async function click(x: number, y: number): Promise<MapFeatureInfoToolData | undefined> {
  const ready = vi.fn<(data: MapFeatureInfoToolData) => void>();
  const remove = MapFeatureInfoTool.onInfoReady.addListener(ready);
  const point = Point3d.create(x, y, 0);
  const event = new QoButtonEvent({
    point,
    rawPoint: point,
    viewPoint: viewport.worldToView(point),
    viewport,
    isDown: true,
    button: QoButton.Data,
  });
  // The tool raises its event before this promise settles, so the listener can be removed right
  // afterwards.
  await VarnixApp.toolAdmin.activeTool?.onDataButtonDown(event);
  remove();
  return ready.mock.lastCall?.[0];
}

/**
 * Reads the second attribute of each feature as its name. A click without any data gives an empty
 * list too, so an empty result doesn't tell whether something was hit.
 */
function getNames(data: MapFeatureInfoToolData | undefined): unknown[] {
  const layers = data?.mapInfo?.layerInfos?.flatMap(
    ({ subLayerInfos }) => subLayerInfos as readonly MapSubLayerFeatureInfo[],
  );
  return (layers ?? []).flatMap(({ features }) =>
    features.map(({ attributes: [, { value }] }) => isPrimitiveValue(value) && value.value),
  );
}

test("a click tells what the layer that is seen there knows, and shows where it lies", async () => {
  expect(getNames(await click(0, 0))).toEqual(["Corner 1"]);
  // On the path, and close beside it.
  for (const y of [-60, -57.8]) expect(getNames(await click(-90, y))).toEqual(["To the <b>well</b>"]);
  await viewport.waitForSceneCompletion();
  expect(getNames(await click(70, 70))).toEqual(["Yard"]);
  expect(getNames(await click(100, -85))).toEqual([]);
});

test("features are shown on the ground also when its terrain can't be reached", async () => {
  // Terrain stays switched on after this test, which matters to any test added below that uses the
  // view.
  viewport.displayStyle.changeBackgroundMapProps({ applyTerrain: true });
  await viewport.waitForSceneCompletion();
  const { mapInfo } = (await click(0, 0)) ?? {};
  const [pin] = mapInfo ? readGraphics(mapInfo) : [];
  // The pin has to lie within 1 of the origin, so its height must be near zero. Without a pin the
  // expression is `false`, which `toBeLessThan` refuses because it isn't a number.
  expect(pin?.type === "pointstring" && pin.points[0].magnitude()).toBeLessThan(1);
});

test("each tool of the running app names an icon that there is", () => {
  const specs = VarnixApp.tools.getToolList().map(({ iconSpec }) => iconSpec);
  expect(specs).toContain("icon-map");
  // Tools with an empty icon name are skipped. Comparing the leftover names with an empty list
  // makes a failure print those that are missing.
  expect(specs.filter((spec) => spec !== "" && !namedIcons[spec.replace("icon-", "")])).toEqual([]);
});
