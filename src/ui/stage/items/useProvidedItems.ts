import { useMemo, useSyncExternalStore } from "react";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { UiItemsManager } from "./UiItemsManager.ts";

/** Grows with each provider that comes or goes. */
let changeCount = 0;
UiItemsManager.onUiProviderRegisteredEvent.addListener(() => {
  changeCount++;
});

const subscribe = (onChange: () => void) => UiItemsManager.onUiProviderRegisteredEvent.addListener(onChange);

/** Returns a number that is another one after each provider that came or went. */
export function useProviderChanges(): number {
  return useSyncExternalStore(subscribe, () => changeCount);
}

/**
 * Returns what the providers have for the active screen. They are asked again when one comes or goes, when another screen
 * is shown, and for another `getItems`: keep that the same between renders.
 */
export function useProvidedItems<T>(getItems: (frontstageDef: FrontstageDef) => readonly T[]): readonly T[] {
  const frontstageDef = useActiveFrontstageDef();
  const count = useProviderChanges();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count tells that there are others
  return useMemo(() => (frontstageDef ? getItems(frontstageDef) : []), [frontstageDef, getItems, count]);
}
