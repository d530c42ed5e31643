import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { DecorationsCache } from "#frontend/decorations/DecorationsCache.ts";
import type { Decorations } from "#frontend/render/Decorations.ts";
import type { RenderTarget } from "#frontend/render/RenderTarget.ts";
import type { ToolTipOptions } from "#frontend/services/NotificationManager.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { MarginPercent } from "#frontend/view/MarginPercent.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { GlobalLocation } from "#frontend/view/ViewState3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { animationTimes } from "./Animator.ts";
import { addLogo } from "./aboutBox.ts";
import { CoordSystem } from "./CoordSystem.ts";
import type { ViewChangeOptions } from "./ViewChangeOptions.ts";
import type { ToolTip, ViewDecorator, ViewHit } from "./ViewDecorators.ts";
import { ViewHistory } from "./ViewHistory.ts";
import { Viewport } from "./Viewport.ts";
import { GlobeAnimator } from "./viewGlobalLocation.ts";

export const ViewUndoEvent = { Undo: 0, Redo: 1 } as const;
export type ViewUndoEvent = (typeof ViewUndoEvent)[keyof typeof ViewUndoEvent];

/** How the parts of a viewport lie over each other. */
const layers = { webgl: 5, canvas: 10, decorations: 30, toolTip: 40 } as const;

/**
 * A viewport in an element of the page. It draws once the view manager has it:
 *
 *     const viewport = ScreenViewport.create(element, view);
 *     VarnixApp.viewManager.addViewport(viewport);
 */
export class ScreenViewport extends Viewport {
  /** How long views take to move by themselves. */
  static readonly animation = { time: animationTimes };
  /** Finds the margin for what lies over the element of a viewport, such as toolbars. Installed by the user interface. */
  static measureMargin: ((element: HTMLElement) => MarginPercent) | undefined;

  /** Raised after the view has gone back or forth. */
  readonly onViewUndoRedo = new QoEvent<(viewport: ScreenViewport, event: ViewUndoEvent) => void>();
  /** The element of the page that the viewport was created in. */
  readonly parentDiv: HTMLDivElement;
  /** Holds all that the viewport shows. */
  readonly vpDiv: HTMLDivElement;
  readonly canvas: HTMLCanvasElement;
  /** For decorations that are elements of the page. */
  readonly decorationDiv: HTMLDivElement;
  readonly toolTipDiv: HTMLDivElement;
  /** The point that people have chosen to turn the view about, for one view tool after another. */
  viewCmdTargetCenter: Point3d | undefined;
  private readonly history = new ViewHistory();
  /** Whether the view has moved since its pose was noted, such as by a turn that goes on. */
  private isOnTheMove = false;
  /** The ids of the views that the poses of the history were taken in. */
  private readonly viewsOfPoses = new WeakMap<ViewPose, Id64String>();
  private readonly decorationsCache = new DecorationsCache();
  private readonly resizeObserver: ResizeObserver;
  private webglCanvas: HTMLCanvasElement | undefined;
  private _rendersToScreen = false;

  private constructor(canvas: HTMLCanvasElement, parentDiv: HTMLDivElement, target: RenderTarget) {
    super(target);
    this.canvas = canvas;
    this.parentDiv = parentDiv;
    parentDiv.replaceChildren();
    this.vpDiv = addLayer(parentDiv, "varnixjs-vp", 0);
    place(canvas, this.vpDiv, layers.canvas);
    this.decorationDiv = addLayer(this.vpDiv, "overlay-decorators", layers.decorations);
    this.toolTipDiv = addLayer(this.vpDiv, "overlay-tooltip", layers.toolTip);
    // Only what lies in them takes the mouse.
    for (const div of [this.decorationDiv, this.toolTipDiv]) div.style.pointerEvents = "none";
    addLogo(this);
    target.updateViewRect();
    this.resizeObserver = new ResizeObserver(() => this.requestFrame());
    this.resizeObserver.observe(this.vpDiv);
  }

  /** Shows a view, which must be loaded, in an element of the page. The caller disposes of the viewport. */
  static create(parentDiv: HTMLDivElement, view: ViewState): ScreenViewport {
    if (parentDiv.clientWidth === 0 || parentDiv.clientHeight === 0)
      throw new Error("viewport cannot be created from a div with zero width or height");
    const canvas = document.createElement("canvas");
    const viewport = new ScreenViewport(canvas, parentDiv, AppServices.renderSystem.createTarget(canvas));
    try {
      viewport.changeView(view);
    } catch (error) {
      viewport.dispose();
      throw error;
    }
    return viewport;
  }

