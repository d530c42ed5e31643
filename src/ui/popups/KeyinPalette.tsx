/*
 * Turns typed text into a list of matching commands and runs the one chosen, or the text itself.
 * Typing filters the list, the arrow keys or the pointer mark an entry, and Enter or a click goes
 * on with it. The focus stays in the field all the while; the marked entry is only announced
 * through its id. A run that succeeds is added to the history and closes the palette, and one that
 * fails leaves it open with a message.
 */
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { KeyinParseError, ParseAndRunResult } from "#frontend/tools/ToolRegistry.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { FilteredText } from "#ui/kit/frame/FilteredText.tsx";
import { SvgSearch } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { ToolUtilities } from "#ui/stage/toolSettings/ToolUtilities.ts";
import { type FoundCommand, findCommands, listCommands } from "./findCommands.ts";
import { keyinHistory } from "./keyinHistory.ts";
import type { KeyinEntry } from "./keyins.ts";
import "./KeyinPalette.css";

/**
 * The last part of the text key for each way to fail. Success has no entry, as `run` looks here
 * only after ruling it out.
 */
const failures = {
  [ParseAndRunResult.ToolNotFound]: "unknown",
  [ParseAndRunResult.MismatchedQuotes]: "quotes",
  [ParseAndRunResult.BadArgumentCount]: "arguments",
  [ParseAndRunResult.FailedToRun]: "failed",
} as const;

export interface KeyinPaletteProps {
  readonly keyins: readonly KeyinEntry[];
  /** Called with what was run. */
  readonly onItemExecuted?: (keyin: string) => void;
  readonly onClose: () => void;
}

