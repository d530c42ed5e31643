// Bundles the page, the host's processes and the apps of the project: those that are out of date, or with --all every one.
import { spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import { isStale } from "./recordInputs.js";

/** By the name of the bundle, what makes it. */
const commands = {
  page: ["node_modules/vite/bin/vite.js", "build", "--logLevel", "warn"],
  host: ["node_modules/rolldown/bin/cli.mjs", "-c", "--silent"],
  apps: ["scripts/packApp.js"],
};

const isStaleOrAll = process.argv.includes("--all") ? () => true : isStale;

/** @param {string} name @param {string[]} command */
const build = (name, command) =>
  new Promise((resolve, reject) => {
    spawn(process.execPath, command, { stdio: ["ignore", 2, 2], env: { ...process.env, NODE_ENV: "production" } })
      .once("error", reject)
      .once("exit", (code) => (code === 0 ? resolve(name) : reject(new Error(`Building the ${name} failed`))));
  });

if (Object.keys(commands).some(isStaleOrAll)) {
  mkdirSync("dist", { recursive: true });
  // Another start may be building the same, which takes minutes on a busy machine.
  const { lock } = await import("proper-lockfile");
  const release = await lock("dist", {
    lockfilePath: "dist/.lock",
    retries: { retries: 6000, minTimeout: 100, maxTimeout: 100 },
  });
  try {
    const stale = Object.entries(commands).filter(([name]) => isStaleOrAll(name));
    if (stale.length > 0) console.error(`Building ${stale.map(([name]) => name).join(" and ")} …`);
    await Promise.all(stale.map(([name, command]) => build(name, command)));
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  } finally {
    await release();
  }
}
