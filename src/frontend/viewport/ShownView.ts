import { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
import type { DisplayStyleSettings } from "#common/display/DisplayStyleSettings.ts";
import { getBaseHeight, moveGround } from "#common/display/moveGround.ts";
import type { QoEvent } from "#core/events/QoEvent.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import { noteViewChanges } from "./noteViewChanges.ts";
import { ViewingSpace } from "./ViewingSpace.ts";
import type { Viewport } from "./Viewport.ts";
import type { ViewportFrames } from "./ViewportFrames.ts";
import type { ViewportTiles } from "./ViewportTiles.ts";

/** The base heights of the models when their views were last shown: see `getBaseHeight`. */
const baseHeights = new WeakMap<DisplayStyleSettings, number | undefined>();

/** The view that a viewport shows, and what is seen of the world. Changes of the view lead to new frames. */
export class ShownView {
  /** `undefined` while no view is shown. */
  view: ViewState | undefined;
  /** `undefined` before the first successful setup from a view. */
  space: ViewingSpace | undefined;
  /** What was shown before the last setup. */
  previousSpace: ViewingSpace | undefined;
  /** Whether listeners of a setup are running. */
  isChanging = false;
  private readonly viewport: Viewport;
  private readonly frames: ViewportFrames;
  private readonly tiles: ViewportTiles;
  private readonly onModelClosed: () => void;
  private removers: (() => void)[] = [];

  constructor(viewport: Viewport, frames: ViewportFrames, tiles: ViewportTiles, onModelClosed: () => void) {
    this.viewport = viewport;
    this.frames = frames;
    this.tiles = tiles;
    this.onModelClosed = onModelClosed;
  }

  /** Shows a view as it is now. Listeners that change it meanwhile don't lead to another setup. */
  setUp(view: ViewState): ViewStatus {
    if (this.isChanging) return ViewStatus.Success;
    const { viewport } = this;
    const { viewRect } = viewport;
    if (!viewport.isAspectRatioLocked && !viewRect.isNull) view.fixAspectRatio(viewRect.aspect);
    if (view !== this.view) this.replaceView(view);
    const space = this.createSpace(view);
    if (!space) return ViewStatus.InvalidViewport;
    this.previousSpace = this.space;
    this.space = space;
    this.isChanging = true;
    try {
      this.frames.onSpaceChanged();
      viewport.onViewChanged.raiseEvent(viewport);
    } finally {
      this.isChanging = false;
    }
    return ViewStatus.Success;
  }

  /** Keeps the view of before when the new one can't be shown, such as one that another viewport shows. */
  private replaceView(view: ViewState): void {
    const { view: previous, viewport } = this;
    this.detach();
    this.view = view;
    try {
      viewport.attachToView();
    } catch (error) {
      this.stopFollowing();
      this.view = previous;
      if (previous) viewport.attachToView();
      throw error;
    }
  }

  private createSpace(view: ViewState): ViewingSpace | undefined {
    const { viewRect, target } = this.viewport;
    return ViewingSpace.create(view, viewRect, target.renderSystem?.supportsLogZBuffer ?? false);
  }

  /** Whether the view reaches nearer to the eye, or farther, than at the last setup. */
  get hasOtherDepth(): boolean {
    const space = this.view && this.createSpace(this.view);
    return space !== undefined && this.space?.getFrustum().isSame(space.getFrustum()) === false;
  }

  /** Notes in what another view differs from this one. */
  noteChanges(newView: ViewState): void {
    if (this.view && this.space) noteViewChanges(this.frames.changes, this.view, newView);
  }

  attach(): void {
    const { viewport, removers } = this;
    const { view, varnix } = viewport;
    this.followPlace();
    this.followView(view);
    // Whatever holds the viewport: a closed model can't be shown any longer.
    removers.push(varnix.onClose.addListener(this.onModelClosed));
    view.attachToViewport(viewport);
    const redraw = () => viewport.invalidateController();
    if (this.tiles.attachMaps()) removers.push(varnix.onMapElevationLoaded.addListener(redraw));
    // The surroundings lie elsewhere, and what is in sight reaches farther.
    for (const event of [varnix.onEcefLocationChanged, varnix.onProjectExtentsChanged])
      removers.push(event.addListener(redraw));
    if (view.is3d())
      removers.push(AppServices.tileAdmin.onTileTreeLoad.addListener((owner) => this.makeRoomForTree(owner)));
    viewport.invalidateHilite();
    viewport.updateSubCategories(view.categorySelector.categories);
  }

  /** Keeps the sun of the view's time and its flat ground where they belong when the model gets another place. */
  private followPlace(): void {
    const { displayStyle, varnix } = this.viewport.view;
    const { settings } = displayStyle;
    const follow = () => {
      if (settings instanceof DisplayStyle3dSettings && settings.sunTime && varnix.isGeoLocated)
        settings.setSunTime(settings.sunTime, varnix);
      const baseHeight = getBaseHeight(varnix);
      settings.backgroundMap = moveGround(settings.backgroundMap, baseHeights.get(settings), baseHeight);
      baseHeights.set(settings, baseHeight);
    };
    // That may have happened since the view was saved, or shown before.
    follow();
    this.removers.push(varnix.onEcefLocationChanged.addListener(follow));
  }

  /** A tree beyond the extents of the project may reach nearer to the eye, or farther, than what was there. */
  private makeRoomForTree(owner: TileTreeOwner): void {
    const { view, varnix } = this.viewport;
    if (owner.varnix !== varnix) return;
    const { projectExtents } = varnix;
    for (const reference of view.getTileTreeRefs()) {
      if (reference.treeOwner !== owner) continue;
      const range = reference.computeWorldContentRange();
      const isWithin = projectExtents.containsPoint(range.low) && projectExtents.containsPoint(range.high);
      if (!range.isNull && !isWithin) this.viewport.invalidateController();
    }
  }

  detach(): void {
    this.stopFollowing();
    this.view?.detachFromViewport();
    this.view = undefined;
  }

  private followView(view: ViewState): void {
    const { viewport, removers } = this;
    const { changes } = this.frames;
    const { displayStyle, varnix } = view;
    const follow = (event: QoEvent, listener: () => void) => removers.push(event.addListener(listener));
    follow(displayStyle.onChanged, () => {
      changes.setDisplayStyle();
      viewport.invalidateRenderPlan();
      viewport.maybeInvalidateScene();
    });
    follow(view.onViewedCategoriesChanged, () => {
      changes.setViewedCategories();
      viewport.updateSubCategories(view.categorySelector.categories);
      viewport.maybeInvalidateScene();
    });
    follow(view.onModelDisplayTransformProviderChanged, () => viewport.invalidateScene());
    removers.push(view.details.onModelClipGroupsChanged.addListener(() => viewport.invalidateScene()));
    follow(view.onViewClipChanged, () => {
      viewport.invalidateRenderPlan();
      viewport.invalidateScene();
    });
    if (view.isSpatialView())
      follow(view.onViewedModelsChanged, () => {
        changes.setViewedModels();
        viewport.invalidateController();
      });
    follow(varnix.hilited.onChanged, () => viewport.invalidateHilite());
    removers.push(varnix.hilited.onModelSubCategoryModeChanged.addListener(() => viewport.invalidateHilite()));
  }

  /** Ends that the viewport and its maps follow the view and its display style. */
  stopFollowing(): void {
    for (const remove of this.removers.splice(0)) remove();
    this.tiles.detachMaps();
  }
}
