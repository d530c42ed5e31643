// Bundles the page, the host's processes and the apps of the project: those that are out of date, or with --all every one.
// `scripts/start.js` does the same in two steps.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { accessSync, constants, mkdirSync } from "node:fs";
import { isStale } from "./recordInputs.js";

/** What makes each bundle, keyed by its name. */
const commands = {
  page: ["node_modules/vite/bin/vite.js", "build", "--logLevel", "warn"],
  host: ["node_modules/rolldown/bin/cli.mjs", "-c", "--silent"],
  apps: ["scripts/packApp.js"],
};

/**
 * Returns whether it could.
 * @param {string} name @param {readonly string[]} command
 */
async function build(name, command) {
  const env = { ...process.env, NODE_ENV: "production" };
  const [code] = await once(spawn(process.execPath, command, { stdio: ["ignore", 2, 2], env }), "exit");
  if (code !== 0) console.error(`Building the ${name} failed`);
  return code === 0;
}

/**
 * Makes those of the bundles that are out of date. Returns the names of those that can't be made.
 * @param {string[]} [names]
 */
export async function buildBundles(names = Object.keys(commands), isDue = isStale) {
  if (!names.some(isDue)) return [];
  try {
    mkdirSync("dist", { recursive: true });
    accessSync("dist", constants.W_OK);
  } catch (error) {
    // Waiting for the lock would take minutes, and in vain.
    console.error(`Some of the code isn't built yet, and the folder "dist" can't be written to: ${error}`);
    return names;
  }
  // Another start may be building the same, which takes minutes on a busy machine.
  const { lock } = await import("proper-lockfile");
  const release = await lock("dist", {
    lockfilePath: "dist/.lock",
    retries: { retries: 6000, minTimeout: 100, maxTimeout: 100 },
  });
  try {
    const due = Object.entries(commands).filter(([name]) => names.includes(name) && isDue(name));
    if (due.length > 0) console.error(`Building ${due.map(([name]) => name).join(" and ")} …`);
    const built = await Promise.all(due.map(([name, command]) => build(name, command)));
    return due.flatMap(([name], index) => (built[index] ? [] : [name]));
  } finally {
    await release();
  }
}

if (import.meta.main) {
  const isDue = process.argv.includes("--all") ? () => true : isStale;
  if ((await buildBundles(undefined, isDue)).length > 0) process.exitCode = 1;
}
