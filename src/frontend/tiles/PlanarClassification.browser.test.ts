import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { SpatialClassifier, SpatialClassifierInsideDisplay } from "#common/display/SpatialClassifiers.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { GraphicRef } from "./model/GraphicTree.ts";
import { PlanarClassification } from "./PlanarClassification.ts";
import type { SceneContext } from "./SceneContext.ts";

const parent = document.createElement("div");
const extents = Range3d.create({ x: 0, y: 0, z: 0 }, { x: 40, y: 20, z: 10 });
let model: BlankConnection;

beforeAll(async () => {
  await VarnixApp.startup();
  Object.assign(parent.style, { width: "400px", height: "200px", position: "relative" });
  document.body.append(parent);
  model = BlankConnection.create({ name: "test", projectExtents: extents.toJSON() });
});
afterAll(async () => {
  await VarnixApp.shutdown();
  parent.remove();
});

/** A level rectangle that is shown like a model. */
function createArea(id: string, color: ColorDef, z: number, left: number, right: number): GraphicRef {
  const builder = VarnixApp.renderSystem.createGraphic({ type: GraphicType.Scene, pickable: { id } });
  builder?.setSymbology(color, color, 1);
  const corners = [left, right, right, left].map((x, i) => Point3d.create(x, i < 2 ? 0 : 20, z));
  builder?.addShape([...corners, corners[0]]);
  const graphic = builder?.finish();
  if (!graphic) throw new Error("The rectangle makes no graphic");
  return new GraphicRef({ id, modelId: id, graphic }, model);
}

test.each(["classifier", "map"])("a model is coloured by a %s that the view doesn't show itself", async (kind) => {
  const ground = createArea("0x21", ColorDef.white, 0, 0, 40);
  const zone = createArea("0x31", ColorDef.blue, 8, 0, 20);
  const settings = new SpatialClassifier("0x31", "", {
    inside: SpatialClassifierInsideDisplay.ElementColor,
    outside: 1,
  });
  const classification = new PlanarClassification();
  const provider = {
    forEachTileTreeRef: (_: object, visit: (reference: GraphicRef) => void) => [ground, zone].forEach(visit),
    addToScene: (context: SceneContext) => {
      if (kind === "map") context.addBackgroundDrapedModel(ground);
      else classification.addToScene(context, "0x21", { classifier: { settings, reference: zone } });
      ground.addToScene(context);
    },
  };
  const rotation = StandardView.getStandardRotation(StandardViewId.Top);
  const view = SpatialViewState.createBlank(model, extents.low, extents.diagonal(), rotation);
  const viewport = ScreenViewport.create(parent, view);
  vi.spyOn(viewport, "backgroundDrapeMap", "get").mockReturnValue(zone);
  viewport.addTiledGraphicsProvider(provider);
  VarnixApp.viewManager.addViewport(viewport);
  await viewport.waitForSceneCompletion();
  const look = (x: number) => {
    const { data, width } = viewport.readImageBuffer() ?? { data: [], width: 0 };
    const place = viewport.worldToView({ x, y: 10, z: 0 });
    const at = 4 * (viewport.cssPixelsToDevicePixels(place.y) * width + viewport.cssPixelsToDevicePixels(place.x));
    return Array.from(data.slice(at, at + 3), (part) => part > 100);
  };
  expect([look(10), look(30)]).toEqual([
    [false, false, true],
    [true, true, true],
  ]);
  classification.dispose();
  VarnixApp.viewManager.dropViewport(viewport);
});
