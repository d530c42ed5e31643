// Opens the host's window, from bundles that are up to date. Arguments go to the host.
import { enableCompileCache } from "node:module";
import { resolve } from "node:path";

// The host's processes are there sooner when their code needn't be compiled anew.
process.env.NODE_COMPILE_CACHE = resolve("node_modules/.cache/compile");
enableCompileCache(process.env.NODE_COMPILE_CACHE);

const { buildBundles } = await import("./build.js");
/** @param {string[]} names */
const prepare = async (names) => {
  const failed = await buildBundles(names);
  // The host runs without an app that can't be built.
  if (failed.some((name) => name !== "apps")) process.exit(1);
};
await prepare(["host"]);

// The host runs in this very process, as if it had been started itself.
process.argv[1] = resolve("dist/host/root/main.js");
const { asyncLumaroMain } = await import(resolve("dist/host/root/start.js"));
// The other bundles are looked at while the browser starts.
await asyncLumaroMain(() => prepare(["page", "apps"]));
