// Runs the benchmarks and prints one table: how long each of our fast paths takes, as a multiple of its peer's time in
// the same run. Arguments are areas or parts of file names: `npm run bench -- geometry`.
// With `--once`, it measures nothing: it calls those that only compute once each, and names what failed.
import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** @typedef {{ readonly name: string, readonly latency: { readonly p50: number } }} Task */
/** @typedef {{ readonly title: string, readonly failureMessages?: readonly string[], readonly benchmarks?: readonly { readonly tasks: readonly Task[] }[] }} Test */

const folder = mkdtempSync(join(tmpdir(), "bench-"));
const report = join(folder, "report.json");
// Without the test runner's own module loader, whose wrapping would distort every ratio.
const options = [
  "bench",
  "--run",
  // React's checks for developers would count as ours.
  "--mode=production",
  "--experimental.viteModuleRunner=false",
  "--reporter=json",
  `--outputFile=${report}`,
];
const isOnce = process.argv[2] === "--once";
/** Areas whose benchmarks need no processes or large models, which would take minutes. */
const computing = ["quantity", "geometry", "schema", "common/render"];
const filters = (isOnce ? computing : process.argv.slice(2)).map((name) => (/[./]/.test(name) ? name : `src/${name}/`));
try {
  const { status, stdout } = spawnSync(process.execPath, ["node_modules/vitest/vitest.mjs", ...options, ...filters], {
    encoding: "utf8",
    env: { ...process.env, NODE_ENV: "production", BENCH_ONCE: isOnce ? "1" : "" },
    stdio: ["ignore", "pipe", "inherit"],
  });
  if (status !== 0) process.exitCode = 1;
  if (existsSync(report)) {
    const results = JSON.parse(readFileSync(report, "utf8"));
    if (!isOnce) printTable(results);
    printFailures(results);
  } else console.error(stdout);
} finally {
  rmSync(folder, { recursive: true });
}

/**
 * @typedef {{ readonly name: string, readonly message?: string, readonly assertionResults: readonly Test[] }} File
 * @param {{ readonly testResults: readonly File[] }} results
 */
function printTable({ testResults }) {
  const rows = testResults.flatMap(({ assertionResults }) => assertionResults.flatMap(compare));
  rows.sort((a, b) => b.ratio - a.ratio);
  for (const { ratio, text } of rows)
    console.log(`${Number.isFinite(ratio) ? ratio.toFixed(2).padStart(8) : "        "}  ${text}`);
}

/** @param {{ readonly testResults: readonly File[] }} results */
function printFailures({ testResults }) {
  for (const { name, message, assertionResults } of testResults) {
    if (message) console.error(`  failed  ${name}: ${message}`);
    for (const { title, failureMessages = [] } of assertionResults)
      if (failureMessages.length > 0) console.error(`  failed  ${title}: ${failureMessages[0].split("\n")[0]}`);
  }
}

/**
 * A benchmark measures ours first, and then its peers. Those whose names begin with "ours" are ours too.
 * @param {Test} test
 */
function compare({ title, benchmarks = [] }) {
  const tasks = benchmarks.flatMap((benchmark) => benchmark.tasks);
  const isOurs = (/** @type {Task} */ task) => task === tasks[0] || task.name.startsWith("ours");
  const peers = tasks.filter((task) => !isOurs(task));
  return tasks.filter(isOurs).flatMap((own) => {
    const ownTime = own.latency.p50;
    const name = own.name === "ours" ? title : `${title}: ${own.name}`;
    const describe = (/** @type {number} */ time) => `${time.toPrecision(3)} ms`;
    if (peers.length === 0) return [{ ratio: Number.NaN, text: `${name}, ${describe(ownTime)}` }];
    return peers.map((peer) => {
      const peerTime = peer.latency.p50;
      return { ratio: ownTime / peerTime, text: `${name}, ${describe(ownTime)} / ${peer.name}, ${describe(peerTime)}` };
    });
  });
}
