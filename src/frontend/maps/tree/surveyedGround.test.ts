/*
 * Checks that map ground is placed by the model's own coordinate system and not by a plain fit to
 * the globe. A real backend serves a surveyed model, an offscreen viewport asks for background
 * tiles until a fine one is ready, and the middle of that tile is compared with what the model's
 * conversion gives for the same longitude and latitude. Both globe modes share the one backend and
 * model.
 */
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { startMaps, stopMaps } from "#frontend/maps/startMaps.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createSurveyedModel } from "#testing/createSurveyedModel.ts";
import { MapTile } from "./MapTile.ts";

/** Where the ground lies in the model, whose height 0 is that of the ellipsoid. */
const groundBias = 300;
const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({
    mapLayerFormatRegistry: new MapLayerFormatRegistry(),
    renderSystem: new TestRenderSystem(),
    tileAdmin: new TileAdmin(),
  });
  // Comes after `AppServices.set`, which puts the format registry and the tile admin in place.
  startMaps();
  // The file has to exist in the backend's folder before the snapshot is opened by the same name.
  createSurveyedModel(join(backend.modelFolder, "surveyed.qvf"));
  model = await VarnixConnection.openSnapshot("surveyed.qvf");
});
afterAll(() => {
  stopMaps();
  return backend.dispose();
});

// The view starts at (4000, 3000), so 5000 m from the origin, where a round earth drops by about
// 5000² / (2 · 6,371,000) ≈ 2 m. Its box reaches from 290 to 310 in height, with the ground at 300
// in the middle.
test.each([GlobeMode.Ellipsoid, GlobeMode.Plane])(
  "the ground lies where the model's own coordinate system has it, in globe mode %s",
  async (globeMode) => {
    // 5 km from the middle, where it would be 2 m off on the round earth.
    const view = SpatialViewState.createBlank(
      model,
      { x: 4000, y: 3000, z: groundBias - 10 },
      { x: 100, y: 100, z: 20 },
    );
    view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("backgroundMap", true);
    view.displayStyle.settings.mapImagery = new MapImagerySettings(ColorDef.white);
    view.displayStyle.changeBackgroundMapProps({ globeMode, groundBias });
    const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 800, 800) });
    const { treeOwner } = viewport.mapTileTreeRefs[0];
    await treeOwner.loadTree();
    // Each round builds a new scene, as tiles are chosen and asked for while one is made. Coarser
    // tiles that are ready earlier don't end the wait: the callback then returns `undefined` and
    // is called again.
    const tile = await vi.waitUntil(
      () => {
        const context = new SceneContext(viewport, AppServices.renderSystem, AppServices.tileAdmin);
        viewport.mapTileTreeRefs[0].addToScene(context);
        context.finish();
        const { ready = [] } = AppServices.tileAdmin.getTilesForUser(viewport) ?? {};
        return [...ready].find((shown) => shown instanceof MapTile && shown.quadId.level > 15);
      },
      { timeout: 60_000 },
    );
    // Narrows the type for the lines below, which `find` with a compound condition doesn't do.
    if (!(tile instanceof MapTile)) throw new Error("There is no ground");
    const { west, south, east, north } = tile.rectangle;
    const place = new Cartographic((west + east) / 2, (south + north) / 2);
    const expected = await model.cartographicToSpatialFromGcs(place);
    const point = tile.projection.getPoint(0.5, 0.5, 0);
    expect(Math.hypot(point.x - expected.x, point.y - expected.y)).toBeLessThan(0.01);
    // The projection was asked for height 0, so the bias alone has to lift the point to 300.
    expect(Math.abs(point.z - groundBias)).toBeLessThan(0.01);
  },
);
