import { type ReactNode, useEffect, useLayoutEffect, useReducer } from "react";
import { createPortal } from "react-dom";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { useLayout, useLayoutContext, useTabId } from "#ui/layout/LayoutContext.ts";
import { usePopoutsStore } from "#ui/layout/windows/popouts.ts";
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
    <TabIdContext value={tabId}>
      <PopoutThemeProvider>{isToolSettings ? toolSettingsContent : widgetContent}</PopoutThemeProvider>
    </TabIdContext>,
    content,
  );
}

/** Shows the menus, styles and messages of a tab's content in the window that the content is in. */
function PopoutThemeProvider({ children }: { readonly children: ReactNode }) {
  const tabId = useTabId();
  const portalContainer = usePopoutsStore(({ popouts }) => popouts.get(tabId));
  return (
    <ThemeProvider portalContainer={portalContainer} className="nz-tab-content">
      {children}
    </ThemeProvider>
  );
}

/** Calls back when the content of a tab leaves its place, and when it is in one again. */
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
