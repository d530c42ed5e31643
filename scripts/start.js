// Opens the host's window, from bundles that are up to date. Arguments go to the host.
import { enableCompileCache } from "node:module";
import { resolve } from "node:path";

// The host's processes are there sooner when their code needn't be compiled anew.
process.env.NODE_COMPILE_CACHE = resolve("node_modules/.cache/compile");
enableCompileCache(process.env.NODE_COMPILE_CACHE);

await import("./build.js");
if (process.exitCode) process.exit();

// The host runs in this very process, as if it had been started itself.
const main = resolve("dist/host/root/main.js");
process.argv[1] = main;
await import(main);
