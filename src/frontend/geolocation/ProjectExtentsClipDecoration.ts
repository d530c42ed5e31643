import type { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import { ViewClipTool } from "#frontend/clip/ViewClipTool.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { MessageBoxType } from "#frontend/services/messageBoxes.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, QoButton, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ClipMaskXYZRangePlanes, ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { askToSaveLocation } from "./askToSaveLocation.ts";
import { drawAreaTooLarge, drawExtentTooLarge, drawMonumentPoint, drawNorthArrow } from "./drawLocation.ts";
import { translate } from "./editorTexts.ts";

export const ProjectLocationChanged = {
  Show: 0,
  Hide: 1,
  Geolocation: 2,
  ResetGeolocation: 3,
  /** The extents or the place are in the model now. */
  Save: 4,
} as const;
export type ProjectLocationChanged = (typeof ProjectLocationChanged)[keyof typeof ProjectLocationChanged];

/** In metres: what is larger is most likely a mistake, and can't be drawn exactly. */
const maxExtentLength = 20_000;
const maxExtentHeight = 2_000;
/** The ids of the tools that work with it. It is hidden while others run. */
const ownTools = /^Project(?:Location$|Geolocation\.)/;
/** Towards north, in radians. */
const northStep = Angle.createDegrees(0.01).radians;

/**
 * Shows the volume that holds a model, with arrows that move its sides, the point that is tied to a place on the earth, and
 * where north is. People change them here in the page; `save` writes them into the model, and `clear` takes them back.
 */
export class ProjectExtentsClipDecoration extends ViewClipDecoration {
  private static instance: ProjectExtentsClipDecoration | undefined;
  readonly onChanged = new QoEvent<(varnix: VarnixConnection, change: ProjectLocationChanged) => void>();
  /** While the tool for it draws the point itself. */
  suspendGeolocationDecorations = false;
  private readonly monumentId: Id64String;
  private readonly northId: Id64String;
  private monumentPoint: Point3d;
  private northDirection: Ray3d;
  /** As in the model. */
  private savedLocation: EcefLocation | undefined;
  private isHidden = false;

  private constructor(viewport: ScreenViewport) {
    super(viewport);
    const { transientIds, ecefLocation } = this.varnix;
    this.monumentId = transientIds.getNext();
    this.northId = transientIds.getNext();
    this.savedLocation = ecefLocation;
    this.monumentPoint = this.getMonumentPoint();
    this.northDirection = this.getNorthDirection();
  }

  static override get(): ProjectExtentsClipDecoration | undefined {
    return ProjectExtentsClipDecoration.instance;
  }

  /** Returns whether it can be shown: drawings have no place on the earth. */
  static show(viewport: ScreenViewport, fitExtents = true): boolean {
    if (!viewport.view.isSpatialView()) return false;
    const shown = ProjectExtentsClipDecoration.instance;
    if (shown?.clipView === viewport && shown.clip) {
      shown.comeBack();
      return true;
    }
    ProjectExtentsClipDecoration.clear();
    ViewClipDecoration.clear();
    clipToProjectExtents(viewport);
    const decoration = new ProjectExtentsClipDecoration(viewport);
    if (!decoration.start()) return false;
    ProjectExtentsClipDecoration.instance = decoration;
    if (fitExtents) decoration.fitExtents();
    return true;
  }

  /** Stops drawing, and keeps all changes for the next `show`. */
  static hide(): void {
    const shown = ProjectExtentsClipDecoration.instance;
    if (!shown || shown.isHidden) return;
    shown.isHidden = true;
    shown.stop();
    ViewClipTool.doClipClear(shown.clipView);
    shown.removals.push(shown.varnix.onClose.addListener(() => ProjectExtentsClipDecoration.clear(false, false)));
    shown.raise(ProjectLocationChanged.Hide);
  }

  static override clear(clearClip = true, resetGeolocation = true): void {
    const shown = ProjectExtentsClipDecoration.instance;
    if (!shown) return;
    ProjectExtentsClipDecoration.instance = undefined;
    shown.stop();
    if (clearClip && !shown.isHidden) ViewClipTool.doClipClear(shown.clipView);
    if (resetGeolocation) shown.resetGeolocation();
  }

  /** Whether the model can be placed elsewhere now. Otherwise people see why, unless `outputError` is false. */
  static allowEcefLocationChange(requireExisting: boolean, outputError = true): boolean {
    const shown = ProjectExtentsClipDecoration.instance;
    const reason =
      !shown || shown.isHidden
        ? "NotActive"
        : shown.hasValidGCS()
          ? "NotAllowed"
          : requireExisting && !shown.varnix.isGeoLocated
            ? "NotGeolocated"
            : undefined;
    if (reason && outputError) {
      const text = translate(`ProjectLocation.Message.${reason}`);
      ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, text));
    }
    return reason === undefined;
  }

  private raise(change: ProjectLocationChanged): void {
    this.onChanged.raiseEvent(this.varnix, change);
  }

  private comeBack(): void {
    const { clip, clipView } = this;
    if (clip && clipView.view.getViewClip() !== clip) {
      ViewClipTool.enableClipVolume(clipView);
      ViewClipTool.setViewClip(clipView, clip);
    }
    if (!this.isHidden || !this.start()) return;
    this.isHidden = false;
    this.raise(ProjectLocationChanged.Show);
  }

  /** Asks people about what they have changed and not saved. Resolves to whether the model may be closed. */
  static async confirmClose(): Promise<boolean> {
    const shown = ProjectExtentsClipDecoration.instance;
    if (!shown?.getChanges()) return true;
    if (!(await askToSaveLocation(() => shown.save(), MessageBoxType.YesNoCancel))) return false;
    ProjectExtentsClipDecoration.clear();
    return true;
  }

  override start(): boolean {
    if (!super.start()) return false;
    // What people cut with another tool isn't the volume.
    const end = ToolServices.toolAdmin.activeToolChanged.addListener((tool) => {
      if (tool instanceof PrimitiveTool && !ownTools.test(tool.toolId)) ProjectExtentsClipDecoration.hide();
    });
    this.removals.push(end);
    return true;
  }

  /** Called when the view has gone, or its clip: people may still save what they have changed. */
  protected override remove(): void {
    const { varnix } = this;
    const changes = this.getChanges();
    ProjectExtentsClipDecoration.clear(false, true);
    const { toolAdmin } = ToolServices;
    if (ownTools.test(toolAdmin.activeTool?.toolId ?? "")) toolAdmin.startDefaultTool().catch(UnexpectedErrors.handle);
    if (!changes || !varnix.isOpen) return;
    const save = async () => {
      await writeChanges(varnix, changes);
      return true;
    };
    askToSaveLocation(save, MessageBoxType.YesNo).catch(UnexpectedErrors.handle);
  }

  // The volume

  /** Only a box that stands as the model does is its volume. */
  protected override readClip(): boolean {
    const shape = super.readClip() ? this.sides?.shape : undefined;
    const isBox = shape?.polygon.length === 5 && shape.zLow !== undefined && shape.zHigh !== undefined;
    return isBox && (shape.transformFromClip?.isIdentity ?? true);
  }

  /** The volume as it is shown. */
  get range(): Range3d | undefined {
    const shape = this.sides?.shape;
    if (shape?.zLow === undefined || shape.zHigh === undefined) return undefined;
    const range = Range3d.createArray([...shape.polygon]);
    range.low.z = shape.zLow;
    range.high.z = shape.zHigh;
    return range;
  }

  fitExtents(): void {
    const { clipView, range } = this;
    if (!range) return;
    clipView.view.lookAtVolume(range, clipView.viewRect.aspect);
    clipView.synchWithView({ animateFrustumChange: true, animationTime: 2000 });
    clipView.viewCmdTargetCenter = undefined;
  }

  // The place on the earth

  /** Whether a coordinate reference system says where the model is. Then it stays there. */
  hasValidGCS(): boolean {
    const { varnix } = this;
    if (!varnix.isGeoLocated || varnix.noGcsDefined) return false;
    const system = varnix.geographicCoordinateSystem?.horizontalCRS;
    if (!system) return false;
    return Boolean(
      system.id || system.description || (system.projection && system.projection.method !== "AzimuthalEqualArea"),
    );
  }

  getMonumentPoint(): Point3d {
    const { ecefLocation, projectExtents } = this.varnix;
    if (ecefLocation?.cartographicOrigin)
      return this.varnix.cartographicToSpatialFromEcef(ecefLocation.cartographicOrigin);
    const corner = projectExtents.low.clone();
    if (corner.z < 0 && projectExtents.high.z > 0) corner.z = 0;
    return corner;
  }

  getNorthDirection(origin: Point3d = this.varnix.projectExtents.center): Ray3d {
    const { varnix } = this;
    if (!varnix.isGeoLocated) return Ray3d.create(origin, Vector3d.unitY());
    const place = varnix.spatialToCartographicFromEcef(origin);
    place.latitude += northStep;
    const direction = origin.vectorTo(varnix.cartographicToSpatialFromEcef(place));
    direction.z = 0;
    return Ray3d.create(origin, direction.normalize() ?? Vector3d.unitY());
  }

  /** How far north is turned clockwise from the y axis where the monument is: elsewhere meridians lean a little. */
  getClockwiseAngleToNorth(): Angle {
    return getClockwiseAngle(this.getNorthDirection(this.monumentPoint));
  }

  getNorthAngle(): Angle {
    return this.getClockwiseAngleToNorth();
  }

  /** Puts a point of the model at a place on the earth. Returns `false` when that changes nothing, or isn't allowed. */
  updateEcefLocation(origin: Cartographic, point: Point3d, angle: Angle = this.getNorthAngle()): boolean {
    if (this.hasValidGCS()) return false;
    const location = EcefLocation.createFromCartographicOrigin(origin, point, angle);
    if (this.varnix.ecefLocation?.isAlmostEqual(location)) return false;
    this.varnix.disableGCS(true);
    this.varnix.setEcefLocation(location.toJSON());
    this.readLocation(this.northDirection.origin);
    this.raise(ProjectLocationChanged.Geolocation);
    return true;
  }

  updateNorthDirection(northDirection: Ray3d): boolean {
    if (this.hasValidGCS() || !this.varnix.isGeoLocated) return false;
    const { northDirection: before, monumentPoint } = this;
    const origin = this.varnix.spatialToCartographicFromEcef(monumentPoint);
    this.northDirection = northDirection;
    if (this.updateEcefLocation(origin, monumentPoint, getClockwiseAngle(northDirection))) return true;
    this.northDirection = before;
    return false;
  }

  /** Puts the model back to where it is saved. */
  resetGeolocation(): boolean {
    if (!this.isLocationModified) return false;
    this.varnix.disableGCS(false);
    this.varnix.ecefLocation = this.savedLocation;
    this.readLocation();
    this.raise(ProjectLocationChanged.ResetGeolocation);
    return true;
  }

  private get isLocationModified(): boolean {
    const { ecefLocation } = this.varnix;
    return (
      ecefLocation !== this.savedLocation && !(this.savedLocation && ecefLocation?.isAlmostEqual(this.savedLocation))
    );
  }

  /** Where the model is now; `undefined` when it is there in the file, too. */
  getModifiedEcefLocation(): EcefLocation | undefined {
    return this.isLocationModified ? this.varnix.ecefLocation : undefined;
  }

  private readLocation(northOrigin?: Point3d): void {
    this.monumentPoint = this.getMonumentPoint();
    this.northDirection = this.getNorthDirection(northOrigin);
    // Maps lie elsewhere now.
    this.clipView.invalidateScene();
    this.clipView.invalidateDecorations();
  }

  private getChanges(): LocationChanges | undefined {
    const location = this.getModifiedEcefLocation();
    const { range } = this;
    const projectExtents = range?.isAlmostEqual(this.varnix.projectExtents) ? undefined : range;
    return location || projectExtents ? { location, projectExtents } : undefined;
  }

  /** Writes what people have changed into the model. Resolves to `false` when that is nothing. */
  async save(): Promise<boolean> {
    const changes = this.getChanges();
    if (!changes) return false;
    await writeChanges(this.varnix, changes);
    this.savedLocation = changes.location ?? this.savedLocation;
    this.raise(ProjectLocationChanged.Save);
    return true;
  }

  // In the view

  override testDecorationHit(id: Id64String): boolean {
    return id === this.monumentId || id === this.northId || super.testDecorationHit(id);
  }

  override async getDecorationToolTip(hit: { readonly sourceId: Id64String }): Promise<string> {
    if (hit.sourceId === this.monumentId) return translate("ProjectLocation.ToolTip.Monument");
    if (hit.sourceId === this.northId) return translate("ProjectLocation.ToolTip.North");
    return super.getDecorationToolTip(hit);
  }

  override async onDecorationButtonEvent(hit: HitDetail, event: QoButtonEvent): Promise<EventHandled> {
    const toolId = new Map([
      [this.monumentId, "ProjectGeolocation.Point"],
      [this.northId, "ProjectGeolocation.North"],
    ]).get(hit.sourceId);
    if (toolId === undefined) return super.onDecorationButtonEvent(hit, event);
    if (event.button === QoButton.Data && !event.isDown && !event.isDragging) await ToolServices.tools.run(toolId);
    return EventHandled.Yes;
  }

  override decorate(context: DecorateContext): void {
    super.decorate(context);
    const { range } = this;
    if (context.viewport !== this.clipView || !range) return;
    if (!this.suspendGeolocationDecorations) {
      drawMonumentPoint(context, this.monumentPoint, 1, this.monumentId);
      drawNorthArrow(context, this.northDirection, this.northId);
    }
    const isAreaValid = range.xLength() < maxExtentLength && range.yLength() < maxExtentLength;
    if (!isAreaValid) drawAreaTooLarge(context, range);
    if (!isAreaValid || range.zLength() >= maxExtentHeight) drawExtentTooLarge(context, range.center, 16);
  }
}

/** Shows what lies in the volume that the model says it has. */
function clipToProjectExtents(viewport: ScreenViewport): void {
  const block = ClipShape.createBlock(viewport.varnix.projectExtents, ClipMaskXYZRangePlanes.All);
  ViewClipTool.enableClipVolume(viewport);
  ViewClipTool.setViewClip(viewport, ClipVector.createCapture([block]));
}

interface LocationChanges {
  readonly location?: EcefLocation;
  readonly projectExtents?: Range3d;
}

async function writeChanges(varnix: VarnixConnection, { location, projectExtents }: LocationChanges): Promise<void> {
  const change = { ecefLocation: location?.toJSON(), projectExtents: projectExtents?.toJSON() };
  await IpcApp.appFunctionIpc.updateLocation(varnix.key, change);
  if (location) varnix.ecefLocation = location;
}

function getClockwiseAngle({ direction: { x, y } }: Ray3d): Angle {
  return Angle.createRadians(Math.atan2(x, y));
}
