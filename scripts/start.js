// Opens the host's window, from bundles that are up to date. Arguments go to the host.
import { resolve } from "node:path";

await import("./build.js");
if (process.exitCode) process.exit();

// The host runs in this very process, as if it had been started itself.
const main = resolve("dist/host/root/main.js");
process.argv[1] = main;
await import(main);
