/*
 * Renders a component again when another frontstage becomes active.
 */
import { useSyncExternalStore } from "react";
import { frontstageEvents, getActiveFrontstageDef } from "./activeFrontstage.ts";
import type { FrontstageDef } from "./FrontstageDef.ts";

/**
 * Defined once outside the hook, since React subscribes anew whenever it gets another function.
 */
const subscribe = (onChange: () => void) => frontstageEvents.onFrontstageActivatedEvent.addListener(onChange);

/** Returns the screen that is shown. */
export function useActiveFrontstageDef(): FrontstageDef | undefined {
  return useSyncExternalStore(subscribe, getActiveFrontstageDef);
}
