import { type ComponentProps, useCallback } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { useTrackContentOverlay } from "./useContentOverlayStore.ts";
import "./ContentOverlay.css";

export interface ContentOverlayProps extends ComponentProps<"div"> {
  /** Whether a strip marks the content as the active one. */
  readonly active: boolean;
  /** Called when people press or focus something in the content. */
  readonly onActivate?: () => void;
}

/** Holds a content of the screen. */
export function ContentOverlay({ active, onActivate, className, children, ref, ...attributes }: ContentOverlayProps) {
  useTrackContentOverlay();
  const activate = useUnreactiveCallback(() => onActivate?.());
  // React would not tell of events in a portal that was made elsewhere, such as a view that several screens share.
  const listen = useCallback(
    (element: HTMLDivElement | null) => {
      element?.addEventListener("mousemove", UiShowHideManager.handleContentMouseMove);
      element?.addEventListener("mouseleave", UiShowHideManager.handleContentMouseLeave);
      element?.addEventListener("pointerdown", activate, true);
      element?.addEventListener("focusin", activate);
    },
    [activate],
  );
  return (
    <div {...attributes} ref={useRefs(listen, ref)} className={joinClasses("uifw-content-overlay", className)}>
      {children}
      <div className={joinClasses("uifw-active-strip", active && "uifw-active")} />
    </div>
  );
}
