import { parseArgs } from "node:util";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";

/** The start options among the arguments of the process; `undefined` when the root has given none. */
export function decodeArgsIntoBackendOpts(args: readonly string[]): BackendInitOptions | undefined {
  const options = { initState: { type: "string" } } as const;
  const { initState } = parseArgs({ args: [...args], options, strict: false }).values;
  return typeof initState === "string" && initState ? JSON.parse(initState) : undefined;
}

/** With what this process was started. */
export const backendInitOpts = decodeArgsIntoBackendOpts(process.argv.slice(2));
