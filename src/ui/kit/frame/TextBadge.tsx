import type { ComponentPropsWithRef, CSSProperties } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./TextBadge.css";

/** The colours that have a name. Each goes with the text in every theme. */
const colors = {
  primary: "var(--dxu-accent)",
  positive: "var(--dxu-positive)",
  warning: "var(--dxu-warning)",
  negative: "var(--dxu-negative)",
  montecarlo: "light-dark(#3fa694, #7fd6c6)",
} as const;

export interface TextBadgeProps extends ComponentPropsWithRef<"span"> {
  /** A colour with a name, or any colour of the style sheets; it is toned down below the text. */
  readonly backgroundColor?: keyof typeof colors | (string & {});
}

/** A word or two that say what kind of thing something is. */
export function TextBadge({ backgroundColor, className, style, ...attributes }: TextBadgeProps) {
  const color = colors[backgroundColor as keyof typeof colors] ?? backgroundColor;
  return (
    <span
      {...attributes}
      className={joinClasses("dxu-badge", className)}
      style={{ "--color": color, ...style } as CSSProperties}
    />
  );
}
