/*
 * Gives browser tests a running app with real tile content but no backend. An implementation of
 * the tile interface is registered in the page itself, and it builds tiles from the given boxes
 * when the viewport asks for them. The connection is blank, so the model and the subcategory that
 * a backend would report are entered by hand. The caller gets the viewport once its scene is
 * complete, and must call `close` to release the app and the page element.
 */
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { BatchType } from "#common/render/BatchType.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { TestRpcManager } from "#common/rpc/TestRpcManager.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { TileContentSource } from "#common/tile/TileContentSource.ts";
import type { TileContentRequestProps, VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { parseVarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { VarnixApp, type VarnixAppOptions } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { makeTestTile, type TestElement } from "#testing/makeTestTile.ts";

const modelId = "0x1c";
/**
 * The elements, the view's category selector and the subcategory's appearance all have to use this
 * same pair, or the boxes don't show.
 */
const [category, subCategory] = ["0x10", "0x11"];

/** Boxes of 10 m, by the ids of their elements: where their lowest corners are. */
export type TestBoxes = Readonly<Record<Id64String, readonly [number, number, number]>>;

/**
 * Starts the app and shows boxes in a page, from above in a viewport of 400 × 200 pixels. The tiles are real ones.
 * `close` ends all of it.
 */
export async function showBoxes(boxes: TestBoxes, options?: VarnixAppOptions) {
  // One geometry serves for each box. It sits at the local origin, and the placement of an element
  // moves it to its corner.
  const box = { box: { origin: [0, 0, 0], baseX: 10, baseY: 10, topOrigin: [0, 0, 10], capped: true } };
  const elements = Object.entries(boxes).map(
    ([id, origin]): TestElement => ({
      id,
      category,
      placement: { origin: [...origin], angles: {}, bbox: { low: [0, 0, 0], high: [10, 10, 10] } },
      geom: [box] as unknown as TestElement["geom"],
    }),
  );
  // Starts as null so that the first box alone determines it. Corners at (0, 0, 0) and (20, 0, 0)
  // give a range from (0, 0, 0) to (30, 10, 10).
  const range = Range3d.createNull();
  for (const [x, y, z] of Object.values(boxes)) {
    range.extendXYZ(x, y, z);
    range.extendXYZ(x + 10, y + 10, z + 10);
  }
  const makeTile = (id: string) => {
    const { treeId } = parseVarnixTileTreeId(id);
    // Only primary trees carry a section cut and edges in their id. For the other types the tile
    // is made without either.
    const { sectionCut, edges } = treeId.type === BatchType.Primary ? treeId : { edges: false as const };
    return makeTestTile(elements, { [subCategory]: 0x00ff00 }, { range, sectionCut, edges }).bytes;
  };

  class BoxTiles extends VarnixTileRpcInterface {
    override async requestTileTreeProps(_model: VarnixRpcProps, id: string): Promise<VarnixTileTreeProps> {
      // The identity: tiles are in the coordinates of the world already.
      const location = [
        [1, 0, 0, 0],
        [0, 1, 0, 0],
        [0, 0, 1, 0],
      ];
      // A single root tile covers the whole range.
      const rootTile = { contentId: "-1-0-0-0-0-1", range: range.toJSON(), maximumSize: 512 };
      return { id, rootTile, location, formatVersion: 0x40000, tileScreenSize: 512, geometryGuid: "a" };
    }

    /**
     * Only names the source. The bytes are made in `retrieveTileContent`, from the id of the tree
     * alone.
     */
    override async generateTileContent(): Promise<TileContentSource> {
      return TileContentSource.Backend;
    }

    override async retrieveTileContent(_: VarnixRpcProps, { treeId }: TileContentRequestProps): Promise<Uint8Array> {
      return makeTile(treeId);
    }
  }

  // Comes before the startup and before there is a view, so the first request for tiles already
  // finds this implementation.
  RpcManager.registerImpl(VarnixTileRpcInterface, BoxTiles);
  TestRpcManager.initialize([VarnixTileRpcInterface]);
  await VarnixApp.startup(options);
  const element = document.createElement("div");
  // At the corner of the page, the pixels of the view equal `clientX` and `clientY`. Tests rely on
  // that when they send events to what `worldToView` returns.
  Object.assign(element.style, { position: "fixed", left: "0", top: "0", width: "400px", height: "200px" });
  document.body.append(element);
  const model = BlankConnection.create({ name: "boxes", projectExtents: range.toJSON() });
  const modelProps = { classFullName: "FundoCore:PhysicalModel", id: modelId, modeledElement: { id: modelId } };
  await model.models.updateLoadedWithModelProps([modelProps]);
  model.subcategories.add(category, subCategory, new SubCategoryAppearance({ color: 0x00ff00 }), true);

  const rotation = StandardView.getStandardRotation(StandardViewId.Top);
  const view = SpatialViewState.createBlank(model, range.low, range.diagonal(), rotation);
  view.modelSelector.addModels(modelId);
  view.categorySelector.addCategories([category]);
  // The aspect ratio of the element, 400 / 200.
  view.lookAtVolume(range, 2);
  const viewport = ScreenViewport.create(element, view);
  VarnixApp.viewManager.addViewport(viewport);
  // Without this, the first test could click before there is anything to hit.
  await viewport.waitForSceneCompletion();
  return {
    viewport,
    model,
    close: async () => {
      await VarnixApp.shutdown();
      element.remove();
    },
  };
}
