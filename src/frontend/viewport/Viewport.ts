import type { BackgroundMapProps } from "#common/display/BackgroundMapSettings.ts";
import type { DisplayStyle3dSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { Placement2d } from "#common/element/Placement2d.ts";
import type { Placement3d } from "#common/element/Placement3d.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";
import type { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Decorations } from "#frontend/render/Decorations.ts";
import type { FlashSettings } from "#frontend/render/FlashSettings.ts";
import type { HiliteSettings } from "#frontend/render/HiliteSettings.ts";
import { type PixelBuffer, type PixelReceiver, PixelSelector, type ReadPixelsArgs } from "#frontend/render/Pixel.ts";
import type { GraphicList } from "#frontend/render/RenderGraphic.ts";
import type { RenderTarget, TargetImage } from "#frontend/render/RenderTarget.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { TileBoundingBoxes } from "#frontend/tiles/Tile.ts";
import type { TiledGraphicsProvider, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { nextTileUserId, type SceneViewport } from "#frontend/tiles/TileUser.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import { defaultMargin, type MarginPercent } from "#frontend/view/MarginPercent.ts";
import type {
  MapFeatureInfo,
  MapFeatureInfoOptions,
  MapHit,
  MapTileTreeScaleRangeVisibility,
  MapTreeReference,
} from "#frontend/view/mapServices.ts";
import type { LookAtTarget, ViewState } from "#frontend/view/ViewState.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Animator } from "./Animator.ts";
import type { CoordSystem } from "./CoordSystem.ts";
import { Flash, type OnFlashedIdChangedArgs } from "./Flash.ts";
import { findMapFeatures, viewMapLayerRange } from "./mapLayerPlaces.ts";
import * as move from "./navigation.ts";
import { findDrapedModels } from "./noteViewChanges.ts";
import type { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";
import { pickNearestVisibleGeometry } from "./pickNearestVisibleGeometry.ts";
import { getPixelDataNpcPoint, getPixelDataWorldPoint, type PixelWorldPointArgs } from "./pixelPoints.ts";
import { ShownView } from "./ShownView.ts";
import type { ViewChangeOptions } from "./ViewChangeOptions.ts";
import { ViewHistory } from "./ViewHistory.ts";
import type { ViewingSpace } from "./ViewingSpace.ts";
import { ViewportAppearance } from "./ViewportAppearance.ts";
import { ViewportContents } from "./ViewportContents.ts";
import { type FeatureOverrideProvider, ViewportFeatures } from "./ViewportFeatures.ts";
import { ViewportFrames } from "./ViewportFrames.ts";
import { ViewportTiles } from "./ViewportTiles.ts";
import { pointToGrid, pointToStandardGrid } from "./viewGrid.ts";

type ViewportEvent = QoEvent<(viewport: Viewport) => void>;
type PixelRequest = Partial<ReadPixelsArgs> & { readonly receiver: PixelReceiver };
type ZoomToOptions = move.ZoomToOptions;

/**
 * Shows a view. Whatever changes it marks what has to be made again, and asks for a frame; without a change there is none.
 * The first view comes with `changeView`; after changes of the view itself call `synchWithView`.
 *
 * This class lists all that a viewport can do, one name a line. Its parts and the functions that it calls do the work.
 */
// biome-ignore format: one name a line
export abstract class Viewport implements SceneViewport, IDisposable {
  /** Moves of a view that follow each other faster than this are undone in one step, in all viewports. */
  static get undoDelay(): QoDuration { return ViewHistory.undoDelay; }
  static set undoDelay(delay: QoDuration) { ViewHistory.undoDelay = delay; }

  /** Raised when the view has moved. */
  readonly onViewChanged: ViewportEvent = new QoEvent();
  /** Raised when another view is shown, with the one before. */
  readonly onChangeView = new QoEvent<(viewport: Viewport, previous: ViewState) => void>();
  readonly onFlashedIdChanged = new QoEvent<(viewport: Viewport, args: OnFlashedIdChangedArgs) => void>();
  readonly onDisplayStyleChanged: ViewportEvent = new QoEvent();
  readonly onViewedModelsChanged: ViewportEvent = new QoEvent();
  readonly onViewedCategoriesChanged: ViewportEvent = new QoEvent();
  readonly onViewedCategoriesPerModelChanged: ViewportEvent = new QoEvent();
  readonly onAlwaysDrawnChanged: ViewportEvent = new QoEvent();
  readonly onNeverDrawnChanged: ViewportEvent = new QoEvent();
  readonly onFeatureOverridesChanged: ViewportEvent = new QoEvent();
  /** Raised after each frame that was drawn. */
  readonly onRender: ViewportEvent = new QoEvent();

  /** Draws the viewport, which owns it. */
  readonly target: RenderTarget;
  readonly tileUserId = nextTileUserId();
  /** Keeps the form of the view, even where it doesn't fit the viewport. */
  isAspectRatioLocked = false;

  private readonly frames = new ViewportFrames(this, {
    requestFrame: () => this.requestFrame(),
    addDecorations: (decorations) => this.addDecorations(decorations),
    getGraphicsProviders: () => this.tiles.providers,
    hasOtherDepth: () => this.shown.hasOtherDepth,
  });
  private readonly tiles = new ViewportTiles(this);
  private readonly contents = new ViewportContents(this, this.frames.changes);
  private readonly features = new ViewportFeatures(this, this.frames.changes);
  private readonly shown = new ShownView(this, this.frames, this.tiles, () => this.onModelClosed());
  private readonly look = new ViewportAppearance();
  private readonly flash = new Flash((args) => {
    this.onFlashedIdChanged.raiseEvent(this, args);
    this.requestFrame();
  });
  private _isDisposed = false;

  protected constructor(target: RenderTarget) {
    this.target = target;
    AppServices.tileAdmin.registerUser(this);
    target.onRefinementWanted.addListener(() => this.invalidateRenderPlan());
  }

  dispose(): void {
    if (this._isDisposed) return;
    this._isDisposed = true;
    this.frames.dispose();
    this.shown.detach();
    this.contents.dispose();
    AppServices.tileAdmin.forgetUser(this);
    this.target.dispose();
  }
  get isDisposed(): boolean { return this._isDisposed; }
  get viewportId(): number { return this.tileUserId; }

  // For the kinds of viewports

  /** In CSS pixels. */
  abstract get viewRect(): ViewRect;

  /** What stays free at the sides when the view is fitted around something. */
  get fitMargin(): MarginPercent {
    return defaultMargin;
  }
  protected requestFrame(): void { AppServices.requestNextAnimation(); }
  /** Adds what is drawn in addition to the models. */
  protected addDecorations(_decorations: Decorations): void {}
  /** Leaves no picture of what isn't there any more. */
  protected onModelClosed(): void { this.dispose(); }
  /** Whether listeners of a view change are running. */
  protected get isViewChanging(): boolean { return this.shown.isChanging; }
  /** Whether the last scene lacked tiles, or trees and tiles are still to come. */
  protected get isWaitingForTiles(): boolean { return this.frames.isWaitingForTiles; }

  // The view

  /** Whether a view is shown. */
  get hasView(): boolean { return this.shown.view !== undefined; }
  /** Throws while no view is shown. */
  get view(): ViewState {
    if (this.shown.view) return this.shown.view;
    throw new Error("The viewport shows no view yet: call changeView first");
  }
  get varnix(): VarnixConnection { return this.view.varnix; }
  /** Shows another view, which must be loaded. */
  changeView(view: ViewState, _options?: ViewChangeOptions): void {
    const previous = this.shown.view;
    const drapedBefore = previous && findDrapedModels(previous);
    this.applyViewState(view);
    this.invalidateController();
    if (drapedBefore !== undefined) this.target.reset(drapedBefore !== findDrapedModels(view));
    if (!previous || previous === view) return;
    this.onChangeView.raiseEvent(this, previous);
    this.frames.changes.setViewState();
  }
  /** Shows another state of the same view, such as one that was saved. */
  applyViewState(view: ViewState): void { this.updateChangeFlags(view); this.doSetupFromView(view); }
  /** Notes in what a view differs from the present one. */
  protected updateChangeFlags(newView: ViewState): void { this.shown.noteChanges(newView); }
  protected doSetupFromView(view: ViewState): ViewStatus { return this.shown.setUp(view); }
  /** Takes over what has changed in the view, such as where it looks from. */
  synchWithView(_options?: ViewChangeOptions): void { this.setupFromView(); }
  setupFromView(): ViewStatus { return this.doSetupFromView(this.view); }
  /** Shows a frustum in the world. Returns whether that was possible. */
  setupViewFromFrustum(frustum: Frustum): boolean {
    return this.view.setupFromFrustum(frustum) === ViewStatus.Success && this.setupFromView() === ViewStatus.Success;
  }
  attachToView(): void { this.shown.attach(); }
  /** Stops listening to the view and its display style. */
  detachFromDisplayStyle(): void { this.shown.stopFollowing(); }

  // Where things lie: in the world, in the unit cube of what is shown (Npc), and in the pixels of the viewport (View)

  /** Throws before the first successful setup from a view. */
  get viewingSpace(): ViewingSpace {
    if (this.shown.space) return this.shown.space;
    throw new Error("The viewport shows nothing yet");
  }
  get hasViewingSpace(): boolean { return this.shown.space !== undefined; }
  /** From the world to the view: its rows are the view's axes, the third towards the eye. */
  get rotation(): Matrix3d { return this.viewingSpace.rotation; }
  /** The lengths of what is shown along the view's axes. */
  get viewDelta(): Vector3d { return this.viewingSpace.viewDelta; }
  get frustFraction(): number { return this.viewingSpace.frustFraction; }
  get worldToViewMap(): Map4d { return this.viewingSpace.worldToViewMap; }
  get isCameraOn(): boolean { return this.view.isCameraOn; }
  worldToNpc(point: XYAndZ, result?: Point3d): Point3d { return this.viewingSpace.worldToNpc(point, result); }
  npcToWorld(point: XYAndZ, result?: Point3d): Point3d { return this.viewingSpace.npcToWorld(point, result); }
  worldToView(point: XYAndZ, result?: Point3d): Point3d { return this.viewingSpace.worldToView(point, result); }
  viewToWorld(point: XYAndZ, result?: Point3d): Point3d { return this.viewingSpace.viewToWorld(point, result); }
  npcToView(point: XYAndZ, result?: Point3d): Point3d { return this.viewingSpace.npcToView(point, result); }
  viewToNpc(point: XYAndZ, result?: Point3d): Point3d { return this.viewingSpace.viewToNpc(point, result); }
  /** Returns the point with the weight that it has in the picture of a camera. */
  worldToView4d(point: XYAndZ, result?: Point4d): Point4d { return this.viewingSpace.worldToView4d(point, result); }
  view4dToWorld(point: Point4d, result?: Point3d): Point3d { return this.viewingSpace.view4dToWorld(point, result); }
  worldToView4dArray(from: readonly XYAndZ[], to: Point4d[]): void { this.viewingSpace.worldToView4dArray(from, to); }
  view4dToWorldArray(from: readonly Point4d[], to: Point3d[]): void { this.viewingSpace.view4dToWorldArray(from, to); }
  /** These change the points in place. */
  worldToNpcArray(points: Point3d[]): void { this.viewingSpace.worldToNpcArray(points); }
  npcToWorldArray(points: Point3d[]): void { this.viewingSpace.npcToWorldArray(points); }
  worldToViewArray(points: Point3d[]): void { this.viewingSpace.worldToViewArray(points); }
  viewToWorldArray(points: Point3d[]): void { this.viewingSpace.viewToWorldArray(points); }
  /** Returns a copy of what is shown. Without `adjustedBox`, it is as deep as the view says, not as what there is. */
  getFrustum(system?: CoordSystem, adjustedBox?: boolean, result?: Frustum): Frustum {
    return this.viewingSpace.getFrustum(system, adjustedBox, result);
  }
  getWorldFrustum(result?: Frustum): Frustum { return this.getFrustum(undefined, true, result); }
  /** Returns how wide a CSS pixel is at a point in the world, in metres; in the middle of the view unless given. */
  getPixelSizeAtPoint(point?: XYAndZ): number { return this.viewingSpace.getPixelSizeAtPoint(point); }
  get pixelsPerInch(): number { return 96; }
  pixelsFromInches(inches: number): number { return inches * this.pixelsPerInch; }
  cssPixelsToDevicePixels(pixels: number): number { return this.target.cssPixelsToDevicePixels(pixels); }
  /** Whether the eye is above a height in the world; without a camera, whether the view looks down. */
  isAbove(z: number): boolean { return this.viewingSpace.isAbove(z); }
  /** Whether a point lies in the viewport, and at least a part of its width and height away from the sides. */
  isPointVisibleXY(point: XYAndZ, system?: CoordSystem, borderPaddingFactor?: number): boolean {
    return this.viewingSpace.isPointVisibleXY(point, system, borderPaddingFactor);
  }

  // Moving the view

  /** Moves the view with an animator from now on, and ends the one before. */
  setAnimator(animator?: Animator): void { this.frames.setAnimator(animator); }
  /** Flies from a frustum to where the view is now. */
  animateToCurrent(start: Frustum, options?: ViewChangeOptions): void { move.animateToCurrent(this, start, options); }
  /** Flies to where the view is now from what the viewport showed before its view moved there. */
  animateFrustumChange(options?: ViewChangeOptions): void {
    const start = this.shown.previousSpace?.getFrustum(undefined, false);
    if (start) this.animateToCurrent(start, options);
  }
  /** Moves the view by pixels. */
  scroll(screenDistance: XAndY, options?: ViewChangeOptions): void { move.scroll(this, screenDistance, options); }
  /** Shows the world larger (`factor` below 1) or smaller, about a point that stays where it is on the screen. */
  zoomAbout(factor: number, point?: XYAndZ, options?: ViewChangeOptions): ViewStatus {
    return move.zoomAbout(this, factor, point, options);
  }
  /** Moves a point to the middle, and shows the world larger (`factor` below 1) or smaller. */
  zoom(center: XYAndZ | undefined, factor: number, options?: ViewChangeOptions): ViewStatus {
    return move.zoom(this, center, factor, options);
  }
  /** Shows a volume, or all of some points. */
  zoomToVolume(target: LookAtTarget, options?: ZoomToOptions): ViewStatus { return move.zoomToVolume(this, target, options); }
  /** Shows all of what lies at these places. */
  zoomToPlacements(placements: readonly (Placement3d | Placement2d)[], options?: ZoomToOptions): ViewStatus {
    return move.zoomToPlacements(this, placements, options);
  }
  zoomToPlacementProps(placements: readonly move.PlacementProps[], options?: ZoomToOptions): ViewStatus {
    return move.zoomToPlacementProps(this, placements, options);
  }
  /** Shows those elements that the view's models hold. */
  zoomToElementProps(elements: readonly ElementProps[], options?: ZoomToOptions): ViewStatus {
    return move.zoomToElementProps(this, elements, options);
  }
  zoomToElements(ids: Id64Arg, options?: ZoomToOptions): Promise<ViewStatus> { return move.zoomToElements(this, ids, options); }
  /** Shows another drawing or sheet in place of the one that is shown. */
  changeViewedModel2d(baseModelId: Id64String, options?: ZoomToOptions & { readonly doFit?: boolean }): Promise<void> {
    return move.changeViewedModel2d(this, baseModelId, options);
  }
  /** Looks through a camera. What lies in the plane that the view turns about stays as large as it is. */
  turnCameraOn(lensAngle?: Angle): ViewStatus { return move.turnCameraOn(this, lensAngle); }

  // The grid and the auxiliary coordinate system

  get isGridOn(): boolean { return this.viewFlags.grid; }
  /** Moves a point to the nearest crossing of the view's grid. */
  pointToGrid(point: Point3d): void { pointToGrid(this, point); }
  /** Moves a point along the line of sight to the plane of a grid, and there to the nearest crossing. */
  pointToStandardGrid(point: Point3d, matrix: Matrix3d, origin: Point3d): void { pointToStandardGrid(this, point, matrix, origin); }
  /** Writes where the view's grid lies into `origin`, and its axes into the rows of `matrix`. */
  getGridOrientation(origin: Point3d, matrix: Matrix3d): void {
    this.view.getGridSettings(this, origin, matrix, this.view.getGridOrientation());
  }
  /** Where the view's auxiliary coordinate system begins; the global origin, or that of a drawing, without one. */
  getAuxCoordOrigin(result?: Point3d): Point3d { return this.view.getAuxCoordOrigin(result); }
  /** Returns the rotation from the world to the view's auxiliary coordinate system. */
  getAuxCoordRotation(result?: Matrix3d): Matrix3d { return this.view.getAuxCoordRotation(result); }
  /** Whether people work in the view's auxiliary coordinate system: it is the one that they see. */
  get isContextRotationRequired(): boolean { return this.viewFlags.acsTriad; }

  // Categories and models

  viewsModel(modelId: Id64String): boolean { return this.view.viewsModel(modelId); }
  /** Shows or hides categories. With `enableAllSubCategories`, none of their sub-categories stays hidden by the style. */
  changeCategoryDisplay(categoryIds: Id64Arg, display: boolean, enableAllSubCategories = false): void {
    this.contents.changeCategoryDisplay(categoryIds, display, enableAllSubCategories);
  }
  /** Loads the sub-categories of categories, and shows them all if asked. */
  updateSubCategories(categoryIds: Id64Arg, enableAllSubCategories?: boolean): void {
    this.contents.updateSubCategories(categoryIds, enableAllSubCategories);
  }
  isSubCategoryVisible(id: Id64String): boolean { return this.displayStyle.isSubCategoryVisible(id); }
  changeSubCategoryDisplay(id: Id64String, display: boolean): void { this.contents.changeSubCategoryDisplay(id, display); }
  /** Shows or hides models of a spatial view. Returns whether that changed anything. */
  changeModelDisplay(ids: Id64Arg, display: boolean): boolean { return this.contents.changeModelDisplay(ids, display); }
  /** Shows more models of a spatial view, which are loaded if needed. */
  addViewedModels(modelIds: Id64Arg): Promise<void> { return this.contents.addViewedModels(modelIds); }
  /** Shows these models of a spatial view and no others. */
  replaceViewedModels(modelIds: Id64Arg): Promise<void> { return this.contents.replaceViewedModels(modelIds); }

  // Elements that are drawn otherwise than the view says

  /** Shows categories in some models where the view hides them, and the other way round. */
  get perModelCategoryVisibility(): PerModelCategoryVisibility { return this.features.perModelCategoryVisibility; }
  /** Elements that are drawn whatever their category; `undefined` when never set. */
  get alwaysDrawn(): ReadonlySet<Id64String> | undefined { return this.features.alwaysDrawn; }
  /** Whether nothing else is drawn. */
  get isAlwaysDrawnExclusive(): boolean { return this.features.isAlwaysDrawnExclusive; }
  setAlwaysDrawn(ids: ReadonlySet<Id64String>, exclusive = false): void { this.features.setAlwaysDrawn(ids, exclusive); }
  clearAlwaysDrawn(): void { this.features.clearAlwaysDrawn(); }
  /** Elements that are not drawn; `undefined` when never set. */
  get neverDrawn(): ReadonlySet<Id64String> | undefined { return this.features.neverDrawn; }
  setNeverDrawn(ids: ReadonlySet<Id64String>): void { this.features.setNeverDrawn(ids); }
  clearNeverDrawn(): void { this.features.clearNeverDrawn(); }
  /** Adds a provider, once. Returns whether it was new. */
  addFeatureOverrideProvider(provider: FeatureOverrideProvider): boolean { return this.features.addProvider(provider); }
  dropFeatureOverrideProvider(provider: FeatureOverrideProvider): boolean { return this.features.dropProvider(provider); }
  findFeatureOverrideProvider(predicate: (provider: FeatureOverrideProvider) => boolean): FeatureOverrideProvider | undefined {
    return this.features.findProvider(predicate);
  }
  findFeatureOverrideProviderOfType<T extends FeatureOverrideProvider>(type: abstract new (...args: never[]) => T): T | undefined {
    return this.findFeatureOverrideProvider((provider) => provider instanceof type) as T | undefined;
  }
  /** Called by providers that would answer otherwise now. */
  setFeatureOverrideProviderChanged(): void { this.features.onProviderChanged(); }
  /** Which features the last frame showed, and how. */
  get featureOverrides(): FeatureOverrides | undefined { return this.features.lastOverrides; }
  /** Works out which features the view draws now, and how. */
  computeFeatureOverrides(): FeatureOverrides { return this.features.computeOverrides(); }

  // The style of the view

  get displayStyle(): DisplayStyleState { return this.view.displayStyle; }
  /** Copies all settings of another style. */
  set displayStyle(style: DisplayStyleState) {
    if (style !== this.displayStyle) this.overrideDisplayStyle(style.settings.toOverrides({ includeAll: true }));
    this.frames.changes.setDisplayStyle();
    this.invalidateController();
  }
  /** Changes those settings of the style that are given. */
  overrideDisplayStyle(overrides: DisplayStyle3dSettingsProps): void { this.displayStyle.settings.applyOverrides(overrides); }
  overrideModelAppearance(id: Id64String, look: FeatureAppearance): void { this.displayStyle.overrideModelAppearance(id, look); }
  dropModelAppearanceOverride(id: Id64String): void { this.displayStyle.dropModelAppearanceOverride(id); }
  changeBackgroundMapProps(props: BackgroundMapProps): void { this.displayStyle.changeBackgroundMapProps(props); }
  get viewFlags(): ViewFlags { return this.displayStyle.viewFlags; }
  set viewFlags(flags: ViewFlags) { this.displayStyle.viewFlags = flags; }
  /** How far animated meshes have come, from 0 to 1. */
  get analysisFraction(): number { return this.displayStyle.settings.analysisFraction; }
  set analysisFraction(fraction: number) { this.displayStyle.settings.analysisFraction = Math.min(1, Math.max(0, fraction)); }
  /** Whether the view shows the earth as a globe, from so far that the model is hardly to be seen. */
  get viewingGlobe(): boolean { return this.view.isGlobeMode3D && !this.view.getIsViewingProject(); }
  /** Returns black or white, whichever stands out from the background. */
  getContrastToBackgroundColor(): ColorDef {
    const { r, g, b } = this.view.backgroundColor.colors;
    return 0.3 * r + 0.59 * g + 0.11 * b < 128 ? ColorDef.white : ColorDef.black;
  }

  // How the viewport draws, beyond that

  /** How selected elements stand out. */
  get hilite(): HiliteSettings { return this.look.hilite; }
  set hilite(settings: HiliteSettings) { this.look.hilite = settings; this.invalidateRenderPlan(); }
  /** How emphasized elements stand out. */
  get emphasisSettings(): HiliteSettings { return this.look.emphasis; }
  set emphasisSettings(settings: HiliteSettings) { this.look.emphasis = settings; this.invalidateRenderPlan(); }
  /** Whether elements that aren't emphasized fade out. */
  get isFadeOutActive(): boolean { return this.look.isFadeOutActive; }
  set isFadeOutActive(isActive: boolean) {
    if (isActive === this.isFadeOutActive) return;
    this.look.isFadeOutActive = isActive;
    this.invalidateRenderPlan();
  }
  get flashSettings(): FlashSettings { return this.flash.settings; }
  set flashSettings(settings: FlashSettings) { this.flash.settings = settings; this.invalidateRenderPlan(); }
  /** The element or decoration that is flashed. */
  get flashedId(): Id64String | undefined { return this.flash.flashedId; }
  set flashedId(id: Id64String | undefined) { this.flash.flashedId = id; }
  /** From 0 to 1. */
  get flashIntensity(): number { return this.flash.intensity; }
  /** Advances the flash. Returns whether it has to be drawn again. */
  processFlash(): boolean { return this.flash.process(); }
  /** The names of the effects that are drawn over the finished scene, in this order. */
  get screenSpaceEffects(): readonly string[] { return this.target.screenSpaceEffects; }
  set screenSpaceEffects(names: readonly string[]) { this.target.screenSpaceEffects = names; this.invalidateRenderPlan(); }
  addScreenSpaceEffect(name: string): void { this.screenSpaceEffects = [...this.screenSpaceEffects, name]; }
  removeScreenSpaceEffects(): void { this.screenSpaceEffects = []; }
  /** How often each pixel is drawn to smooth edges; 1 for not at all. */
  get antialiasSamples(): number { return this.target.antialiasSamples; }
  set antialiasSamples(samples: number) { this.target.antialiasSamples = samples; this.invalidateRenderPlan(); }
  /** Draws a new frame as soon as the last one is done, to measure how long they take. */
  get continuousRendering(): boolean { return this.look.isContinuous; }
  set continuousRendering(isOn: boolean) { this.look.isContinuous = isOn; this.invalidateRenderPlan(); }
  /** How many times coarser than usual tiles may be. */
  get tileSizeModifier(): number { return this.look.tileSizeModifier ?? AppServices.tileAdmin.defaultTileSizeModifier; }
  /** Sets the factor for the size of tiles. Without one, the viewport uses the default. */
  setTileSizeModifier(modifier?: number): void {
    if (modifier !== undefined && !(modifier > 0 && Number.isFinite(modifier))) return;
    this.look.tileSizeModifier = modifier;
    this.invalidateScene();
  }
  get debugBoundingBoxes(): TileBoundingBoxes { return this.look.tileBoxes; }
  set debugBoundingBoxes(boxes: TileBoundingBoxes) { this.look.tileBoxes = boxes; this.invalidateScene(); }
  /** Whether sheets show the outlines of the views that are placed on them. */
  get wantViewAttachmentBoundaries(): boolean { return this.look.hasAttachmentBoundaries; }
  set wantViewAttachmentBoundaries(want: boolean) { this.look.hasAttachmentBoundaries = want; this.invalidateScene(); }
  /** Whether sheets show how those views are clipped. */
  get wantViewAttachmentClipShapes(): boolean { return this.look.hasAttachmentClips; }
  set wantViewAttachmentClipShapes(want: boolean) { this.look.hasAttachmentClips = want; this.invalidateScene(); }

  // Tiles and maps

  addTiledGraphicsProvider(provider: TiledGraphicsProvider): void { this.tiles.add(provider); }
  dropTiledGraphicsProvider(provider: TiledGraphicsProvider): void { this.tiles.drop(provider); }
  hasTiledGraphicsProvider(provider: TiledGraphicsProvider): boolean { return this.tiles.has(provider); }
  getTileTreeRefs(): TileTreeReference[] { return this.tiles.getReferences(); }
  discloseTileTrees(trees: DisclosedTileTreeSet): void { this.tiles.discloseTrees(trees); }
  get areAllTileTreesLoaded(): boolean { return this.tiles.areAllTreesLoaded; }
  /** How many tiles were asked for and haven't come yet. */
  get numRequestedTiles(): number { return AppServices.tileAdmin.getNumRequestsForUser(this); }
  /** Whether tiles are being loaded that the tile administrator only counts, or those of views on a sheet. */
  hasAdditionalTiles(): boolean { return this.tiles.hasAdditional(); }
  /** Returns the box around all that the viewport shows. */
  computeViewRange(): Range3d { return this.tiles.computeRange(); }
  /** Drops and loads again the tile trees of changed models, of all without ids. */
  refreshForModifiedModels(modelIds?: Id64Arg): void { if (this.view.refreshForModifiedModels(modelIds)) this.invalidateScene(); }
  /** The references to the maps on the ground and over the models. */
  get mapTileTreeRefs(): readonly MapTreeReference[] { return this.tiles.mapReferences; }
  /** The map that is laid over reality models. */
  get backgroundDrapeMap(): TileTreeReference | undefined { return this.tiles.backgroundDrapeMap; }
  /** Whether a layer of a map has pictures for what the viewport shows. */
  getMapLayerScaleRangeVisibility(layer: MapLayerIndex): MapTileTreeScaleRangeVisibility { return this.tiles.getLayerVisibility(layer); }
  /** Returns where a layer of a map has pictures; `undefined` when it doesn't say so. */
  getMapLayerRange(layer: MapLayerIndex): Promise<CartographicArea | undefined> { return this.tiles.getLayerRange(layer); }
  /** Flies a viewport to where a layer has pictures. Returns whether the layer says where that is. */
  viewMapLayerRange(layer: MapLayerIndex, viewport: Viewport): Promise<boolean> { return viewMapLayerRange(this, layer, viewport); }
  /** Returns what the layers of the maps know of a place. */
  getMapFeatureInfo(hit: MapHit, options?: MapFeatureInfoOptions): Promise<MapFeatureInfo> { return findMapFeatures(this, hit, options); }

  // Frames

  /** Draws what has changed since the last frame; nothing when nothing has. */
  renderFrame(): void { this.frames.render(); }
  /** Resolves once everything that the view shows is loaded and drawn, or the viewport disposed. */
  async waitForSceneCompletion(): Promise<void> { await this.frames.waitForCompletion(); }
  /** Chooses the tiles again with the next frame. */
  invalidateScene(): void { this.frames.invalidateScene(); }
  /** For changes of what features look like, which may decide whether a model is drawn at all. */
  maybeInvalidateScene(): void { this.invalidateScene(); }
  /** Says that tiles needn't be chosen again, whatever has changed. */
  validateScene(): void { this.frames.validateScene(); }
  /** Shows the tiles that were just chosen with the next frame, without asking for one. */
  onTilesChosen(): void { this.frames.onTilesChosen(); }
  invalidateDecorations(): void { this.frames.invalidateDecorations(); }
  invalidateRenderPlan(): void { this.frames.invalidateRenderPlan(); }
  /** Sets the view up again with the next frame. */
  invalidateController(): void { this.frames.invalidateController(); }
  invalidateHilite(): void { this.frames.invalidateHilite(); }
  /** Shows what a tool is about to do, in place of what it showed before. The viewport disposes of the graphics. */
  changeDynamics(foreground: GraphicList | undefined, overlay?: GraphicList): void {
    this.target.changeDynamics(foreground, overlay);
    this.invalidateRenderPlan();
  }

  // Pixels

  /** Reads what pixels show, and calls the receiver before it returns. */
  readPixels(rect: ViewRect, selector: PixelSelector, receiver: PixelReceiver, excludeNonLocatable?: boolean): void;
  readPixels(args: PixelRequest): void;
  readPixels(rectOrArgs: ViewRect | PixelRequest, selector?: PixelSelector, receiver?: PixelReceiver, excludeNonLocatable?: boolean): void {
    this.frames.updatePickedView();
    if ("receiver" in rectOrArgs) this.target.readPixels({ rect: this.viewRect, selector: PixelSelector.All, ...rectOrArgs });
    else if (selector !== undefined && receiver) this.target.readPixels({ rect: rectOrArgs, selector, receiver, excludeNonLocatable });
    else throw new Error("readPixels needs a selector and a receiver");
  }
  /** Like `readPixels`, but the page needn't wait for the graphics card. The view may have moved by then. */
  readPixelsLater(args: Omit<ReadPixelsArgs, "receiver">): Promise<PixelBuffer | undefined> {
    this.frames.updatePickedView();
    return this.target.readPixelsLater(args);
  }
  /** Finds the visible geometry that is nearest to a point on the screen, within some CSS pixels. */
  pickNearestVisibleGeometry(point: XYAndZ, radius?: number, excludeNonLocatable?: boolean): Point3d | undefined {
    return pickNearestVisibleGeometry(this, point, radius, excludeNonLocatable);
  }
  getPixelDataNpcPoint(pixels: PixelBuffer, x: number, y: number, out?: Point3d): Point3d | undefined {
    return getPixelDataNpcPoint(this, pixels, x, y, out);
  }
  getPixelDataWorldPoint(args: PixelWorldPointArgs): Point3d | undefined { return getPixelDataWorldPoint(this, args); }
  /** Returns the last frame; `undefined` when there is none. */
  readImageBuffer(): TargetImage | undefined { return this.target.readImage(); }
  readImageToCanvas(): HTMLCanvasElement { return this.target.readImageToCanvas(); }
}
