import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { Id64Arg } from "#core/ids/Id64.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { TileTree } from "#frontend/tiles/TileTree.ts";
import type { ScreenViewport } from "./ScreenViewport.ts";
import { type ViewDecorator, ViewDecorators } from "./ViewDecorators.ts";

export interface SelectedViewportChangedArgs {
  readonly previous?: ScreenViewport;
  readonly current?: ScreenViewport;
}

/** How long the first frame waits for the first tiles, in milliseconds. */
const firstFrameDelay = 100;

/** Keeps the viewports on the screen, knows the one that people work in, and has all of them draw. */
export class ViewManager extends ViewDecorators implements Iterable<ScreenViewport> {
  readonly onViewOpen = new QoEvent<(viewport: ScreenViewport) => void>();
  readonly onViewClose = new QoEvent<(viewport: ScreenViewport) => void>();
  readonly onSelectedViewportChanged = new QoUiEvent<SelectedViewportChangedArgs>();
  readonly onBeginRender = new QoEvent();
  readonly onFinishRender = new QoEvent();
  /** The CSS cursors of all views, and of tools that want a point or move something. */
  cursor = "default";
  readonly crossHairCursor = "crosshair";
  readonly dynamicsCursor = "move";
  /** Resolves when the tools have taken over the selected viewport. Whoever runs tools sets it. */
  waitForTools: () => Promise<void> = async () => {};
  private readonly viewports: ScreenViewport[] = [];
  private selected: ScreenViewport | undefined;
  private idleCallback: number | undefined;
  private skipsSceneCreation = false;
  private areScenesInvalid = false;
  /** When the first frame is drawn even without tiles. */
  private firstFrameTime = 0;
  private _inDynamicsMode = false;

  /** Called once when the app has started. */
  onInitialized(): void {
    this.cursor = "default";
    AppServices.renderSystem.onContextRestored.addListener(() => {
      AppServices.tileAdmin.onGraphicsLost();
      for (const viewport of this.viewports) viewport.invalidateController();
    });
    if (AppServices.renderSystem.options.doIdleWork) this.beginIdleWork();
  }

  onShutDown(): void {
    if (this.idleCallback !== undefined) cancelIdleCallback(this.idleCallback);
    this.idleCallback = undefined;
    for (const viewport of this.viewports.splice(0)) {
      this.onViewClose.raiseEvent(viewport);
      viewport.dispose();
    }
    this.selected = undefined;
    this.decorators.length = this.toolTipProviders.length = 0;
  }

  [Symbol.iterator](): Iterator<ScreenViewport> {
    return this.viewports[Symbol.iterator]();
  }

  /** The viewport that people work in. */
  get selectedView(): ScreenViewport | undefined {
    return this.selected;
  }

  get doesHostHaveFocus(): boolean {
    return document.hasFocus();
  }

  hasViewport(viewport: ScreenViewport): boolean {
    return this.viewports.includes(viewport);
  }

  getFirstOpenView(): ScreenViewport | undefined {
    return this.viewports.at(0);
  }

  /** Starts drawing a viewport, and selects it. `ERROR` when it is there already. */
  addViewport(viewport: ScreenViewport): CorvaneStatus {
    if (this.hasViewport(viewport)) return CorvaneStatus.ERROR;
    this.viewports.push(viewport);
    viewport.setCursor(this.cursor);
    this.selectView(viewport);
    if (this.viewports.length === 1) {
      this.firstFrameTime = performance.now() + firstFrameDelay;
      AppServices.startEventLoop();
    }
    viewport.invalidateController();
    // The first tiles are asked for before the first frame is drawn, not after it.
    AppServices.tileAdmin.sceneUpdates.notify([viewport], false);
    this.onViewOpen.raiseEvent(viewport);
    return CorvaneStatus.SUCCESS;
  }

  /** Ends that a viewport draws. `ERROR` when it didn't. */
  dropViewport(viewport: ScreenViewport, disposeOfViewport = true): CorvaneStatus {
    const index = this.viewports.indexOf(viewport);
    if (index < 0) return CorvaneStatus.ERROR;
    this.onViewClose.raiseEvent(viewport);
    viewport.rendersToScreen = false;
    this.viewports.splice(index, 1);
    if (this.selected === viewport) this.selectView(this.getFirstOpenView());
    if (disposeOfViewport) viewport.dispose();
    this.updateRenderToScreen();
    return CorvaneStatus.SUCCESS;
  }

  /**
   * Selects a viewport, the first one unless given. If none was selected, this waits until a tool runs. `ERROR` when there
   * is no viewport.
   */
  async setSelectedView(viewport: ScreenViewport | undefined = this.getFirstOpenView()): Promise<CorvaneStatus> {
    const isFirst = this.selected === undefined;
    this.selectView(viewport);
    if (isFirst) await this.waitForTools();
    return viewport ? CorvaneStatus.SUCCESS : CorvaneStatus.ERROR;
  }

  clearSelectedView(): void {
    this.selectView(undefined);
  }

