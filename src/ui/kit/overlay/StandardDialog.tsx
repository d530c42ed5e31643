import type { ComponentPropsWithRef, PointerEvent, ReactNode } from "react";
import { Dialog } from "./Dialog.tsx";

export interface StandardDialogProps extends Omit<ComponentPropsWithRef<"div">, "title"> {
  readonly opened: boolean;
  readonly title?: ReactNode;
  /** The buttons below the content. */
  readonly buttonCluster?: ReactNode;
  readonly onClose?: () => void;
  /** Called on Escape instead of `onClose`. */
  readonly onEscape?: () => void;
  /** Whether the page rests until the dialog is closed. */
  readonly modal?: boolean;
  /** Names a dialog that isn't modal among others of its kind. */
  readonly modelessId?: string;
  /** Called with each press on a dialog that isn't modal, to bring it before the others. */
  readonly onModelessPointerDown?: (event: PointerEvent, modelessId: string) => void;
  readonly resizable?: boolean;
  readonly movable?: boolean;
  /** As `modal` when absent. */
  readonly trapFocus?: boolean;
  readonly width?: string | number;
}

/** A dialog with a title, its content and a row of buttons. A `zIndex` in its style orders it among others. */
export function StandardDialog({
  opened,
  title,
  buttonCluster,
  onClose,
  onEscape,
  modal = true,
  modelessId,
  onModelessPointerDown,
  resizable = false,
  movable = !modal,
  trapFocus = modal,
  width,
  style: { zIndex, ...style } = {},
  children,
  ...attributes
}: StandardDialogProps) {
  const close = (event: Event | React.SyntheticEvent) => {
    const isEscape = "key" in event && event.key === "Escape";
    if (isEscape && onEscape) onEscape();
    else onClose?.();
  };
  return (
    <Dialog
      isOpen={opened}
      onClose={close}
      trapFocus={trapFocus}
      isDraggable={movable}
      isResizable={resizable}
      style={{ zIndex }}
    >
      {modal && <Dialog.Backdrop />}
      <Dialog.Main
        {...attributes}
        style={{ width, ...style }}
        onPointerDown={(event) => {
          attributes.onPointerDown?.(event);
          if (!modal && modelessId !== undefined) onModelessPointerDown?.(event, modelessId);
        }}
      >
        <Dialog.TitleBar titleText={title} />
        <Dialog.Content>{children}</Dialog.Content>
        {buttonCluster && <Dialog.ButtonBar>{buttonCluster}</Dialog.ButtonBar>}
      </Dialog.Main>
    </Dialog>
  );
}
