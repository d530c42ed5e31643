import type { ComponentProps } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { useTrackContentOverlay } from "./useContentOverlayStore.ts";
import "./ContentOverlay.css";

export interface ContentOverlayProps extends ComponentProps<"div"> {
  /** Whether a strip marks the content as the active one. */
  readonly active: boolean;
}

/** Holds a content of the screen. */
export function ContentOverlay({ active, className, children, ...attributes }: ContentOverlayProps) {
  useTrackContentOverlay();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the pointer on its way to the content
    <div
      {...attributes}
      className={joinClasses("uifw-content-overlay", className)}
      onMouseMove={UiShowHideManager.handleContentMouseMove}
      onMouseLeave={UiShowHideManager.handleContentMouseLeave}
    >
      {children}
      <div className={joinClasses("uifw-active-strip", active && "uifw-active")} />
    </div>
  );
}
