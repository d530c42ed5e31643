import { InvalidArgumentError } from "commander";
import { defaultLoggerLevelsConfig } from "#common/host/configLogger.ts";
import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { parseArgs } from "#root/files/parseArgs.ts";

/** The lowest level that is logged, by verbosity. */
const levels = ["None", "Error", "Warning", "Info", "Trace"];

/** Reads the option's value on the command line. */
export function parseVerbosity(text: string): number {
  if (/^[0-4]$/.test(text)) return Number(text);
  throw new InvalidArgumentError(
    "It must be 0 (nothing), 1 (errors), 2 (warnings), 3 (information) or 4 (everything).",
  );
}

/** What the command line asks for; `undefined` when it says nothing. Without a number it is everything. */
export function getVerbosity(args: readonly string[] = process.argv.slice(2)): number | undefined {
  const { silent, verbose } = parseArgs({
    args: [...args],
    options: { silent: { type: "boolean", short: "s" }, verbose: { type: "string", short: "v" } },
  }).values;
  if (silent) return 0;
  if (verbose === undefined) return undefined;
  const verbosity = Number(verbose);
  return typeof verbose === "string" && levels[verbosity] ? verbosity : levels.length - 1;
}

export function getLoggerLevels(verbosity: number | undefined): LoggerLevelsConfig {
  return verbosity === undefined ? defaultLoggerLevelsConfig : { defaultLevel: levels[verbosity] };
}
