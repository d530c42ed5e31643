import { useSyncExternalStore } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { Markup } from "#frontend/markup/Markup.ts";
import { MarkupApp } from "#frontend/markup/MarkupApp.ts";

const subscribe = (onChange: () => void) => MarkupApp.onChanged.addListener(onChange);

/** Returns the drawing that people work on, if a view is being marked up. */
export function useMarkup(): Markup | undefined {
  return useSyncExternalStore(subscribe, () => MarkupApp.markup);
}

/** Returns the names of the steps that can be taken back and made again. */
export function useMarkupSteps({ undo }: Markup): { readonly undoName?: string; readonly redoName?: string } {
  const follow = (onChange: () => void) => undo.onChanged.addListener(onChange);
  const undoName = useSyncExternalStore(follow, () => undo.undoName);
  const redoName = useSyncExternalStore(follow, () => undo.redoName);
  return { undoName, redoName };
}

const subscribeToTools = (onChange: () => void) => VarnixApp.toolAdmin.activeToolChanged.addListener(onChange);

export function useActiveToolId(): string | undefined {
  return useSyncExternalStore(subscribeToTools, () => VarnixApp.toolAdmin.activeTool?.toolId);
}
