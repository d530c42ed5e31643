import type { HideIsolateEmphasizeActionHandler } from "./HideIsolateEmphasizeActionHandler.ts";
import { HideIsolateEmphasizeManager } from "./HideIsolateEmphasizeManager.ts";

let current: HideIsolateEmphasizeActionHandler | undefined;

/** Returns what carries out the commands: that of the application, or else the framework's own. */
export function getEmphasizeHandler(): HideIsolateEmphasizeActionHandler {
  current ??= new HideIsolateEmphasizeManager();
  return current;
}

/** Replaces what carries out the commands; `undefined` brings the framework's own back. */
export function setEmphasizeHandler(handler: HideIsolateEmphasizeActionHandler | undefined): void {
  current = handler;
}

/** Ends all that is hidden, isolated or emphasized in the selected view. */
export async function showAllInView(): Promise<void> {
  const handler = getEmphasizeHandler();
  await handler.processClearEmphasize();
  await handler.processClearOverrideCategories();
  await handler.processClearOverrideModels();
}
