/*
 * Checks how a viewport works with maps, which reach it through the hooks of `mapServices`. The
 * tests put fakes into these hooks and then open an off-screen viewport on a blank model located
 * on the globe. The first follows the map references into feature queries, flights to the range of
 * a layer and disposal; the second looks at the depth of the frustum. The hooks are shared by the
 * whole module, so they are emptied at the end.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import {
  type BackgroundMapGeometry,
  type MapLayerFeatureInfo,
  type MapTreeReference,
  mapServices,
} from "#frontend/view/mapServices.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { OffScreenViewport } from "./OffScreenViewport.ts";
import { eyeToCartographicOnGlobe } from "./viewGlobalLocation.ts";

const munich = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14 });
const place = (longitude: number, latitude: number) => Cartographic.fromDegrees({ longitude, latitude });

/** A map whose layers answer as told. */
class KnownMap extends TileTreeReference implements MapTreeReference {
  /**
   * Tests replace this and `ranges` while the viewport is open; the methods below read them at
   * each call.
   */
  features: () => Promise<MapLayerFeatureInfo[] | undefined> = async () => undefined;
  ranges: (CartographicArea | undefined)[] = [];

  /**
   * Says that there is no tree, and loading does nothing, so the map works without any tiles.
   */
  override get treeOwner(): TileTreeReference["treeOwner"] {
    return { loadStatus: TileTreeLoadStatus.NotFound, load: () => undefined } as TileTreeReference["treeOwner"];
  }

  getMapFeatureInfo = () => this.features();
  getMapLayerRange = async (index: number) => this.ranges[index];
  getMapLayerScaleRangeVisibility = () => 1 as const;
  layerFromTreeModelIds = () => [];
}

beforeAll(() => AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() }));
afterAll(() => {
  AppServices.clear();
  mapServices.createGraphicsProvider = mapServices.createGeometry = undefined;
});

test("a viewport shows the maps that an app has, and asks their layers", async () => {
  const [backgroundMap, overlayMap] = [new KnownMap(), new KnownMap()];
  const detachFromDisplayStyle = vi.fn();
  // Has to be in place before the viewport opens, as the maps are expected right after that.
  mapServices.createGraphicsProvider = () => ({
    ...{ backgroundMap, overlayMap, detachFromDisplayStyle },
    forEachTileTreeRef: (_, visit) => [backgroundMap, overlayMap].forEach(visit),
  });
  const { model, viewport } = openViewport();
  // The blank view has no tile trees of its own, so just the two maps remain, the background
  // first.
  expect(viewport.getTileTreeRefs()).toEqual([backgroundMap, overlayMap]);

  // One map fails and the other answers. The failure must neither reject the whole query nor lose
  // the answer of the overlay.
  backgroundMap.features = () => Promise.reject(new Error("offline"));
  overlayMap.features = async () => [{ layerName: "roads" }];
  const hit = { sourceId: "0x1", varnix: model, hitPoint: { x: 0, y: 0, z: 0 } };
  expect(await viewport.getMapFeatureInfo(hit)).toEqual({ layerInfos: [{ layerName: "roads" }] });

  // The position in this list is the index of the layer. Layer 0 has no range, so there is nowhere
  // to go and the answer is false.
  overlayMap.ranges = [undefined, { southwest: place(150, -34), northeast: place(152, -32) }];
  // Layer 2 spans nearly the whole globe, 358 by 160 degrees.
  overlayMap.ranges.push({ southwest: place(-179, -80), northeast: place(179, 80) });
  const show = (index: number) => viewport.viewMapLayerRange({ index, isOverlay: true }, viewport);
  expect(await show(0)).toBe(false);
  expect(await show(1)).toBe(true);
  viewport.setAnimator();
  // Halfway between 150 and 152 degrees, far from the place where the model lies.
  expect(eyeToCartographicOnGlobe(viewport)?.longitudeDegrees).toBeCloseTo(151, 3);
  // A building on a mountain.
  overlayMap.ranges[1] = { southwest: place(151, -33), northeast: place(151.001, -32.999) };
  overlayMap.ranges[1].southwest.height = overlayMap.ranges[1].northeast.height = 2000;
  await show(1);
  viewport.setAnimator();
  // The area is tiny and lies at a height of 2000. An eye placed as if it were at height 0 could
  // end up inside the mountain, so it has to be more than 50 above the area.
  expect(eyeToCartographicOnGlobe(viewport, true)?.height).toBeGreaterThan(2050);
  expect(await show(2)).toBe(true);
  viewport.setAnimator();
  // To take in almost all of the globe, the eye must be further from the ground than the radius of
  // the earth, about 6.4e6 metres.
  expect(eyeToCartographicOnGlobe(viewport, true)?.height).toBeGreaterThan(9e6);

  viewport.dispose();
  expect(detachFromDisplayStyle).toHaveBeenCalledOnce();
});

test("a view with a map is deep enough for its ground", () => {
  // The ground reaches far below the model, whose box goes from z = 0 to 20.
  const depths = Range1d.createXX(-3000, -50);
  const geometryFor = vi.fn();
  mapServices.createGeometry = (bias, globeMode) => {
    geometryFor(bias, globeMode);
    const getFrustumDepthRange = () => depths;
    // Only these two members are given, hence the cast.
    return { globeMode, getFrustumDepthRange } as unknown as BackgroundMapGeometry;
  };
  const { view, viewport } = openViewport();
  // Depth in the frustum at the middle of the view. It runs from 0 to 1, so a negative value lies
  // outside.
  const getDepth = (z: number) => viewport.worldToNpc({ x: 50, y: 25, z }).z;
  expect(getDepth(-2900)).toBeLessThan(0);
  view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("backgroundMap", true);
  for (let i = 0; i < 3; i++) viewport.synchWithView();
  expect(getDepth(-2900)).toBeGreaterThan(0);
  // Opening the viewport without a map asked for no geometry, and three updates with the same
  // settings share one.
  expect(geometryFor).toHaveBeenCalledOnce();
  view.displayStyle.changeBackgroundMapProps({ groundBias: 5 });
  viewport.synchWithView();
  // A new ground bias makes the earlier geometry useless, so another is created with 5.
  expect(geometryFor).toHaveBeenLastCalledWith(5, view.globeMode);
});

/**
 * The location on the earth lets places on the globe be turned into places in the model. The
 * rectangle of 400 by 200 has the proportions of the 100 by 50 box.
 */
function openViewport() {
  const ecefLocation = EcefLocation.createFromCartographicOrigin(munich).toJSON();
  const model = BlankConnection.create({ name: "test", ecefLocation });
  const view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 100, y: 50, z: 20 });
  return { model, view, viewport: OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 400, 200) }) };
}
