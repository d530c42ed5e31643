import { VarnixError } from "#common/VarnixError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { type FuzzySearchResults, fuzzySearch } from "./FuzzySearch.ts";
import type { Tool, ToolType } from "./input/Tool.ts";

export const KeyinParseError = { ToolNotFound: 1, MismatchedQuotes: 2 } as const;
export type KeyinParseError = (typeof KeyinParseError)[keyof typeof KeyinParseError];

export const ParseAndRunResult = {
  Success: 0,
  ToolNotFound: 1,
  MismatchedQuotes: 2,
  BadArgumentCount: 3,
  FailedToRun: 4,
} as const;
export type ParseAndRunResult = (typeof ParseAndRunResult)[keyof typeof ParseAndRunResult];

export type ParseKeyinResult =
  | { readonly ok: true; readonly tool: ToolType; readonly args: string[] }
  | { readonly ok: false; readonly error: KeyinParseError };

/** The classes of tools, by their ids and by what people type to start them. */
export class ToolRegistry {
  readonly tools = new Map<string, ToolType>();
  private keyinList: ToolType[] | undefined;

  /** Adds a class, in place of one with the same id. Classes without an id are left out. */
  register(toolClass: ToolType, namespace?: string): void {
    if (namespace !== undefined) toolClass.namespace = namespace;
    const { toolId } = toolClass;
    if (toolId === "") return;
    if (toolClass.namespace === undefined) throw new VarnixError(-1, "Tools must have a namespace");
    this.tools.set(toolId, toolClass);
    this.keyinList = undefined;
  }

  unRegister(toolId: string): void {
    this.tools.delete(toolId);
    this.keyinList = undefined;
  }

  shutdown(): void {
    this.tools.clear();
    this.keyinList = undefined;
  }

  find(toolId: string): ToolType | undefined {
    return this.tools.get(toolId);
  }

  /** Makes a tool; `undefined` for an unknown id. */
  create(toolId: string, ...args: unknown[]): Tool | undefined {
    const toolClass = this.find(toolId);
    if (!toolClass)
      Logger.logWarning(
        `${FrontendLoggerCategory.Package}.Tools`,
        `There is no tool "${toolId}": register its class first`,
      );
    return toolClass && (Reflect.construct(toolClass, args) as Tool);
  }

  /** Makes a tool with the arguments and runs it with them. Resolves to whether it ran. */
  async run(toolId: string, ...args: unknown[]): Promise<boolean> {
    return (await this.create(toolId, ...args)?.run(...args)) ?? false;
  }

  /** The classes in the order of their registration. */
  getToolList(): ToolType[] {
    this.keyinList ??= [...this.tools.values()];
    return this.keyinList;
  }

  /** Finds the classes whose key-ins match what somebody has typed so far, the best ones first. */
  findPartialMatches(pattern: string): FuzzySearchResults<ToolType> {
    return fuzzySearch(this.getToolList(), ({ keyin }) => keyin, pattern);
  }

  /** Runs a key-in: what names a tool, then its arguments. What the tool throws goes to the caller. */
  async parseAndRun(keyin: string): Promise<ParseAndRunResult> {
    const parsed = this.parseKeyin(keyin);
    if (!parsed.ok)
      return parsed.error === KeyinParseError.MismatchedQuotes
        ? ParseAndRunResult.MismatchedQuotes
        : ParseAndRunResult.ToolNotFound;
    const { tool, args } = parsed;
    const isTooMany = tool.maxArgs !== undefined && args.length > tool.maxArgs;
    if (args.length < tool.minArgs || isTooMany) return ParseAndRunResult.BadArgumentCount;
    const instance = Reflect.construct(tool, []) as Tool;
    return (await instance.parseAndRun(...args)) ? ParseAndRunResult.Success : ParseAndRunResult.FailedToRun;
  }

  /**
   * Finds the tool of a key-in, in people's language, in English, or by its id, whatever the case. Arguments are
   * parted by blanks; those with blanks stand in quotes, in which two quotes are one.
   */
  parseKeyin(keyin: string): ParseKeyinResult {
    const words = splitWords(keyin);
    if (!words) return { ok: false, error: KeyinParseError.MismatchedQuotes };
    let found: ToolType | undefined;
    let length = 0;
    for (const tool of this.getToolList())
      for (const name of [tool.keyin, tool.englishKeyin, tool.toolId]) {
        const names = name.toLowerCase().split(/\s+/).filter(Boolean);
        // The longest name wins: "view rotate left" isn't "view rotate" with an argument.
        if (names.length <= length || names.length > words.length) continue;
        if (names.some((word, index) => words[index].toLowerCase() !== word)) continue;
        found = tool;
        length = names.length;
      }
    if (!found) return { ok: false, error: KeyinParseError.ToolNotFound };
    return { ok: true, tool: found, args: words.slice(length) };
  }
}

/** `undefined` when a quote is missing. */
function splitWords(text: string): string[] | undefined {
  const words: string[] = [];
  const pattern = /\s*(?:"((?:[^"]|"")*)"(?=\s|$)|([^\s"]+)(?=\s|$))\s*/y;
  while (pattern.lastIndex < text.length) {
    const at = pattern.lastIndex;
    const match = pattern.exec(text);
    if (!match) return text.slice(at).trim() === "" ? words : undefined;
    words.push(match[1]?.replaceAll('""', '"') ?? match[2]);
  }
  return words;
}
