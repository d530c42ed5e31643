/*
 * Connects button events and motion to a Trivec that the caller passes in. A data press meets
 * onPreButtonEvent first, which marks it as under way and sees to the view and rotation;
 * onPostButtonEvent then makes its point the next origin and takes the mark away. processMotion
 * refreshes the input fields, and sendDataPoint makes a press and release out of a bare point.
 */
import { InputSource, QoButton, QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Trivec } from "./Trivec.ts";
import { CompassMode, CurrentState, ItemField, KeyinStatus, TrivecFlags } from "./TrivecState.ts";

/** Called before the tools get a button. Returns whether it was only for the aid. */
export function onPreButtonEvent(trivec: Trivec, event: QoButtonEvent): boolean {
  if (event.button === QoButton.Reset && !event.isDown && !event.isDragging) {
    // A tentative point takes the reset for itself: it is cleared, and `true` tells the caller
    // that the tools needn't see the event.
    if (ToolServices.tentativePoint.isActive && trivec.isActive) {
      trivec.clearTentative();
      trivec.refreshDecorationsAndDynamics();
      return true;
    }
    if (trivec.isEnabled) trivec.onEventCommon();
    return false;
  }
  if (event.button !== QoButton.Data || !event.isDown || !trivec.isEnabled) return false;
  trivec.onEventCommon();
  trivec.flags.inDataPoint = true;
  if (trivec.currentState >= CurrentState.Inactive) {
    // The first press binds the view; a view that is already set stays.
    trivec.currentView ??= event.viewport;
    if (trivec.flags.rotationNeedsUpdate) trivec.updateRotation();
  }
  return false;
}

/** The point that people have placed is the next origin, unless the tool knows a better one. */
export function onPostButtonEvent(trivec: Trivec, event: QoButtonEvent): void {
  const { flags, published } = trivec;
  if (event.button !== QoButton.Data || !event.isDown || !trivec.isEnabled) {
    trivec._lastSnapDetail = undefined;
    return;
  }
  trivec.onEventCommon();
  // The flag holds for one press: it is used up here, and the origin stays where it was.
  if (flags.ignoreDataButton) flags.ignoreDataButton = false;
  else if (!flags.fixedOrg && trivec.currentState >= CurrentState.Inactive) {
    const always = TrivecFlags.AlwaysSetOrigin & ~TrivecFlags.SetOrigin;
    // An origin from the tool survives only if SetOrigin is published and, unless the aid is
    // context sensitive, one of the other AlwaysSetOrigin bits as well.
    const isOverridden = !trivec.contextSensitive && (published.flags & always) === 0;
    if (isOverridden || (published.flags & TrivecFlags.SetOrigin) === 0) {
      published.flags |= TrivecFlags.SetOrigin;
      published.origin.setFromPoint3d(event.point);
    }
    trivec.saveLockedCoords();
    trivec.processHints();
    if (flags.rotationNeedsUpdate) trivec.updateRotation();
  }
  flags.inDataPoint = false;
  flags.indexLocked = false;
}

/** Shows in the fields where the point is now. */
export function processMotion(trivec: Trivec): void {
  const { flags, newFocus } = trivec;
  // An inactive aid goes on even when nothing is marked as changed.
  if (!flags.dialogNeedsUpdate && trivec.isActive) return;
  const isRectangular = trivec.compassMode === CompassMode.Rectangular;
  if (trivec.isActive && trivec.smartKeyin && isRectangular && !trivec.dontMoveFocus && trivec.hasInputFocus)
    if (!trivec.getFieldLock(newFocus) && trivec.getFocusItem() !== newFocus) trivec.setFocusItem(newFocus);
  const order = [ItemField.X_Item, ItemField.Y_Item, ItemField.Z_Item, ItemField.ANGLE_Item, ItemField.DIST_Item];
  // Only dynamic fields follow the pointer, so the others keep their values.
  for (const field of order) if (trivec.getKeyinStatus(field) === KeyinStatus.Dynamic) trivec.onFieldValueChange(field);
  flags.dialogNeedsUpdate = false;
}

/** Places a point as if people had clicked there. */
export async function sendDataPoint(point: Point3d, viewport: ScreenViewport): Promise<void> {
  const viewPoint = viewport.worldToView(point);
  const props = { point, rawPoint: point, viewPoint, viewport, inputSource: InputSource.Mouse };
  for (const isDown of [true, false])
    await ToolServices.toolAdmin.sendButtonEvent(new QoButtonEvent({ ...props, isDown }));
}
