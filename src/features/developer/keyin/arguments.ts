import { readDecimal } from "#frontend/quantity/readDecimal.ts";

/** The named arguments of a key-in. A short name finds those that begin with it: `i` finds "intensity=0.5". */
export interface KeyinArguments {
  get(name: string): string | undefined;
  /** Only "1" and "0" are booleans. */
  getBoolean(name: string): boolean | undefined;
  /** Reads the number that the value begins with. */
  getInteger(name: string): number | undefined;
  getFloat(name: string): number | undefined;
}

/** Reads arguments such as "size=3". Others are left out: a tool may read them by their places. */
export function parseArgs(args: readonly string[]): KeyinArguments {
  const values = new Map<string, string>();
  for (const argument of args) {
    const [name, value, ...others] = argument.split("=");
    if (value !== undefined && others.length === 0) values.set(name.toLowerCase(), value);
  }
  const get = (wanted: string) => {
    const start = wanted.toLowerCase();
    for (const [name, value] of values) if (name.startsWith(start)) return value;
    return undefined;
  };
  return {
    get,
    getBoolean: (name) =>
      new Map([
        ["1", true],
        ["0", false],
      ]).get(get(name) ?? ""),
    getInteger: (name) => parseInteger(get(name)),
    getFloat: (name) => parseNumber(get(name)),
  };
}

/** A number with a comma, which isn't the first one of a list. */
const withComma = /^\s*[-+]?\d*,\d+(?![\d,])/;

/**
 * Reads the number that an argument begins with, with a point or a comma before its decimals. `undefined` when it begins with
 * none.
 */
export function parseNumber(argument = ""): number | undefined {
  const [typed] = withComma.exec(argument) ?? [];
  const number = typed === undefined ? Number.parseFloat(argument) : readDecimal(typed);
  return Number.isNaN(number) ? undefined : number;
}

/** Like `parseNumber`, for a whole number. */
export function parseInteger(argument = ""): number | undefined {
  const number = Number.parseInt(argument, 10);
  return Number.isNaN(number) ? undefined : number;
}

const booleans: ReadonlyMap<string, boolean> = new Map([
  ["on", true],
  ["true", true],
  ["1", true],
  ["off", false],
  ["false", false],
  ["0", false],
]);

/**
 * Reads whether to switch something on or off. Returns `undefined` for the other way round, which is also meant without an
 * argument, and the argument itself when it says something else.
 */
export function parseToggle(argument?: string): boolean | string | undefined {
  const text = argument?.toLowerCase() ?? "toggle";
  return text === "toggle" ? undefined : (booleans.get(text) ?? argument);
}

/** Returns `undefined` for what is neither on nor off. */
export function parseBoolean(argument?: string): boolean | undefined {
  return booleans.get(argument?.toLowerCase() ?? "");
}
