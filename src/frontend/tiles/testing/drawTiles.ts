/*
 * Draws tile tree references into a viewport made of plain values, and returns the scene or the
 * tiles that result. A frame adds the references to a new scene context, finishes it and then lets
 * the tile administration process, in that order. The helpers either draw one such frame or repeat
 * it until no tile is missing. Ready tiles are asked for by viewport afterwards, so one viewport
 * object has to serve for drawing and for asking.
 */
import { vi } from "vitest";
import { Frustum } from "#common/frustum/Frustum.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Scene } from "#frontend/render/Scene.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { nextTileUserId, type SceneViewport } from "#frontend/tiles/TileUser.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Map4d } from "#geometry/matrices/Map4d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** Returns a viewport that looks at a range from above, so many pixels wide. */
export function createTestViewport(varnix: VarnixConnection, range: Range3d, width = 512): SceneViewport {
  const frustum = Frustum.fromRange(range);
  const height = (width * range.yLength()) / range.xLength();
  // The low corner goes to the bottom left and the high one to the top right, as y runs downwards
  // in the view. A range of 20 by 10 at a width of 512 gives a height of 256, so its low corner
  // lands at (0, 256).
  const map = Map4d.createBoxMap(range.low, range.high, Point3d.create(0, height, 0), Point3d.create(width, 0, 1));
  if (!map) throw new Error("The view is flat");
  return {
    tileUserId: nextTileUserId(),
    varnix,
    invalidateScene: () => {},
    discloseTileTrees: () => {},
    view: { is3d: () => true, getViewClip: () => undefined },
    viewFlags: new ViewFlags(),
    isCameraOn: false,
    rotation: Matrix3d.createIdentity(),
    worldToViewMap: map,
    getWorldFrustum: () => frustum,
    tileSizeModifier: 1,
    debugBoundingBoxes: 0,
  };
}

function drawScene(viewport: SceneViewport, references: readonly TileTreeReference[]): SceneContext {
  const { renderSystem, tileAdmin } = AppServices;
  const context = new SceneContext(viewport, renderSystem, tileAdmin);
  for (const reference of references) reference.addToScene(context);
  context.finish();
  tileAdmin.process();
  return context;
}

/** Draws frames until nothing is missing, and returns what the last one shows. */
export async function drawCompleteScene(viewport: SceneViewport, ...references: TileTreeReference[]): Promise<Scene> {
  let context: SceneContext | undefined;
  const isComplete = () => {
    context = drawScene(viewport, references);
    // A frame counts as complete when it misses no tile and its references have loaded too.
    return !context.hasMissingTiles && references.every((reference) => reference.isLoadingComplete);
  };
  // Each attempt draws a whole frame. The promise rejects if none is complete within a minute.
  await vi.waitUntil(isComplete, { interval: 10, timeout: 60_000 });
  if (!context) throw new Error("Nothing was drawn");
  return context.scene;
}

/**
 * Copies the ready tiles into an array, which is empty for a viewport that the tile administration
 * has no entry for.
 */
const getDrawnTiles = (viewport: SceneViewport) => [...(AppServices.tileAdmin.getTilesForUser(viewport)?.ready ?? [])];

/** Draws one frame and returns its tiles. */
export function drawTiles(viewport: SceneViewport, ...references: TileTreeReference[]): Tile[] {
  drawScene(viewport, references);
  return getDrawnTiles(viewport);
}

/** Draws frames until nothing is missing, and returns the tiles of the last one. */
export async function drawAllTiles(viewport: SceneViewport, ...references: TileTreeReference[]): Promise<Tile[]> {
  await drawCompleteScene(viewport, ...references);
  return getDrawnTiles(viewport);
}
