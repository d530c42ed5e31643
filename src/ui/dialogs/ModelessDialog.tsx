import { useSyncExternalStore } from "react";
import { StandardDialog, type StandardDialogProps } from "#ui/kit/overlay/StandardDialog.tsx";
import { contentDialogs, modelessDialogs } from "./DialogManager.ts";

export interface ModelessDialogProps
  extends Omit<StandardDialogProps, "modal" | "modelessId" | "onModelessPointerDown"> {
  /** The id under which it was opened. */
  readonly dialogId: string;
}

/** A dialog that lets people go on with their work in the page. A press brings it above the others. */
export function ModelessDialog({ dialogId, style, ...dialog }: ModelessDialogProps) {
  const zIndex = useSyncExternalStore(modelessDialogs.subscribe, () => modelessDialogs.getZIndex(dialogId));
  return (
    <StandardDialog
      {...dialog}
      modal={false}
      modelessId={dialogId}
      onModelessPointerDown={(event) => modelessDialogs.handlePointerDownEvent(event, dialogId)}
      style={{ zIndex, ...style }}
    />
  );
}

/** A dialog with a view of the model, below the panels. */
export function ContentDialog({ dialogId, style, ...dialog }: ModelessDialogProps) {
  const zIndex = useSyncExternalStore(contentDialogs.subscribe, () => contentDialogs.getZIndex(dialogId));
  return (
    <StandardDialog
      resizable
      movable
      trapFocus={false}
      {...dialog}
      data-item-type="content-dialog"
      data-item-id={dialogId}
      modal={false}
      modelessId={dialogId}
      onModelessPointerDown={(event) => contentDialogs.handlePointerDownEvent(event, dialogId)}
      style={{ zIndex, ...style }}
    />
  );
}
