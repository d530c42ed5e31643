import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { turnView } from "#frontend/tools/input/turnView.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { createNewACS, getACSCode, getNamedACS } from "./namedCoordSystems.ts";
import { ThreeAxes } from "./ThreeAxes.ts";
import type { Trivec } from "./Trivec.ts";
import { CompassMode, ContextMode, ItemField, KeyinStatus, LockedStates, RotationMode } from "./TrivecState.ts";

/** What keys and buttons do with the precision aid. While it isn't enabled, nothing. */
export const TrivecShortcuts = {
  getACSCode,
  getNamedACS,
  createNewACS,

  // Fields

  /** Called when somebody begins to type into a field. */
  itemFieldNewInput(field: ItemField): void {
    ToolServices.trivec.setKeyinStatus(field, KeyinStatus.Partial);
  },

  /** Called when a field has its value, or is left without. */
  itemFieldCompletedInput(field: ItemField): void {
    ToolServices.trivec.setKeyinStatus(field, KeyinStatus.Dynamic);
  },

  /** Takes the text of a field. Without a compass, the next field gets the keyboard. */
  async itemFieldAcceptInput(field: ItemField, text: string | number): Promise<void> {
    const { trivec } = ToolServices;
    if (!acceptInput(trivec, field, text) || trivec.isActive) return;
    trivec.setFocusItem(getNextField(trivec, field));
  },

  /** Like `itemFieldAcceptInput`, and goes on to the next field or to the one before. */
  async itemFieldNavigate(field: ItemField, text: string | number, forward: boolean): Promise<void> {
    const { trivec } = ToolServices;
    // A field that nobody has typed into follows the cursor on.
    if (trivec.getKeyinStatus(field) === KeyinStatus.Partial && !acceptInput(trivec, field, text)) return;
    let next = getNextField(trivec, field);
    if (!forward) while (getNextField(trivec, next) !== field) next = getNextField(trivec, next);
    trivec.dontMoveFocus = true;
    trivec.setFocusItem(next);
  },

  /** Updates the locks after the user interface has locked or freed a field. */
  itemFieldLockToggle(field: ItemField): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    if (trivec.getFieldLock(field)) {
      if (field === ItemField.DIST_Item) trivec.distanceLock(true, false);
      else if (field === ItemField.ANGLE_Item) trivec.angleLock();
      else {
        trivec.clearTentative();
        trivec.locked |= getOffsetBit(field);
      }
      return;
    }
    trivec._unlockFieldInternal(field);
    trivec.dontMoveFocus = false;
    trivec.clearTentative();
  },

  requestInputFocus(): void {
    ToolServices.trivec.requestInputFocus();
  },

  // Locks

  lockX(): void {
    lockOffset(ItemField.X_Item);
  },

  lockY(): void {
    lockOffset(ItemField.Y_Item);
  },

  lockZ(): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled || !trivec.currentView?.view.is3d()) return;
    const wasSnapped = trivec.clearTentative();
    if (trivec.isZLocked) {
      trivec.setFieldLock(ItemField.Z_Item, false);
      trivec.setKeyinStatus(ItemField.Z_Item, KeyinStatus.Dynamic);
    } else {
      if (!wasSnapped && trivec.autoFocusFields) {
        trivec.setFocusItem(ItemField.Z_Item);
        trivec.dontMoveFocus = true;
      }
      trivec._lockFieldInternal(ItemField.Z_Item);
    }
    trivec.requestInputFocus();
  },

  lockAngle(): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    trivec.doLockAngle(trivec.clearTentative());
    trivec.requestInputFocus();
  },

  lockDistance(): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    const wasSnapped = trivec.clearTentative();
    if (!switchMode(trivec, CompassMode.Polar)) return;
    if (trivec.getFieldLock(ItemField.DIST_Item)) {
      trivec._unlockFieldInternal(ItemField.DIST_Item);
      trivec.setKeyinStatus(ItemField.DIST_Item, KeyinStatus.Dynamic);
    } else {
      if (!wasSnapped && trivec.autoFocusFields) trivec.setFocusItem(ItemField.DIST_Item);
      trivec.distanceLock(true, true);
    }
    trivec.requestInputFocus();
  },

  /** Locks the axis that the point is nearest to, or the direction; frees everything if something is locked. */
  lockSmart(): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    if (trivec.locked) trivec.unlockAllFields();
    else if (trivec.compassMode === CompassMode.Polar) trivec.doLockAngle(trivec.clearTentative());
    else {
      const { x, y } = trivec._rawDelta;
      const field = Math.abs(x) > Math.abs(y) ? ItemField.Y_Item : ItemField.X_Item;
      trivec.setValueByIndex(field, 0);
      trivec._lockFieldInternal(field);
    }
    trivec.requestInputFocus();
  },

  /** Keeps what the point was drawn to by itself, and draws it to nothing else; or frees it again. */
  lockIndex(): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    const { flags, indexed, locked } = trivec;
    if (flags.indexLocked) {
      if (locked) TrivecShortcuts.lockSmart();
      flags.indexLocked = false;
    } else {
      const fields = new Set<ItemField>();
      const isDistanceIndexed = (indexed & LockedStates.DIST_BM) !== 0;
      const [isXIndexed, isYIndexed] = [indexed & LockedStates.X_BM, indexed & LockedStates.Y_BM];
      if (trivec.compassMode === CompassMode.Polar) {
        if (isXIndexed || isYIndexed) fields.add(ItemField.ANGLE_Item);
        if (isDistanceIndexed) fields.add(ItemField.DIST_Item);
      } else {
        if (isXIndexed || (isDistanceIndexed && (isYIndexed || !(locked & LockedStates.X_BM))))
          fields.add(ItemField.X_Item);
        if (isYIndexed || (isDistanceIndexed && (isXIndexed || locked & LockedStates.X_BM)))
          fields.add(ItemField.Y_Item);
      }
      for (const field of fields) trivec._lockFieldInternal(field);
      flags.indexLocked = true;
    }
    trivec.requestInputFocus();
  },

  // Modes and rotations

  /** Goes from distances and angles to offsets, or back. A lock to an axis stays. */
  changeCompassMode(): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    let kept = trivec.locked & LockedStates.XY_BM;
    if (trivec.compassMode === CompassMode.Rectangular) {
      if (trivec.delta.x !== 0) kept &= ~LockedStates.X_BM;
      if (trivec.delta.y !== 0) kept &= ~LockedStates.Y_BM;
    }
    for (const field of trivec.shownFields) trivec.setFieldLock(field, false);
    trivec.changeCompassMode();
    trivec.locked = kept;
    if (kept && trivec.compassMode === CompassMode.Rectangular) {
      trivec.delta.x = trivec.delta.y = 0;
      trivec.setFieldLock(kept & LockedStates.X_BM ? ItemField.X_Item : ItemField.Y_Item, true);
    } else if (kept) trivec.setFieldLock(ItemField.ANGLE_Item, true);
    trivec.flags.baseMode = trivec.compassMode;
    trivec.requestInputFocus();
  },

  itemRotationModeChange(rotation: RotationMode): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    const isSide = rotation === RotationMode.Front || rotation === RotationMode.Side;
    const shown = isSide && trivec.currentView?.view.is3d() === false ? RotationMode.Top : rotation;
    trivec.setRotationMode(shown);
    trivec.flags.baseRotation = shown;
    trivec.updateRotation(true);
  },

  setStandardRotation(rotation: RotationMode): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    if (rotation === RotationMode.Context) {
      const axes = trivec.baseAxes.clone();
      trivec.accountForAuxRotationPlane(axes, trivec.flags.auxRotationPlane);
      trivec.setContextRotation(axes.toMatrix3d(), false, true);
    } else TrivecShortcuts.itemRotationModeChange(rotation);
    trivec.requestInputFocus();
  },

  /** Turns the view to look straight at the plane of the compass. */
  alignView(): void {
    const { trivec } = ToolServices;
    const { currentView: viewport } = trivec;
    if (!trivec.isEnabled || !viewport) return;
    const rotation = trivec.getRotation();
    if (rotation.isExactEqual(viewport.rotation)) return;
    turnView(viewport, rotation);
    trivec.requestInputFocus();
  },

  /** Turns the compass a quarter about its x, y or z axis. */
  rotate90(axis: 0 | 1 | 2): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    trivec.unlockAllFields();
    trivec.indexed = LockedStates.NONE_LOCKED;
    const { x, y, z } = trivec.axes;
    const turned = new ThreeAxes();
    if (axis === 0) {
      turned.x.setFromPoint3d(x);
      turned.z.setFromPoint3d(y);
      turned.z.crossProduct(turned.x, turned.y);
    } else if (axis === 1) {
      turned.x.setFromPoint3d(z);
      turned.y.setFromPoint3d(y);
      turned.x.crossProduct(turned.y, turned.z);
    } else {
      turned.x.setFromPoint3d(y);
      turned.z.setFromPoint3d(z);
      turned.z.crossProduct(turned.x, turned.y);
    }
    trivec.setContextRotation(turned.toMatrix3d(), true, true);
    trivec.requestInputFocus();
  },

  /**
   * Turns the x axis towards the present point; with `aboutCurrentZ` in the plane of the compass. Returns `false` when
   * the point is at the origin.
   */
  rotateAxesByPoint(isSnapped: boolean, aboutCurrentZ: boolean): boolean {
    const { trivec } = ToolServices;
    const { currentView: viewport, planePt, axes, flags } = trivec;
    if (!trivec.isEnabled || !viewport) return false;
    const point = trivec.point.clone();
    if (!viewport.view.is3d()) point.z = 0;
    const onPlane = Point3d.createZero();
    if (aboutCurrentZ) trivec.hardConstructionPlane(onPlane, point, planePt, axes.z, viewport, isSnapped);
    else trivec.softConstructionPlane(onPlane, point, planePt, axes.z, viewport, isSnapped);
    const direction = planePt.vectorTo(onPlane);
    if (direction.magnitude() < Geometry.smallAngleRadians || !direction.normalizeInPlace()) return false;
    axes.x.setFromPoint3d(direction);
    trivec.setRotationMode(RotationMode.Context);
    flags.contextRotMode = ContextMode.XAxis;
    flags.lockedRotation = false;
    trivec.updateRotation();
    // The point is on the x axis now.
    trivec.indexed = LockedStates.Y_BM;
    return true;
  },
};

