/*
 * Keeps a flat view as three mutable values, an origin, the lengths along the view's axes and an
 * angle, next to the id of the one model it looks at. Frustums and look-at targets are both turned
 * into a volume first, which is written to those values only once its size has been accepted.
 * Reads in 3D terms go the other way, through a pose built from the same values. The model is
 * looked up among the loaded ones on demand, so until it is loaded there is nothing to visit and
 * there are no tiles.
 */
import { resolveNavPropId } from "#common/element/resolveNavProp.ts";
import type { ViewDefinition2dProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { GeometricModelState } from "#frontend/connection/ModelState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createTreeRef } from "#frontend/tiles/model/createTreeRef.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { DisplayStyle2dState } from "./DisplayStyleState.ts";
import { defaultMargin } from "./MarginPercent.ts";
import type { CategorySelectorState } from "./selectors.ts";
import { ViewDetails } from "./ViewDetails.ts";
import { type ViewPose, ViewPose2d } from "./ViewPose.ts";
import {
  type ExtentLimits,
  type LookAtOptions,
  type LookAtTarget,
  type OnViewExtentsError,
  toPoints,
  ViewState,
} from "./ViewState.ts";
import type { ViewState3d } from "./ViewState3d.ts";
import { ViewStatus } from "./ViewStatus.ts";
import { computeVolume, fitBox, type ViewVolume } from "./ViewVolume.ts";

/** A view of one model in the plane: a drawing or a sheet. */
export abstract class ViewState2d extends ViewState {
  static override readonly className: string = "ViewDefinition2d";

  override readonly details: ViewDetails;
  /**
   * `readonly` protects only the reference here: the setters and `applyPose` write into this same
   * object, as they do with `delta` and `angle`.
   */
  readonly origin: Point2d;
  /** The lengths of what is shown along the view's axes. */
  readonly delta: Vector2d;
  /** How far the view is turned against the model. */
  readonly angle: Angle;
  private _baseModelId: Id64String;
  /**
   * Made on first use and then reused; it belongs to `_baseModelId` and has to be dropped whenever
   * that changes.
   */
  private treeRef: TileTreeReference | undefined;
  /** The box around everything in the model; null while it isn't known. */
  protected readonly modelExtents: Range3d;

  protected constructor(
    props: ViewDefinition2dProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | ViewState,
    displayStyle: DisplayStyle2dState,
    modelExtents: Range3d,
  ) {
    super(props, varnix, categories, displayStyle);
    this.details = new ViewDetails(this.jsonProperties);
    this.origin = Point2d.fromJSON(props.origin);
    this.delta = Vector2d.fromJSON(props.delta);
    this.angle = Angle.fromJSON(props.angle);
    this._baseModelId = Id64.fromJSON(resolveNavPropId(props.baseModel, props.baseModelId));
    // Kept without a copy and overwritten in place by `changeViewedModel`, so the caller's range
    // changes with it.
    this.modelExtents = modelExtents;
  }

  override toJSON(): ViewDefinition2dProps {
    const { origin, delta, angle, baseModelId } = this;
    return {
      ...super.toJSON(),
      origin: origin.toJSON(),
      delta: delta.toJSON(),
      angle: angle.toJSON(),
      baseModel: { id: baseModelId },
      baseModelId,
    };
  }

  /**
   * Spreading `false` adds no property, so a null range leaves `modelExtents` out instead of
   * writing an empty box.
   */
  override toProps(): ViewStateProps {
    return { ...super.toProps(), ...(!this.modelExtents.isNull && { modelExtents: this.modelExtents.toJSON() }) };
  }

  override is3d(): this is ViewState3d {
    return false;
  }

  override get defaultExtentLimits(): ExtentLimits {
    // From a hundredth of a millimetre to more than the earth.
    return { min: 1e-5, max: 1e8 };
  }

  // The model

  get baseModelId(): Id64String {
    return this._baseModelId;
  }

  override viewsModel(modelId: Id64String): boolean {
    return modelId === this._baseModelId;
  }

  override forEachModel(visit: (model: GeometricModelState) => void): void {
    const model = this.varnix.models.getLoaded(this._baseModelId)?.asGeometricModel2d;
    if (model) visit(model);
  }

  /** Shows another model in the plane. */
  async changeViewedModel(modelId: Id64String): Promise<void> {
    await this.varnix.models.load(modelId);
    // Checked before any field is touched: an unsuitable model throws and the view stays on its
    // former one.
    if (!this.varnix.models.getLoaded(modelId)?.asGeometricModel2d)
      throw new Error(`${modelId} is no drawing or sheet of the model`);
    this._baseModelId = modelId;
    this.treeRef = undefined;
    // A failed query doesn't undo the switch; the extents just become null, which stands for
    // unknown.
    this.modelExtents.setFrom(await this.varnix.models.queryRange(modelId).catch(() => Range3d.createNull()));
  }

  protected override preload(request: HydrateViewStateRequest): void {
    super.preload(request);
    const missing = this.varnix.models.filterLoaded(this._baseModelId);
    if (missing) request.modelIds = [...missing];
  }

  protected override async postload(response: HydrateViewStateResponse): Promise<void> {
    // The fallback to an empty list covers a response without models, as when `preload` had none
    // to ask for.
    await Promise.all([
      super.postload(response),
      this.varnix.models.updateLoadedWithModelProps(response.modelProps ?? []),
    ]);
  }

  override getModelTreeRefs(): TileTreeReference[] {
    const model = this.varnix.models.getLoaded(this._baseModelId)?.asGeometricModel2d;
    if (!model) return [];
    this.treeRef ??= createTreeRef(this, model);
    return [this.treeRef];
  }

  /**
   * Returns a copy, since callers may extend the result in place.
   */
  override getViewedExtents(): Range3d {
    return this.modelExtents.clone();
  }

  // The volume

  override getOrigin(): Point3d {
    return this.savePose().origin;
  }

  override setOrigin(origin: XAndY): void {
    this.origin.setFrom(origin);
  }

  override getExtents(): Vector3d {
    return this.savePose().extents;
  }

  /**
   * Takes the lengths as they are, without checking limits; the depth of a 3D vector is dropped.
   */
  override setExtents({ x, y }: XAndY): void {
    this.delta.set(x, y);
  }

  override getRotation(): Matrix3d {
    return this.savePose().rotation;
  }

  override setRotation(rotation: Matrix3d): void {
    // The first row is the view's x axis in model coordinates. A row of (0, 1, 0) gives atan2(1,
    // 0), a quarter turn; a tilt out of the plane is lost.
    const xVector = rotation.rowX();
    this.angle.setRadians(Math.atan2(xVector.y, xVector.x));
  }

  override setupFromFrustum(frustum: Frustum, options?: OnViewExtentsError): ViewStatus {
    const volume = computeVolume(frustum);
    // A volume with a camera is refused, as this view has no field to keep a perspective in.
    return volume && !volume.camera ? this.setVolume(volume, options) : ViewStatus.DegenerateGeometry;
  }

  override lookAtVolume(
    target: LookAtTarget,
    aspect: number = this.getAspectRatio() / this.getAspectRatioSkew(),
    options?: LookAtOptions,
  ): ViewStatus {
    const margin = options?.marginPercent ?? defaultMargin;
    // The default aspect was divided by the skew, so the two cancel: with a ratio of 1.5 and a
    // skew of 2, 0.75 * 2 is 1.5 again. An aspect that is passed in must therefore come without
    // the skew.
    const fitted = fitBox(toPoints(target), this.getRotation(), aspect * this.getAspectRatioSkew(), margin);
    return fitted ? this.setVolume(fitted, options) : ViewStatus.DegenerateGeometry;
  }

  private setVolume({ origin, extents, rotation }: ViewVolume, options?: OnViewExtentsError): ViewStatus {
    // Has to run before the setters, so that a refused size leaves the view untouched.
    const status = this.adjustViewDelta(extents, origin, rotation, undefined, options);
    if (status !== ViewStatus.Success) return status;
    this.setRotation(rotation);
    this.setOrigin(origin);
    this.setExtents(extents);
    return ViewStatus.Success;
  }

  override savePose(): ViewPose2d {
    return new ViewPose2d(this.origin, this.delta, this.angle);
  }

  /**
   * A pose of another kind is ignored without an error. Values are copied into the view's own
   * objects, so later moves don't alter the saved pose.
   */
  override applyPose(pose: ViewPose): this {
    if (!(pose instanceof ViewPose2d)) return this;
    this.origin.setFrom(pose.origin2d);
    this.delta.setFrom(pose.delta);
    this.angle.setRadians(pose.angle.radians);
    return this;
  }
}
