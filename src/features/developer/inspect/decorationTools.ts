/*
 * Turns the debugging decorations of views on and off from key-ins. The tools hold no state of
 * their own: whether something is on is known by the switches in decorations.ts, by
 * `FrustumDecorator` or by `DebugToolTipProvider`. A tool works out the wanted state, where
 * undefined means the other way round, and passes it on. Some also hand `endWithView` a callback
 * that switches the decoration off again, under their tool id.
 */
import { parseToggle } from "#features/developer/keyin/arguments.ts";
import { ViewportToggleTool } from "#features/developer/keyin/ViewportToggleTool.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { DebugToolTipProvider } from "./DebugToolTipProvider.ts";
import { endWithView } from "./DecorationSwitch.ts";
import {
  SelectedViewFrustumDecoration,
  ShadowFrustumDecoration,
  TileRequestDecoration,
  TreeDecoration,
  toggleProjectExtents,
  ViewDefinitionDecoration,
} from "./decorations.ts";
import { FrustumDecorator } from "./FrustumDecorator.ts";

/** Keeps what the selected view shows now drawn, until it shows another view. */
export class ToggleFrustumSnapshotTool extends Tool {
  static override readonly toolId = "ToggleFrustumSnapshot";
  static override readonly maxArgs = 2;

  override async run(enable?: boolean, showPreloadFrustum = false, showBackgroundIntersections = false) {
    const { selectedView } = AppServices.viewManager;
    const isWanted = enable ?? !FrustumDecorator.isEnabled;
    // A request for the state that already holds ends here, so "on" while a snapshot is shown
    // keeps that snapshot instead of taking a new one.
    if (!selectedView || isWanted === FrustumDecorator.isEnabled) return true;
    if (isWanted) {
      FrustumDecorator.enable(selectedView, { showPreloadFrustum, showBackgroundIntersections });
      endWithView(this.toolId, selectedView, () => FrustumDecorator.disable());
    } else FrustumDecorator.disable();
    return true;
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    // The two option words may stand anywhere; the last of the other words is the toggle. With "on
    // preload", "on" is parsed and the preload frustum is shown; with "preload" alone the toggle
    // is undefined and the state flips.
    const toggles = args.filter((word) => word !== "preload" && word !== "background");
    const enable = parseToggle(toggles.at(-1));
    // A string from `parseToggle` is not a state to switch to, so nothing runs, yet the key-in
    // still counts as handled.
    if (typeof enable !== "string") await this.run(enable, args.includes("preload"), args.includes("background"));
    return true;
  }
}

export class ToggleSelectedViewFrustumTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleSelectedViewFrustum";

  override async run(enable?: boolean): Promise<boolean> {
    // Gives false without a selected view or when that view isn't spatial, and then `toggle` isn't
    // reached.
    return AppServices.viewManager.selectedView?.view.isSpatialView() === true && super.run(enable);
  }

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    // The state is read before the switch, because `endWithView` may be called only on the change
    // from off to on. A repeated "on" would otherwise register a second ending for the same
    // decoration.
    const wasOn = SelectedViewFrustumDecoration.isOn(viewport);
    if (!SelectedViewFrustumDecoration.toggle(viewport, enable) || wasOn) return;
    endWithView(
      this.toolId,
      viewport,
      () => SelectedViewFrustumDecoration.toggle(viewport, false),
      (previous) => viewport.view.hasSameCoordinates(previous),
    );
  }
}

export class ToggleShadowFrustumTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleShadowFrustum";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    if (viewport.view.isSpatialView()) ShadowFrustumDecoration.toggle(viewport, enable);
  }
}

export class ToggleProjectExtentsTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleProjectExtents";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    const { varnix, view } = viewport;
    // The extents are switched for the whole connection and not for one view, so the callback
    // turns them off in all views of that model.
    if (view.isSpatialView() && toggleProjectExtents(varnix, enable))
      endWithView(this.toolId, viewport, () => toggleProjectExtents(varnix, false));
  }
}

export class ToggleTileRequestDecorationTool extends ViewportToggleTool {
  static override readonly toolId = "ToggleTileRequestDecoration";

  protected override async toggle(viewport: ScreenViewport, enable?: boolean): Promise<void> {
    TileRequestDecoration.toggle(viewport, enable);
  }
}

/** Switches something that isn't of one view, by "on", "off" or nothing for the other way round. */
function defineToggleTool(id: string, toggle: (enable?: boolean) => void) {
  // Each call makes a class of its own with its own `toolId`. `toggle` is called as a plain
  // function, so whatever is passed in must work without its `this`.
  return class extends Tool {
    static override readonly toolId = id;
    static override readonly maxArgs = 1;

    override async run(enable?: boolean): Promise<boolean> {
      toggle(enable);
      return true;
    }

    override async parseAndRun(argument?: string): Promise<boolean> {
      const enable = parseToggle(argument);
      // A string result skips the switch and returns true; otherwise `run` gets true, false or
      // undefined.
      return typeof enable === "string" || this.run(enable);
    }
  };
}

export const ToggleTileTreeBoundsDecorationTool = defineToggleTool(
  "ToggleTileTreeBoundsDecoration",
  TreeDecoration.toggle,
);
export const ViewDefinitionDecorationTool = defineToggleTool(
  "ViewDefinitionDecorationTool",
  ViewDefinitionDecoration.toggle,
);
export const ToggleToolTipsTool = defineToggleTool("ToggleToolTips", DebugToolTipProvider.setEnabled);
