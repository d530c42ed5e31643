/*
 * Draws the sample model through a real backend connection and compares where the vertices end up
 * with where the elements are said to be. The hooks set up one connection that the test uses
 * through the shared `varnix`. The test loads the 3d models, makes tree references and draws their
 * tiles, then `collectRanges` walks each tile's graphics and merges the vertices into one range
 * per element. Those ranges are checked first for missing elements, then against the placements
 * that the connection returns.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Placement3d } from "#common/element/Placement3d.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { clearEntityClasses, registerEntityState } from "#frontend/connection/entityClasses.ts";
import { modelStateClasses } from "#frontend/connection/ModelState.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { createTestViewport, drawAllTiles } from "#frontend/tiles/testing/drawTiles.ts";
import { readVertices } from "#frontend/tiles/testing/readVertices.ts";
import { TestBatch, TestGraphic, TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createTreeRef } from "./createTreeRef.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  for (const modelClass of modelStateClasses) registerEntityState(modelClass.classFullName, modelClass);
  AppServices.set({ tileAdmin: new TileAdmin(), renderSystem: new TestRenderSystem() });
  varnix = await VarnixConnection.openSnapshot(sampleModelName);
});
afterAll(async () => {
  // The connection closes while the backend still runs; the backend, started first, goes last.
  await varnix.close();
  AppServices.tileAdmin.onShutDown();
  AppServices.clear();
  clearEntityClasses();
  await backend.dispose();
});

/** Extends the range of each element by its vertices. */
function collectRanges(
  graphic: RenderGraphic | undefined,
  ranges: Map<string, Range3d>,
  transform = Transform.createIdentity(),
  batch?: TestBatch,
): void {
  if (!(graphic instanceof TestGraphic)) return;
  const placed = graphic.transform ? transform.multiplyTransformTransform(graphic.transform) : transform;
  // A nested batch replaces the outer one for everything below it, since feature indices are
  // looked up in the nearest batch.
  const inBatch = graphic instanceof TestBatch ? graphic : batch;
  for (const child of graphic.graphics) collectRanges(child, ranges, placed, inBatch);
  const { mesh, instances } = graphic;
  if (!mesh || !inBatch) return;
  const extend = (feature: number, x: number, y: number, z: number, placement: Transform) => {
    const id = inBatch.features.findElementId(feature);
    const range = ranges.get(id) ?? Range3d.createNull();
    // The map holds the same object that is extended next, so a vertex from a later tile widens
    // the range already there.
    ranges.set(id, range);
    range.extendTransformedXYZ(placement, x, y, z);
  };
  for (const [feature, x, y, z] of readVertices(mesh.vertices)) {
    for (let k = 0; k < (instances?.count ?? 0); k++) {
      // Each instance takes 12 numbers: the one with k = 2 reads 24 to 35.
      const m = instances?.transforms.subarray(k * 12, k * 12 + 12) ?? [];
      const ids = instances?.featureIds ?? [];
      const own = Transform.createRowValues(m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10], m[11]);
      // With instances, the feature comes from the instance and the vertex's own is ignored. The
      // first byte is the low one: 5 and 1 give 5 + 256 = 261. The instance's transform applies
      // before that of the enclosing graphics.
      extend(ids[k * 3] | (ids[k * 3 + 1] << 8), x, y, z, placed.multiplyTransformTransform(own));
    }
    if (!instances) extend(feature, x, y, z, placed);
  }
}

test("each element of the sample model is drawn where the model has it", async () => {
  const models = await varnix.models.queryProps({ from: "FundoCore:GeometricModel3d" });
  await varnix.models.load(models.map(({ id }) => id ?? ""));
  const view = {
    is3d: () => true,
    getViewClip: () => undefined,
    displayStyle: { viewFlags: new ViewFlags({ visibleEdges: true }), settings: {} },
  };
  const references = models.flatMap(({ id }) => {
    const model = varnix.models.getLoaded(id ?? "")?.asGeometricModel;
    // A model that isn't loaded or isn't geometric yields an empty list, which `flatMap` drops.
    return model ? [createTreeRef(view, model)] : [];
  });
  const viewport = createTestViewport(varnix, varnix.projectExtents, 4000);
  const tiles = await drawAllTiles(viewport, ...references);
  const ranges = new Map<string, Range3d>();
  for (const tile of tiles) collectRanges(tile.graphic, ranges);
  const reader = varnix.createQueryReader(
    "SELECT EntoInstanceId FROM FundoCore.GeometricElement3d WHERE GeometryStream IS NOT NULL",
  );
  const ids = ((await reader.toArray()) as [string][]).map(([id]) => id);
  // Without a minimum, a query that found nothing would let the next check pass with nothing
  // compared.
  expect(ids.length).toBeGreaterThan(150);
  expect(ids.filter((id) => !ranges.has(id))).toEqual([]);

  const misplaced: string[] = [];
  for (const placement of await varnix.elements.getPlacements([...ranges.keys()])) {
    const expected = Placement3d.fromJSON(placement as object).calculateRange();
    const drawn = ranges.get(placement.id);
    // Boxes of elements may be larger than what is in them, never smaller.
    expected.expandInPlace(0.02);
    // Both ranges are aligned with the axes, so the two extreme corners being inside means that
    // the whole drawn range is. With the margin, an expected span of 1 to 2 accepts 0.98 to 2.02.
    const isInside = drawn && expected.containsPoint(drawn.low) && expected.containsPoint(drawn.high);
    if (!isInside) misplaced.push(placement.id);
  }
  expect(misplaced).toEqual([]);
});
