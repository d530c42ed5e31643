import { type RefCallback, useCallback } from "react";
import { useLayoutContext } from "#ui/layout/LayoutContext.ts";

/** Takes the place where a tab shows: its content moves there, and leaves when the place goes. */
export function useTabContent(tabId: string): RefCallback<HTMLElement> {
  const { contentManager } = useLayoutContext();
  return useCallback(
    (place) => {
      if (!place) return;
      contentManager.setContainer(tabId, place);
      return () => contentManager.clearContainer(tabId, place);
    },
    [contentManager, tabId],
  );
}
