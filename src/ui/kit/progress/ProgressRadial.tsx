/*
 * Draws a ring whose fill the style sheet reads from a custom property, with children or a status
 * icon in the middle. A shadow root holds the hidden busy text, and its slot lets the visible
 * content through.
 */
import type { ComponentPropsWithRef, CSSProperties } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgCheckmarkSmall, SvgImportantSmall } from "#ui/kit/icons/icons.tsx";
import { ShadowRoot } from "#ui/kit/theme/ShadowRoot.tsx";
import { clampPercent } from "./clampPercent.ts";
import "./ProgressRadial.css";

/**
 * Lives in the shadow root because the page's style sheets don't reach in there. Clipping keeps
 * the text readable for screen readers, which display: none would not.
 */
const hiddenText = ".hidden { clip-path: inset(50%); height: 1px; overflow: hidden; position: absolute; width: 1px; }";

export interface ProgressRadialProps extends ComponentPropsWithRef<"div"> {
  /** A percentage. */
  readonly value?: number;
  readonly indeterminate?: boolean;
  readonly status?: "positive" | "negative" | "warning";
  readonly size?: "x-small" | "small" | "medium" | "large";
}

/** A ring that fills, or turns while nobody knows how long it takes. */
export function ProgressRadial({
  value,
  indeterminate = value === undefined,
  status,
  size,
  className,
  style,
  children,
  ...attributes
}: ProgressRadialProps) {
  const { translate } = useTranslation();
  // Negative and warning share an icon. It is drawn only with a status, without children, and at
  // sizes other than "x-small".
  const StatusIcon = status === "positive" ? SvgCheckmarkSmall : SvgImportantSmall;
  // Set whenever there is a value, even if the ring is told to be indeterminate.
  const percentage = value !== undefined && { "--dxu-progress-percentage": `${clampPercent(value)}%` };
  return (
    <div
      {...attributes}
      className={joinClasses("dxu-progress-indicator-radial", className)}
      data-dxu-size={size}
      data-dxu-status={status}
      data-dxu-indeterminate={indeterminate ? "true" : undefined}
      style={{ ...percentage, ...style } as CSSProperties}
    >
      <ShadowRoot css={hiddenText}>
        {value !== 100 && <span className="hidden">{translate("general.busy")}</span>}
        <slot />
      </ShadowRoot>
      {size !== "x-small" && (children ?? (status && <StatusIcon />))}
    </div>
  );
}
