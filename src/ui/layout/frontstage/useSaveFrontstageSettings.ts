import { useEffect } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { UiStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";
import type { LayoutStore } from "#ui/layout/LayoutContext.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { saveLayout } from "./savedLayout.ts";

/** How soon the places of panels are saved, in milliseconds from the last change on. */
const saveDelay = 1000;

/** Saves the layout of a screen when people pause, leave the screen or close the page. */
export function useSaveFrontstageSettings(
  frontstageDef: FrontstageDef,
  layout: LayoutStore,
  storage: UiStateStorage,
): void {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const saveNow = () => {
      if (timer === undefined) return;
      clearTimeout(timer);
      timer = undefined;
      // One that was restored has no layout until it is shown again, and must not get the old one back.
      const state = frontstageDef.nineZoneState;
      if (state) saveLayout(storage, frontstageDef, state).catch(UnexpectedErrors.handle);
    };
    const unsubscribe = layout.subscribe(({ draggedTab }) => {
      if (draggedTab || !frontstageDef.nineZoneState) return;
      clearTimeout(timer);
      timer = setTimeout(saveNow, saveDelay);
    });
    addEventListener("pagehide", saveNow);
    return () => {
      unsubscribe();
      removeEventListener("pagehide", saveNow);
      saveNow();
    };
  }, [frontstageDef, layout, storage]);
}
