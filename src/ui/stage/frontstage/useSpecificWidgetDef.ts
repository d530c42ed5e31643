/*
 * Looks up a widget in the active frontstage on each render, and again after an activation or a
 * change of widgets.
 */
import { useSyncExternalStore } from "react";
import type { WidgetDef } from "#ui/stage/widgets/WidgetDef.ts";
import { frontstageEvents, getActiveFrontstageDef } from "./activeFrontstage.ts";

function subscribe(onChange: () => void): () => void {
  const { onFrontstageActivatedEvent, onFrontstageWidgetsChangedEvent } = frontstageEvents;
  const removals = [
    onFrontstageActivatedEvent.addListener(onChange),
    onFrontstageWidgetsChangedEvent.addListener(onChange),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}

/** Returns the widget of the active screen with this id. */
export function useSpecificWidgetDef(widgetId: string): WidgetDef | undefined {
  // React compares the results with `Object.is`, so an event causes a render only when the lookup
  // gives another object.
  return useSyncExternalStore(subscribe, () => getActiveFrontstageDef()?.findWidgetDef(widgetId));
}
