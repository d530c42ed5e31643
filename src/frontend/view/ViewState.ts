import type { AnalysisStyle } from "#common/display/AnalysisStyle.ts";
import type { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { resolveNavPropId } from "#common/element/resolveNavProp.ts";
import type { ViewDefinitionProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import type { RenderScheduleScript } from "#common/schedule/RenderScheduleScript.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { ElementState } from "#frontend/connection/EntityState.ts";
import type { GeometricModelState } from "#frontend/connection/ModelState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { ACSDisplayOptions, drawCoordSystem, worldCoordSystem } from "#frontend/decorations/drawCoordSystem.ts";
import type { ClipVectorLike } from "#frontend/render/RenderClipVolume.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import { getAnimationTime } from "#frontend/tiles/model/modelAnimation.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { TileClip } from "#frontend/tiles/TileUser.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { AuxCoordSystemState } from "./AuxCoordSystemState.ts";
import type { DisplayStyleState } from "./DisplayStyleState.ts";
import type { MarginPercent } from "./MarginPercent.ts";
import type { MapLayerInfoFromTileTree, MapTreeReference } from "./mapServices.ts";
import type { SpatialViewState } from "./SpatialViewState.ts";
import type { CategorySelectorState } from "./selectors.ts";
import { GridOrientationType, type ViewDetails } from "./ViewDetails.ts";
import type { ViewPose } from "./ViewPose.ts";
import type { ViewState3d } from "./ViewState3d.ts";
import { ViewStatus } from "./ViewStatus.ts";
import { computeFrustum, type ViewVolume } from "./ViewVolume.ts";

/** The least and the greatest width and height of what a view may show, in metres. */
export interface ExtentLimits {
  readonly min: number;
  readonly max: number;
}

export interface OnViewExtentsError {
  /** Called when a view would get too small or too large. What it returns is the status of the change. */
  readonly onExtentsError?: (status: ViewStatus) => ViewStatus;
}

export interface LookAtOptions extends OnViewExtentsError {
  /** What stays free around the volume; a little unless given. */
  readonly marginPercent?: MarginPercent;
}

/** A clip that views, tiles and render systems can use. */
export type ViewClip = ClipVectorLike & TileClip & { toJSON(): unknown };

/** What a view can be fitted around. */
export type LookAtTarget = Range3d | Frustum | readonly XYAndZ[];

/** Returns the corners of what a view is to be fitted around; none for a null range. */
export function toPoints(target: LookAtTarget): readonly XYAndZ[] {
  if (target instanceof Range3d) return target.isNull ? [] : target.corners();
  return "points" in target ? target.points : target;
}

/** Moves models to other places in the views that have this. */
export interface ModelDisplayTransformProvider {
  /** `undefined` to show the model where it is. */
  getModelDisplayTransform(modelId: Id64String): Transform | undefined;
}

export interface ComputeDisplayTransformArgs {
  readonly modelId: Id64String;
  readonly elementId?: Id64String;
  readonly viewAttachmentId?: Id64String;
  readonly inSectionDrawingAttachment?: boolean;
}

/** What a view needs of the viewport that shows it. */
export interface AttachedViewport {
  invalidateDecorations(): void;
  invalidateScene(): void;
  /** Whether sheets show the outlines of the views that are placed on them. */
  readonly wantViewAttachmentBoundaries: boolean;
  /** Whether sheets show how those views are clipped. */
  readonly wantViewAttachmentClipShapes: boolean;
  /** The references to the maps that it shows. */
  readonly mapTileTreeRefs?: readonly MapTreeReference[];
}

/** What a viewport asks those that show parts of its view. */
export interface AttachedTileUser {
  /** How many tiles they asked for and haven't got yet. */
  readonly numRequestedTiles: number;
  hasAdditionalTiles(): boolean;
}

export interface RealityModelInView {
  readonly treeRef: TileTreeReference;
  readonly name: string;
  readonly description?: string;
}

/** What a grid needs to know of the viewport that draws it. */
export interface GridViewport {
  readonly rotation: Matrix3d;
  npcToWorld(point: XYAndZ): Point3d;
}

/**
 * A view of a model, as somebody has saved it or is changing it: what is shown, how, and from where.
 * After a change, `Viewport.synchWithView` makes it visible.
 */
export abstract class ViewState extends ElementState {
  static override readonly className: string = "ViewDefinition";

  /** Raised while the view is attached to a viewport, when other categories are shown. */
  readonly onViewedCategoriesChanged = new QoEvent();
  readonly onModelDisplayTransformProviderChanged = new QoEvent();
  readonly onViewClipChanged = new QoEvent();
  description?: string;
  isPrivate?: boolean;
  readonly displayStyle: DisplayStyleState;
  protected _extentLimits?: ExtentLimits;
  private selector: CategorySelectorState;
  private removeSelectorListener: (() => void) | undefined;
  private viewport: AttachedViewport | undefined;
  /** `null` until the one that was saved with the view is read. */
  private clip: ViewClip | undefined | null = null;
  private isClipMoving = false;
  private closing: { readonly clip: ViewClip; readonly marksFaces: boolean; readonly text: string } | undefined;
  private displayTransforms: ModelDisplayTransformProvider | undefined;
  private acs: AuxCoordSystemState | undefined;

  protected constructor(
    props: ViewDefinitionProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | ViewState,
    displayStyle: DisplayStyleState,
  ) {
    super(props, varnix);
    this.description = props.description;
    this.isPrivate = props.isPrivate;
    if (categories instanceof ViewState) {
      this.selector = categories.categorySelector.clone();
      this.displayStyle = displayStyle.clone();
      this._extentLimits = categories._extentLimits;
      this.acs = categories.acs;
      this.clip = categories.clip;
      this.displayTransforms = categories.displayTransforms;
    } else {
      this.selector = categories;
      this.displayStyle = displayStyle;
    }
  }

  // What a class of views says of itself

  abstract is3d(): this is ViewState3d;
  abstract get details(): ViewDetails;
  abstract get defaultExtentLimits(): ExtentLimits;
  /** Calls back for each model that is shown and loaded. */
  abstract forEachModel(visit: (model: GeometricModelState) => void): void;
  abstract viewsModel(modelId: Id64String): boolean;
  /** The references to the tile trees of the models that are shown. */
  abstract getModelTreeRefs(): Iterable<TileTreeReference>;
  abstract getOrigin(): Point3d;
  abstract getExtents(): Vector3d;
  /** From the world to the view: its rows are the view's axes. */
  abstract getRotation(): Matrix3d;
  abstract setOrigin(origin: XYAndZ): void;
  abstract setExtents(extents: XYAndZ): void;
  abstract setRotation(rotation: Matrix3d): void;
  abstract setupFromFrustum(frustum: Frustum, options?: OnViewExtentsError): ViewStatus;
  /** Shows a volume, or all of some points. `aspect` is the width of the window in heights. */
  abstract lookAtVolume(target: LookAtTarget, aspect?: number, options?: LookAtOptions): ViewStatus;
  abstract savePose(): ViewPose;
  /** Looks from where a pose was saved. Poses of the other kind of view change nothing. */
  abstract applyPose(pose: ViewPose): this;
  /** The box around everything that the view can show. */
  abstract getViewedExtents(): Range3d;
  /** Returns another view of the same content, which shares nothing that changes. */
  abstract clone(varnix?: VarnixConnection): ViewState;

  is2d(): boolean {
    return !this.is3d();
  }

  isSpatialView(): this is SpatialViewState {
    return false;
  }

  isDrawingView(): boolean {
    return false;
  }

  isSheetView(): boolean {
    return false;
  }

  get isCameraOn(): boolean {
    return false;
  }

  supportsCamera(): boolean {
    return false;
  }

  allow3dManipulations(): boolean {
    return false;
  }

  override toJSON(): ViewDefinitionProps {
    const [categorySelectorId, displayStyleId] = [this.selector.id, this.displayStyle.id];
    return {
      ...super.toJSON(),
      categorySelector: { id: categorySelectorId },
      categorySelectorId,
      displayStyle: { id: displayStyleId },
      displayStyleId,
      ...(this.isPrivate !== undefined && { isPrivate: this.isPrivate }),
      ...(this.description !== undefined && { description: this.description }),
    };
  }

  /** Returns all that it takes to make this view again. */
  toProps(): ViewStateProps {
    return {
      viewDefinitionProps: this.toJSON(),
      categorySelectorProps: this.selector.toJSON(),
      displayStyleProps: this.displayStyle.toJSON(),
    };
  }

  // Loading

  /** Loads what it takes to show the view. Wait for it before giving the view to a viewport. */
  async load(): Promise<void> {
    const { varnix } = this;
    if (varnix.isBlank) return;
    const request: HydrateViewStateRequest = {};
    this.preload(request);
    const hydrate = async () => {
      const isComplete = Object.keys(request).length === 0;
      await this.postload(isComplete ? {} : await varnix.read.hydrateViewState(varnix.getRpcProps(), request));
    };
    const prepareTiles = async () => {
      await Promise.all([hydrate(), this.displayStyle.load()]);
      // The view will be shown soon. Its models and its style say which trees they have.
      if (!AppServices.hasRenderSystem) return;
      for (const { treeOwner } of this.getModelTreeRefs()) treeOwner.load();
      AppServices.renderSystem.expectTextures(varnix.views.takeFirstTextures(), varnix);
    };
    await Promise.all([prepareTiles(), varnix.subcategories.load(this.selector.categories)?.promise]);
  }

  /** Adds the ids of what the view needs to the request. */
  protected preload(request: HydrateViewStateRequest): void {
    const acsId = this.details.auxiliaryCoordinateSystemId;
    if (Id64.isValid(acsId) && this.acs?.id !== acsId) request.acsId = acsId;
  }

  /** Takes what was loaded from the answer. */
  protected async postload(response: HydrateViewStateResponse): Promise<void> {
    if (response.acsProps) this.acs = AuxCoordSystemState.fromProps(response.acsProps, this.varnix);
  }

  // What is shown

  get categorySelector(): CategorySelectorState {
    return this.selector;
  }

  set categorySelector(selector: CategorySelectorState) {
    if (selector === this.selector) return;
    const isAttached = this.isAttachedToViewport;
    this.unregisterCategorySelectorListeners();
    this.selector = selector;
    if (!isAttached) return;
    this.registerCategorySelectorListeners();
    this.onViewedCategoriesChanged.raiseEvent();
  }

  viewsCategory(categoryId: Id64String): boolean {
    return this.selector.isCategoryViewed(categoryId);
  }

  get backgroundColor(): ColorDef {
    return this.displayStyle.backgroundColor;
  }

  /** What animates meshes by values of their vertices. */
  get analysisStyle(): AnalysisStyle | undefined {
    return this.displayStyle.analysisStyle;
  }

  /** The animation of the view's models. */
  get scheduleScript(): RenderScheduleScript | undefined {
    return this.displayStyle.scheduleScript;
  }

  /** Whether both are views of one coordinate system, so that one can move over into the other. */
  hasSameCoordinates(other: ViewState): boolean {
    if (this.varnix !== other.varnix) return false;
    if (this.isSpatialView() || other.isSpatialView()) return this.isSpatialView() && other.isSpatialView();
    let isShared = false;
    this.forEachModel(({ id }) => {
      isShared ||= other.viewsModel(id);
    });
    return isShared;
  }

  /** The clip that the view applies to all models, in world coordinates. */
  getViewClip(): ViewClip | undefined {
    if (this.clip === null) {
      const saved = ClipVector.fromJSON(this.details.clip);
      this.clip = saved.isValid ? saved : undefined;
    }
    return this.clip;
  }

  /** @param isMoving whether people still move the clip. Bodies stay open meanwhile: closing them takes a while */
  setViewClip(clip?: ViewClip, isMoving = false): void {
    this.clip = clip;
    this.isClipMoving = isMoving;
    this.details.clip = clip?.toJSON();
    this.onViewClipChanged.raiseEvent();
  }

  /** The JSON text of the `SectionCutProps` by which bodies are closed; `undefined` while they stay open, unless the style wants it. */
  get closingClip(): string | undefined {
    const { viewFlags, settings } = this.displayStyle;
    if (this.isClipMoving || !viewFlags.clipVolume || !settings.clipStyle.produceCutGeometry) return undefined;
    const clip = this.getViewClip();
    if (!clip) return undefined;
    // It is asked for with each frame.
    const marksFaces = settings.clipStyle.cutStyle.appearance !== undefined;
    if (this.closing?.clip !== clip || this.closing.marksFaces !== marksFaces) {
      const text = JSON.stringify(marksFaces ? { clip: clip.toJSON(), marksFaces } : clip.toJSON());
      this.closing = { clip, marksFaces, text };
    }
    return this.closing.text;
  }

  get modelDisplayTransformProvider(): ModelDisplayTransformProvider | undefined {
    return this.displayTransforms;
  }

  set modelDisplayTransformProvider(provider: ModelDisplayTransformProvider | undefined) {
    if (provider === this.displayTransforms) return;
    this.displayTransforms = provider;
    this.onModelDisplayTransformProviderChanged.raiseEvent();
  }

  /** Returns the transform that something is shown under; `undefined` when it is shown where it is. */
  computeDisplayTransform({ modelId, elementId }: ComputeDisplayTransformArgs): Transform | undefined {
    const shown = this.displayTransforms?.getModelDisplayTransform(modelId);
    const timeline = this.scheduleScript?.find(modelId);
    const { lower, upper } = Id64.getUint32Pair(elementId ?? Id64.invalid);
    const batchId = timeline?.getTimelineForElement(lower, upper)?.batchId ?? 0;
    const animated = timeline?.getTransform(batchId, getAnimationTime(this));
    return shown && animated ? shown.multiplyTransformTransform(animated) : (shown ?? animated);
  }

  // Tile trees

  get areAllTileTreesLoaded(): boolean {
    for (const reference of this.getTileTreeRefs())
      if (!this.isDeactivated(reference) && !reference.isLoadingComplete) return false;
    return true;
  }

  /** The references to all tile trees that the view draws. */
  *getTileTreeRefs(): Iterable<TileTreeReference> {
    yield* this.getModelTreeRefs();
    for (const { treeRef } of this.getContextRealityModelRefs()) yield treeRef;
  }

  /** Whether a reference is left out of the picture, to look into problems with the others. */
  protected isDeactivated(_reference: TileTreeReference): boolean {
    return false;
  }

  /** The viewports that show parts of this view, such as the views on a sheet. */
  get secondaryViewports(): Iterable<AttachedTileUser> {
    return [];
  }

  /** Adds what is drawn of the models. */
  addToScene(context: SceneContext): void {
    for (const reference of this.getTileTreeRefs())
      if (!this.isDeactivated(reference)) drawPart(reference, () => reference.addToScene(context));
  }

  /** The reality models that the view shows: those of its display style, then models that represent reality data. */
  *getRealityModelTreeRefs(): Iterable<RealityModelInView> {
    yield* this.getContextRealityModelRefs();
    for (const treeRef of this.getModelTreeRefs()) {
      const modelId = treeRef.treeOwner.tileTree?.modelId;
      const model = modelId === undefined ? undefined : this.varnix.models.getLoaded(modelId)?.asSpatialModel;
      if (model?.isRealityModel) yield { treeRef, name: model.name };
    }
  }

  /** Returns the layers of maps that something under the cursor belongs to. */
  mapLayerFromHit({ modelId, sourceId }: TileHit): MapLayerInfoFromTileTree[] {
    const maps = this.viewport?.mapTileTreeRefs ?? [];
    return modelId === undefined ? [] : maps.flatMap((map) => map.layerFromTreeModelIds(modelId, sourceId));
  }

  private *getContextRealityModelRefs(): Iterable<RealityModelInView> {
    for (const { treeRef, name, description, invisible } of this.displayStyle.contextRealityModelStates)
      if (treeRef && !invisible) yield { treeRef, name, description };
  }

  /** The box around everything that is shown and loaded; around all that there may be while nothing is. */
  computeFitRange(): Range3d {
    const range = this.computeModelFitRange();
    for (const { treeRef } of this.getContextRealityModelRefs()) treeRef.unionFitRange(range);
    return range.isNull ? this.getViewedExtents() : range;
  }

  protected computeModelFitRange(): Range3d {
    const range = Range3d.createNull();
    for (const reference of this.getModelTreeRefs()) reference.unionFitRange(range);
    return range;
  }

  /** The box around everything that is drawn, also what no one would fit a view to. */
  getDrawnExtents(): Range3d {
    return this.getViewedExtents();
  }

  discloseTileTrees(trees: DisclosedTileTreeSet): void {
    for (const reference of this.getTileTreeRefs()) trees.disclose(reference);
  }

  /** Reloads the tile trees of changed models; of all changed ones without ids. Returns whether there were any. */
  refreshForModifiedModels(modelIds?: Id64Arg): boolean {
    let anyDropped = false;
    for (const { treeOwner } of this.getModelTreeRefs()) {
      const modelId = treeOwner.tileTree?.modelId;
      if (modelId === undefined || (modelIds !== undefined && !Id64.has(modelIds, modelId))) continue;
      treeOwner.reload();
      anyDropped = true;
    }
    return anyDropped;
  }

  // Viewports

  get isAttachedToViewport(): boolean {
    return this.viewport !== undefined;
  }

  /** Called by the viewport that begins to show the view. */
  attachToViewport(viewport: AttachedViewport): void {
    if (this.viewport) throw new Error("The view is shown in a viewport already: give the second one a clone");
    this.viewport = viewport;
    this.registerCategorySelectorListeners();
  }

  detachFromViewport(): void {
    this.viewport = undefined;
    this.unregisterCategorySelectorListeners();
  }

  protected get attachedViewport(): AttachedViewport | undefined {
    return this.viewport;
  }

  protected registerCategorySelectorListeners(): void {
    this.unregisterCategorySelectorListeners();
    this.removeSelectorListener = this.selector.categories.addChangeListener(() =>
      this.onViewedCategoriesChanged.raiseEvent(),
    );
  }

  protected unregisterCategorySelectorListeners(): void {
    this.removeSelectorListener?.();
    this.removeSelectorListener = undefined;
  }

  // The volume

  /** What the view shows, as others compute with it. */
  get volume(): ViewVolume {
    return { origin: this.getOrigin(), extents: this.getExtents(), rotation: this.getRotation() };
  }

  /** Returns the corners of what the view shows; `undefined` when it shows nothing. */
  calculateFrustum(result?: Frustum): Frustum | undefined {
    const frustum = computeFrustum(this.volume);
    return frustum && result ? frustum.clone(result) : frustum;
  }

  /** Takes the world to the unit cube of what the view shows. `undefined` when that has no volume. */
  computeWorldToNpc(): Map4d | undefined {
    return this.calculateFrustum()?.toMap4d();
  }

  getCenter(result?: Point3d): Point3d {
    const halfDiagonal = this.getRotation().multiplyTransposeVector(this.getExtents()).scale(0.5);
    return this.getOrigin().plus(halfDiagonal, result);
  }

  /** The point that the view turns about. */
  getTargetPoint(result?: Point3d): Point3d {
    return this.getCenter(result);
  }

  getXVector(result?: Vector3d): Vector3d {
    return this.getRotation().rowX(result);
  }

  getYVector(result?: Vector3d): Vector3d {
    return this.getRotation().rowY(result);
  }

  /** Towards the eye. */
  getZVector(result?: Vector3d): Vector3d {
    return this.getRotation().rowZ(result);
  }

  getAspectRatio(): number {
    const { x, y } = this.getExtents();
    return x / y;
  }

  getAspectRatioSkew(): number {
    return this.details.aspectRatioSkew;
  }

  setAspectRatioSkew(skew: number | undefined): void {
    this.details.aspectRatioSkew = skew;
  }

  get extentLimits(): ExtentLimits {
    return this._extentLimits ?? this.defaultExtentLimits;
  }

  set extentLimits(limits: ExtentLimits) {
    this._extentLimits = limits;
  }

  resetExtentLimits(): void {
    this._extentLimits = undefined;
  }

  /** Returns the four corners of the plane that the view turns about: lower left and right, upper left and right. */
  calculateFocusCorners(): Point3d[] {
    const map = this.computeWorldToNpc();
    if (!map) throw new Error("The view shows no volume");
    const target = map.transform0.multiplyPoint3dQuietNormalize(this.getTargetPoint());
    const z = Math.min(1, Math.max(0, target.z));
    const corners = [0, 1, 2, 3].map((corner) => Point3d.create(corner & 1, corner >> 1, z));
    map.transform1.multiplyPoint3dArrayQuietNormalize(corners);
    return corners;
  }

  /** Gives the view the form of a window. Its centre and width stay. A window without size changes nothing. */
  fixAspectRatio(windowAspect: number): void {
    if (!(windowAspect > 0 && Number.isFinite(windowAspect))) return;
    const extents = this.getExtents();
    const height = extents.x / (windowAspect * this.getAspectRatioSkew());
    const fixed = Vector3d.create(extents.x, height, extents.z);
    if (fixed.isAlmostEqual(extents)) return;
    const shift = this.getRotation().multiplyTransposeXYZ(0, 0.5 * (extents.y - height), 0);
    this.setOrigin(this.getOrigin().plus(shift));
    this.setExtents(fixed);
  }

  /**
   * Fits the size of a view to the limits and to a window, and keeps its centre. Changes `delta` and `origin` in place.
   */
  adjustViewDelta(
    delta: Vector3d,
    origin: Point3d,
    rotation: Matrix3d,
    aspect?: number,
    options?: OnViewExtentsError,
  ): ViewStatus {
    const given = delta.clone();
    const { min, max } = this.extentLimits;
    let status: ViewStatus = ViewStatus.Success;
    const clamp = (size: number) => {
      if (size < min) status = ViewStatus.MinWindow;
      else if (size > max) status = ViewStatus.MaxWindow;
      return Math.min(max, Math.max(min, size));
    };
    delta.x = clamp(delta.x);
    delta.y = clamp(delta.y);
    if (aspect !== undefined) {
      const skewed = aspect * this.getAspectRatioSkew();
      if (delta.x > skewed * delta.y) delta.y = delta.x / skewed;
      else delta.x = delta.y * skewed;
    }
    if (!delta.isAlmostEqual(given)) {
      const shift = given.minus(delta).scale(0.5);
      origin.addInPlace(rotation.multiplyTransposeVector(shift));
    }
    return status !== ViewStatus.Success && options?.onExtentsError ? options.onExtentsError(status) : status;
  }

  /** Turns the view to a rotation about a point, which stays where it is on the screen. */
  setRotationAboutPoint(rotation: Matrix3d, point: XYAndZ = this.getTargetPoint()): void {
    const change = rotation.inverse()?.multiplyMatrixMatrix(this.getRotation());
    const frustum = this.calculateFrustum();
    if (!change || !frustum) return;
    frustum.multiply(Transform.createFixedPointAndMatrix(point, change));
    this.setupFromFrustum(frustum);
  }

  // The project and the earth

  /** Returns the direction away from the ground at a point. */
  getUpVector(point: Point3d): Vector3d {
    const { varnix } = this;
    if (!varnix.isGeoLocated || !this.isGlobeMode3D || varnix.projectExtents.containsPoint(point))
      return Vector3d.unitZ();
    const earthCenter = varnix.getMapEcefToDb(0).origin;
    return earthCenter.unitVectorTo(point) ?? Vector3d.unitZ();
  }

  get globeMode(): GlobeMode {
    return this.displayStyle.globeMode;
  }

  /** Whether the view shows the earth as a globe rather than as a plane. */
  get isGlobeMode3D(): boolean {
    return this.displayStyle.isGlobeMode3D;
  }

  /** Whether a view of what is in space still shows a real part of the project. */
  getIsViewingProject(): boolean {
    const map = this.isSpatialView() ? this.computeWorldToNpc() : undefined;
    if (!map) return false;
    const extents = this.varnix.projectExtents.clone();
    extents.expandInPlace(1e4);
    const corners = extents.corners();
    map.transform0.multiplyPoint3dArrayQuietNormalize(corners);
    const visible = Range2d.createArray(corners).intersect(Range2d.createXYXY(0, 0, 1, 1));
    return !visible.isNull && visible.xLength() * visible.yLength() > 0.01;
  }

  // The auxiliary coordinate system and the grid

  /** The coordinate system in which people work in the view; `undefined` for the world's. */
  get auxiliaryCoordinateSystem(): AuxCoordSystemState | undefined {
    return this.acs;
  }

  setAuxiliaryCoordinateSystem(acs?: AuxCoordSystemState): void {
    this.acs = acs;
    this.details.auxiliaryCoordinateSystemId = acs?.id ?? Id64.invalid;
    this.viewport?.invalidateDecorations();
  }

  /** Where that system begins. */
  getAuxCoordOrigin(result?: Point3d): Point3d {
    if (this.acs) return this.acs.getOrigin(result);
    return this.isSpatialView() ? this.varnix.globalOrigin.clone(result) : Point3d.createZero(result);
  }

  /** From the world to that system: its rows are the system's axes. */
  getAuxCoordRotation(result?: Matrix3d): Matrix3d {
    return this.acs?.getRotation(result) ?? Matrix3d.createIdentity(result);
  }

  /** Adds what the view draws in addition to its models. */
  decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (viewport.isGridOn) this.drawGrid(context);
    if (!this.displayStyle.viewFlags.acsTriad) return;
    if (this.acs) this.acs.display(context, this.backgroundColor);
    else drawCoordSystem(context, worldCoordSystem, this.backgroundColor, ACSDisplayOptions.Active);
  }

  private drawGrid(context: DecorateContext): void {
    const orientation = this.getGridOrientation();
    // Saved by a later version.
    if (orientation > GridOrientationType.AuxCoord) return;
    const [origin, rotation] = [Point3d.create(), Matrix3d.createIdentity()];
    if (orientation === GridOrientationType.AuxCoord) {
      this.getAuxCoordOrigin(origin);
      this.getAuxCoordRotation(rotation);
    } else this.getGridSettings(context.viewport, origin, rotation, orientation);
    context.drawStandardGrid(origin, rotation, this.getGridSpacing(), this.getGridsPerRef());
  }

  getGridOrientation(): GridOrientationType {
    return this.details.gridOrientation;
  }

  getGridsPerRef(): number {
    return this.details.gridsPerRef;
  }

  getGridSpacing(): XAndY {
    return this.details.gridSpacing;
  }

  /** Upright planes change nothing in a view that isn't 3D. */
  setGridSettings(orientation: GridOrientationType, spacing: XAndY, gridsPerRef: number): void {
    const isUpright = orientation === GridOrientationType.WorldYZ || orientation === GridOrientationType.WorldXZ;
    if (isUpright && !this.is3d()) return;
    this.details.gridOrientation = orientation;
    this.details.gridsPerRef = gridsPerRef;
    this.details.gridSpacing = spacing;
  }

  /** Writes where the grid lies into `origin`, and its axes into the rows of `matrix`. */
  getGridSettings(viewport: GridViewport, origin: Point3d, matrix: Matrix3d, orientation: GridOrientationType): void {
    Matrix3d.createIdentity(matrix);
    if (this.isSpatialView()) origin.setFromPoint3d(this.varnix.globalOrigin);
    else origin.setZero();
    const [x, y, z] = [Vector3d.unitX(), Vector3d.unitY(), Vector3d.unitZ()];
    if (orientation === GridOrientationType.WorldYZ) Matrix3d.createRows(y, z, x, matrix);
    else if (orientation === GridOrientationType.WorldXZ) Matrix3d.createRows(x, z, y, matrix);
    else if (orientation === GridOrientationType.View) {
      matrix.setFrom(viewport.rotation);
      const center = viewport.rotation.multiplyPoint(viewport.npcToWorld({ x: 0.5, y: 0.5, z: 0.5 }));
      matrix.multiplyVectorInPlace(origin);
      origin.z = center.z;
      matrix.multiplyTransposeVectorInPlace(origin);
    }
  }

  /** Reads the id of a selector or style from either form that view records have it in. */
  protected static readId(value: ViewDefinitionProps["categorySelector"], id?: Id64String): Id64String {
    return Id64.fromJSON(resolveNavPropId(value, id));
  }
}
