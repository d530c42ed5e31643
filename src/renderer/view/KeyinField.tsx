import type { KeyboardEvent } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ParseAndRunResult } from "#frontend/tools/ToolRegistry.ts";
import { reportFailure } from "#renderer/logging/reportFailure.ts";
import { text } from "#renderer/texts.ts";
import { AutoSuggest } from "#ui/kit/input/AutoSuggest.tsx";
import "./KeyinField.css";

const failures = new Map<ParseAndRunResult, string>([
  [ParseAndRunResult.ToolNotFound, "view.keyin.unknown"],
  [ParseAndRunResult.MismatchedQuotes, "view.keyin.quotes"],
  [ParseAndRunResult.BadArgumentCount, "view.keyin.arguments"],
  [ParseAndRunResult.FailedToRun, "view.keyin.failed"],
]);

/** Runs a tool by what people type. What can't be run is told, and stays to be mended. */
export function KeyinField({ onClose }: { readonly onClose: () => void }) {
  const run = async (keyin: string) => {
    if (keyin.trim() === "") return;
    const result = await VarnixApp.tools.parseAndRun(keyin);
    const key = failures.get(result);
    if (key === undefined) onClose();
    else {
      const message = new NotifyMessageDetails(OutputMessagePriority.Warning, text(key, { keyin }));
      VarnixApp.notifications.outputMessage(message);
    }
  };
  const onEnter = ({ currentTarget }: KeyboardEvent) => {
    // The suggestion that is marked is meant, not the text.
    if (!(currentTarget instanceof HTMLInputElement) || currentTarget.hasAttribute("aria-activedescendant")) return;
    run(currentTarget.value).catch(reportFailure);
  };
  return (
    <AutoSuggest
      className="keyin"
      setFocus
      aria-label={text("view.keyin.label")}
      placeholder={text("view.keyin.label")}
      options={suggest}
      onSuggestionSelected={({ value }) => {
        // A tool that needs to be told more waits for that.
        if (VarnixApp.tools.find(value)?.minArgs === 0) run(value).catch(reportFailure);
      }}
      onPressEnter={onEnter}
      onPressEscape={onClose}
    />
  );
}

function suggest(typed: string) {
  if (typed.trim() === "") return [];
  const found = Array.from(VarnixApp.tools.findPartialMatches(typed), ({ item }) => item);
  return found.slice(0, 12).map(({ toolId, keyin }) => ({ value: toolId, label: keyin }));
}