  /** Makes an element follow the size of its parent again, after somebody has given it one in pixels. */
  static setToParentSize(element: HTMLElement): void {
    element.style.width = element.style.height = "100%";
  }

  override get fitMargin(): MarginPercent {
    return ScreenViewport.measureMargin?.(this.vpDiv) ?? super.fitMargin;
  }

  override dispose(): void {
    if (this.isDisposed) return;
    super.dispose();
    this.resizeObserver.disconnect();
    this.decorationsCache.dispose();
    this.vpDiv.remove();
  }

  protected override onModelClosed(): void {
    AppServices.viewManager.dropViewport(this, false);
    super.onModelClosed();
  }

  override get viewRect(): ViewRect {
    return new ViewRect(0, 0, this.vpDiv.clientWidth, this.vpDiv.clientHeight);
  }

  setCursor(cursor: string): void {
    this.canvas.style.cursor = cursor;
  }

  // Views

  override changeView(view: ViewState, options: ViewChangeOptions = {}): void {
    if (this.hasView && this.view === view) return;
    this.setAnimator();
    const animates =
      options.animateFrustumChange !== false && this.hasViewingSpace && this.view.hasSameCoordinates(view);
    const begin = animates ? this.getFrustum(CoordSystem.World, false) : undefined;
    if (!animates) this.history.clear();
    super.changeView(view, options);
    this.saveViewUndo();
    // The history keeps the pose of the view before if this one looks from the same place.
    if (this.history.present) this.viewsOfPoses.set(this.history.present, view.id);
    const animationTime = options.animationTime ?? ScreenViewport.animation.time.slow.milliseconds;
    if (begin) this.animateToCurrent(begin, { animationTime });
  }

  override synchWithView(options: ViewChangeOptions = {}): void {
    const { view } = this;
    const { globalAlignment } = options;
    if (view.is3d() && globalAlignment) view.alignToGlobe(globalAlignment.target, globalAlignment.transition);
    const begin = options.animateFrustumChange ? this.getFrustum(CoordSystem.World, false) : undefined;
    super.synchWithView(options);
    if (options.noSaveInUndo) this.isOnTheMove = true;
    else this.saveViewUndo();
    if (begin) this.animateToCurrent(begin, options);
  }

  /** Flies over the globe to a place. Models without a place on the earth stay where they are. */
  async animateFlyoverToGlobalLocation(destination: GlobalLocation): Promise<void> {
    const animator = await GlobeAnimator.create(this, destination);
    if (animator) this.setAnimator(animator);
  }

  // What is drawn in addition to the models

  protected override addDecorations(decorations: Decorations): void {
    const context = new DecorateContext<ScreenViewport>(this, decorations, this.decorationsCache);
    context.collect([this.view, ...this.getTileTreeRefs(), ...AppServices.viewManager.decorators]);
  }

  /** Forgets what the viewport keeps of a decorator, which then draws again. */
  invalidateCachedDecorations(decorator: ViewDecorator): void {
    this.decorationsCache.delete(decorator);
    this.invalidateDecorations();
  }

  /** Returns what the tile trees say of something under the cursor; an empty text for nothing. */
  async getToolTip({ sourceId, modelId }: ViewHit): Promise<ToolTip> {
    const hit = { sourceId, modelId, varnix: this.varnix };
    const toolTips = await Promise.all(this.getTileTreeRefs().map((reference) => reference.getToolTipPromise(hit)));
    return toolTips.find((toolTip) => toolTip !== undefined) ?? "";
  }

  /** Shows a tool tip beside a point of the view, in place of the one before. */
  openToolTip(content: HTMLElement | string, viewPoint?: XAndY, options?: ToolTipOptions): void {
    AppServices.notifications.openToolTip(this.vpDiv, content, viewPoint, options);
  }

  clearToolTip(): void {
    AppServices.notifications.clearToolTip();
  }

  // Steps back and forth

  get isUndoPossible(): boolean {
    return this.history.isUndoPossible || (this.isOnTheMove && this.history.present !== undefined);
  }

  get isRedoPossible(): boolean {
    return this.history.isRedoPossible;
  }

