/*
 * Takes a typed command, suggests tools that match it and runs it through the tool registry. A run
 * that succeeds closes the field; one that fails puts its reason below and leaves the text to be
 * changed. Enter and a chosen suggestion both go through the same starting function, which also
 * catches what the registry throws.
 */
import { type KeyboardEvent, useState } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ParseAndRunResult } from "#frontend/tools/ToolRegistry.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { AutoSuggest } from "#ui/kit/input/AutoSuggest.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import "./KeyinField.css";

/**
 * Holds only the results that count as failures. A result that isn't listed here closes the field,
 * so a new kind of failure needs an entry to be seen.
 */
const failures = new Map<ParseAndRunResult, string>([
  [ParseAndRunResult.ToolNotFound, "view.keyin.unknown"],
  [ParseAndRunResult.MismatchedQuotes, "view.keyin.quotes"],
  [ParseAndRunResult.BadArgumentCount, "view.keyin.arguments"],
  [ParseAndRunResult.FailedToRun, "view.keyin.failed"],
]);

/** Runs a tool by what people type. What can't be run stays to be mended, with the reason below. */
export function KeyinField({ onClose }: { readonly onClose: () => void }) {
  const [failure, setFailure] = useState<string>();
  const run = async (keyin: string) => {
    // Blank input is neither run nor taken as a reason to close.
    if (keyin.trim() === "") return;
    const key = failures.get(await VarnixApp.tools.parseAndRun(keyin));
    if (key === undefined) onClose();
    else setFailure(text(key, { keyin }));
  };
  const start = (keyin: string) => {
    run(keyin).catch((error: unknown) => setFailure(reportFailure(error)));
  };
  // The text is read from the element because this component keeps no copy of it.
  const onEnter = ({ currentTarget }: KeyboardEvent) => {
    // The suggestion that is marked is meant, not the text.
    if (!(currentTarget instanceof HTMLInputElement) || currentTarget.hasAttribute("aria-activedescendant")) return;
    start(currentTarget.value);
  };
  return (
    <div className="keyin">
      <AutoSuggest
        setFocus
        aria-label={text("view.keyin.label")}
        placeholder={text("view.keyin.label")}
        options={suggest}
        onSuggestionSelected={({ value }) => {
          // A tool that needs to be told more waits for that.
          if (VarnixApp.tools.find(value)?.minArgs === 0) start(value);
        }}
        onPressEnter={onEnter}
        onPressEscape={(event) => {
          // The selection outlives this one.
          event.preventDefault();
          onClose();
        }}
      />
      {failure !== undefined && (
        <StatusMessage role="alert" status="negative">
          {failure}
        </StatusMessage>
      )}
    </div>
  );
}

function suggest(typed: string) {
  if (typed.trim() === "") return [];
  // At most 12 matches are offered: of 30 found, the first 12 in the registry's order.
  const found = Array.from(VarnixApp.tools.findPartialMatches(typed), ({ item }) => item);
  return found.slice(0, 12).map(({ toolId, keyin }) => ({ value: toolId, label: keyin }));
}
