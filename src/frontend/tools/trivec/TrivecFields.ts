import { AppServices } from "#frontend/AppServices.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { SavedValues } from "./SavedValues.ts";
import { TrivecCompass } from "./TrivecCompass.ts";
import { CompassMode, ItemField, KeyinStatus, LockedStates } from "./TrivecState.ts";

const fields = Object.values(ItemField);
/** How near an axis draws points to it. */
const indexToleranceInches = 0.05;

/** The part of the aid that keeps the values of its fields, typed or measured, and which of them are locked. */
export abstract class TrivecFields extends TrivecCompass {
  locked: LockedStates = LockedStates.NONE_LOCKED;
  /** What the point was drawn to by itself. */
  indexed: LockedStates = LockedStates.NONE_LOCKED;
  /** The point for the tool. */
  readonly point = Point3d.createZero();
  readonly _rawPoint = Point3d.createZero();
  readonly _rawPointOnPlane = Point3d.createZero();
  /** Of the cursor from the origin, along the axes. */
  readonly _rawDelta = Point3d.createZero();
  /** From the origin towards the point, of length 1. */
  readonly vector = Vector3d.unitX();
  /** In metres. */
  _distance = 0;
  /** From the x axis, in radians. */
  _angle = 0;
  _lastDistance = 0;
  readonly _fieldLocked: boolean[] = fields.map(() => false);
  readonly _keyinStatus: KeyinStatus[] = fields.map(() => KeyinStatus.Dynamic);
  /** How far the cursor may stray from an axis while somebody types, in metres. */
  _threshold = 0;
  readonly _savedAngles = new SavedValues();
  readonly _savedDistances = new SavedValues();
  /** Whether angles are directions of the compass, such as N45°E. */
  isBearingMode = false;
  /** Whether a locked height stays for the points to come. */
  stickyZLock = false;
  /** Whether the field for what people do next has the keyboard. */
  smartKeyin = true;
  autoFocusFields = true;
  dontMoveFocus = false;
  newFocus: ItemField = ItemField.X_Item;
  private isTypedBackwards = false;

  // Hooks for user interfaces

  /** Called when a field has another value, or is locked or free. */
  onFieldValueChange(_field: ItemField): void {}
  onFieldKeyinStatusChange(_field: ItemField): void {}
  setFocusItem(_field: ItemField): void {}
  onCompassModeChange(): void {}
  onRotationModeChange(): void {}

  abstract fixPoint(viewport: TrivecCompass["currentView"] & object): void;

  protected override get isAnythingLocked(): boolean {
    return this.locked !== LockedStates.NONE_LOCKED;
  }

  override get isZLocked(): boolean {
    return this._fieldLocked[ItemField.Z_Item];
  }

  /** How near an axis or a snap draws points to it, in metres. */
  get _tolerance(): number {
    const { currentView } = this;
    if (!currentView) return 0;
    return currentView.pixelsFromInches(indexToleranceInches) * currentView.getPixelSizeAtPoint(this.origin);
  }

  // Values

  getValueByIndex(field: ItemField): number {
    if (field === ItemField.X_Item) return this.delta.x;
    if (field === ItemField.Y_Item) return this.delta.y;
    if (field === ItemField.Z_Item) return this.delta.z;
    if (field === ItemField.DIST_Item) return this._distance;
    return field === ItemField.ANGLE_Item ? this._angle : 0;
  }

  setValueByIndex(field: ItemField, value: number): void {
    if (field === ItemField.X_Item) this.delta.x = value;
    else if (field === ItemField.Y_Item) this.delta.y = value;
    else if (field === ItemField.Z_Item) this.delta.z = value;
    else if (field === ItemField.DIST_Item) this._distance = value;
    else if (field === ItemField.ANGLE_Item) this._angle = value;
  }

  getKeyinStatus(field: ItemField): KeyinStatus {
    return this._keyinStatus[field];
  }

  setKeyinStatus(field: ItemField, status: KeyinStatus): void {
    if (status === this._keyinStatus[field]) return;
    const isBackwards = this.pointsBack(field);
    this._keyinStatus[field] = status;
    if (status === KeyinStatus.Partial) {
      this.dontMoveFocus = true;
      this.isTypedBackwards = isBackwards;
      const across = field === ItemField.X_Item ? this._rawDelta.y : this._rawDelta.x;
      this._threshold = Math.abs(across) + this._tolerance;
    }
    this.onFieldKeyinStatusChange(field);
  }

