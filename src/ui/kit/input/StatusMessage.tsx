/*
 * Shows an icon and a text for a status, each only if there is one. The status picks the default
 * icon and goes into a data attribute; the icon is hidden from screen readers unless `iconProps`
 * say otherwise, so the text must carry the meaning.
 */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgStatusError, SvgStatusSuccess, SvgStatusWarning } from "#ui/kit/icons/icons.tsx";
import type { InputStatus } from "./Input.tsx";
import "./StatusMessage.css";

const statusIcons = { positive: SvgStatusSuccess, warning: SvgStatusWarning, negative: SvgStatusError };

export interface StatusMessageProps extends ComponentPropsWithRef<"div"> {
  readonly status?: InputStatus;
  /** The icon of the status when absent. */
  readonly startIcon?: ReactNode;
  readonly iconProps?: ComponentPropsWithRef<"span">;
  readonly contentProps?: ComponentPropsWithRef<"span">;
}

/** Says below a field what is right or wrong about it. */
export function StatusMessage({
  status,
  startIcon,
  iconProps,
  contentProps,
  className,
  children,
  ...attributes
}: StatusMessageProps) {
  const StatusIcon = status && statusIcons[status];
  // Only null and undefined fall back to the icon of the status: `startIcon={false}` shows none at
  // all.
  const icon = startIcon ?? (StatusIcon && <StatusIcon />);
  return (
    <div {...attributes} className={joinClasses("dxu-status-message", className)} data-dxu-status={status}>
      {icon && (
        <span aria-hidden {...iconProps} className={joinClasses("dxu-icon", iconProps?.className)}>
          {icon}
        </span>
      )}
      {children && <span {...contentProps}>{children}</span>}
    </div>
  );
}
