/*
 * Shows a message beside the icon of its severity, in a dialog with the role "alertdialog".
 * `MessageBox` passes the props for the frame on to `StandardDialog` and those for the text to
 * `MessageContainer`, which also works without a dialog.
 */
import type { CSSProperties, ReactNode } from "react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { getSeverityIcon, toFill } from "#ui/kit/icons/severityIcons.tsx";
import { StandardDialog, type StandardDialogProps } from "./StandardDialog.tsx";
import "./MessageBox.css";

export interface MessageBoxProps
  extends Pick<
    StandardDialogProps,
    "opened" | "title" | "buttonCluster" | "onClose" | "onEscape" | "modal" | "width" | "className" | "style"
  > {
  readonly severity: MessageSeverity;
  /**
   * Goes to the box around the children, while `className` goes to the dialog.
   */
  readonly contentClassName?: string;
  readonly contentStyle?: CSSProperties;
  readonly children?: ReactNode;
}

/** A dialog with a message, and an icon that tells how grave it is. */
export function MessageBox({
  severity,
  width = "512px",
  contentClassName,
  contentStyle,
  children,
  ...dialog
}: MessageBoxProps) {
  // `role` and `width` stand after the spread, so nothing in `dialog` can replace them.
  return (
    <StandardDialog {...dialog} role="alertdialog" width={width}>
      <MessageContainer severity={severity} className={contentClassName} style={contentStyle}>
        {children}
      </MessageContainer>
    </StandardDialog>
  );
}

export interface MessageContainerProps {
  readonly severity: MessageSeverity;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly children?: ReactNode;
}

/** The message beside the icon of its severity. */
export function MessageContainer({ severity, className, style, children }: MessageContainerProps) {
  const icon = getSeverityIcon(severity, true);
  // Looks the key up by its value: a key `Warning` would give the class
  // "core-message-box-warning". Without a match the optional chain skips `toLowerCase` too, and
  // the name is undefined.
  const name = Object.entries(MessageSeverity)
    .find(([, value]) => value === severity)?.[0]
    .toLowerCase();
  return (
    <div className="core-message-box-container">
      {icon && (
        <Icon className={`core-message-box-icon core-message-box-${name}`} fill={toFill(severity)}>
          {icon}
        </Icon>
      )}
      <div className={joinClasses("core-message-box-content", className)} style={style}>
        {children}
      </div>
    </div>
  );
}
