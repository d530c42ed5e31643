// Makes a fresh clone ready: packages, and a Chromium for the host's windows and for the browser tests. Runs before
// `npm start` and `npm test`, on whatever Node the machine has; what follows runs on the Node that the packages bring.
import { execSync } from "node:child_process";
import { statSync } from "node:fs";
import { findChromium } from "./chromium.js";

/** @param {string} file */
const changed = (file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
/** @param {string} command @param {string} purpose */
const run = (command, purpose) => {
  console.error(`${purpose} …`);
  execSync(command, { stdio: ["ignore", 2, 2] });
};

if (changed("node_modules/.package-lock.json") < changed("package-lock.json")) run("npm ci", "Installing packages");

if (!findChromium()) {
  if (process.platform !== "linux" || process.getuid?.() !== 0) {
    console.error(
      "Lumaro draws its windows with Chromium: install it (Debian: apt-get install chromium), or set CHROMIUM.",
    );
    process.exit(1);
  }
  run(
    "apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -qqy --no-install-recommends chromium",
    "Installing Chromium",
  );
}
