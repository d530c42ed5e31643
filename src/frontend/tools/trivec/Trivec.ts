import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { InputSource, QoButton, QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
import type { AuxCoordSystemState } from "#frontend/view/AuxCoordSystemState.ts";
import { GridOrientationType } from "#frontend/view/ViewDetails.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { drawCompass, drawGuide } from "./drawCompass.ts";
import { TrivecCompass } from "./TrivecCompass.ts";
import { TrivecPoints } from "./TrivecPoints.ts";
import {
  CompassMode,
  ContextMode,
  CurrentState,
  ItemField,
  KeyinStatus,
  LockedStates,
  RotationMode,
  SavedState,
  TrivecData,
  TrivecFlags,
} from "./TrivecState.ts";

const flatFields = {
  [CompassMode.Polar]: [ItemField.DIST_Item, ItemField.ANGLE_Item],
  [CompassMode.Rectangular]: [ItemField.X_Item, ItemField.Y_Item],
};

/**
 * Helps people to place exact points: by distances and angles, or by offsets, from a compass at the last point. Tools
 * ask for it with a `TrivecHintBuilder`. User interfaces with fields for its values are subclasses.
 */
export class Trivec extends TrivecPoints {
  readonly published = new TrivecData();
  readonly savedStateViewTool = new SavedState();
  readonly savedStateInputCollector = new SavedState();
  /** Whether a tool's own origin goes before the point that people have placed. */
  contextSensitive = true;
  /** Of the point where a view's coordinate system begins. */
  _acsPickId: Id64String | undefined;

  // Hooks for user interfaces

  /** Whether one of the fields has the keyboard. */
  get hasInputFocus(): boolean {
    return false;
  }

  getFocusItem(): ItemField | undefined {
    return undefined;
  }

  /** Gives the keyboard to the fields. */
  grabInputFocus(): void {}

  /** Gets the keys that a tool for points leaves. Returns whether it took the key. */
  processShortcutKey(_event: KeyboardEvent): boolean {
    return false;
  }

  // States

  /** Begins to move points, if there is a view to do so. Returns `false` always. */
  upgradeToActiveState(): boolean {
    if (!this.isEnabled) return false;
    this.onEventCommon();
    const { currentView: viewport, flags } = this;
    if (!this.isInactive || !viewport || viewport.view.getAspectRatioSkew() !== 1) return false;
    if (viewport.isContextRotationRequired) {
      this.setRotationMode(RotationMode.ACS);
      flags.baseRotation = RotationMode.ACS;
      flags.auxRotationPlane = RotationMode.Top;
    }
    if (this.published.flags & TrivecFlags.SmartRotation) this.rotateToSnap();
    this.checkRotation();
    if (!flags.haveValidOrigin) this.setDefaultOrigin(viewport);
    this.setRawPoint(this.point, false);
    this._rawPointOnPlane.setFromPoint3d(this.point);
    this.currentState = CurrentState.Active;
    flags.dialogNeedsUpdate = true;
    viewport.invalidateDecorations();
    return false;
  }

  downgradeInactiveState(): void {
    if (!this.isActive) return;
    this.currentState = CurrentState.Inactive;
    this.currentView?.invalidateDecorations();
  }

  /** Has the aid serve a tool again that has switched it off. */
  reactivate(): void {
    if (this.currentState === CurrentState.Deactivated) this.currentState = CurrentState.Inactive;
  }

  /** Takes the axes from what the cursor has snapped to. */
  private rotateToSnap(): void {
    const snap = TentativeOrFerrix.getCurrentSnap();
    const rotation = snap && TrivecCompass.getSnapRotation(snap, this.currentView);
    if (!rotation) return;
    this.setContextRotation(rotation, true, false);
    this.changeBaseRotationMode(RotationMode.Context);
  }

  /** Forgets what the last tool has set up. */
  clearContext(): void {
    const { flags } = this;
    this.published.zero();
    flags.rotationNeedsUpdate = true;
    flags.fixedOrg = false;
    this.newFocus = ItemField.X_Item;
    this.unlockAllFields();
    this.setRotationMode(flags.baseRotation);
    this.setCompassMode(flags.baseMode);
  }

  saveState(buffer: SavedState): void {
    buffer.state = this.currentState;
    buffer.mode = this.compassMode;
    buffer.rotationMode = this.rotationMode;
    buffer.axes.setFrom(this.axes);
    buffer.origin.setFromPoint3d(this.origin);
    buffer.auxRotationPlane = this.flags.auxRotationPlane;
    buffer.contextRotMode = this.flags.contextRotMode;
    buffer.fixedOrg = this.flags.fixedOrg;
    buffer.ignoreDataButton = true;
    buffer.ignoreFlags = 0;
  }

  restoreState(buffer: SavedState): void {
    const { flags } = this;
    const isWanted = (flag: TrivecFlags) => (buffer.ignoreFlags & flag) === 0;
    if (isWanted(TrivecFlags.Disable)) this.currentState = buffer.state;
    if (isWanted(TrivecFlags.SetOrigin)) {
      this.origin.setFromPoint3d(buffer.origin);
      this.planePt.setFromPoint3d(buffer.origin);
    }
    if (isWanted(TrivecFlags.SetRMatrix)) {
      this.axes.setFrom(buffer.axes);
      this.setRotationMode(buffer.rotationMode);
      flags.auxRotationPlane = buffer.auxRotationPlane;
      flags.contextRotMode = buffer.contextRotMode;
    }
    flags.fixedOrg = buffer.fixedOrg;
    this.setCompassMode(buffer.mode);
    this.updateRotation();
    if (buffer.ignoreDataButton) flags.ignoreDataButton = flags.inDataPoint;
    this.currentView?.invalidateDecorations();
  }

  // Wishes of tools

  /** Does what tools have asked for since the last time. */
  processHints(): void {
    const { published } = this;
    const { flags } = published;
    if (flags === 0 || !this.isEnabled) return;
    if (flags & TrivecFlags.Disable) {
      published.zero();
      this.currentView?.invalidateDecorations();
      this.currentState = CurrentState.Deactivated;
      return;
    }
    this.doProcessHints();
    published.zero();
    // Without a compass yet, the rotation waits for one.
    if (flags & TrivecFlags.SmartRotation && this.isInactive) published.flags = TrivecFlags.SmartRotation;
    if (this.isEnabled || flags & TrivecFlags.SetFocus) this.grabInputFocus();
  }

  private doProcessHints(): void {
    const { published, flags } = this;
    const wants = (flag: TrivecFlags) => (published.flags & flag) !== 0;
    if (wants(TrivecFlags.SetOrigin)) {
      this.unlockAllFields();
      this.origin.setFromPoint3d(published.origin);
      this.planePt.setFromPoint3d(published.origin);
      flags.haveValidOrigin = true;
    }
    if (wants(TrivecFlags.SetModePolar)) this.setCompassMode(CompassMode.Polar);
    if (wants(TrivecFlags.SetModeRectangular)) this.setCompassMode(CompassMode.Rectangular);
    if (wants(TrivecFlags.OrientACS)) {
      this.setRotationMode(RotationMode.ACS);
      flags.baseRotation = RotationMode.ACS;
      this.updateRotation(true);
    } else if (wants(TrivecFlags.SetRMatrix | TrivecFlags.Set3dMatrix))
      this.setContextRotation(published.rMatrix, false, true);
    else if (wants(TrivecFlags.SetXAxis)) this.rotateToXAxis();
    else if (wants(TrivecFlags.SmartRotation) && this.isActive) this.rotateToSnap();
    const offsets = [
      [TrivecFlags.Lock_X, ItemField.X_Item, published.delta.x],
      [TrivecFlags.Lock_Y, ItemField.Y_Item, published.delta.y],
      [TrivecFlags.Lock_Z, ItemField.Z_Item, published.delta.z],
      [TrivecFlags.SetDistance, ItemField.DIST_Item, published.distance],
    ] as const;
    for (const [flag, field, value] of offsets)
      if (wants(flag)) {
        this.setValueByIndex(field, value);
        this._lockFieldInternal(field);
      }
    if (wants(TrivecFlags.SetAngle)) {
      this._angle = published.angle;
      this.lockToAngle();
    }
    flags.dialogNeedsUpdate = true;
    this.currentView?.invalidateDecorations();
  }

  private rotateToXAxis(): void {
    const axes = this.axes.clone();
    const { currentView } = this;
    if (!currentView || !this.published.vector.normalize(axes.x)) return;
    this.getBestViewedRotationFromXVector(axes, currentView);
    this.setContextRotation(axes.toMatrix3d(), false, true);
  }

  /** Asks for something of the compass, and does it. */
  setContext(flags: TrivecFlags): void {
    this.published.flags |= flags;
    this.processHints();
  }

  onEventCommon(): void {
    const { published, flags } = this;
    if (published.flags & TrivecFlags.RedrawCompass) {
      flags.indexLocked = true;
      flags.redrawCompass = true;
      published.flags &= ~TrivecFlags.RedrawCompass;
    }
    if (published.flags & TrivecFlags.UpdateRotation) {
      flags.contextRotMode = ContextMode.XAxis;
      this.setRotationMode(RotationMode.Context);
      this.updateRotation();
      flags.indexLocked = true;
      published.flags &= ~TrivecFlags.UpdateRotation;
    }
  }

  // Points

  /** Moves a point in place to where people mean it. Returns whether it did, or would have. */
  adjustPoint(point: Point3d, viewport: ScreenViewport, fromSnap: boolean): boolean {
    if (!this.isEnabled) return false;
    const { flags, indexed } = this;
    if (point.z !== 0 && !viewport.view.is3d()) point.z = 0;
    if (viewport.view.getAspectRatioSkew() !== 1) this.downgradeInactiveState();
    let isHandled = false;
    if (this.isActive) {
      const before = this.point.clone();
      this.updateLastSnapDetail(viewport, fromSnap);
      this.setRawPoint(point, fromSnap);
      this.fixPoint(viewport);
      const isChanged = !this.point.isExactEqual(before);
      if (isChanged) flags.dialogNeedsUpdate = true;
      point.setFromPoint3d(this.point);
      this.processHints();
      isHandled = true;
      if (isChanged && (indexed || this.needsRefresh())) flags.redrawCompass = true;
    } else {
      this.currentView = viewport;
      if (this.isInactive) {
        this.setRawPoint(point, fromSnap);
        this.fixPoint(viewport);
        this.point.setFromPoint3d(point);
      }
    }
    if (flags.redrawCompass) {
      flags.redrawCompass = false;
      viewport.invalidateDecorations();
    }
    return isHandled;
  }

  /** Whether the compass shows something about the point. */
  needsRefresh(): boolean {
    return this.indexed !== LockedStates.NONE_LOCKED || this.linedUpWith !== undefined;
  }

  onPreButtonEvent(event: QoButtonEvent): boolean {
    if (event.button === QoButton.Reset && !event.isDown && !event.isDragging) {
      if (ToolServices.tentativePoint.isActive && this.isActive) {
        this.clearTentative();
        this.refreshDecorationsAndDynamics();
        return true;
      }
      if (this.isEnabled) this.onEventCommon();
      return false;
    }
    if (event.button !== QoButton.Data || !event.isDown || !this.isEnabled) return false;
    this.onEventCommon();
    this.flags.inDataPoint = true;
    if (this.currentState >= CurrentState.Inactive) {
      this.currentView ??= event.viewport;
      if (this.flags.rotationNeedsUpdate) this.updateRotation();
    }
    return false;
  }

  /** The point that people have placed is the next origin, unless the tool knows a better one. */
  onPostButtonEvent(event: QoButtonEvent): boolean {
    const { flags, published } = this;
    if (event.button !== QoButton.Data || !event.isDown || !this.isEnabled) {
      this._lastSnapDetail = undefined;
      return false;
    }
    this.onEventCommon();
    if (flags.ignoreDataButton) flags.ignoreDataButton = false;
    else if (!flags.fixedOrg && this.currentState >= CurrentState.Inactive) {
      const always = TrivecFlags.AlwaysSetOrigin & ~TrivecFlags.SetOrigin;
      const isOverridden = !this.contextSensitive && (published.flags & always) === 0;
      if (isOverridden || (published.flags & TrivecFlags.SetOrigin) === 0) {
        published.flags |= TrivecFlags.SetOrigin;
        published.origin.setFromPoint3d(event.point);
      }
      this.saveLockedCoords();
      this.processHints();
      if (flags.rotationNeedsUpdate) this.updateRotation();
    }
    flags.inDataPoint = false;
    flags.indexLocked = false;
    return false;
  }

  /** Called after the tools have got a motion. */
  onMotion(_event: QoButtonEvent): void {
    this.processMotion();
  }

  /** Has the fields show where the point is now. */
  processMotion(): void {
    const { flags } = this;
    if (!flags.dialogNeedsUpdate && this.isActive) return;
    const isRectangular = this.compassMode === CompassMode.Rectangular;
    if (this.isActive && this.smartKeyin && isRectangular && !this.dontMoveFocus && this.hasInputFocus) {
      const { newFocus } = this;
      if (!this.getFieldLock(newFocus) && this.getFocusItem() !== newFocus) this.setFocusItem(newFocus);
    }
    const order = [ItemField.X_Item, ItemField.Y_Item, ItemField.Z_Item, ItemField.ANGLE_Item, ItemField.DIST_Item];
    for (const field of order) if (this.getKeyinStatus(field) === KeyinStatus.Dynamic) this.onFieldValueChange(field);
    flags.dialogNeedsUpdate = false;
  }

  /** Has the tool show again what its next point would do. */
  refreshDecorationsAndDynamics(): void {
    this.currentView?.invalidateDecorations();
    ToolServices.toolAdmin.simulateMotionEvent();
  }

  /** Places a point as if people had clicked there. */
  async sendDataPoint(point: Point3d, viewport: ScreenViewport): Promise<void> {
    const viewPoint = viewport.worldToView(point);
    const props = { point, rawPoint: point, viewPoint, viewport, inputSource: InputSource.Mouse };
    for (const isDown of [true, false])
      await ToolServices.toolAdmin.sendButtonEvent(new QoButtonEvent({ ...props, isDown }));
  }

  // Typed values

  /**
   * Takes what people have typed into a field: a text or its value. It is locked until the next point. An empty text
   * has the field follow the cursor again. Returns `false` for a text without a value, after a message if it is final.
   */
  processFieldInput(field: ItemField, input: string | number, isFinal: boolean): boolean {
    const isText = typeof input === "string";
    if (isText && input.trim() === "") {
      this._unlockFieldInternal(field);
      return true;
    }
    const value = isText ? this.parseFieldValue(field, input) : input;
    if (value === undefined) {
      if (isFinal) this.reportWrongValue(field, `${input}`);
      return false;
    }
    const hasSign = isText && /^\s*[+-]/.test(input);
    this.setValueByIndex(field, hasSign || value < 0 || !this.pointsBack(field) ? value : -value);
    // Quietly: the text that is being typed stays.
    this._fieldLocked[field] = true;
    if (field === ItemField.DIST_Item) this.distanceLock(false, false);
    else if (field === ItemField.ANGLE_Item) this.lockToAngle();
    else if (field === ItemField.X_Item) this.locked |= LockedStates.X_BM;
    else if (field === ItemField.Y_Item) this.locked |= LockedStates.Y_BM;
    this.onFieldValueChange(field);
    return true;
  }

  /** Returns a typed value in metres or radians; `undefined` for a text that has none. */
  parseFieldValue(field: ItemField, text: string): number | undefined {
    const type = field === ItemField.ANGLE_Item ? QuantityType.Angle : QuantityType.Length;
    const parsed = AppServices.quantityFormatter.findParserSpecByQuantityType(type)?.parseToQuantityValue(text);
    return parsed?.ok && Number.isFinite(parsed.value) ? parsed.value : undefined;
  }

  private reportWrongValue(field: ItemField, input: string): void {
    const name = field === ItemField.ANGLE_Item ? "Angle" : "Distance";
    const text = ToolServices.localization.getLocalizedString(`CoreTools:Trivec.Error.${name}`, { input });
    ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, text));
  }

  requestInputFocus(): void {
    if (!this.isEnabled) return;
    this.upgradeToActiveState();
    this.grabInputFocus();
    this.refreshDecorationsAndDynamics();
  }

  // Other tools

  onPrimitiveToolInstall(isSameTool: boolean): void {
    if (!this.isEnabled) return;
    this.reactivate();
    this.downgradeInactiveState();
    this._lastSnapDetail = undefined;
    this.flags.haveValidOrigin = false;
    if (isSameTool) this.published.zero();
    else this.clearContext();
  }

  onInputCollectorInstall(): void {
    this.suspend(this.savedStateInputCollector, ToolServices.toolAdmin.inputCollector !== undefined);
  }

  onInputCollectorExit(): void {
    this.resume(this.savedStateInputCollector);
  }

  onViewToolInstall(): void {
    this.suspend(this.savedStateViewTool, ToolServices.toolAdmin.viewTool !== undefined);
  }

  onViewToolExit(): void {
    this.resume(this.savedStateViewTool);
  }

  private suspend(buffer: SavedState, isSaved: boolean): void {
    if (!this.isEnabled) return;
    this.onEventCommon();
    if (!isSaved) this.saveState(buffer);
    this.currentState = CurrentState.Inactive;
  }

  private resume(buffer: SavedState): void {
    if (this.isEnabled) this.restoreState(buffer);
  }

  onSelectedViewportChanged(previous: ScreenViewport | undefined, current: ScreenViewport | undefined): void {
    if (this.currentView === previous) this.currentView = current;
    const isSameKind =
      previous &&
      current &&
      !previous.isDisposed &&
      previous.view.classFullName === current.view.classFullName &&
      previous.varnix === current.varnix;
    if (isSameKind) return;
    const { flags } = this;
    this._acsPickId = undefined;
    this.currentView = undefined;
    flags.redrawCompass = flags.haveValidOrigin = flags.indexLocked = flags.bearingFixToPlane2D = false;
    flags.baseRotation = RotationMode.View;
    flags.auxRotationPlane = RotationMode.Top;
    this.setRotationMode(RotationMode.View);
    flags.rotationNeedsUpdate = true;
    this.updateRotation();
    this.saveState(this.savedStateViewTool);
    this.saveState(this.savedStateInputCollector);
  }

  // Views

  /** Returns the axes in which people work in a view, as rows. */
  static getCurrentOrientation(
    viewport: ScreenViewport | undefined,
    checkTrivec: boolean,
    checkACS: boolean,
    result?: Matrix3d,
  ): Matrix3d {
    const { trivec } = ToolServices;
    if (checkTrivec && trivec.isActive) return trivec.getRotation(result);
    const shown = viewport ?? AppServices.viewManager.selectedView;
    if (!shown) return Matrix3d.createIdentity(result);
    if (checkACS && shown.isContextRotationRequired) return shown.getAuxCoordRotation(result);
    return shown.rotation.clone(result);
  }

  /** Has people work in another coordinate system, in one view or in all spatial ones. */
  static updateAuxCoordinateSystem(acs: AuxCoordSystemState, viewport: ScreenViewport, allViews = true): void {
    const others = allViews && viewport.view.isSpatialView() ? [...AppServices.viewManager] : [];
    for (const changed of new Set([viewport, ...others.filter(({ view }) => view.isSpatialView())])) {
      changed.view.setAuxiliaryCoordinateSystem(acs);
      if (changed.isGridOn && changed.view.getGridOrientation() === GridOrientationType.AuxCoord)
        changed.invalidateScene();
      changed.invalidateDecorations();
    }
    ToolServices.trivec.setContext(TrivecFlags.OrientACS);
  }

  testDecorationHit(id: Id64String): boolean {
    return id === this._acsPickId;
  }

  /** Has tools snap to where the coordinate system of a view begins, if people see it. */
  getDecorationGeometry({ viewport }: { readonly viewport: ScreenViewport }): GeometryProps[] | undefined {
    if (!viewport.isContextRotationRequired) return undefined;
    return new VarnixJson.Writer().emitArray([PointString3d.create(viewport.getAuxCoordOrigin())]);
  }

  private addAcsOrigin(context: DecorateContext): void {
    const { viewport } = context;
    if (!viewport.isContextRotationRequired || !ToolServices.ferrix.isSnapEnabled) return;
    this._acsPickId ??= viewport.varnix.transientIds.getNext();
    const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, undefined, this._acsPickId);
    if (!builder) return;
    const color = viewport.getContrastToBackgroundColor();
    builder.setSymbology(color, color, 5);
    builder.addPointString([viewport.getAuxCoordOrigin()]);
    context.addDecorationFromBuilder(builder);
  }

  decorate(context: DecorateContext): void {
    const { viewport } = context;
    this.addAcsOrigin(context);
    if (!this.isActive || viewport !== this.currentView) return;
    this.drawCompass(context);
    if (this.linedUpWith) drawGuide(context, this.linedUpWith, this.point);
  }

  drawCompass(context: DecorateContext): void {
    const { viewport } = context;
    this.advanceTurn(viewport);
    const fixed = this.indexed | this.locked;
    const isRectangular = this.compassMode === CompassMode.Rectangular;
    drawCompass(context, this.getDisplayTransform(viewport), {
      isPolar: !isRectangular,
      isOnX: (fixed & LockedStates.Y_BM) !== 0 && !(isRectangular && this.delta.y !== 0),
      isOnY: (fixed & LockedStates.X_BM) !== 0 && !(isRectangular && this.delta.x !== 0),
    });
  }

  /** The fields of the present mode that people fill in, besides the height. */
  get shownFields(): readonly ItemField[] {
    return flatFields[this.compassMode];
  }
}
