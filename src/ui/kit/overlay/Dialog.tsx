import {
  type ComponentPropsWithRef,
  type CSSProperties,
  createContext,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { getOwnerDocument, getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgClose } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { usePortals } from "#ui/kit/theme/PortalContext.ts";
import { getTopZIndex } from "./overlays.ts";
import { useFocusInside } from "./Popup.tsx";
import { getTabStops } from "./tabStops.ts";
import { OverlayPortal, useOverlay, useZIndex } from "./useOverlay.tsx";
import "./Dialog.css";

export type DialogPlacement = "top-left" | "top-right" | "bottom-left" | "bottom-right" | "center";

export interface DialogOptions {
  readonly isOpen?: boolean;
  /** Called when somebody asks to close the dialog. Its owner closes it. */
  readonly onClose?: (event: Event | React.SyntheticEvent) => void;
  /** Whether there are ways to close it but its own buttons. */
  readonly isDismissible?: boolean;
  readonly closeOnEsc?: boolean;
  /** Whether a press on the backdrop closes it. */
  readonly closeOnExternalClick?: boolean;
  /** Keeps the page behind it from being scrolled. */
  readonly preventDocumentScroll?: boolean;
  /** Keeps the focus inside, and so makes the dialog modal. */
  readonly trapFocus?: boolean;
  /** Moves the focus inside on opening. */
  readonly setFocus?: boolean;
  readonly isDraggable?: boolean;
  readonly isResizable?: boolean;
  readonly relativeTo?: "viewport" | "container";
  readonly placement?: DialogPlacement;
}

interface DialogState extends DialogOptions {
  readonly titleId: string;
  readonly main: RefObject<HTMLDivElement | null>;
  readonly zIndex: number;
}

const DialogContext = createContext<DialogState | undefined>(undefined);
DialogContext.displayName = "Dialog";

const useDialog = (): DialogState => useSafeContext(DialogContext);

export interface DialogWrapperProps extends ComponentPropsWithRef<"div"> {
  /** As the dialog itself when absent. */
  readonly open?: boolean;
  /** `false` draws the dialog in place instead of above the page. */
  readonly portal?: boolean;
}

/** Holds the parts of a dialog above the page, as long as it is open. */
export function DialogWrapper({ open, portal = true, className, style, ...attributes }: DialogWrapperProps) {
  const { isOpen, relativeTo, placement, zIndex } = useDialog();
  if (!(open ?? isOpen)) return null;
  const wrapper = (
    <div
      {...attributes}
      className={joinClasses("dxu-dialog-wrapper ✨DialogWrapper", className)}
      data-dxu-relative-to={relativeTo}
      data-dxu-placement={placement}
      style={{ zIndex, ...style }}
    />
  );
  return portal ? <OverlayPortal zIndex={zIndex}>{wrapper}</OverlayPortal> : wrapper;
}

export interface DialogProps extends DialogOptions, Omit<DialogWrapperProps, "onClose" | "open"> {}

/** A dialog, made of its parts: `Dialog.Backdrop`, and `Dialog.Main` with title bar, content and buttons. */
export function Dialog({
  isOpen = false,
  onClose,
  isDismissible = true,
  closeOnEsc = true,
  closeOnExternalClick = false,
  preventDocumentScroll = false,
  trapFocus = false,
  setFocus = true,
  isDraggable = false,
  isResizable = false,
  relativeTo = "viewport",
  placement = "center",
  ...wrapper
}: DialogProps) {
  const titleId = useId();
  const main = useRef<HTMLDivElement>(null);
  const layer = Math.max(useZIndex("dialog"), useLift(isOpen && trapFocus));
  // Its owner may stack dialogs in an order of its own.
  const zIndex = Number(wrapper.style?.zIndex ?? layer);
  const state: DialogState = {
    isOpen,
    onClose,
    isDismissible,
    closeOnEsc,
    closeOnExternalClick,
    trapFocus,
    setFocus,
    isDraggable,
    isResizable,
    relativeTo,
    placement,
    titleId,
    main,
    zIndex,
  };
  useLayoutEffect(() => {
    if (isOpen && preventDocumentScroll) return holdScroll(getOwnerDocument(main.current).body);
  }, [isOpen, preventDocumentScroll]);
  return (
    <DialogContext value={state}>
      <DialogWrapper {...wrapper} style={{ ...wrapper.style, zIndex }} />
    </DialogContext>
  );
}

/** Returns the z-index above all boxes that were open when a modal dialog opened: people answer it first. */
function useLift(isModal: boolean): number {
  const page = usePortals()?.ownerDocument ?? document;
  return useMemo(() => (isModal ? getTopZIndex(page) + 1 : 0), [isModal, page]);
}

/** How many dialogs keep a page from being scrolled, and what it did before the first of them. */
const heldPages = new WeakMap<HTMLElement, { readonly count: number; readonly before: string }>();

/** Keeps a page from being scrolled until the returned function is called. Dialogs may close in any order. */
function holdScroll(body: HTMLElement): () => void {
  const { count, before } = heldPages.get(body) ?? { count: 0, before: body.style.overflow };
  heldPages.set(body, { count: count + 1, before });
  body.style.overflow = "hidden";
  return () => {
    const left = (heldPages.get(body)?.count ?? 1) - 1;
    if (left > 0) heldPages.set(body, { count: left, before });
    else {
      heldPages.delete(body);
      body.style.overflow = before;
    }
  };
}

export interface DialogBackdropProps
  extends Pick<DialogOptions, "isDismissible" | "onClose" | "closeOnExternalClick" | "relativeTo">,
    Omit<ComponentPropsWithRef<"div">, "onClose"> {
  readonly isVisible?: boolean;
}

/** The veil over what lies behind the dialog. */
export function DialogBackdrop({ className, onMouseDown, ...props }: DialogBackdropProps) {
  const dialog = useDialog();
  const {
    isVisible = dialog.isOpen,
    isDismissible = dialog.isDismissible,
    onClose = dialog.onClose,
    closeOnExternalClick = dialog.closeOnExternalClick,
    relativeTo = dialog.relativeTo,
    ...attributes
  } = props;
  const press = (event: MouseEvent<HTMLDivElement>) => {
    if (event.target !== event.currentTarget) return;
    // The focus stays where it is, or goes back to where it was.
    event.preventDefault();
    // The second press of a double click belongs to what has opened the dialog.
    if (isDismissible && closeOnExternalClick && event.detail < 2) onClose?.(event);
    onMouseDown?.(event);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and the dialog's buttons
    <div
      {...attributes}
      className={joinClasses(
        "dxu-backdrop",
        isVisible && "dxu-backdrop-visible",
        relativeTo === "viewport" && "dxu-backdrop-fixed",
        className,
      )}
      onMouseDown={press}
    />
  );
}

/** The dialog's box. */
export function DialogMain({ className, ref, children, ...attributes }: ComponentPropsWithRef<"div">) {
  const dialog = useDialog();
  const { main, titleId, zIndex, trapFocus, setFocus, isDismissible, closeOnEsc, isResizable, onClose } = dialog;
  const [box, setBox] = useState<HTMLElement | null>(null);
  useFocusInside(box, setFocus);
  useOverlay(box, {
    zIndex,
    isModal: trapFocus,
    onKeyDown: (event) => {
      if (event.key === "Tab" && trapFocus && box) return wrapFocus(box, event);
      if (event.key !== "Escape" || !closeOnEsc || !isDismissible) return false;
      onClose?.(event);
      return true;
    },
  });
  return (
    <div
      role="dialog"
      aria-modal={trapFocus || undefined}
      aria-labelledby={attributes["aria-label"] ? undefined : titleId}
      // Screen readers read all of an urgent message at once.
      aria-describedby={attributes.role === "alertdialog" ? getContentId(titleId) : undefined}
      tabIndex={-1}
      {...attributes}
      ref={useRefs<HTMLDivElement>(main, setBox, ref)}
      className={joinClasses("dxu-dialog", className)}
      data-dxu-resizable={isResizable || undefined}
    >
      {children}
    </div>
  );
}

/** Moves the focus from the last control to the first one, and back. */
function wrapFocus(box: HTMLElement, event: KeyboardEvent): boolean {
  event.preventDefault();
  (getTabStops(box).at(event.shiftKey ? -1 : 0) ?? box).focus();
  return true;
}

export interface DialogTitleBarProps extends Omit<ComponentPropsWithRef<"div">, "title"> {
  readonly titleText?: ReactNode;
}

/** The dialog's name, and the button that closes it. A draggable dialog is moved by it. */
export function DialogTitleBar({ titleText, className, children, ...attributes }: DialogTitleBarProps) {
  const { titleId, isDismissible, isDraggable, main, onClose } = useDialog();
  const drag = useDragging(main);
  const { translate } = useTranslation();
  return (
    <div
      {...attributes}
      {...(isDraggable && drag)}
      className={joinClasses("dxu-dialog-title-bar", isDraggable && "dxu-draggable", className)}
    >
      <h2 id={titleId} className="dxu-dialog-title">
        {titleText ?? children}
      </h2>
      {isDismissible && onClose && (
        <IconButton
          styleType="borderless"
          size="small"
          label={translate("general.close")}
          // The focus begins at what people are asked for.
          className="core-focus-trap-ignore-initial"
          onClick={onClose}
        >
          <SvgClose />
        </IconButton>
      )}
    </div>
  );
}

/** Returns handlers that move an element with the pointer. Its title stays in the window. */
function useDragging(moved: RefObject<HTMLElement | null>) {
  return useMemo(() => {
    const place = { x: 0, y: 0 };
    let grip: { readonly x: number; readonly y: number; readonly bounds: DOMRect } | undefined;
    return {
      onPointerDown: (event: PointerEvent<HTMLElement>) => {
        if (!moved.current || event.button !== 0 || (event.target as Element).closest("button")) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        const rect = moved.current.getBoundingClientRect();
        // How far it may go to either side.
        const { innerWidth, innerHeight } = getWindow(event.currentTarget);
        const left = place.x - rect.left;
        const top = place.y - rect.top;
        const bounds = new DOMRect(left, top, Math.max(innerWidth - rect.width, 0), Math.max(innerHeight - 40, 0));
        grip = { x: event.clientX - place.x, y: event.clientY - place.y, bounds };
      },
      onPointerMove: ({ clientX, clientY }: PointerEvent<HTMLElement>) => {
        if (!grip || !moved.current) return;
        const { bounds } = grip;
        place.x = Math.min(Math.max(clientX - grip.x, bounds.left), bounds.right);
        place.y = Math.min(Math.max(clientY - grip.y, bounds.top), bounds.bottom);
        moved.current.style.translate = `${place.x}px ${place.y}px`;
      },
      onLostPointerCapture: () => {
        grip = undefined;
      },
    };
  }, [moved]);
}

export function DialogContent({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  const { titleId } = useDialog();
  return <div id={getContentId(titleId)} {...attributes} className={joinClasses("dxu-dialog-content", className)} />;
}

const getContentId = (titleId: string) => `${titleId}-content`;

/** The dialog's buttons, from left to right: Cancel first, the main one last. */
export function DialogButtonBar({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-dialog-button-bar", className)} />;
}

Dialog.Backdrop = DialogBackdrop;
Dialog.Main = DialogMain;
Dialog.TitleBar = DialogTitleBar;
Dialog.Content = DialogContent;
Dialog.ButtonBar = DialogButtonBar;

export interface ModalProps extends Pick<DialogOptions, "isOpen" | "onClose" | "isDismissible" | "closeOnEsc"> {
  readonly title: ReactNode;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly children?: ReactNode;
}

/** A dialog that has to be answered first. */
export function Modal({ title, className, style, children, ...options }: ModalProps) {
  return (
    <Dialog {...options} trapFocus preventDocumentScroll>
      <Dialog.Backdrop />
      <Dialog.Main className={className} style={style}>
        <Dialog.TitleBar titleText={title} />
        {children}
      </Dialog.Main>
    </Dialog>
  );
}

export const ModalContent = DialogContent;
export const ModalButtonBar = DialogButtonBar;
