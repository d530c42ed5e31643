import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Id64, type Id64Arg } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { turnView } from "#frontend/tools/input/turnView.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import { getStandardRotation } from "#frontend/tools/trivec/rotations.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { StandardViewId } from "#frontend/view/StandardView.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { fitViewWithGlobeAnimation } from "./fitView.ts";

/** A view tool that changes the view once and ends. Without a viewport it takes the selected one. */
abstract class ImmediateViewTool extends ViewTool {
  constructor(viewport?: ScreenViewport) {
    super(viewport ?? AppServices.viewManager.selectedView);
  }

  protected abstract change(viewport: ScreenViewport): void;

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    try {
      if (this.viewport) this.change(this.viewport);
    } finally {
      await this.exitTool();
    }
  }
}

/** Shows all that there is. */
export class FitViewTool extends ImmediateViewTool {
  static override toolId = "View.Fit";
  static override iconSpec = "icon-fit-to-view";

  protected override change(viewport: ScreenViewport): void {
    fitViewWithGlobeAnimation(viewport, true);
  }
}

/** Goes to some elements, however far away they are: those that are selected unless others are given. */
export class ZoomToSelectedTool extends ImmediateViewTool {
  static override toolId = "View.ZoomToSelected";
  static override iconSpec = "icon-zoom";
  private readonly elementIds: Id64Arg | undefined;

  constructor(viewport?: ScreenViewport, elementIds?: Id64Arg) {
    super(viewport);
    this.elementIds = elementIds;
  }

  protected override change(viewport: ScreenViewport): void {
    zoomTo(viewport, this.elementIds).catch(UnexpectedErrors.handle);
  }
}

async function zoomTo(viewport: ScreenViewport, elementIds?: Id64Arg): Promise<void> {
  const { view } = viewport;
  const { selectionSet, hilited, models } = viewport.varnix;
  const ids = elementIds ?? selectionSet.elements;
  // Around small things, such as valves, people also see what they belong to.
  const options = { animateFrustumChange: true, minimumDimension: 1.5 };
  if (Id64.sizeOf(ids) > 0) await viewport.zoomToElements(ids, options);
  else if (!hilited.subcategories.isEmpty) fitViewWithGlobeAnimation(viewport, true);
  else {
    // In a drawing, other models would be somewhere else.
    const shown = hilited.models.toId64Array().filter((id) => view.is3d() || view.viewsModel(id));
    // Models of definitions or documents are nowhere, and so are empty ones.
    const ranges = (await models.queryExtents(shown)).map(({ extents }) => Range3d.fromJSON(extents));
    const corners = ranges.flatMap((range) => (range.isNull ? [] : range.corners()));
    if (corners.length > 0 && viewport.hasView && viewport.view === view) viewport.zoomToVolume(corners, options);
  }
}

/** Looks from one of the sides. */
export class StandardViewTool extends ImmediateViewTool {
  static override toolId = "View.Standard";
  static override iconSpec = "icon-cube-faces-top";
  static override minArgs = 1;
  static override maxArgs = 1;
  private standardViewId: StandardViewId;

  constructor(viewport?: ScreenViewport, standardViewId: StandardViewId = StandardViewId.Top) {
    super(viewport);
    this.standardViewId = standardViewId;
  }

  /** Takes the name of the side: "top", "front", "iso" and so on. */
  override async parseAndRun(...args: string[]): Promise<boolean> {
    const names = Object.entries(StandardViewId);
    const found = names.find(([name]) => name.toLowerCase() === args[0]?.toLowerCase());
    if (!found) return false;
    this.standardViewId = found[1];
    return this.run();
  }

  protected override change(viewport: ScreenViewport): void {
    const { view } = viewport;
    const id = view.allow3dManipulations() ? this.standardViewId : StandardViewId.Top;
    turnView(viewport, getStandardRotation(id, viewport, viewport.isContextRotationRequired));
  }
}

/** Looks through a camera, or without one. */
export class ViewToggleCameraTool extends ImmediateViewTool {
  static override toolId = "View.ToggleCamera";
  static override iconSpec = "icon-camera";

  override async run(...args: unknown[]): Promise<boolean> {
    return this.viewport?.view.allow3dManipulations() ? super.run(...args) : false;
  }

  protected override change(viewport: ScreenViewport): void {
    if (viewport.isCameraOn) (viewport.view as CameraViewState).turnCameraOff();
    else viewport.turnCameraOn();
    viewport.synchWithView();
  }
}

/** Goes back to where the view looked from before. */
export class ViewUndoTool extends ImmediateViewTool {
  static override toolId = "View.Undo";
  static override iconSpec = "icon-window-back";

  protected override change(viewport: ScreenViewport): void {
    viewport.doUndo(ScreenViewport.animation.time.fast);
  }
}

export class ViewRedoTool extends ImmediateViewTool {
  static override toolId = "View.Redo";
  static override iconSpec = "icon-window-forward";

  protected override change(viewport: ScreenViewport): void {
    viewport.doRedo(ScreenViewport.animation.time.fast);
  }
}
