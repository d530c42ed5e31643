import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ToolType } from "#frontend/tools/input/Tool.ts";
import { matchesWords, type TextRange } from "#ui/kit/foundation/matchesWords.ts";
import type { KeyinEntry } from "./keyins.ts";

/** Something that people can run by its name. */
export interface Command {
  readonly keyin: string;
  /** The name on buttons; the key-in for what has none. */
  readonly label: string;
  readonly toolClass?: ToolType;
}

export interface FoundCommand extends Command {
  /** The parts of the label and of the key-in that match. */
  readonly labelMatches: readonly TextRange[];
  readonly keyinMatches: readonly TextRange[];
}

/** Returns the commands of key-ins, with the names of their tools. */
export function listCommands(keyins: readonly KeyinEntry[]): readonly Command[] {
  const tools = new Map(
    VarnixApp.tools.getToolList().flatMap((toolClass) => [
      [toolClass.englishKeyin, toolClass],
      [toolClass.keyin, toolClass],
    ]),
  );
  return keyins.map(({ value }) => {
    const toolClass = tools.get(value);
    return { keyin: value, label: toolClass?.flyover ?? value, toolClass };
  });
}

/**
 * Returns the commands that match what was typed, the best ones first: those whose name begins like it. When nothing was
 * typed, these are all, with those of the history before the others.
 */
export function findCommands(
  commands: readonly Command[],
  typed: string,
  history: readonly string[],
): readonly FoundCommand[] {
  const text = typed.trim();
  const getAge = ({ keyin }: Command) => {
    const index = history.indexOf(keyin);
    return index < 0 ? history.length : index;
  };
  if (text === "")
    return commands
      .map((command) => ({ ...command, labelMatches: [], keyinMatches: [] }))
      .sort((a, b) => getAge(a) - getAge(b));
  return commands
    .flatMap((command) => {
      const labelMatches = matchesWords(text, command.label);
      const keyinMatches = matchesWords(text, command.keyin);
      if (!labelMatches && !keyinMatches) return [];
      return [{ ...command, labelMatches: labelMatches ?? [], keyinMatches: keyinMatches ?? [] }];
    })
    .sort((a, b) => getRank(a) - getRank(b) || getAge(a) - getAge(b));
}

/** Fewer pieces are a better match, and a match of the name is better than one of the key-in. */
function getRank({ labelMatches, keyinMatches }: FoundCommand): number {
  const [matches, start] = labelMatches.length > 0 ? [labelMatches, 0] : [keyinMatches, 100];
  return start + 2 * matches.length + (matches[0]?.start === 0 ? 0 : 1);
}
