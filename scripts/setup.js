// Makes a fresh clone ready: packages, and with --browser a Chromium. Runs before `npm test` and `npm start`,
// on whatever Node the machine has; what follows it runs on the Node that the packages bring.
import { execSync } from "node:child_process";
import { statSync } from "node:fs";
import { findChromium } from "./chromium.js";

/** @param {string} file */
const changed = (file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
/** @param {string} command */
const run = (command) => execSync(command, { stdio: ["ignore", 2, 2] });

if (changed("node_modules/.package-lock.json") < changed("package-lock.json")) run("npm ci");

if (process.argv.includes("--browser") && !findChromium()) {
  if (process.platform !== "linux" || process.getuid?.() !== 0) {
    console.error("The browser tests need Chromium: install it (Debian: apt-get install chromium), or set CHROMIUM.");
    process.exit(1);
  }
  run("apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -qqy --no-install-recommends chromium");
}
