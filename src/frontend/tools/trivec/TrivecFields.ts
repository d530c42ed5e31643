/*
 * Keeps the values of the aid's fields in metres and radians, and decides which of them stay fixed
 * while the cursor moves. Locks are recorded twice: as bits in `locked`, from which the point is
 * computed, and per field in `isLocked`, so a change to one usually needs the other. Typed text is
 * parsed, given a sign, stored and locked by `processInput`; a remembered value takes a similar
 * path through `getSavedValue`. The aid is told of each change through its `onField…` methods, and
 * `unlockAll` lets the values follow the cursor again.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { SavedValues } from "./SavedValues.ts";
import type { Trivec } from "./Trivec.ts";
import { CompassMode, type Flags, ItemField, KeyinStatus, LockedStates } from "./TrivecState.ts";

/**
 * The per-field arrays below are built from this list but indexed by the field itself, so the
 * values of `ItemField` have to run from 0 without gaps.
 */
const fields = Object.values(ItemField);
/**
 * The order matters: `unlockAll` gives the focus to the first field of the present mode.
 */
const flatFields = {
  [CompassMode.Polar]: [ItemField.DIST_Item, ItemField.ANGLE_Item],
  [CompassMode.Rectangular]: [ItemField.X_Item, ItemField.Y_Item],
};

/** The fields of the aid: their values, typed or measured, and which of them are locked. */
export class TrivecFields {
  /**
   * Bits that the computation of the point reads. Locking the height sets no bit here; it shows
   * only in `isLocked`.
   */
  locked: LockedStates = LockedStates.NONE_LOCKED;
  readonly isLocked: boolean[] = fields.map(() => false);
  /**
   * `Partial` while somebody is typing into the field, `Dynamic` while its text follows the value.
   */
  readonly keyinStatus: KeyinStatus[] = fields.map(() => KeyinStatus.Dynamic);
  /** The vector from the origin to the point, along the axes. */
  readonly delta = Point3d.createZero();
  /** In metres. */
  distance = 0;
  /** From the x axis, in radians. */
  angle = 0;
  /**
   * The length, never negative, that `TrivecPoints` draws new lengths to when they come close. At
   * 0 it draws none.
   */
  lastDistance = 0;
  readonly savedAngles = new SavedValues();
  readonly savedDistances = new SavedValues();
  /** How far the cursor may stray from an axis while somebody types, in metres. */
  threshold = 0;
  private readonly trivec: Trivec;
  private readonly flags: Flags;
  /**
   * The direction found when typing began, kept until typing begins again.
   */
  private isTypedBackwards = false;

  constructor(trivec: Trivec) {
    this.trivec = trivec;
    // The object is shared, so what is set here holds for the whole aid. It has to exist before
    // the fields are constructed.
    this.flags = trivec.flags;
  }

  /** The fields of the present mode that people fill in, besides the height. */
  get shown(): readonly ItemField[] {
    return flatFields[this.trivec.compassMode];
  }

  // Values

  getValueByIndex(field: ItemField): number {
    if (field === ItemField.X_Item) return this.delta.x;
    if (field === ItemField.Y_Item) return this.delta.y;
    if (field === ItemField.Z_Item) return this.delta.z;
    if (field === ItemField.DIST_Item) return this.distance;
    return field === ItemField.ANGLE_Item ? this.angle : 0;
  }

  setValueByIndex(field: ItemField, value: number): void {
    if (field === ItemField.X_Item) this.delta.x = value;
    else if (field === ItemField.Y_Item) this.delta.y = value;
    else if (field === ItemField.Z_Item) this.delta.z = value;
    else if (field === ItemField.DIST_Item) this.distance = value;
    else if (field === ItemField.ANGLE_Item) this.angle = value;
  }

  /**
   * Changes the typing status of a field and tells the aid; an unchanged status does nothing.
   */
  setKeyinStatus(field: ItemField, status: KeyinStatus): void {
    const { trivec } = this;
    if (status === this.keyinStatus[field]) return;
    // Asked before the status changes: once it is `Partial`, `pointsBack` would return the
    // remembered answer of an earlier field.
    const isBackwards = this.pointsBack(field);
    this.keyinStatus[field] = status;
    if (status === KeyinStatus.Partial) {
      trivec.dontMoveFocus = true;
      this.isTypedBackwards = isBackwards;
      // Measures how far the cursor is from the axis now. With X being typed, the cursor at (5,
      // 0.3) and a tolerance of 0.05, the threshold is 0.35, so small movements of the hand don't
      // take the point off the axis.
      const across = field === ItemField.X_Item ? trivec._rawDelta.y : trivec._rawDelta.x;
      this.threshold = Math.abs(across) + trivec._tolerance;
    }
    trivec.onFieldKeyinStatusChange(field);
  }

