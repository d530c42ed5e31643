import type { ReactNode } from "react";
import type { PropertyValueRendererContext } from "./PropertyValueRenderer.ts";

/** Draws a value in the style of its context. What doesn't fit on the line is in the tooltip. */
export function withContextStyle(content: ReactNode, context?: PropertyValueRendererContext, tooltip?: string) {
  return (
    <span style={context?.style} title={tooltip || undefined}>
      {content}
    </span>
  );
}
