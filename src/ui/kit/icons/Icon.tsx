import type { ComponentPropsWithRef, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./Icon.css";

export type IconFill = "positive" | "informational" | "warning" | "negative";

export interface IconHolderProps extends ComponentPropsWithRef<"span"> {
  /** The address of a drawing, with the id of a symbol in it after a "#". */
  readonly href?: string;
  readonly size?: "small" | "medium" | "large";
  readonly fill?: IconFill;
  /** The drawing itself. */
  readonly children?: ReactNode;
}

/** Holds a drawing, gives it a size and the colour of a state. */
export function Icon({ href, size, fill, className, children, ...attributes }: IconHolderProps) {
  return (
    <span {...attributes} className={joinClasses("dxu-icon", className)} data-dxu-icon-size={size} data-dxu-fill={fill}>
      {href ? (
        <svg aria-hidden>
          <use href={href.includes("#") ? href : `${href}#icon`} />
        </svg>
      ) : (
        children
      )}
    </span>
  );
}
