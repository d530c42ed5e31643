/*
 * Shows the main instruction of the current tool assistance and reads it again whenever that
 * changes; before VarnixApp is initialized the text is empty.
 */
import { useSyncExternalStore } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";

const subscribe = (onChange: () => void) =>
  VarnixApp.initialized ? VarnixApp.notifications.onToolAssistanceChanged.addListener(onChange) : () => {};
const getPrompt = () =>
  VarnixApp.initialized ? VarnixApp.notifications.toolAssistance?.mainInstruction.text : undefined;

/** Says what the active tool expects. */
export function ToolPrompt() {
  return <span className="pale">{useSyncExternalStore(subscribe, getPrompt)}</span>;
}
