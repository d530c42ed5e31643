/*
 * Renders one widget of the layout state by its id: the tab bar, the content of the active tab and
 * the drop targets. The id goes into a context, so the parts inside find the widget without props.
 * A minimized widget keeps its tab bar but has no content container.
 */
import type { ComponentPropsWithRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTabContent } from "#ui/layout/content/useTabContent.ts";
import { WidgetTargets } from "#ui/layout/drag/targets.tsx";
import { useLayout, WidgetIdContext } from "#ui/layout/LayoutContext.ts";
import { getTabElementId, getTabPanelId } from "./tabIds.ts";
import { WidgetTabBar } from "./WidgetTabBar.tsx";
import "./Widget.css";

export interface WidgetProps extends ComponentPropsWithRef<"section"> {
  readonly widgetId: string;
}

/** A box of tabs with the content of the active one. */
export function Widget({ widgetId, className, children, ...attributes }: WidgetProps) {
  // An id without a record renders nothing. The hooks stay above that return, as React needs the
  // same ones in each render.
  const widget = useLayout(({ widgets }) => widgets[widgetId]);
  const label = useLayout(({ tabs }) => tabs[widget?.activeTabId ?? ""]?.label);
  if (!widget) return null;
  return (
    <WidgetIdContext value={widgetId}>
      <section
        aria-label={label}
        {...attributes}
        className={joinClasses("nz-widget", widget.minimized && "nz-minimized", className)}
        data-widget-id={widgetId}
      >
        <WidgetTabBar />
        {!widget.minimized && <WidgetContentContainer tabId={widget.activeTabId} />}
        <WidgetTargets />
        {children}
      </section>
    </WidgetIdContext>
  );
}

/** The place where the content of a widget's active tab shows. */
export function WidgetContentContainer({ tabId }: { readonly tabId: string }) {
  // React gives this element no children; the ref from `useTabContent` ties it to the tab's
  // content.
  return (
    <div
      ref={useTabContent(tabId)}
      role="tabpanel"
      id={getTabPanelId(tabId)}
      aria-labelledby={getTabElementId(tabId)}
      className="nz-widget-content"
    />
  );
}
