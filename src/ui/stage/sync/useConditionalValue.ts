import { useLayoutEffect, useState } from "react";
import { type Conditional, getConditionalValue } from "#ui/kit/foundation/Conditional.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { isConditional } from "#ui/stage/items/ConditionalValue.ts";
import { hasEventOfInterest } from "./hasEventOfInterest.ts";
import { uiEventDispatcher } from "./UiEventDispatcher.ts";

/** Calls the listener when one of these sync UI events comes. */
export function useSyncUiEvents(eventIds: readonly string[], listener: (eventIds: ReadonlySet<string>) => void): void {
  const latest = useLatestRef({ eventIds, listener });
  // Before the next event can come: an effect that waits for the paint would miss one.
  useLayoutEffect(
    () =>
      uiEventDispatcher.onSyncUiEvent.addListener((event) => {
        if (hasEventOfInterest(event.eventIds, latest.current.eventIds)) latest.current.listener(event.eventIds);
      }),
    [latest],
  );
}

/** Returns what the function returned at first, or when one of these sync UI events last came. */
export function useConditionalValue<T>(getValue: () => T, eventIds: readonly string[]): T {
  const [value, setValue] = useState(getValue);
  useSyncUiEvents(eventIds, () => setValue(() => getValue()));
  return value;
}

/** Returns what a label, icon or flag of an item is now, and draws the component again when that changes. */
export function useConditionalProp<T>(conditional: Conditional<T>): T {
  const [, redraw] = useState(() => {
    if (isConditional(conditional)) conditional.refresh();
    return {};
  });
  const value = getConditionalValue(conditional);
  useSyncUiEvents(isConditional(conditional) ? conditional.syncEventIds : noEvents, () => {
    if (!isConditional(conditional)) return;
    // Another component may have refreshed it just now: what counts is what this one has drawn.
    conditional.refresh();
    if (!Object.is(getConditionalValue(conditional), value)) redraw({});
  });
  return value;
}

const noEvents: readonly string[] = [];
