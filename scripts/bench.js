// Runs the benchmarks and prints one table: how long each of our fast paths takes, as a multiple of its peer's time in
// the same run. Where we are furthest behind comes first, what has no peer last. Arguments are areas or parts of file names: `npm run bench -- geometry`.
// With `--once`, it measures nothing: it calls those that only compute once each, and names what failed.
import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** @typedef {{ readonly name: string, readonly latency: { readonly p50: number } }} Task */
/** @typedef {{ readonly title: string, readonly failureMessages?: readonly string[], readonly benchmarks?: readonly { readonly tasks: readonly Task[] }[] }} Test */

/** Begins the names of peers. */
const peerMark = "peer: ";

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
  rows.sort((a, b) => (b.ratio ?? 0) - (a.ratio ?? 0));
  for (const { ratio, text } of rows) console.log(`${(ratio?.toFixed(2) ?? "").padStart(8)}  ${text}`);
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
 * Each of our steps is compared with the peers that follow it, up to the next step of
 * ours that has its own, or with the last ones before it.
 * @param {Test} test
 * @returns {{ readonly ratio?: number, readonly text: string }[]}
 */
function compare({ title, benchmarks = [] }) {
  const tasks = benchmarks.flatMap((benchmark) => benchmark.tasks);
  const isPeer = (/** @type {Task | undefined} */ task) => task?.name.startsWith(peerMark) === true;
  const describe = (/** @type {Task} */ { latency }) => `${latency.p50.toPrecision(3)} ms`;
  return tasks.flatMap((own, index) => {
    if (isPeer(own)) return [];
    const next = tasks.findIndex((task, i) => i > index && isPeer(task));
    const last = tasks.findLastIndex(isPeer);
    const first = next >= 0 ? next : tasks.findLastIndex((task, i) => i < last && !isPeer(task)) + 1;
    const end = tasks.findIndex((task, i) => i > first && !isPeer(task));
    const peers = last < 0 ? [] : tasks.slice(first, end < 0 ? undefined : end);
    const name = `${own.name === "ours" ? title : `${title}: ${own.name}`}, ${describe(own)}`;
    if (peers.length === 0) return [{ text: name }];
    return peers.map((peer) => ({
      ratio: own.latency.p50 / peer.latency.p50,
      text: `${name} / ${peer.name.slice(peerMark.length)}, ${describe(peer)}`,
    }));
  });
}
