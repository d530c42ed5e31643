// Makes a fresh clone ready: packages, and a Chromium for the host's windows and for the browser tests. Runs before the
// commands of `package.json`, on whatever Node the machine has; what follows runs on the Node that the packages bring.
// With `--packages`, it does without Chromium.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, statfsSync } from "node:fs";
import { findChromium } from "./chromium.js";

/** @typedef {{ readonly version?: string, readonly optional?: boolean }} Package */
/** @param {string} lockFile @returns {Readonly<Record<string, Package>>} */
const readPackages = (lockFile) => (existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, "utf8")).packages : {});
/** @param {string} command @param {string} purpose */
const run = (command, purpose) => {
  console.error(`${purpose} …`);
  // The command says itself why it fails.
  if (spawnSync(command, { shell: true, stdio: ["ignore", 2, 2] }).status !== 0) process.exit(1);
};

// Optional packages are there on some systems only.
const { "": _project, ...wanted } = readPackages("package-lock.json");
const installed = readPackages("node_modules/.package-lock.json");
const isInstalled = (/** @type {[string, Package]} */ [path, { version, optional }]) =>
  installed[path] ? installed[path].version === version : optional;
if (!Object.entries(wanted).every(isInstalled)) {
  // On a full disk npm tries again and again, without a word.
  const { bavail, bsize } = statfsSync(".");
  if (!existsSync("node_modules") && bavail * bsize < 1.1e9) {
    console.error(`The packages need 1.1 GB on the disk, and only ${Math.floor((bavail * bsize) / 1e6)} MB are free.`);
    process.exit(1);
  }
  run("npm ci", "Installing packages");
}

if (!process.argv.includes("--packages") && !findChromium()) {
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
