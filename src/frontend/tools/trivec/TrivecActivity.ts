/*
 * Moves the aid between inactive, active and switched off as tools and views come and go. Tools
 * that interrupt another one have the state, axes, origin and modes copied into a SavedState
 * first, and restore writes that copy back when the interrupted tool goes on. The copies and the
 * current values both go through the shared Trivec and its flags, so a change of view has to
 * refresh the copies too.
 */
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Trivec } from "./Trivec.ts";
import type { TrivecHints } from "./TrivecHints.ts";
import type { TrivecPoints } from "./TrivecPoints.ts";
import { CurrentState, ItemField, RotationMode, SavedState, TrivecFlags } from "./TrivecState.ts";

/** When the aid shows its compass and moves points, and what it keeps of a tool that waits for another one. */
export class TrivecActivity {
  state: CurrentState = CurrentState.Inactive;
  readonly savedForViewTool = new SavedState();
  readonly savedForInputCollector = new SavedState();
  private readonly trivec: Trivec;
  private readonly points: TrivecPoints;
  private readonly hints: TrivecHints;

  constructor(trivec: Trivec, points: TrivecPoints, hints: TrivecHints) {
    this.trivec = trivec;
    this.points = points;
    this.hints = hints;
  }

  /** Begins to move points, if there is a view to do so. */
  activate(): void {
    const { trivec } = this;
    if (!trivec.isEnabled) return;
    trivec.onEventCommon();
    const { currentView: viewport, flags } = trivec;
    // A skewed view is refused, and so is a second call while the aid is active, so the points are
    // not started twice.
    if (!trivec.isInactive || !viewport || viewport.view.getAspectRatioSkew() !== 1) return;
    if (viewport.isContextRotationRequired) {
      trivec.setRotationMode(RotationMode.ACS);
      // The base rotation changes as well, because clearContext goes back to it for the next tool.
      flags.baseRotation = RotationMode.ACS;
      flags.auxRotationPlane = RotationMode.Top;
    }
    this.hints.onActivate();
    trivec.checkRotation();
    if (!flags.haveValidOrigin) trivec.setDefaultOrigin(viewport);
    this.points.start();
    this.state = CurrentState.Active;
    flags.dialogNeedsUpdate = true;
    viewport.invalidateDecorations();
  }

  /**
   * Only an active aid changes, so one that a tool has switched off stays off until reactivate.
   */
  deactivate(): void {
    if (this.state !== CurrentState.Active) return;
    this.state = CurrentState.Inactive;
    this.trivec.currentView?.invalidateDecorations();
  }

  /** Switches the aid on again after a tool has switched it off. */
  reactivate(): void {
    if (this.state === CurrentState.Deactivated) this.state = CurrentState.Inactive;
  }

  /** Forgets what the last tool has set up. */
  clearContext(): void {
    const { trivec } = this;
    const { flags } = trivec;
    this.hints.published.zero();
    // Set by hand because TrivecCompass.setRotationMode returns early, without raising this flag,
    // when the mode stays the same.
    flags.rotationNeedsUpdate = true;
    flags.fixedOrg = false;
    trivec.newFocus = ItemField.X_Item;
    trivec.unlockAllFields();
    trivec.setRotationMode(flags.baseRotation);
    trivec.setCompassMode(flags.baseMode);
  }

  save(buffer: SavedState): void {
    const { trivec } = this;
    buffer.state = this.state;
    buffer.mode = trivec.compassMode;
    buffer.rotationMode = trivec.rotationMode;
    buffer.axes.setFrom(trivec.axes);
    buffer.origin.setFromPoint3d(trivec.origin);
    buffer.auxRotationPlane = trivec.flags.auxRotationPlane;
    buffer.contextRotMode = trivec.flags.contextRotMode;
    buffer.fixedOrg = trivec.flags.fixedOrg;
    buffer.ignoreDataButton = true;
    // With no bits set, restore brings back everything. Bits to leave something out must be set
    // after saving, or they are lost here.
    buffer.ignoreFlags = 0;
  }