/** Finds commands by their names, and runs them. What can't be run stays to be mended, with the reason below. */
export function KeyinPalette({ keyins, onItemExecuted, onClose }: KeyinPaletteProps) {
  const { translate } = useTranslation();
  const [typed, setTyped] = useState("");
  // An index into `found`, not into all commands, so it goes back to 0 with each change of the
  // text.
  const [marked, mark] = useState(0);
  const [failure, setFailure] = useState<string>();
  const history = useHistory();
  // Listing depends on the key-ins alone and is kept apart from the search, which runs again for
  // each letter typed.
  const commands = useMemo(() => listCommands(keyins), [keyins]);
  const found = useMemo(() => findCommands(commands, typed, history), [commands, typed, history]);
  const hasFound = found.length > 0;
  // With words after its name a command isn't in the list, but can be run.
  const isUnknown = !hasFound && getError(typed) === KeyinParseError.ToolNotFound;
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The options are the direct children of the list in the order of `found`, so the index fits
    // both. Another element among them would shift it. With "nearest" the list stays still while
    // the entry is in view.
    list.current?.children[marked]?.scrollIntoView({ block: "nearest" });
  }, [marked]);

  // A command that asks or shows something goes on there.
  useEffect(() => modalDialogs.onDialogChangedEvent.addListener(onClose), [onClose]);

  // Each change of the text comes through here, also that by `choose`, so an old message never
  // stands below new text.
  const type = (text: string) => {
    setTyped(text);
    mark(0);
    setFailure(undefined);
  };
  const run = async (keyin: string) => {
    // Parsed for the history, which needs to know the tool and not just the result.
    const parsed = VarnixApp.tools.parseKeyin(keyin);
    const result = await VarnixApp.tools.parseAndRun(keyin);
    if (result !== ParseAndRunResult.Success)
      return setFailure(translate(`keyinbrowser.${failures[result]}`, { keyin }));
    // For a tool that takes secrets only its name is remembered, without the arguments typed after
    // it.
    keyinHistory.add(parsed.ok && parsed.tool.takesSecrets ? parsed.tool.keyin : keyin);
    onItemExecuted?.(keyin);
    // A command that opens a dialog may have closed the palette already through the listener
    // above, so the owner can be told twice.
    onClose();
  };
  // What is thrown while running ends up as a message too. The palette stays open then, since
  // `run` never gets to its end.
  const start = (keyin: string) => {
    run(keyin).catch((error: unknown) => setFailure(error instanceof Error ? error.message : String(error)));
  };
  // With `minArgs` 1 a click only puts the name and a space into the field. Once an argument is
  // typed, Enter runs the whole text.
  const choose = ({ keyin, toolClass }: FoundCommand) => {
    // A tool with required arguments waits for them.
    if (toolClass && toolClass.minArgs > 0) type(`${keyin} `);
    else start(keyin);
  };
  const hearKey = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Adding the length keeps the sum from going below zero: with 5 found, up from 0 gives (0 - 1
    // + 5) % 5 = 4, and down from 4 gives 10 % 5 = 0. For an empty list the divisor is 1, as a
    // remainder by 0 would be `NaN`.
    if (step) mark((marked + step + found.length) % Math.max(found.length, 1));
    else if (event.key === "Enter") {
      // Arguments that were typed win over the marked entry, which would run without them. Without
      // arguments the marked entry wins, even if the text is only part of its name. If nothing is
      // found, the text runs as it stands, unless it is blank.
      const parsed = VarnixApp.tools.parseKeyin(typed);
      const hasArguments = parsed.ok && parsed.args.length > 0;
      if (!hasArguments && found[marked]) choose(found[marked]);
      else if (typed.trim() !== "") start(typed);
    } else return;
    // Only for the keys handled above: the arrows would also move the caret. Other keys have
    // returned by now and reach the field as usual.
    event.preventDefault();
  };
  return (
    <div className="uifw-keyin-palette">
      <div className="uifw-field">
        <SvgSearch />
        <input
          role="combobox"
          aria-label={translate("keyinbrowser.label")}
          aria-expanded={hasFound}
          aria-controls={`${id}-list`}
          aria-activedescendant={hasFound ? `${id}-${marked}` : undefined}
          aria-autocomplete="list"
          placeholder={translate("keyinbrowser.label")}
          autoComplete="off"
          spellCheck={false}
          value={typed}
          onChange={({ target }) => type(target.value)}
          onKeyDown={hearKey}
        />
        <kbd>Esc</kbd>
      </div>
      <div ref={list} id={`${id}-list`} role="listbox" aria-label={translate("keyinbrowser.commands")}>
        {found.map((command, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field has the focus and handles the keys
          <div
            key={command.keyin}
            id={`${id}-${index}`}
            role="option"
            aria-selected={index === marked}
            onPointerMove={() => mark(index)}
            onClick={() => choose(command)}
          >
            <CommandIcon {...command} />
            <FilteredText value={command.label} matches={command.labelMatches} />
            <FilteredText value={command.keyin} matches={command.keyinMatches} className="uifw-pale" />
          </div>
        ))}
      </div>
      {failure !== undefined && (
        <StatusMessage role="alert" status="negative">
          {failure}
        </StatusMessage>
      )}
      <footer>
        {hasFound && (
          <span>
            <kbd>↑</kbd> <kbd>↓</kbd> {translate("keyinbrowser.choose")}
          </span>
        )}
        {!isUnknown && (
          <span>
            <kbd>Enter</kbd> {translate("keyinbrowser.run")}
          </span>
        )}
        <span role="status">
          {hasFound && translate("keyinbrowser.count", { count: found.length })}
          {isUnknown && failure === undefined && translate("keyinbrowser.unknown", { keyin: typed.trim() })}
        </span>
      </footer>
    </div>
  );
}

/**
 * `undefined` means that the text can be parsed, not that running it will succeed.
 */
function getError(keyin: string): KeyinParseError | undefined {
  const parsed = VarnixApp.tools.parseKeyin(keyin);
  return parsed.ok ? undefined : parsed.error;
}

/**
 * The tool's own icon comes before the one that its spec names. Without a tool class the span
 * stays, but empty.
 */
function CommandIcon({ toolClass }: FoundCommand) {
  const icon = toolClass && (ToolUtilities.getIcon(toolClass) ?? <SpecIcon iconSpec={toolClass.iconSpec} />);
  return <span className="uifw-command-icon">{icon}</span>;
}

const noHistory: readonly string[] = [];

/**
 * Empty until loading is done, so the search works at once and is then repeated with the history.
 * It is read once per opening; if that fails, the error is reported and the list does without it.
 */
function useHistory(): readonly string[] {
  const [history, setHistory] = useState(noHistory);
  useEffect(() => {
    keyinHistory.load().then(setHistory, UnexpectedErrors.handle);
  }, []);
  return history;
}
