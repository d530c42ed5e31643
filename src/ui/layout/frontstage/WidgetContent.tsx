import type { ReactNode } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { useTabTransientState } from "#ui/layout/content/WidgetContentRenderers.tsx";
import { useTabId } from "#ui/layout/LayoutContext.ts";
import { useSpecificWidgetDef } from "#ui/stage/frontstage/useSpecificWidgetDef.ts";
import { WidgetFallback } from "#ui/stage/widgets/WidgetFallback.tsx";
import "./WidgetContent.css";

/** What the widget shows whose tab is around. One that fails harms only itself. */
export function WidgetContent() {
  const tabId = useTabId();
  const widgetDef = useSpecificWidgetDef(tabId);
  useTabTransientState(
    tabId,
    () => widgetDef?.saveTransientState(),
    () => widgetDef?.restoreTransientState(),
  );
  return (
    <ScrollableWidgetContent itemId={tabId} providerId={widgetDef?.initialConfig.providerId}>
      <FailureGuard fallback={<WidgetFallback />} resetKey={widgetDef?.reactNode}>
        {widgetDef?.reactNode}
      </FailureGuard>
    </ScrollableWidgetContent>
  );
}

export interface ScrollableWidgetContentProps {
  /** The id of the widget, by which others find its content in the page. */
  readonly itemId?: string;
  /** The key of the items provider that the widget comes from. */
  readonly providerId?: string;
  readonly children?: ReactNode;
}

/** Scrolls what is longer than its widget. What scrolls by itself takes the room there is. */
export function ScrollableWidgetContent({ itemId, providerId, children }: ScrollableWidgetContentProps) {
  return (
    <div
      className="uifw-scrollable-widget-content"
      data-item-id={itemId}
      data-item-type={itemId && "widget"}
      data-item-provider-id={providerId}
    >
      {children}
    </div>
  );
}
