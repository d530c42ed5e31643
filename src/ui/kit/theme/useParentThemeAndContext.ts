/*
 * Finds the theme around a component. A context wins; only without one is the DOM read, from
 * attributes that are then watched, so that a later change draws the component again.
 */
import { useContext, useLayoutEffect, useState } from "react";
import { ThemeContext, type ThemeContextValue } from "./ThemeContext.ts";

export interface ParentTheme {
  readonly theme: "light" | "dark" | "os" | undefined;
  readonly highContrast: boolean | undefined;
  readonly context: ThemeContextValue | undefined;
}

/** Returns the theme around an element: that of the context, or of the nearest marked ancestor when there is no context. */
export function useParentThemeAndContext(rootElement: Element | null): ParentTheme {
  const context = useContext(ThemeContext);
  const [observed, setObserved] = useState<Pick<ParentTheme, "theme" | "highContrast">>();
  useLayoutEffect(() => {
    // The search starts at the parent, so a mark on the element itself doesn't count as the theme
    // around it.
    const marked = context ? undefined : rootElement?.parentElement?.closest("[data-dxu-theme]");
    if (!marked) return;
    // Any mark but "dark" reads as light, so "os" can come only from a context.
    const read = () =>
      setObserved({
        theme: marked.getAttribute("data-dxu-theme") === "dark" ? "dark" : "light",
        highContrast: marked.getAttribute("data-dxu-contrast") === "high",
      });
    read();
    const observer = new MutationObserver(read);
    observer.observe(marked, { attributeFilter: ["data-dxu-theme", "data-dxu-contrast"] });
    return () => observer.disconnect();
  }, [rootElement, context]);
  return {
    theme: context?.theme ?? observed?.theme,
    highContrast: context?.themeOptions.highContrast ?? observed?.highContrast,
    context,
  };
}