  get maxUndoSteps(): number {
    return this.history.maxUndoSteps;
  }

  set maxUndoSteps(count: number) {
    this.history.maxUndoSteps = count;
  }

  /** Notes where the view looks from, so that later changes can be undone up to here. */
  saveViewUndo(): void {
    if (this.isViewChanging) return;
    this.isOnTheMove = false;
    const pose = this.view.savePose();
    this.viewsOfPoses.set(pose, this.view.id);
    this.history.save(pose);
  }

  /** Whether steps back have led to where an earlier view was seen from. The present one is seen from there now. */
  get isAtEarlierView(): boolean {
    const { present } = this.history;
    return present !== undefined && this.viewsOfPoses.get(present) !== this.view.id;
  }

  clearViewUndo(): void {
    this.history.clear();
  }

  /** Goes back a step. A move that hasn't ended is one. */
  doUndo(animationTime?: QoDuration): void {
    if (this.isOnTheMove) {
      this.setAnimator();
      this.saveViewUndo();
    }
    this.finishUndoRedo(this.history.undo(), ViewUndoEvent.Undo, animationTime);
  }

  doRedo(animationTime?: QoDuration): void {
    this.finishUndoRedo(this.history.redo(), ViewUndoEvent.Redo, animationTime);
  }

  private finishUndoRedo(pose: ViewPose | undefined, event: ViewUndoEvent, animationTime?: QoDuration): void {
    if (!pose) return;
    this.setAnimator();
    const begin = this.getFrustum(CoordSystem.World, false);
    this.view.applyPose(pose);
    this.setupFromView();
    if (animationTime) this.animateToCurrent(begin, { animationTime: animationTime.milliseconds });
    this.onViewUndoRedo.raiseEvent(this, event);
  }

  // The screen

  /** Whether the graphics card draws into a canvas of this viewport, which only one viewport can have. */
  get rendersToScreen(): boolean {
    return this._rendersToScreen;
  }

  set rendersToScreen(toScreen: boolean) {
    if (toScreen === this._rendersToScreen) return;
    this._rendersToScreen = toScreen;
    const canvas = this.target.setRenderToScreen(toScreen);
    if (!canvas) this.webglCanvas?.remove();
    this.webglCanvas = canvas;
    this.showPicture();
    if (this.target.updateViewRect()) {
      this.target.onResized();
      this.invalidateController();
    }
    this.invalidateRenderPlan();
  }

  /**
   * Adds the canvas that the graphics card draws into to the page once there is a picture on it. Without a graphics card, the page
   * would wait there for all that is being drawn, such as programs being compiled, while the first tiles arrive.
   */
  private showPicture(): void {
    const { webglCanvas, target, vpDiv } = this;
    if (webglCanvas && webglCanvas.parentElement !== vpDiv && target.hasPicture)
      place(webglCanvas, vpDiv, layers.webgl);
  }

  override renderFrame(): void {
    super.renderFrame();
    this.showPicture();
  }

  /** As in any viewport. A view that moves by itself isn't awaited: change it with `animateFrustumChange: false` for that. */
  override async waitForSceneCompletion(): Promise<void> {
    const { viewManager } = AppServices;
    if (!viewManager.hasViewport(this)) return super.waitForSceneCompletion();
    while (!this.isDisposed && !this.areAllTileTreesLoaded) await QoDuration.wait(100);
    if (this.isDisposed) return;
    const { promise, resolve } = Promise.withResolvers<void>();
    const removers = [
      this.onRender.addListener(() => {
        const isWaiting = this.isWaitingForTiles || this.target.renderSystem?.hasExternalTextureRequests;
        if (this.isDisposed || !isWaiting) resolve();
      }),
      viewManager.onViewClose.addListener((viewport) => {
        if (viewport === this) resolve();
      }),
    ];
    try {
      this.invalidateScene();
      this.renderFrame();
      await promise;
    } finally {
      for (const remove of removers) remove();
    }
  }
}

function addLayer(parent: HTMLElement, className: string, order: number): HTMLDivElement {
  const div = document.createElement("div");
  div.className = className;
  return place(div, parent, order);
}

/** Lays an element over the whole of its parent. */
function place<T extends HTMLElement>(element: T, parent: HTMLElement, order: number): T {
  Object.assign(element.style, { position: "absolute", inset: "0", width: "100%", height: "100%", zIndex: order });
  parent.append(element);
  return element;
}
