/*
 * Shows one short message next to the pointer and takes it away after `displayTime`. The popup id
 * and the timer are shared by the whole module, so a new message takes over both from the one
 * before.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";
import { CursorPopupManager } from "#ui/dialogs/cursor/CursorPopupManager.ts";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { MessageIcon } from "./MessageIcon.tsx";
import { MessageText } from "./MessageText.tsx";

const id = "uifw:pointer-message";
/** How long a message stays beside the pointer, in milliseconds. */
const displayTime = 4000;
let timer: ReturnType<typeof setTimeout> | undefined;

/** The message at the pointer. */
export const PointerMessage = {
  /** Shows a message for a while, in place of the one before. */
  showMessage(message: NotifyMessageDetails): void {
    // `viewPoint` counts from the corner of the view, while the popup is placed in the window. A
    // view whose left edge is at 100 and a point at 40 give 140. Without a viewport, the pointer
    // known to `CursorPopupManager` serves instead.
    const { viewport, viewPoint } = VarnixApp.toolAdmin.currentInputState;
    const view = viewport?.vpDiv.getBoundingClientRect();
    const pointer = view ? { x: view.left + viewPoint.x, y: view.top + viewPoint.y } : CursorPopupManager.pointer;
    const content = (
      <div role="status" className="uifw-pointer-message">
        <MessageIcon priority={message.priority} />
        <MessageText message={message.briefMessage} details={message.detailedMessage} />
      </div>
    );
    const offset = { x: 16, y: 16 };
    const targetDocument = viewport?.vpDiv.ownerDocument;
    CursorPopupManager.open(id, content, pointer, offset, RelativePosition.BottomRight, 0, undefined, targetDocument);
    // Without this, the timer of the earlier message would close the new one too soon, as both
    // have the same id.
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (CursorPopupManager.popups.some((popup) => popup.id === id)) CursorPopupManager.close(id, false, true);
    }, displayTime);
  },
};
