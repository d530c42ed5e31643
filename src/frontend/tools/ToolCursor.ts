/*
 * Decides what the cursor shows in a view: the cursor a decoration asks for, the one a tool has
 * set, or "not-allowed" where the active tool can't work. The locate flag lives in the tool
 * admin's tool state, while the values put aside during an incompatible spell are kept here.
 * Drawing reads both that flag and the current decoration, so a decoration under the cursor hides
 * the locate circle without changing the flag.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { drawLocateCursor } from "./drawLocateCursor.ts";
import type { DecorateContext } from "./input/DecorateContext.ts";
import type { InteractiveDecoration } from "./input/InteractiveDecoration.ts";
import { InputSource, QoButtonEvent } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

/** How the cursor looks, and the decoration that it is over, which answers in place of the tools. */
export class ToolCursor {
  private readonly toolAdmin: ToolAdmin;
  private decoration: InteractiveDecoration | undefined;
  private decorationViewport: ScreenViewport | undefined;
  /** What the active tool has set, while the cursor is over a view where that can't work. */
  private savedCursor: string | undefined;
  private savedLocateCircle = false;

  constructor(toolAdmin: ToolAdmin) {
    this.toolAdmin = toolAdmin;
  }

  onViewClose(viewport: ScreenViewport): void {
    if (this.decorationViewport === viewport) this.decoration = this.decorationViewport = undefined;
  }

  /**
   * The old decoration is left before the new one is entered, and the same decoration again does
   * nothing, so moving within it doesn't repeat the enter call. Without a decoration, the viewport
   * goes back to the view manager's cursor.
   */
  setDecoration(viewport: ScreenViewport, decoration?: InteractiveDecoration, event?: QoButtonEvent): void {
    if (decoration === this.decoration) return;
    this.decoration?.onMouseLeave?.();
    this.decoration = decoration;
    this.decorationViewport = decoration && viewport;
    if (decoration && event) decoration.onMouseEnter?.(event);
    viewport.setCursor(decoration ? (decoration.decorationCursor ?? "pointer") : AppServices.viewManager.cursor);
    viewport.invalidateDecorations();
  }

  setCursor(cursor?: string): void {
    // A defined saved cursor means that "not-allowed" is showing, so a new cursor is only stored
    // for later. No cursor is stored as "default", since `undefined` would read as nothing saved
    // and the restore would return early.
    if (this.savedCursor === undefined) AppServices.viewManager.setViewCursor(cursor);
    else this.savedCursor = cursor ?? "default";
  }

  setLocateCircleOn(isOn: boolean): void {
    const { toolState, cursorView } = this.toolAdmin;
    if (isOn === toolState.locateCircleOn) return;
    toolState.locateCircleOn = isOn;
    cursorView?.invalidateDecorations();
  }

  get isLocateCircleOn(): boolean {
    const { toolState, currentInputState } = this.toolAdmin;
    if (!toolState.locateCircleOn || this.decoration) return false;
    const { inputSource } = currentInputState;
    // Touch input counts only while there is a touch cursor; other sources show no circle.
    if (inputSource === InputSource.Mouse) return true;
    return inputSource === InputSource.Touch && ToolServices.ferrix.touchCursor !== undefined;
  }

  /** Shows that the active tool can't work in the view under the cursor, or takes that back. */
  setIncompatible(restore: boolean): void {
    const { toolState } = this.toolAdmin;
    const { viewManager } = AppServices;
    if (restore) {
      if (this.savedCursor === undefined) return;
      const cursor = this.savedCursor;
      this.savedCursor = undefined;
      toolState.locateCircleOn = this.savedLocateCircle;
      viewManager.setViewCursor(cursor);
      return;
    }
    // A second call must not save again: it would store "not-allowed" and `false` over what the
    // tool had set.
    if (this.savedCursor !== undefined) return;
    this.savedLocateCircle = toolState.locateCircleOn;
    this.savedCursor = viewManager.cursor;
    toolState.locateCircleOn = false;
    viewManager.setViewCursor("not-allowed");
  }

  /** Draws the circle in which elements are found. */
  decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (viewport !== this.toolAdmin.cursorView || !this.isLocateCircleOn) return;
    const event = new QoButtonEvent();
    this.toolAdmin.fillEventFromCursorLocation(event);
    // The aperture is kept in inches, so its size in pixels is worked out for each viewport.
    const aperture = viewport.pixelsFromInches(ToolServices.locateManager.apertureInches);
    drawLocateCursor(context, event.viewPoint, aperture);
  }
}