  /** Whether a number without a sign means the other direction: people point there. */
  protected pointsBack(field: ItemField): boolean {
    if (!this.smartKeyin) return false;
    // The cursor may cross the axis while they type.
    if (this._keyinStatus[field] === KeyinStatus.Partial) return this.isTypedBackwards;
    if (field === ItemField.X_Item) return this._rawDelta.x < 0;
    if (field === ItemField.Y_Item) return this._rawDelta.y < 0;
    return field === ItemField.DIST_Item && (this.locked & LockedStates.ANGLE_BM) !== 0 && this._distance < 0;
  }

  /** Returns the text of an angle in radians. */
  stringFromAngle(angle: number): string {
    const { x } = this.axes;
    let shown = angle;
    if (this.isBearingMode && this.flags.bearingFixToPlane2D) {
      if (this.axes.toMatrix3d().determinant() < 0) shown = -shown;
      shown += Math.atan2(x.y, x.x);
    }
    const spec = this.getAngleFormatter();
    return spec ? AppServices.quantityFormatter.formatQuantity(shown, spec) : `${shown}`;
  }

  getAngleFormatter(): FormatterSpec | undefined {
    return AppServices.quantityFormatter.findFormatterSpecByQuantityType(QuantityType.Angle);
  }

  /** Whether a key can be part of a field's value. */
  itemFieldInputIsValid(key: string, field: ItemField): boolean {
    if ([...key].length !== 1) return false;
    if (key === "°") return field === ItemField.ANGLE_Item;
    const isLetter = key.toLowerCase() !== key.toUpperCase();
    if (!isLetter) return true;
    return field === ItemField.ANGLE_Item && this.isBearingMode && "nsew".includes(key.toLowerCase());
  }

  // Locks

  getFieldLock(field: ItemField): boolean {
    return this._fieldLocked[field];
  }

  setFieldLock(field: ItemField, isLocked: boolean): void {
    if (isLocked === this._fieldLocked[field]) return;
    this._fieldLocked[field] = isLocked;
    this.onFieldValueChange(field);
  }

  unlockAllFields(): void {
    this.locked = LockedStates.NONE_LOCKED;
    this.flags.lockedRotation = false;
    const isPolar = this.compassMode === CompassMode.Polar;
    const shown = isPolar ? [ItemField.DIST_Item, ItemField.ANGLE_Item] : [ItemField.X_Item, ItemField.Y_Item];
    for (const field of shown) this.setFieldLock(field, false);
    if (this.isZLocked) {
      if (this.stickyZLock) this.delta.z = 0;
      else this.setFieldLock(ItemField.Z_Item, false);
    }
    for (const field of fields) this.setKeyinStatus(field, KeyinStatus.Dynamic);
    if (!this.smartKeyin) this.setFocusItem(shown[0]);
    this.dontMoveFocus = false;
  }

  _lockFieldInternal(field: ItemField): void {
    if (this._fieldLocked[field]) return;
    this.setFieldLock(field, true);
    if (field === ItemField.DIST_Item) this.distanceLock(true, false);
    else if (field === ItemField.ANGLE_Item) this.angleLock();
    else if (field === ItemField.X_Item) this.locked |= LockedStates.X_BM;
    else if (field === ItemField.Y_Item) this.locked |= LockedStates.Y_BM;
  }

  _unlockFieldInternal(field: ItemField): void {
    if (field === ItemField.DIST_Item) this.locked &= ~LockedStates.DIST_BM;
    else if (field === ItemField.ANGLE_Item) this.freeAngle();
    else if (field === ItemField.X_Item) this.locked &= ~LockedStates.X_BM;
    else if (field === ItemField.Y_Item) this.locked &= ~LockedStates.Y_BM;
    if (field !== ItemField.Z_Item || !this.stickyZLock) this.setFieldLock(field, false);
  }

  private freeAngle(): void {
    this.locked &= ~LockedStates.ANGLE_BM;
    this.flags.lockedRotation = false;
  }

  distanceLock(synchText: boolean, saveInHistory: boolean): void {
    this.locked |= LockedStates.DIST_BM;
    this.setFieldLock(ItemField.DIST_Item, true);
    if (saveInHistory) this.saveDistance(this._distance);
    if (!synchText) return;
    this.onFieldValueChange(ItemField.DIST_Item);
    this.setKeyinStatus(ItemField.DIST_Item, KeyinStatus.Dynamic);
  }

