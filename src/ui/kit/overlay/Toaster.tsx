import {
  createContext,
  type Dispatch,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
} from "react";
import { getWindow, isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import {
  SvgCloseSmall,
  SvgInfoCircular,
  SvgStatusError,
  SvgStatusSuccess,
  SvgStatusWarning,
} from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import {
  initialToasterState,
  type ToastAction,
  type ToastCategory,
  type ToasterSettings,
  type ToasterState,
  type ToastOptions,
  type ToastRecord,
  toastReducer,
} from "./toastReducer.ts";
import "./Toaster.css";

const StateContext = createContext<ToasterState | undefined>(undefined);
const DispatchContext = createContext<Dispatch<ToastAction> | undefined>(undefined);
StateContext.displayName = "a ToastProvider or a ThemeProvider";
DispatchContext.displayName = StateContext.displayName;

/** How long a message takes to fade, in milliseconds, as the style has it. */
const fadeTime = 150;
/** How long messages stay, in milliseconds. Errors stay for longer, since people must read them. */
const displayTimes: Readonly<Record<ToastCategory, number>> = {
  positive: 5000,
  informational: 7000,
  warning: 10_000,
  negative: 15_000,
};

const icons: Readonly<Record<ToastCategory, typeof SvgStatusError>> = {
  positive: SvgStatusSuccess,
  informational: SvgInfoCircular,
  warning: SvgStatusWarning,
  negative: SvgStatusError,
};

let lastId = 0;

export interface ToastProviderProps {
  /** Shows the toasts raised below in the stack of the provider around this one. */
  readonly inherit?: boolean;
  readonly children?: ReactNode;
}

export function ToastProvider({ inherit = false, children }: ToastProviderProps) {
  const outerState = useContext(StateContext);
  const outerDispatch = useContext(DispatchContext);
  const [ownState, ownDispatch] = useReducer(toastReducer, initialToasterState);
  const inherits = inherit && outerState !== undefined && outerDispatch !== undefined;
  return (
    <DispatchContext value={inherits ? outerDispatch : ownDispatch}>
      <StateContext value={inherits ? outerState : ownState}>{children}</StateContext>
    </DispatchContext>
  );
}

export interface ToastHandle {
  /** Does nothing once the toast is gone. */
  close(): void;
}

export type ShowToast = (content: ReactNode, options?: ToastOptions) => ToastHandle;

export interface ToasterActions extends Readonly<Record<ToastCategory, ShowToast>> {
  readonly closeAll: () => void;
  readonly setSettings: (settings: Partial<ToasterSettings>) => void;
}

/** Returns what shows short notifications in this window. It may be kept, and called from anywhere. */
export function useToaster(): ToasterActions {
  const dispatch = useSafeContext(DispatchContext);
  return useMemo(() => {
    const show =
      (category: ToastCategory): ShowToast =>
      (content, options) => {
        const id = ++lastId;
        dispatch({ type: "add", toast: { ...options, id, content, category } });
        return { close: () => dispatch({ type: "remove", id }) };
      };
    return {
      positive: show("positive"),
      informational: show("informational"),
      negative: show("negative"),
      warning: show("warning"),
      closeAll: () => dispatch({ type: "close-all" }),
      setSettings: (settings) => dispatch({ type: "settings", settings }),
    };
  }, [dispatch]);
}

/** The stack of toasts. A theme root has one already. */
export function Toaster() {
  const { toasts, settings } = useSafeContext(StateContext);
  return (
    // Screen readers read what is added to it. They would miss a region that comes with its text.
    <div
      aria-live="polite"
      aria-relevant="additions"
      className={`dxu-toast-wrapper dxu-placement-${settings.placement}`}
    >
      {toasts.map((toast) => (
        <Toast key={toast.id} {...toast} />
      ))}
    </div>
  );
}

/** One toast. Its time stands still while somebody points at it or has the focus in it. */
function Toast({
  id,
  content,
  category,
  type,
  hasCloseButton,
  link,
  onRemove,
  animateOutTo,
  domProps,
  isVisible,
}: ToastRecord) {
  const dispatch = useSafeContext(DispatchContext);
  const element = useRef<HTMLDivElement>(null);
  const latestOnRemove = useRef(onRemove);
  latestOnRemove.current = onRemove;
  const isPersisting = type === "persisting";

  const remove = useCallback(() => dispatch({ type: "remove", id }), [dispatch, id]);
  const focusedBefore = useRef<EventTarget | null>(null);

  useEffect(() => {
    const toast = element.current;
    if (!toast) return;
    if (isVisible === false) {
      const leaving = setTimeout(remove, fadeTime);
      return () => clearTimeout(leaving);
    }
    if (isPersisting) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      clearTimeout(timer);
      // The focus may still be in it after the pointer has left, and the other way round.
      timer = setTimeout(() => (toast.matches(":hover, :focus-within") ? wait() : remove()), displayTimes[category]);
    };
    const hold = () => clearTimeout(timer);
    const listeners = { pointerenter: hold, focusin: hold, pointerleave: wait, focusout: wait };
    for (const [name, listener] of Object.entries(listeners)) toast.addEventListener(name, listener);
    wait();
    return () => {
      hold();
      for (const [name, listener] of Object.entries(listeners)) toast.removeEventListener(name, listener);
    };
  }, [remove, isVisible, isPersisting, category]);

  useEffect(() => () => latestOnRemove.current?.(), []);
  useLayoutEffect(() => {
    const toast = element.current;
    // The toast is still in the page then.
    return () => {
      if (toast && animateOutTo) showWay(toast, animateOutTo);
    };
  }, [animateOutTo]);

  const Icon = icons[category];
  const { translate } = useTranslation();
  const { className, ...toastProps } = domProps?.toastProps ?? {};
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notes where the focus was
    <div
      ref={element}
      // Errors are read out at once, the rest when the reader has finished.
      role={category === "negative" ? "alert" : undefined}
      {...toastProps}
      onFocus={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) focusedBefore.current = relatedTarget;
      }}
      className={joinClasses("dxu-toast", `dxu-${category}`, isVisible === false && "dxu-leaving", className)}
    >
      <Icon aria-hidden />
      <div className="dxu-toast-content">{content}</div>
      {link && (
        <button type="button" className="dxu-anchor" onClick={link.onClick}>
          {link.title}
        </button>
      )}
      {(hasCloseButton ?? !isPersisting) && (
        <IconButton
          styleType="borderless"
          size="small"
          label={translate("general.close")}
          onClick={() => {
            remove();
            // Gives the focus back, so that people can go on typing.
            if (isHtmlElement(focusedBefore.current)) focusedBefore.current.focus();
          }}
        >
          <SvgCloseSmall />
        </IconButton>
      )}
    </div>
  );
}

/** Moves an empty box from a toast that goes to where its message is kept. */
function showWay(toast: HTMLElement, target: Element): void {
  const view = getWindow(toast);
  const [from, to] = [toast, target].map((element) => element.getBoundingClientRect());
  if (to.width === 0 || view.matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  const box = toast.ownerDocument.createElement("div");
  box.className = "dxu-toast-way";
  Object.assign(box.style, toPixels(from));
  toast.closest(".dxu-toast-wrapper")?.after(box);
  const remove = () => box.remove();
  box
    .animate([{}, { ...toPixels(to), opacity: 0 }], { duration: fadeTime, easing: "ease-in" })
    .finished.then(remove, remove);
}

function toPixels({ left, top, width, height }: DOMRect) {
  return { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` };
}
