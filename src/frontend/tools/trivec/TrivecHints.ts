/*
 * Turns the requests that tools leave in `published` into changes of the aid. `process` applies
 * them in a fixed order, origin, mode, rotation and then locked values, because the later ones are
 * measured from the earlier, and empties the record afterwards. A rotation from a snap can wait
 * there until `onActivate`, while `onEvent` picks out the requests for the compass itself and
 * leaves the rest.
 */
import { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
import { getSnapRotation } from "./rotations.ts";
import type { Trivec } from "./Trivec.ts";
import type { TrivecFields } from "./TrivecFields.ts";
import {
  CompassMode,
  ContextMode,
  CurrentState,
  ItemField,
  RotationMode,
  TrivecData,
  TrivecFlags,
} from "./TrivecState.ts";

/** Does what tools ask of the aid. They write it into `published`. */
export class TrivecHints {
  /**
   * A value counts only while its bit in `flags` is set. Requests add up until they are processed,
   * so the last value written wins.
   */
  readonly published = new TrivecData();
  private readonly trivec: Trivec;
  private readonly fields: TrivecFields;

  constructor(trivec: Trivec, fields: TrivecFields) {
    this.trivec = trivec;
    this.fields = fields;
  }

  /**
   * With several bits, one of them is enough.
   */
  private wants(flag: TrivecFlags): boolean {
    return (this.published.flags & flag) !== 0;
  }

  /** Does what tools have asked for since the last time. */
  process(): void {
    const { published, trivec } = this;
    // A copy, as it is still needed after `published` has been emptied.
    const { flags } = published;
    if (flags === 0 || !trivec.isEnabled) return;
    // Switching off outweighs everything else that was asked for, which is dropped.
    if (flags & TrivecFlags.Disable) {
      published.zero();
      trivec.currentView?.invalidateDecorations();
      trivec.currentState = CurrentState.Deactivated;
      return;
    }
    this.apply();
    published.zero();
    // Without a compass yet, the rotation waits for one.
    if (flags & TrivecFlags.SmartRotation && trivec.isInactive) published.flags = TrivecFlags.SmartRotation;
    if (trivec.isEnabled || flags & TrivecFlags.SetFocus) trivec.grabInputFocus();
  }

  private apply(): void {
    const { published, trivec } = this;
    if (this.wants(TrivecFlags.SetOrigin)) {
      // Old locks were measured from the old origin. Freeing them later would undo the locks set
      // further down.
      trivec.unlockAllFields();
      trivec.origin.setFromPoint3d(published.origin);
      trivec.planePt.setFromPoint3d(published.origin);
      trivec.flags.haveValidOrigin = true;
    }
    if (this.wants(TrivecFlags.SetModePolar)) trivec.setCompassMode(CompassMode.Polar);
    // Hints from two senders can leave both modes set; rectangular then wins, being applied last.
    if (this.wants(TrivecFlags.SetModeRectangular)) trivec.setCompassMode(CompassMode.Rectangular);
    this.applyRotation();
    const offsets = [
      [TrivecFlags.Lock_X, ItemField.X_Item, published.delta.x],
      [TrivecFlags.Lock_Y, ItemField.Y_Item, published.delta.y],
      [TrivecFlags.Lock_Z, ItemField.Z_Item, published.delta.z],
      [TrivecFlags.SetDistance, ItemField.DIST_Item, published.distance],
    ] as const;
    for (const [flag, field, value] of offsets)
      if (this.wants(flag)) {
        // The value comes first, so that the field is locked at what the tool asked for and not at
        // the cursor.
        trivec.setValueByIndex(field, value);
        trivec._lockFieldInternal(field);
      }
    // Needs the final axes, since `lockToAngle` turns the vector along them. It also clears the X
    // and Y bits, so an angle replaces locked offsets.
    if (this.wants(TrivecFlags.SetAngle)) {
      this.fields.angle = published.angle;
      this.fields.lockToAngle();
    }
    trivec.flags.dialogNeedsUpdate = true;
    trivec.currentView?.invalidateDecorations();
  }

  /**
   * Only the first request that matches is followed: the coordinate system, a matrix, an x axis,
   * then a snap.
   */
  private applyRotation(): void {
    const { published, trivec } = this;
    if (this.wants(TrivecFlags.OrientACS)) {
      trivec.setRotationMode(RotationMode.ACS);
      trivec.flags.baseRotation = RotationMode.ACS;
      trivec.updateRotation(true);
    } else if (this.wants(TrivecFlags.SetRMatrix | TrivecFlags.Set3dMatrix))
      trivec.setContextRotation(published.rMatrix, false, true);
    else if (this.wants(TrivecFlags.SetXAxis)) this.rotateToXAxis();
    else if (this.wants(TrivecFlags.SmartRotation) && trivec.isActive) this.rotateToSnap();
  }

  private rotateToXAxis(): void {
    const { currentView, axes } = this.trivec;
    // Works on a copy: a vector of length 0 can't be normalized, and the axes then stay as they
    // were.
    const turned = axes.clone();
    if (!currentView || !this.published.vector.normalize(turned.x)) return;
    this.trivec.getBestViewedRotationFromXVector(turned, currentView);
    this.trivec.setContextRotation(turned.toMatrix3d(), false, true);
  }

  /** Takes the axes from what the cursor has snapped to. */
  private rotateToSnap(): void {
    const { trivec } = this;
    const snap = TentativeOrFerrix.getCurrentSnap();
    const rotation = snap && getSnapRotation(snap, trivec.currentView);
    // Without a snap that gives a rotation, the axes stay.
    if (!rotation) return;
    trivec.setContextRotation(rotation, true, false);
    trivec.changeBaseRotationMode(RotationMode.Context);
  }

  /** Called when the compass is shown: does what has waited for it. */
  onActivate(): void {
    if (this.wants(TrivecFlags.SmartRotation)) this.rotateToSnap();
  }

  /** Called with each event of a tool: does what can't wait. */
  onEvent(): void {
    const { published, trivec } = this;
    const { flags } = trivec;
    if (this.wants(TrivecFlags.RedrawCompass)) {
      // While this is set, points aren't drawn to axes or rounded.
      flags.indexLocked = true;
      flags.redrawCompass = true;
      // Clears its own bit only; the others still wait for `process`.
      published.flags &= ~TrivecFlags.RedrawCompass;
    }
    if (this.wants(TrivecFlags.UpdateRotation)) {
      // Set before the update, which is to work from the new mode.
      flags.contextRotMode = ContextMode.XAxis;
      trivec.setRotationMode(RotationMode.Context);
      trivec.updateRotation();
      flags.indexLocked = true;
      published.flags &= ~TrivecFlags.UpdateRotation;
    }
  }
}
