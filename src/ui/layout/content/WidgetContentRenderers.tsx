import { useEffect, useLayoutEffect, useReducer } from "react";
import { createPortal } from "react-dom";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useLayout, useLayoutContext } from "#ui/layout/LayoutContext.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";

/** Draws the content of each tab from when it is first shown, wherever the tab is then. */
export function WidgetContentRenderers() {
  const { contentManager } = useLayoutContext();
  const tabs = useLayout((state) => state.tabs);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => {
    const remove = contentManager.onContentsChanged.addListener(drawAgain);
    // Places that came with this component have told already.
    drawAgain();
    return remove;
  }, [contentManager]);
  useEffect(() => contentManager.dropOthers(tabs), [contentManager, tabs]);
  return Object.keys(tabs).map((id) => {
    const content = contentManager.getContent(id);
    return content && <WidgetContentRenderer key={id} tabId={id} content={content} />;
  });
}

interface WidgetContentRendererProps {
  readonly tabId: string;
  readonly content: HTMLElement;
}

function WidgetContentRenderer({ tabId, content }: WidgetContentRendererProps) {
  const { widgetContent, toolSettingsContent } = useLayoutContext();
  const isUnloaded = useLayout(({ tabs }) => tabs[tabId]?.unloaded === true);
  const isToolSettings = useLayout(({ toolSettings }) => toolSettings?.tabId === tabId);
  if (isUnloaded) return null;
  return createPortal(
    <TabIdContext value={tabId}>{isToolSettings ? toolSettingsContent : widgetContent}</TabIdContext>,
    content,
  );
}

/** Hears when the content of a tab leaves its place, and when it is in one again. */
export function useTabTransientState(tabId: string, onSave?: () => void, onRestore?: () => void): void {
  const { contentManager } = useLayoutContext();
  const latest = useLatestRef({ onSave, onRestore });
  useLayoutEffect(() => {
    const removers = [
      contentManager.onSaveTransientState.addListener((id) => id === tabId && latest.current.onSave?.()),
      contentManager.onRestoreTransientState.addListener((id) => id === tabId && latest.current.onRestore?.()),
    ];
    return () => {
      for (const remove of removers) remove();
    };
  }, [contentManager, tabId, latest]);
}
