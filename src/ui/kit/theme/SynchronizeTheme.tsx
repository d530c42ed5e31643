/*
 * Writes the theme onto a document's body in a layout effect and undoes it in the cleanup. A
 * change of theme runs that cleanup first, so the next effect again reads the body's original
 * values and not its own marks.
 */
import { useLayoutEffect } from "react";
import { useFutureFlag } from "./FutureFlags.tsx";

export interface ThemeAttributes {
  readonly "data-dxu-theme": "light" | "dark";
  readonly "data-dxu-contrast": "high" | "default";
  readonly "data-dxu-bridge"?: "true";
}

export interface SynchronizeThemeProps {
  readonly theme: "light" | "dark";
  readonly contrast: "high" | "default";
  /** The document whose body is marked. */
  readonly ownerDocument: Document | undefined;
}

/** Marks the body with a theme as long as this is mounted, then puts back what was there. */
export function SynchronizeTheme({ theme, contrast, ownerDocument }: SynchronizeThemeProps) {
  const hasBridge = useFutureFlag("themeBridge") === true;
  useLayoutEffect(() => {
    const body = ownerDocument?.body;
    if (!body) return;
    // `null` stands for an absent attribute, both here and in what `getAttribute` returns, so
    // `setAttributes` serves to mark as well as to restore.
    const attributes = {
      "data-dxu-theme": theme,
      "data-dxu-contrast": contrast,
      "data-dxu-bridge": hasBridge ? "true" : null,
    };
    // Has to be read before the body is marked below.
    const before = Object.keys(attributes).map((name) => [name, body.getAttribute(name)] as const);
    // A class that was there already, as when the body is itself a root, stays after unmounting.
    const wasRoot = body.classList.contains("dxu-root");
    body.classList.add("dxu-root");
    setAttributes(body, Object.entries(attributes));
    return () => {
      if (!wasRoot) body.classList.remove("dxu-root");
      setAttributes(body, before);
    };
  }, [theme, contrast, hasBridge, ownerDocument]);
  return null;
}

function setAttributes(
  element: HTMLElement,
  attributes: Iterable<readonly [name: string, value: string | null]>,
): void {
  for (const [name, value] of attributes) {
    if (value === null) element.removeAttribute(name);
    else element.setAttribute(name, value);
  }
}
