/*
 * Builds the menu for one side of a cut: looking at it is offered in both cases, while flipping
 * and removing need a cut made of planes. The items act on the decoration when they are run, not
 * when the menu is built.
 */
import type { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import { CoreTools } from "#frontend/tools/input/CoreTools.ts";
import type { CursorMenuItem } from "#ui/stage/items/CursorMenuItem.ts";

/** Returns the menu of what people can do with a side of a cut. */
export function createClipSideMenu(decoration: ViewClipDecoration, side: number): CursorMenuItem[] {
  const look = createItem("Look", 10, () => decoration.doClipPlaneOrientView(side));
  if (!decoration.hasPlanes) return [look];
  const flip = createItem("Flip", 20, () => decoration.doClipPlaneNegate(side));
  return [look, flip, createItem("Remove", 30, () => decoration.doClipPlaneClear(side))];
}

function createItem(name: string, itemPriority: number, execute: () => void): CursorMenuItem {
  const label = CoreTools.translate(`ViewClip.Handles.Menu.${name}`);
  return { id: `ViewClip.${name}`, itemPriority, label, execute };
}
