import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import {
  FlyViewTool,
  LookAndMoveViewTool,
  LookViewTool,
  RotateViewTool,
  WalkViewTool,
} from "#frontend/tools/navigate/viewTools.ts";
import { hasEventOfInterest } from "#ui/stage/sync/hasEventOfInterest.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import { is2dViewActive, viewSyncEventIds } from "./viewConditions.ts";

/** Tools that have nothing to turn in a drawing. */
const turningTools: readonly string[] = [
  RotateViewTool,
  WalkViewTool,
  FlyViewTool,
  LookViewTool,
  LookAndMoveViewTool,
].map(({ toolId }) => toolId);

/** Ends tools that turn the view when people go on to a drawing. Returns a function that ends that. */
export function endTurningTools(): () => void {
  return uiEventDispatcher.onSyncUiEvent.addListener(({ eventIds }) => {
    if (!hasEventOfInterest(eventIds, viewSyncEventIds) || !is2dViewActive()) return;
    const { toolAdmin } = VarnixApp;
    if (turningTools.includes(toolAdmin.activeTool?.toolId ?? ""))
      toolAdmin.startDefaultTool().catch(UnexpectedErrors.handle);
  });
}
