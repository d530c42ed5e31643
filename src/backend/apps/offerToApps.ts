import { registerHooks } from "node:module";

/**
 * Makes modules of this process available to apps under their names: they get the same classes, not copies. `entry` is the
 * address of the file that the process begins with, in the folder of the backend.
 */
export function offerToApps(entry: string): void {
  const isSource = entry.endsWith(".ts");
  const modules = new Map([
    ["@lumaro/backend", new URL(isSource ? "api/backend.ts" : "api.js", entry).href],
    ["@lumaro/schema", new URL(isSource ? "../schema/api.ts" : "schemaApi.js", entry).href],
  ]);
  registerHooks({
    resolve(specifier, context, nextResolve) {
      const url = modules.get(specifier);
      return url ? { url, shortCircuit: true } : nextResolve(specifier, context);
    },
  });
}
