import type { HTMLAttributes, ReactNode } from "react";

export type ToastCategory = "positive" | "informational" | "negative" | "warning";

export interface ToastOptions {
  /** "persisting" keeps the toast until it is closed. Others close themselves. */
  readonly type?: "persisting" | "temporary";
  readonly hasCloseButton?: boolean;
  /** An action shown on the toast. */
  readonly link?: { readonly title: string; readonly onClick: () => void };
  readonly onRemove?: () => void;
  /** Where the toast can be found afterwards: it is seen to go there. */
  readonly animateOutTo?: Element;
  readonly domProps?: { readonly toastProps?: HTMLAttributes<HTMLDivElement> };
}

export interface ToastRecord extends ToastOptions {
  readonly id: number;
  readonly content: ReactNode;
  readonly category: ToastCategory;
  /** `false` once it is to close. */
  readonly isVisible?: boolean;
}

export type ToastPlacement = "top" | "top-start" | "top-end" | "bottom" | "bottom-start" | "bottom-end";

export interface ToasterSettings {
  readonly placement: ToastPlacement;
  /** "auto" puts the newest toast next to the edge of the window. */
  readonly order: "auto" | "ascending" | "descending";
}

export interface ToasterState {
  readonly toasts: readonly ToastRecord[];
  readonly settings: ToasterSettings;
}

export type ToastAction =
  | { readonly type: "add"; readonly toast: ToastRecord }
  | { readonly type: "remove"; readonly id: number }
  | { readonly type: "close-all" }
  | { readonly type: "settings"; readonly settings: Partial<ToasterSettings> };

export const initialToasterState: ToasterState = { toasts: [], settings: { order: "auto", placement: "top" } };

export function toastReducer(state: ToasterState, action: ToastAction): ToasterState {
  const { toasts, settings } = state;
  switch (action.type) {
    case "add": {
      const isTop = settings.placement.startsWith("top");
      const isNewestFirst = settings.order === "auto" ? isTop : settings.order === "descending";
      return { settings, toasts: isNewestFirst ? [action.toast, ...toasts] : [...toasts, action.toast] };
    }
    case "remove":
      return { settings, toasts: toasts.filter(({ id }) => id !== action.id) };
    case "close-all":
      return { settings, toasts: toasts.map((toast) => ({ ...toast, isVisible: false })) };
    case "settings":
      return { toasts, settings: { ...settings, ...action.settings } };
    default:
      return state;
  }
}