  /** Whether a number without a sign means the other direction: people point there. */
  private pointsBack(field: ItemField): boolean {
    const { trivec } = this;
    if (!trivec.smartKeyin) return false;
    // The cursor may cross the axis while they type.
    if (this.keyinStatus[field] === KeyinStatus.Partial) return this.isTypedBackwards;
    if (field === ItemField.X_Item) return trivec._rawDelta.x < 0;
    if (field === ItemField.Y_Item) return trivec._rawDelta.y < 0;
    // A distance can only be negative along a locked direction, when the cursor is on the other
    // side of the origin.
    return field === ItemField.DIST_Item && (this.locked & LockedStates.ANGLE_BM) !== 0 && this.distance < 0;
  }

  /** Returns the text of an angle in radians. */
  stringFromAngle(angle: number): string {
    // A bearing is measured from the world's x axis, so the direction of the compass is added:
    // with its x axis along world y, an angle of 30° is shown as 120°. Left-handed axes count the
    // other way round, which gives 60°. Without a formatter, the text is the bare number of
    // radians.
    const { trivec } = this;
    const { x } = trivec.axes;
    let shown = angle;
    if (trivec.isBearingMode && this.flags.bearingFixToPlane2D) {
      if (trivec.axes.toMatrix3d().determinant() < 0) shown = -shown;
      shown += Math.atan2(x.y, x.x);
    }
    const spec = this.getAngleFormatter();
    return spec ? AppServices.quantityFormatter.formatQuantity(shown, spec) : `${shown}`;
  }

  getAngleFormatter(): FormatterSpec | undefined {
    return AppServices.quantityFormatter.findFormatterSpecByQuantityType(QuantityType.Angle);
  }

  /** Whether a key can be part of a field's value. */
  isInputValid(key: string, field: ItemField): boolean {
    // Counts whole characters, and so turns down names of keys such as "Enter".
    if ([...key].length !== 1) return false;
    if (key === "°") return field === ItemField.ANGLE_Item;
    // A letter is what differs between upper and lower case. Digits, signs and separators don't,
    // and pass for every field.
    const isLetter = key.toLowerCase() !== key.toUpperCase();
    if (!isLetter) return true;
    return field === ItemField.ANGLE_Item && this.trivec.isBearingMode && "nsew".includes(key.toLowerCase());
  }

  // Typed values

  /**
   * Takes what people have typed into a field: a text or its value. It is locked until the next point. An empty text
   * has the field follow the cursor again. Returns `false` for a text without a value, after a message if it is final.
   */
  processInput(field: ItemField, input: string | number, isFinal: boolean): boolean {
    const isText = typeof input === "string";
    // This comes before parsing, so clearing a field is no error.
    if (isText && input.trim() === "") {
      this.unlock(field);
      return true;
    }
    const value = isText ? this.parse(field, input) : input;
    if (value === undefined) {
      if (isFinal) this.reportWrongValue(field, `${input}`);
      return false;
    }
    // A sign that was typed is taken literally. With the cursor at x = -4 and smart key-in on, "2"
    // becomes -2, but "+2" stays 2.
    const hasSign = isText && /^\s*[+-]/.test(input);
    // The value is stored before the lock, because `lockToAngle` reads the angle from its field.
    this.setValueByIndex(field, hasSign || value < 0 || !this.pointsBack(field) ? value : -value);
    // Quietly: the text that is being typed stays.
    this.isLocked[field] = true;
    // Since the entry in `isLocked` is already set, neither of these resets the typing status,
    // which would replace the text.
    if (field === ItemField.DIST_Item) this.distanceLock(false, false);
    else if (field === ItemField.ANGLE_Item) this.lockToAngle();
    else if (field === ItemField.X_Item) this.locked |= LockedStates.X_BM;
    else if (field === ItemField.Y_Item) this.locked |= LockedStates.Y_BM;
    this.trivec.onFieldValueChange(field);
    return true;
  }

