import type { GraphicBranch, GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
import { type GraphicBuilder, GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { type RenderPlanarClassifier, type RenderTextureDrape, Scene } from "#frontend/render/Scene.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { maxModifier } from "./MotionDetail.ts";
import { collectGraphics } from "./PlanarClassification.ts";
import type { Tile } from "./Tile.ts";
import type { TileAdmin } from "./TileAdmin.ts";
import type { TileTreeReference } from "./TileTreeReference.ts";
import type { SceneViewport } from "./TileUser.ts";

/** Which list of the scene graphics go to. */
export type SceneLayer = "foreground" | "background" | "overlay";

/** Viewports that have shown all that they wanted at least once. */
const settledViewports = new WeakSet<SceneViewport>();

/** The target disposes of those that the next scene doesn't have. */
const drapesOfLastScene = new WeakMap<SceneViewport, Scene["textureDrapes"]>();

/**
 * Collects what a viewport draws of its models. A viewport makes one when its scene has changed, has its tile tree
 * references add to it, and calls `finish` at the end.
 */
export class SceneContext {
  readonly viewport: SceneViewport;
  readonly renderSystem: RenderSystem;
  readonly scene: Scene;
  /** Tiles that are drawn, and those that would be if they were loaded. */
  readonly selected = new Set<Tile>();
  /** Tiles that are to be loaded. */
  readonly missingTiles = new Set<Tile>();
  /** Whether those below a first tile can be chosen after the next frame. */
  mayPostponeTiles = false;
  private readonly tileAdmin: TileAdmin;
  private readonly readyTiles = new Set<Tile>();
  /** Tiles that were looked at on the way to those selected. They stay loaded, for the way back. */
  private readonly touchedTiles = new Set<Tile>();
  private readonly preloadedTiles = new Set<Tile>();
  /** Tiles to preload once none is missing. */
  private readonly laterTiles = new Set<Tile>();
  private areChildrenLoading = false;
  private _hasPostponedTiles = false;
  private layer: SceneLayer = "foreground";
  /** How many times coarser than usual tiles may be in this frame, because the view moves. */
  private readonly motionModifier: number;
  /** `motionModifier` for tiles with many elements. */
  private readonly crowdModifier: number;
  /** Whether the view gets less detail than at rest, as it moves. */
  private readonly isDetailLowered: boolean;

  constructor(viewport: SceneViewport, renderSystem: RenderSystem, tileAdmin: TileAdmin, scene: Scene = new Scene()) {
    this.viewport = viewport;
    this.renderSystem = renderSystem;
    this.tileAdmin = tileAdmin;
    this.scene = scene;
    this.motionModifier = tileAdmin.motionDetail.getSizeModifier(viewport, renderSystem.isSoftware);
    this.crowdModifier = this.motionModifier * tileAdmin.motionDetail.getCrowdModifier(viewport);
    this.isDetailLowered = this.motionModifier > 1;
    tileAdmin.clearUsageForUser(viewport);
  }

  /** Whether the scene lacks tiles that it wanted. `invalidateScene` of the viewport is called when some arrive. */
  get hasMissingTiles(): boolean {
    return this.areChildrenLoading || this.isDetailLowered || this.missingTiles.size > 0;
  }

  /** Whether the view moves on from a picture that it had. */
  get isLeaving(): boolean {
    return this.isDetailLowered && settledViewports.has(this.viewport);
  }

  /** Whether the view moves so slowly that it does without what crowds of elements hide from it. */
  get omitsHidden(): boolean {
    return this.motionModifier > maxModifier;
  }

  /** Whether the view also draws what only casts shadows into it. While it moves, software has no time for that. */
  get wantsAllShadows(): boolean {
    return this.viewport.viewFlags.shadows && !this.isDetailLowered;
  }

  /** Notes that the scene can't be complete, as the children of a tile are still being found out. */
  markChildrenLoading(): void {
    this.areChildrenLoading = true;
  }

  /** Whether tiles weren't looked for below a first one, see `SceneUpdates.choosePostponed`. */
  get hasPostponedTiles(): boolean {
    return this._hasPostponedTiles;
  }

  /** Notes that the tiles below one are chosen after the next frame. Returns false if they are wanted now. */
  postponeTiles(): boolean {
    if (!this.mayPostponeTiles) return false;
    this._hasPostponedTiles = this.areChildrenLoading = true;
    return true;
  }

  /** Asks for a tile to be loaded. */
  insertMissingTile(tile: Tile): void {
    if (!tile.isReady && !tile.isNotFound && !tile.isAbandoned) this.missingTiles.add(tile);
  }

  /** Loads a tile ahead of need. The scene counts as complete without it. */
  preload(tile: Tile): void {
    if (tile.isReady) this.touchedTiles.add(tile);
    else if (!tile.isNotFound && !tile.isAbandoned) this.preloadedTiles.add(tile);
  }

  /** Loads a tile once the view has all that it shows. */
  preloadLater(tile: Tile): void {
    if (!tile.isReady && !tile.isNotFound && !tile.isAbandoned) this.laterTiles.add(tile);
  }

  markTouched(tile: Tile): void {
    this.touchedTiles.add(tile);
  }

  /** Notes a tile that the view shows, or would show if it were loaded. */
  markSelected(tile: Tile): void {
    this.selected.add(tile);
    if (tile.isReady) this.readyTiles.add(tile);
  }

  /**
   * Returns how many pixels the tile selection takes for `size` pixels: fewer when the viewport accepts coarser tiles.
   * @param farness how much of the detail a moving view may lose there: 0 for none, as it is near the eye, to 1
   * @param isCrowded whether there are many elements. Others cover much of the view with few triangles: without detail, the
   * picture would change much and take hardly less time
   */
  adjustPixelSizeForLOD(size: number, farness = 1, isCrowded = true): number {
    const modifier = isCrowded ? this.crowdModifier : Math.max(1, this.motionModifier / maxModifier);
    return size / (this.viewport.tileSizeModifier * (1 + farness * (modifier - 1)));
  }

  /** Adds a graphic to the scene. It stays with its owner. */
  outputGraphic(graphic: RenderGraphic): void {
    this.scene[this.layer].push(graphic);
  }

  /** Draws the graphics that `addGraphics` outputs behind all others, or atop them. */
  withLayer(layer: SceneLayer, addGraphics: () => void): void {
    const previous = this.layer;
    this.layer = layer;
    try {
      addGraphics();
    } finally {
      this.layer = previous;
    }
  }

  addPlanarClassifier(modelId: string, classifier: RenderPlanarClassifier): void {
    this.scene.planarClassifiers.set(modelId, classifier);
  }

  getPlanarClassifierForModel(modelId: string): RenderPlanarClassifier | undefined {
    return this.scene.planarClassifiers.get(modelId);
  }

  /**
   * Lays the viewport's background map over the tiles of a reference. Called before the reference adds them to the scene.
   * Nothing happens while the tree isn't loaded, or when there is no map.
   */
  addBackgroundDrapedModel(reference: TileTreeReference): void {
    const modelId = reference.treeOwner.tileTree?.modelId;
    const map = this.viewport.backgroundDrapeMap;
    if (modelId === undefined || !map) return;
    const drape = drapesOfLastScene.get(this.viewport)?.get(modelId) ?? this.renderSystem.createTextureDrape();
    if (!drape) return;
    drape.update({ graphics: collectGraphics(this, map) });
    this.scene.textureDrapes.set(modelId, drape);
  }

  getTextureDrapeForModel(modelId: string): RenderTextureDrape | undefined {
    return this.scene.textureDrapes.get(modelId);
  }

  /** Returns a builder of a graphic that is drawn as a part of the scene; `undefined` if the system draws nothing. */
  createSceneGraphicBuilder(transform: Transform = Transform.createIdentity()): GraphicBuilder | undefined {
    return this.renderSystem.createGraphic({ type: GraphicType.Scene, placement: transform });
  }

  createGraphicBranch(
    branch: GraphicBranch,
    location: Transform,
    options?: GraphicBranchOptions,
  ): RenderGraphic | undefined {
    return this.renderSystem.createGraphicBranch(branch, location, options);
  }

  createBranch(branch: GraphicBranch, location: Transform): RenderGraphic | undefined {
    return this.renderSystem.createBranch(branch, location);
  }

  /** Reports which tiles the viewport uses, and asks for those that are missing. */
  finish(): void {
    this.scene.isComplete = !this.hasMissingTiles;
    if (this.scene.isComplete) settledViewports.add(this.viewport);
    drapesOfLastScene.set(this.viewport, this.scene.textureDrapes);
    this.tileAdmin.clearTilesForUser(this.viewport);
    this.tileAdmin.addTilesForUser(this.viewport, this.selected, this.readyTiles, this.touchedTiles);
    const wanted = this.missingTiles.union(this.preloadedTiles);
    const isPreloading = !this.hasMissingTiles && this.tileAdmin.hasRoomToPreload;
    this.tileAdmin.requestTiles(this.viewport, isPreloading ? wanted.union(this.laterTiles) : wanted);
  }
}
