/*
 * Keeps the chosen snap modes and tells listeners when they change.
 */
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Ferrix } from "#frontend/tools/locate/Ferrix.ts";

/** Snaps to the kinds of points that people have chosen. */
export class PageFerrix extends Ferrix {
  readonly onSnapModesChanged = new QoEvent();
  private modes: readonly SnapMode[] = [SnapMode.NearestKeypoint, SnapMode.Center, SnapMode.Intersection];

  override getActiveSnapModes(): SnapMode[] {
    // A copy, so that callers can't change the stored choice.
    return [...this.modes];
  }

  get snapModes(): readonly SnapMode[] {
    return this.modes;
  }

  toggleSnapMode(mode: SnapMode): void {
    // A new array is made each time, because the snap menu notices changes by identity. Toggling
    // Center twice takes it out and then adds it at the end, after Intersection.
    this.modes = this.modes.includes(mode) ? this.modes.filter((other) => other !== mode) : [...this.modes, mode];
    this.onSnapModesChanged.raiseEvent();
  }
}
