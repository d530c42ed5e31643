/*
 * Switches display settings on or off through tools that each override `toggle`. It gets the
 * viewport and `enable`, which is true, false, or undefined to flip the present value. Some
 * settings belong to the viewport, its view or its display style, while those for drawings are
 * statics of `DrawingViewState` and so hold for the whole app. Where a change needs more than an
 * assignment, the tool also invalidates the scene, loads the view again or restarts the default
 * tool.
 */
import { ClipStyle } from "#common/display/ClipStyle.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { ViewportToggleTool } from "#features/developer/keyin/ViewportToggleTool.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** Whether people may turn a 3D view. */
export class Toggle3dManipulationsTool extends ViewportToggleTool {
  static override readonly toolId = "Toggle3dManipulations";

  protected override async toggle({ view }: ScreenViewport, enable?: boolean): Promise<void> {
    const isAllowed = view.allow3dManipulations();
    // An undefined `enable` never equals a boolean, so it gets past this check and flips. A given
    // one that gets past differs from the present value, so the negation below is right for both.
    if (!view.is3d() || enable === isAllowed) return;
    (view as CameraViewState).setAllow3dManipulations(!isAllowed);
    // The tools for views go by it from their start.
    VarnixApp.toolAdmin.startDefaultTool().catch(UnexpectedErrors.handle);
  }
}

export class ToggleViewAttachmentBoundariesTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleViewAttachmentBoundaries";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    // `??` flips for undefined alone; with `||`, "off" would flip too.
    viewport.wantViewAttachmentBoundaries = enable ?? !viewport.wantViewAttachmentBoundaries;
  }
}

export class ToggleViewAttachmentClipShapesTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleViewAttachmentClipShapes";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    viewport.wantViewAttachmentClipShapes = enable ?? !viewport.wantViewAttachmentClipShapes;
  }
}

/** On hides what drawings show themselves, off shows it. */
export class ToggleDrawingGraphicsTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleDrawingGraphics";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    DrawingViewState.hideDrawingGraphics = enable ?? !DrawingViewState.hideDrawingGraphics;
    viewport.invalidateScene();
  }
}

/** Shows behind section drawings what they are sections of. */
export class ToggleSectionDrawingSpatialViewTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleSectionDrawingSpatialView";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    const isShown = DrawingViewState.alwaysDisplaySpatialView;
    if (enable === isShown) return;
    // Set before the view changes below, so that the new value is in place by then. A drawing in
    // view is sent to the model it already shows; for other views just the flag changes.
    DrawingViewState.alwaysDisplaySpatialView = !isShown;
    const { view } = viewport;
    if (view instanceof DrawingViewState) await viewport.changeViewedModel2d(view.baseModelId);
  }
}

/** Closes bodies where a clip cuts them. */
export class ToggleSectionCutTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleSectionCut";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    const { settings } = viewport.displayStyle;
    const { clipStyle } = settings;
    const produceCutGeometry = enable ?? !clipStyle.produceCutGeometry;
    // Nothing to do, so the scene isn't built again for no reason.
    if (produceCutGeometry === clipStyle.produceCutGeometry) return;
    // Replaces the style as a whole. The new value comes after the spread, so it wins over the old
    // one while the other properties stay.
    settings.clipStyle = ClipStyle.fromJSON({ ...clipStyle.toJSON(), produceCutGeometry });
    viewport.invalidateScene();
  }
}