  /** Locks the direction in which the point lies. */
  angleLock(): void {
    if (this.indexed & LockedStates.Y_BM) this.locked |= LockedStates.Y_BM;
    else if (this.indexed & LockedStates.X_BM) this.locked |= LockedStates.X_BM;
    else this.locked |= LockedStates.VEC_BM;
    this.clearTentative();
    if (!this._fieldLocked[ItemField.ANGLE_Item]) {
      this.setFieldLock(ItemField.ANGLE_Item, true);
      this.setKeyinStatus(ItemField.ANGLE_Item, KeyinStatus.Dynamic);
    }
    this.flags.lockedRotation = true;
    this.flags.softAngleLock = false;
  }

  /** Locks the direction or frees it. */
  doLockAngle(isSnapped: boolean): void {
    if (this.compassMode !== CompassMode.Polar) {
      this.locked = LockedStates.NONE_LOCKED;
      for (const field of [ItemField.X_Item, ItemField.Y_Item]) this.setFieldLock(field, false);
      this._rawPoint.setFromPoint3d(this.point);
      this.changeCompassMode();
      if (this.currentView) this.fixPoint(this.currentView);
    }
    if (this._fieldLocked[ItemField.ANGLE_Item]) {
      this.setFieldLock(ItemField.ANGLE_Item, false);
      this.freeAngle();
      this.saveAngle(this._angle);
      this.setKeyinStatus(ItemField.ANGLE_Item, KeyinStatus.Dynamic);
      return;
    }
    this.setFieldLock(ItemField.ANGLE_Item, true);
    if (!isSnapped && this.autoFocusFields) this.setFocusItem(ItemField.ANGLE_Item);
    this.angleLock();
    if (!isSnapped) this.flags.softAngleLock = true;
  }

  /** Ends the tentative point. Returns whether it was on a snap. */
  clearTentative(): boolean {
    const { tentativePoint } = ToolServices;
    const wasSnapped = tentativePoint.isActive && tentativePoint.isSnapped;
    tentativePoint.clear(true);
    return wasSnapped;
  }

  // Values of before

  /** Directions along the axes need no memory. */
  saveAngle(value: number): void {
    const common = [0, Math.PI, -Math.PI, Math.PI / 2, -Math.PI / 2];
    if (!common.some((angle) => Geometry.isAlmostEqualNumber(angle, value))) this._savedAngles.save(value);
  }

  saveDistance(value: number): void {
    const distance = Math.abs(value);
    if (Geometry.isAlmostEqualNumber(distance, 0)) return;
    this._savedDistances.save(distance);
    this._lastDistance = distance;
  }

  saveCoordinate(field: ItemField): void {
    if (field === ItemField.ANGLE_Item) this.saveAngle(this._angle);
    else this.saveDistance(this.getValueByIndex(field));
  }

  saveLockedCoords(): void {
    const isPolar = this.compassMode === CompassMode.Polar;
    const shown = isPolar ? [ItemField.DIST_Item, ItemField.ANGLE_Item] : [ItemField.X_Item, ItemField.Y_Item];
    for (const field of shown) if (this._fieldLocked[field]) this.saveCoordinate(field);
    if (this.isZLocked && this.currentView?.view.is3d()) this.saveCoordinate(ItemField.Z_Item);
  }

  getSavedAngle(next: boolean): number | undefined {
    return this._savedAngles.recall(next);
  }

  getSavedDistance(next: boolean): number | undefined {
    return this._savedDistances.recall(next);
  }

  /** Takes a value of before into a field, and locks it. */
  getSavedValue(field: ItemField, next: boolean): void {
    const isAngle = field === ItemField.ANGLE_Item;
    const saved = isAngle ? this.getSavedAngle(next) : this.getSavedDistance(next);
    if (saved === undefined) return;
    if (!isAngle) this._lastDistance = saved;
    this.setValueByIndex(field, this.getValueByIndex(field) < 0 ? -saved : saved);
    if (field === ItemField.DIST_Item) this.distanceLock(true, false);
    else if (isAngle) {
      this.lockToAngle();
      this.onFieldValueChange(field);
    } else {
      if (field !== ItemField.Z_Item) this.locked |= field === ItemField.X_Item ? LockedStates.X_BM : LockedStates.Y_BM;
      this._fieldLocked[field] = true;
      this.onFieldValueChange(field);
    }
  }

  /** Locks the direction that the angle says. */
  protected lockToAngle(): void {
    this.locked &= ~LockedStates.XY_BM;
    this.indexed = LockedStates.NONE_LOCKED;
    this.updateVector(this._angle);
    this.angleLock();
  }

  updateVector(angle: number): void {
    const { x, y } = this.axes;
    Vector3d.createAdd2Scaled(x, Math.cos(angle), y, Math.sin(angle), this.vector);
  }
}
