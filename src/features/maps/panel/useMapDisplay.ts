import { useEffect, useReducer } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** Draws a component again when the viewport shows another view, or its style changes. */
export function useMapDisplay(viewport: ScreenViewport | undefined): void {
  const [, update] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!viewport) return;
    const removals = [viewport.onChangeView.addListener(update), viewport.onDisplayStyleChanged.addListener(update)];
    return () => {
      for (const remove of removals) remove();
    };
  }, [viewport]);
}