function acceptInput(trivec: Trivec, field: ItemField, text: string | number): boolean {
  if (!trivec.processFieldInput(field, text, true)) return false;
  trivec.setKeyinStatus(field, KeyinStatus.Dynamic);
  if (trivec.getFieldLock(field)) trivec.saveCoordinate(field);
  if (trivec.isActive && trivec.currentView) {
    trivec.fixPoint(trivec.currentView);
    trivec.flags.dialogNeedsUpdate = true;
    trivec.refreshDecorationsAndDynamics();
  }
  return true;
}

function getNextField(trivec: Trivec, field: ItemField): ItemField {
  const [first, second] = trivec.shownFields;
  if (field === first) return second;
  return field === second && trivec.currentView?.view.is3d() ? ItemField.Z_Item : first;
}

function getOffsetBit(field: ItemField): LockedStates {
  if (field === ItemField.X_Item) return LockedStates.X_BM;
  return field === ItemField.Y_Item ? LockedStates.Y_BM : LockedStates.NONE_LOCKED;
}

/** Changes to a mode, in which the point stays where it is. Returns `false` without a view to measure it in. */
function switchMode(trivec: Trivec, mode: CompassMode): boolean {
  if (trivec.compassMode === mode) return true;
  const { currentView } = trivec;
  if (!currentView) return false;
  for (const field of trivec.shownFields) trivec._unlockFieldInternal(field);
  trivec.changeCompassMode();
  trivec.fixPoint(currentView);
  return true;
}

function lockOffset(field: ItemField): void {
  const { trivec } = ToolServices;
  if (!trivec.isEnabled) return;
  trivec.clearTentative();
  if (!switchMode(trivec, CompassMode.Rectangular)) return;
  if (trivec.getFieldLock(field)) {
    trivec._unlockFieldInternal(field);
    trivec.setKeyinStatus(field, KeyinStatus.Dynamic);
  } else {
    trivec.saveCoordinate(field);
    trivec._lockFieldInternal(field);
  }
  trivec.requestInputFocus();
}