  private selectView(current: ScreenViewport | undefined): void {
    const previous = this.selected;
    if (previous === current) return;
    this.selected = current;
    this.onSelectedViewportChanged.emit({ previous, current });
  }

  // Frames

  /** Called by the event loop. */
  renderLoop(): void {
    if (this.viewports.length === 0) return;
    if (performance.now() < this.firstFrameTime && this.viewports.some(awaitsFirstTiles)) {
      AppServices.requestNextAnimation();
      return;
    }
    this.updateRenderToScreen();
    for (const viewport of this.viewports)
      if (this.skipsSceneCreation) viewport.validateScene();
      else if (this.areScenesInvalid) viewport.invalidateScene();
    this.areScenesInvalid = false;
    this.onBeginRender.raiseEvent();
    // A listener may close viewports.
    for (const viewport of [...this.viewports]) viewport.renderFrame();
    this.onFinishRender.raiseEvent();
  }

  /** Whether any view waits for tiles. */
  get isLoading(): boolean {
    return this.viewports.some((viewport) => !viewport.areAllTileTreesLoaded || viewport.numRequestedTiles > 0);
  }

  /** The only viewport draws straight to the screen, which spares a copy of each frame. */
  private updateRenderToScreen(): void {
    const isOnlyOne = this.viewports.length === 1;
    for (const viewport of this.viewports) viewport.rendersToScreen = isOnlyOne;
  }

  private beginIdleWork(): void {
    this.idleCallback ??= requestIdleCallback(() => {
      this.idleCallback = undefined;
      // Views need the graphics card for themselves.
      if (this.viewports.length === 0 && AppServices.renderSystem.doIdleWork()) this.beginIdleWork();
    });
  }

  override invalidateDecorationsAllViews(): void {
    for (const viewport of this.viewports) viewport.invalidateDecorations();
  }

  override invalidateCachedDecorationsAllViews(decorator: ViewDecorator): void {
    for (const viewport of this.viewports) viewport.invalidateCachedDecorations(decorator);
  }

  invalidateViewportScenes(): void {
    this.areScenesInvalid = true;
    AppServices.requestNextAnimation();
  }

  validateViewportScenes(): void {
    for (const viewport of this.viewports) viewport.validateScene();
  }

  /** Sets with how many samples for each pixel all views smooth their edges. */
  setAntialiasingAllViews(samples: number): void {
    for (const viewport of this.viewports) viewport.antialiasSamples = samples;
  }

  /** Keeps the tiles of all views as they are, to look at them from elsewhere. */
  set skipSceneCreation(skips: boolean) {
    this.skipsSceneCreation = skips;
  }

  // Models

  /** Refreshes what stands out in the views of a connection. */
  onSelectionSetChanged(varnix: VarnixConnection): void {
    for (const viewport of this.viewports) if (viewport.varnix === varnix) viewport.invalidateHilite();
  }

  /** Drops and loads again the tile trees of changed models, of all without ids. */
  refreshForModifiedModels(modelIds?: Id64Arg): void {
    for (const viewport of this.viewports) viewport.refreshForModifiedModels(modelIds);
  }

  /** Drops the tile trees that no view has drawn since a time, except those in use. For looking into problems. */
  purgeTileTrees(olderThan: QoTimePoint): void {
    const trees = new DisclosedTileTreeSet();
    const treesByConnection = new Map<VarnixConnection, Set<TileTree>>();
    for (const viewport of this.viewports) {
      treesByConnection.set(viewport.varnix, new Set());
      trees.disclose(viewport);
    }
    for (const tree of trees) {
      const known = treesByConnection.get(tree.varnix);
      if (known) known.add(tree);
      else treesByConnection.set(tree.varnix, new Set([tree]));
    }
    for (const [varnix, inUse] of treesByConnection)
      varnix.tiles.purge(olderThan, { has: (tree) => inUse.has(tree as TileTree) });
  }

  // What tools need

  get inDynamicsMode(): boolean {
    return this._inDynamicsMode;
  }

  /** Begins to show what a tool is about to do. */
  beginDynamicsMode(): void {
    this._inDynamicsMode = true;
    this.setViewCursor(this.dynamicsCursor);
  }

  endDynamicsMode(): void {
    if (!this._inDynamicsMode) return;
    this._inDynamicsMode = false;
    for (const viewport of this.viewports) viewport.changeDynamics(undefined);
    this.setViewCursor();
  }

  setViewCursor(cursor = "default"): void {
    if (cursor === this.cursor) return;
    this.cursor = cursor;
    for (const viewport of this.viewports) viewport.setCursor(cursor);
  }
}

/** Whether tiles are about to come to a viewport without any. An empty frame would hold them up for as long as it takes. */
function awaitsFirstTiles(viewport: ScreenViewport): boolean {
  const { tileAdmin } = AppServices;
  if (tileAdmin.getTilesForUser(viewport)?.ready.size) return false;
  return !viewport.areAllTileTreesLoaded || tileAdmin.sceneUpdates.isScheduled || viewport.numRequestedTiles > 0;
}
