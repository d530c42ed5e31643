/*
 * Copies the settings of tools, snaps, locating, cursor and dynamics when it is constructed, and
 * ends dynamics for the tool that takes over. `stop` writes the copies back into the live objects,
 * which keep their identity.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { ToolServices } from "./input/ToolServices.ts";

/** What a tool had set up when another one took the input, to put it back afterwards. */
export class SuspendedToolState {
  /**
   * While this is set, `stop` restores nothing.
   */
  isShuttingDown = false;
  private readonly toolState;
  private readonly ferrixState;
  private readonly locateOptions;
  private readonly viewCursor: string;
  private readonly inDynamics: boolean;

  constructor() {
    const { toolAdmin, ferrix, locateManager } = ToolServices;
    const { viewManager } = AppServices;
    // Takes back the sign for an incompatible view first, so that it isn't saved below as the
    // cursor to return to.
    toolAdmin.setIncompatibleViewportCursor(true);
    this.toolState = toolAdmin.toolState.clone();
    this.ferrixState = ferrix.toolState.clone();
    this.locateOptions = locateManager.options.clone();
    this.viewCursor = viewManager.cursor;
    this.inDynamics = viewManager.inDynamicsMode;
    if (this.inDynamics) viewManager.endDynamicsMode();
  }

  stop(): void {
    if (this.isShuttingDown) return;
    const { toolAdmin, ferrix, locateManager } = ToolServices;
    const { viewManager } = AppServices;
    toolAdmin.setIncompatibleViewportCursor(true);
    toolAdmin.toolState.setFrom(this.toolState);
    ferrix.toolState.setFrom(this.ferrixState);
    locateManager.options.setFrom(this.locateOptions);
    if (this.inDynamics) viewManager.beginDynamicsMode();
    else viewManager.endDynamicsMode();
    viewManager.setViewCursor(this.viewCursor);
  }
}
