import { type ParseArgsConfig, parseArgs as parseWithNode } from "node:util";

/** Reads command-line options, tolerating those it wasn't told of and arguments that are none. */
export function parseArgs<T extends ParseArgsConfig>(config: T) {
  return parseWithNode({ allowPositionals: true, strict: false, ...config });
}
