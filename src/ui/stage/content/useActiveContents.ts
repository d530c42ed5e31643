/*
 * Lets a component follow the contents and the layout of the active screen. Both are read anew
 * from the screen's definition whenever a screen or a content layout is activated.
 */
import { useSyncExternalStore } from "react";
import { frontstageEvents, getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import type { ContentGroup } from "./ContentGroup.ts";
import type { ContentLayoutDef } from "./ContentLayoutDef.ts";

function subscribe(onChange: () => void): () => void {
  const { onFrontstageActivatedEvent, onContentLayoutActivatedEvent } = frontstageEvents;
  const removals = [
    onFrontstageActivatedEvent.addListener(onChange),
    onContentLayoutActivatedEvent.addListener(onChange),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}

/** Returns the contents of the active screen with their layout. They are replaced together. */
export function useActiveContents(): {
  readonly contentLayoutDef: ContentLayoutDef | undefined;
  readonly contentGroup: ContentGroup | undefined;
} {
  // Each value has a snapshot of its own. An object built anew on each read would never equal the
  // last one, and React would draw without end.
  const contentLayoutDef = useSyncExternalStore(subscribe, () => getActiveFrontstageDef()?.contentLayoutDef);
  const contentGroup = useSyncExternalStore(subscribe, () => getActiveFrontstageDef()?.contentGroup);
  return { contentLayoutDef, contentGroup };
}
