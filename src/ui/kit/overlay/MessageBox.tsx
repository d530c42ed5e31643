import type { CSSProperties, ReactNode } from "react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { getSeverityIcon, toFill } from "#ui/kit/icons/severityIcons.tsx";
import { Dialog } from "./Dialog.tsx";
import "./MessageBox.css";

export interface MessageBoxProps {
  readonly opened: boolean;
  readonly severity: MessageSeverity;
  readonly title?: ReactNode;
  /** The buttons. */
  readonly buttonCluster?: ReactNode;
  readonly onClose?: () => void;
  /** Called on Escape instead of `onClose`. */
  readonly onEscape?: () => void;
  readonly modal?: boolean;
  readonly width?: string | number;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly contentClassName?: string;
  readonly contentStyle?: CSSProperties;
  readonly children?: ReactNode;
}

/** A dialog with a message, and an icon that tells how grave it is. */
export function MessageBox({
  opened,
  severity,
  title,
  buttonCluster,
  onClose,
  onEscape,
  modal = true,
  width = "512px",
  className,
  style,
  contentClassName,
  contentStyle,
  children,
}: MessageBoxProps) {
  const close = (event: Event | React.SyntheticEvent) => {
    const isEscape = "key" in event && event.key === "Escape";
    if (isEscape && onEscape) onEscape();
    else onClose?.();
  };
  return (
    <Dialog isOpen={opened} onClose={close} trapFocus={modal} isDraggable={!modal}>
      {modal && <Dialog.Backdrop />}
      <Dialog.Main role="alertdialog" className={className} style={{ width, ...style }}>
        <Dialog.TitleBar titleText={title} />
        <Dialog.Content>
          <MessageContainer severity={severity} className={contentClassName} style={contentStyle}>
            {children}
          </MessageContainer>
        </Dialog.Content>
        {buttonCluster && <Dialog.ButtonBar>{buttonCluster}</Dialog.ButtonBar>}
      </Dialog.Main>
    </Dialog>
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