  restore(buffer: SavedState): void {
    const { trivec } = this;
    const { flags } = trivec;
    // A set bit keeps the current value: with only SetOrigin set, the state and the rotation come
    // back but the compass stays where it is.
    const isWanted = (flag: TrivecFlags) => (buffer.ignoreFlags & flag) === 0;
    if (isWanted(TrivecFlags.Disable)) this.state = buffer.state;
    if (isWanted(TrivecFlags.SetOrigin)) {
      trivec.origin.setFromPoint3d(buffer.origin);
      trivec.planePt.setFromPoint3d(buffer.origin);
    }
    if (isWanted(TrivecFlags.SetRMatrix)) {
      trivec.axes.setFrom(buffer.axes);
      trivec.setRotationMode(buffer.rotationMode);
      flags.auxRotationPlane = buffer.auxRotationPlane;
      flags.contextRotMode = buffer.contextRotMode;
    }
    flags.fixedOrg = buffer.fixedOrg;
    trivec.setCompassMode(buffer.mode);
    // In Context mode the restored x axis is kept. In the other modes the compass takes its axes
    // anew, so it follows a view that was turned meanwhile.
    trivec.updateRotation();
    if (buffer.ignoreDataButton) flags.ignoreDataButton = flags.inDataPoint;
    trivec.currentView?.invalidateDecorations();
  }

  // Other tools

  onPrimitiveToolInstall(isSameTool: boolean): void {
    const { trivec } = this;
    if (!trivec.isEnabled) return;
    this.reactivate();
    this.deactivate();
    trivec._lastSnapDetail = undefined;
    // Makes the next activation place the compass afresh instead of at the last tool's origin.
    trivec.flags.haveValidOrigin = false;
    if (isSameTool) this.hints.published.zero();
    else this.clearContext();
  }

  onInputCollectorInstall(): void {
    this.suspend(this.savedForInputCollector, ToolServices.toolAdmin.inputCollector !== undefined);
  }

  onViewToolInstall(): void {
    this.suspend(this.savedForViewTool, ToolServices.toolAdmin.viewTool !== undefined);
  }

  /**
   * Saves only if no tool of the same kind is already running. A second one would otherwise
   * overwrite the waiting tool's state with the Inactive set below.
   */
  private suspend(buffer: SavedState, isSaved: boolean): void {
    if (!this.trivec.isEnabled) return;
    this.trivec.onEventCommon();
    if (!isSaved) this.save(buffer);
    this.state = CurrentState.Inactive;
  }

  resume(buffer: SavedState): void {
    if (this.trivec.isEnabled) this.restore(buffer);
  }

  onSelectedViewportChanged(previous: ScreenViewport | undefined, current: ScreenViewport | undefined): void {
    const { trivec } = this;
    if (trivec.currentView === previous) trivec.currentView = current;
    // A disposed previous view counts as different, which leads to the full reset.
    const isSameKind =
      previous &&
      current &&
      !previous.isDisposed &&
      previous.view.classFullName === current.view.classFullName &&
      previous.varnix === current.varnix;
    if (isSameKind) return;
    const { flags } = trivec;
    trivec._acsPickId = undefined;
    trivec.currentView = undefined;
    flags.redrawCompass = flags.haveValidOrigin = flags.indexLocked = flags.bearingFixToPlane2D = false;
    flags.baseRotation = RotationMode.View;
    flags.auxRotationPlane = RotationMode.Top;
    trivec.setRotationMode(RotationMode.View);
    flags.rotationNeedsUpdate = true;
    trivec.updateRotation();
    // Both copies are overwritten, so that a tool resumed later does not bring back the rotation
    // and origin saved for the former view.
    this.save(this.savedForViewTool);
    this.save(this.savedForInputCollector);
  }
}
