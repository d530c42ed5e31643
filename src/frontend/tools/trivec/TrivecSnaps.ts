/*
 * Remembers one snapped place as a reference for later points, and fits snaps on curves to the
 * current lock. `update` relies on being called both with and without a snap, because
 * `last.deselect` carries the progress of a visit from call to call. `moveToLocked` doesn't use
 * that memory and reads only the state of `trivec`.
 */
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { getSnapRotation } from "./rotations.ts";
import type { Trivec } from "./Trivec.ts";
import { CompassMode, type LastSnapDetail, LockedStates } from "./TrivecState.ts";

/** What the aid makes of places that people snap to. */
export class TrivecSnaps {
  /** Later points can line up with it. */
  last: LastSnapDetail | undefined;
  private readonly trivec: Trivec;

  constructor(trivec: Trivec) {
    this.trivec = trivec;
  }

  /** Remembers what people have snapped to, for later points to line up with; a second visit takes it back. */
  update(viewport: ScreenViewport, fromSnap: boolean): void {
    const { trivec, last } = this;
    if (!trivec.snapIndexing || !trivec.axisIndexing || trivec.flags.indexLocked || trivec.locked) {
      this.last = undefined;
      return;
    }
    // `deselect` is undefined while the cursor is still at a new place, `false` once it has left,
    // and `true` on a second visit; leaving after that forgets the place.
    if (!fromSnap) {
      if (last?.deselect) this.last = undefined;
      else if (last) last.deselect = false;
      return;
    }
    const snap = TentativeOrFerrix.getCurrentSnap();
    if (!snap || snap.snapPoint.isAlmostEqual(trivec.origin)) return;
    if (last && last.sourceId === snap.sourceId && last.point.isAlmostEqual(snap.snapPoint)) {
      // Repeated calls during the first visit find undefined here, so resting on a place doesn't
      // take it back.
      if (last.deselect === false) last.deselect = true;
      return;
    }
    const { tentativePoint } = ToolServices;
    const isTentative = tentativePoint.isActive && tentativePoint.isSnapped;
    // A place from a tentative point gives way only to another tentative one, not to a passing
    // snap.
    if (last?.isTentative && !isTentative) return;
    const matrix = getSnapRotation(snap, viewport);
    if (!matrix) return;
    this.last = { point: snap.snapPoint.clone(), matrix, sourceId: snap.sourceId, isTentative };
  }

  /** Moves a snap along its curve to where that meets what is locked. */
  moveToLocked(snap: SnapDetail): void {
    const { trivec } = this;
    const { locked, origin, planePt, axes, delta } = trivec;
    if (!trivec.isActive || !locked || snap.snapMode !== SnapMode.Nearest || !snap.primitive) return;
    const isRectangular = trivec.compassMode === CompassMode.Rectangular;
    // Compares whole values, so a combination such as X_BM with DIST_BM (1 + 8 = 9) matches no
    // branch and the snap stays. With X_BM alone and `delta.x` 2, the line runs along y, 2 from
    // `planePt`.
    if (locked === LockedStates.VEC_BM) trivec.intersectLine(snap, origin, trivec.vector);
    else if (locked === LockedStates.X_BM)
      trivec.intersectLine(snap, isRectangular ? planePt.plusScaled(axes.x, delta.x) : origin, axes.y);
    else if (locked === LockedStates.Y_BM)
      trivec.intersectLine(snap, isRectangular ? planePt.plusScaled(axes.y, delta.y) : origin, axes.x);
    else if (locked === LockedStates.DIST_BM) trivec.intersectCircle(snap, origin, axes.z, Math.abs(trivec._distance));
  }
}
