import { useEffect } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ToolAssistanceInstruction } from "#frontend/services/ToolAssistance.ts";
import { CursorPopupManager } from "#ui/dialogs/cursor/CursorPopupManager.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";

const id = "uifw:cursor-prompt";
/** How long a tool's prompt stays beside the cursor, in milliseconds. */
const displayTime = 3000;
const offset = { x: 18, y: 18 };
/** What the words take at most, with their offset. */
const room = { width: 340, height: 60 };

/** Shows for a moment what a tool expects, where people look: at the pointer, while that is over a view. */
export function useCursorPrompt(instruction: ToolAssistanceInstruction | undefined): void {
  const text = instruction?.text;
  const image = instruction?.image;
  useEffect(() => {
    if (!text || !VarnixApp.initialized) return;
    const { toolAdmin } = VarnixApp;
    const { viewport } = toolAdmin.currentInputState;
    // What everybody does all the time needs no words.
    if (!viewport || toolAdmin.activeTool?.toolId === toolAdmin.defaultToolId) return;
    const { ownerDocument } = viewport.vpDiv;
    // The words would cover what somebody types there.
    if (ownerDocument.activeElement?.matches("textarea") && viewport.vpDiv.contains(ownerDocument.activeElement))
      return;
    const iconSpec = typeof image === "string" ? image : undefined;
    const getPointer = () => {
      const { left, top } = viewport.vpDiv.getBoundingClientRect();
      const { viewPoint } = toolAdmin.currentInputState;
      return { x: left + viewPoint.x, y: top + viewPoint.y };
    };
    const coversField = () => {
      const { x, y } = getPointer();
      return Array.from(viewport.vpDiv.querySelectorAll("input"), (field) => field.getBoundingClientRect()).some(
        ({ width, left, right, top, bottom }) =>
          width > 0 && right > x && left < x + room.width && bottom > y && top < y + room.height,
      );
    };
    if (coversField()) return;
    const content = <CursorPrompt iconSpec={iconSpec} instruction={text} />;
    CursorPopupManager.open(id, content, getPointer(), offset, RelativePosition.BottomRight, 0, {}, ownerDocument);
    const follow = () => {
      if (coversField()) close(false);
      else CursorPopupManager.updatePosition(getPointer(), ownerDocument);
    };
    viewport.vpDiv.addEventListener("pointermove", follow);
    // Fields for exact values appear when somebody begins to type.
    viewport.vpDiv.addEventListener("focusin", follow);
    // What comes up over the view, such as a question, takes the pointer from it.
    const leave = () => close(false);
    viewport.vpDiv.addEventListener("pointerleave", leave);
    const close = (fadeOut: boolean) => {
      viewport.vpDiv.removeEventListener("pointerleave", leave);
      viewport.vpDiv.removeEventListener("pointermove", follow);
      viewport.vpDiv.removeEventListener("focusin", follow);
      if (CursorPopupManager.popups.some((popup) => popup.id === id)) CursorPopupManager.close(id, false, fadeOut);
    };
    const timer = setTimeout(close, displayTime, true);
    return () => {
      clearTimeout(timer);
      close(false);
    };
  }, [text, image]);
}

export interface CursorPromptProps {
  readonly iconSpec?: string;
  readonly instruction: string;
}

/** What stands at the pointer. */
export function CursorPrompt({ iconSpec, instruction }: CursorPromptProps) {
  return (
    <div className="uifw-cursor-prompt">
      {iconSpec && <SpecIcon iconSpec={iconSpec} />}
      <span>{instruction}</span>
    </div>
  );
}