  /** Returns a typed value in metres or radians; `undefined` for a text that has none. */
  parse(field: ItemField, text: string): number | undefined {
    const type = field === ItemField.ANGLE_Item ? QuantityType.Angle : QuantityType.Length;
    const parsed = AppServices.quantityFormatter.findParserSpecByQuantityType(type)?.parseToQuantityValue(text);
    // A parser can succeed with NaN or infinity, which would spoil the point, so these count as no
    // value.
    return parsed?.ok && Number.isFinite(parsed.value) ? parsed.value : undefined;
  }

  private reportWrongValue(field: ItemField, input: string): void {
    const name = field === ItemField.ANGLE_Item ? "Angle" : "Distance";
    const text = ToolServices.localization.getLocalizedString(`CoreTools:Trivec.Error.${name}`, { input });
    ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, text));
  }

  // Locks

  setFieldLock(field: ItemField, isLocked: boolean): void {
    // Reports real changes only. The bits in `locked` are left to the caller.
    if (isLocked === this.isLocked[field]) return;
    this.isLocked[field] = isLocked;
    this.trivec.onFieldValueChange(field);
  }

  /**
   * Frees the fields for the next point and ends any typing.
   */
  unlockAll(): void {
    const { trivec, shown } = this;
    this.locked = LockedStates.NONE_LOCKED;
    this.flags.lockedRotation = false;
    for (const field of shown) this.setFieldLock(field, false);
    if (trivec.isZLocked) {
      // A sticky height stays locked, but goes back to the plane of the compass.
      if (trivec.stickyZLock) this.delta.z = 0;
      else this.setFieldLock(ItemField.Z_Item, false);
    }
    for (const field of fields) this.setKeyinStatus(field, KeyinStatus.Dynamic);
    if (!trivec.smartKeyin) trivec.setFocusItem(shown[0]);
    trivec.dontMoveFocus = false;
  }

  lock(field: ItemField): void {
    if (this.isLocked[field]) return;
    // Set first, so that `distanceLock` and `angleLock` find the field locked and don't report the
    // lock a second time.
    this.setFieldLock(field, true);
    if (field === ItemField.DIST_Item) this.distanceLock(true, false);
    else if (field === ItemField.ANGLE_Item) this.angleLock();
    else if (field === ItemField.X_Item) this.locked |= LockedStates.X_BM;
    else if (field === ItemField.Y_Item) this.locked |= LockedStates.Y_BM;
  }

  unlock(field: ItemField): void {
    if (field === ItemField.DIST_Item) this.locked &= ~LockedStates.DIST_BM;
    else if (field === ItemField.ANGLE_Item) this.freeAngle();
    else if (field === ItemField.X_Item) this.locked &= ~LockedStates.X_BM;
    else if (field === ItemField.Y_Item) this.locked &= ~LockedStates.Y_BM;
    // A sticky height can't be freed from its field.
    if (field !== ItemField.Z_Item || !this.trivec.stickyZLock) this.setFieldLock(field, false);
  }

  private freeAngle(): void {
    this.locked &= ~LockedStates.ANGLE_BM;
    this.flags.lockedRotation = false;
  }

  /**
   * `synchText` has the field's text follow the value and ends the typing; `processInput` passes
   * `false` to keep the text.
   */
  distanceLock(synchText: boolean, saveInHistory: boolean): void {
    this.locked |= LockedStates.DIST_BM;
    this.setFieldLock(ItemField.DIST_Item, true);
    if (saveInHistory) this.saveDistance(this.distance);
    if (!synchText) return;
    this.trivec.onFieldValueChange(ItemField.DIST_Item);
    this.setKeyinStatus(ItemField.DIST_Item, KeyinStatus.Dynamic);
  }

  /** Locks the direction in which the point lies. */
  angleLock(): void {
    const { trivec } = this;
    // A point drawn to an axis is locked to that axis exactly: with `Y_BM` the angle becomes 0 or
    // π, whichever side the point is on. Otherwise the present vector is held.
    if (trivec.indexed & LockedStates.Y_BM) this.locked |= LockedStates.Y_BM;
    else if (trivec.indexed & LockedStates.X_BM) this.locked |= LockedStates.X_BM;
    else this.locked |= LockedStates.VEC_BM;
    trivec.clearTentative();
    if (!this.isLocked[ItemField.ANGLE_Item]) {
      this.setFieldLock(ItemField.ANGLE_Item, true);
      this.setKeyinStatus(ItemField.ANGLE_Item, KeyinStatus.Dynamic);
    }
    this.flags.lockedRotation = true;
    this.flags.softAngleLock = false;
  }

  /** Locks the direction or frees it. */
  doLockAngle(isSnapped: boolean): void {
    // An angle can only be locked in polar mode. The offsets are freed first, and the point as
    // adjusted becomes the raw one, so that computing it again gives the angle of what people see.
    const { trivec } = this;
    if (trivec.compassMode !== CompassMode.Polar) {
      this.locked = LockedStates.NONE_LOCKED;
      for (const field of [ItemField.X_Item, ItemField.Y_Item]) this.setFieldLock(field, false);
      trivec._rawPoint.setFromPoint3d(trivec.point);
      trivec.changeCompassMode();
      if (trivec.currentView) trivec.fixPoint(trivec.currentView);
    }
    if (this.isLocked[ItemField.ANGLE_Item]) {
      this.setFieldLock(ItemField.ANGLE_Item, false);
      this.freeAngle();
      // A direction is remembered when it is given up, so it can be recalled later.
      this.saveAngle(this.angle);
      this.setKeyinStatus(ItemField.ANGLE_Item, KeyinStatus.Dynamic);
      return;
    }
    this.setFieldLock(ItemField.ANGLE_Item, true);
    if (!isSnapped && trivec.autoFocusFields) trivec.setFocusItem(ItemField.ANGLE_Item);
    this.angleLock();
    // Has to follow `angleLock`, which clears this flag.
    if (!isSnapped) this.flags.softAngleLock = true;
  }

  // Values of before

  /** Directions along the axes need no memory. */
  saveAngle(value: number): void {
    const common = [0, Math.PI, -Math.PI, Math.PI / 2, -Math.PI / 2];
    // Compared with a tolerance, since a measured right angle is rarely exactly π/2.
    if (!common.some((angle) => Geometry.isAlmostEqualNumber(angle, value))) this.savedAngles.save(value);
  }

  saveDistance(value: number): void {
    // Offsets and distances share one memory without signs: -3 is kept as 3, and `getSavedValue`
    // puts the sign back.
    const distance = Math.abs(value);
    if (Geometry.isAlmostEqualNumber(distance, 0)) return;
    this.savedDistances.save(distance);
    this.lastDistance = distance;
  }

  saveCoordinate(field: ItemField): void {
    if (field === ItemField.ANGLE_Item) this.saveAngle(this.angle);
    else this.saveDistance(this.getValueByIndex(field));
  }

  saveLockedCoords(): void {
    const { trivec, shown } = this;
    for (const field of shown) if (this.isLocked[field]) this.saveCoordinate(field);
    // In a flat view the height is no choice of anybody's, so it isn't remembered.
    if (trivec.isZLocked && trivec.currentView?.view.is3d()) this.saveCoordinate(ItemField.Z_Item);
  }

  /** Takes a value of before into a field, and locks it. */
  getSavedValue(field: ItemField, next: boolean): void {
    const { trivec } = this;
    const isAngle = field === ItemField.ANGLE_Item;
    const saved = (isAngle ? this.savedAngles : this.savedDistances).recall(next);
    // With nothing remembered, the field keeps its value and its lock.
    if (saved === undefined) return;
    if (!isAngle) this.lastDistance = saved;
    // Keeps to the present side: a field at -2 that recalls 5 becomes -5.
    this.setValueByIndex(field, this.getValueByIndex(field) < 0 ? -saved : saved);
    if (field === ItemField.DIST_Item) this.distanceLock(true, false);
    else if (isAngle) {
      this.lockToAngle();
      // Needed when the angle was locked before, as `angleLock` then reports nothing.
      trivec.onFieldValueChange(field);
    } else {
      if (field !== ItemField.Z_Item) this.locked |= field === ItemField.X_Item ? LockedStates.X_BM : LockedStates.Y_BM;
      this.isLocked[field] = true;
      trivec.onFieldValueChange(field);
    }
  }

  /** Locks the direction that the angle says. */
  lockToAngle(): void {
    const { trivec } = this;
    // Forgets the axes first, or `angleLock` would prefer them: 30° typed while the point is on
    // the x axis would be locked as 0°. The vector is turned before locking because it is what the
    // lock holds.
    this.locked &= ~LockedStates.XY_BM;
    trivec.indexed = LockedStates.NONE_LOCKED;
    trivec.updateVector(this.angle);
    this.angleLock();
  }
}
