/*
 * Builds the menu for one side of a cut and opens the heights dialog from it. The kind of cut
 * decides the items: planes can be flipped or removed, a shape aligned with world up can have its
 * heights typed, and other shapes offer just the look.
 */
import type { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import type { CursorMenuItem } from "#ui/stage/items/CursorMenuItem.ts";
import { ClipHeightsDialog } from "./ClipHeightsDialog.tsx";

/**
 * The same id opens and closes the dialog, so the two calls have to agree on it.
 */
const heightsDialogId = "uifw:clip-heights";

/** Returns the menu of what people can do with a side of a cut. */
export function createClipSideMenu(decoration: ViewClipDecoration, side: number): CursorMenuItem[] {
  const look = createItem("Look", 10, () => decoration.doClipPlaneOrientView(side));
  if (decoration.hasPlanes) {
    const flip = createItem("Flip", 20, () => decoration.doClipPlaneNegate(side));
    return [look, flip, createItem("Remove", 30, () => decoration.doClipPlaneClear(side))];
  }
  // Low and high are z values, so they fit a shape only when it stands upright.
  return decoration.isClipShapeAlignedWithWorldUp()
    ? [look, createItem("Heights", 20, () => openHeightsDialog(decoration))]
    : [look];
}

function openHeightsDialog(decoration: ViewClipDecoration): void {
  const close = () => modalDialogs.closeById(heightsDialogId);
  modalDialogs.open(<ClipHeightsDialog decoration={decoration} onClose={close} />, heightsDialogId);
}

function createItem(name: string, itemPriority: number, execute: () => void): CursorMenuItem {
  const label = coreToolTexts.translate(`ViewClip.Handles.Menu.${name}`);
  return { id: `ViewClip.${name}`, itemPriority, label, execute };
}
