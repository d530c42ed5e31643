// Refuses guides that name files or folders which no longer exist.
import { globSync, readFileSync } from "node:fs";
import { posix } from "node:path";

const paths = globSync("{*,{apps,docs,locales,scripts,src}/**}", { exclude: ["**/node_modules"] });
const known = new Set(paths.map((path) => path.replaceAll("\\", "/")));

/** What is between backticks and looks like a path. Commands, names of packages and what a build makes are none. */
const pathPattern = /`(?![/~@]|dist\/)([^`\s<>…]*(?:\/[^`\s<>…]*|\.(?:tsx?|css|js|json)))`/g;

const faults = [...known].filter((path) => /(^|\/)README\.md$|^ARCHITECTURE\.md$/.test(path)).flatMap(checkGuide);
if (faults.length > 0) {
  console.error(faults.join("\n"));
  process.exitCode = 1;
}

/** @param {string} guide */
function checkGuide(guide) {
  /** @type {string[]} */
  const unknown = [];
  // The lines of code samples are kept empty: they count, too.
  const text = readFileSync(guide, "utf8").replace(/^```.*?^```/gms, (sample) => sample.replace(/[^\n]/g, ""));
  for (const [index, line] of text.split("\n").entries()) {
    // A path may follow another one in its line, as in "`tiles/Tile.ts`, and `TileTree.ts` beside it".
    const folders = [posix.dirname(guide), ".", "src"];
    for (const [, name] of line.matchAll(pathPattern)) {
      const path = findPath(name, folders);
      if (path) folders.unshift(path, posix.dirname(path));
      else unknown.push(`${guide}:${index + 1} names ${name}, which is not there`);
    }
  }
  return unknown;
}

/**
 * Finds what a guide calls `name`: in one of the folders, or the only one of that name within a folder.
 * @param {string} name `*` stands for any part, `#` for `src/`
 * @param {string[]} folders
 */
function findPath(name, folders) {
  const tail = posix.normalize(name.replace(/^#/, "src/")).replace(/\/$/, "");
  if (tail.includes("*")) return folders.find((folder) => globSync(posix.join(folder, tail)).length > 0);
  const beside = folders.map((folder) => posix.join(folder, tail)).find((path) => known.has(path));
  if (beside) return beside;
  for (const folder of folders) {
    const start = folder === "." ? "" : `${folder}/`;
    const within = [...known].filter((path) => path.startsWith(start) && path.endsWith(`/${tail}`));
    const isInEachApp = within.length > 0 && within.every((path) => path.startsWith("apps/"));
    if (within.length === 1 || isInEachApp) return within[0];
  }
  return undefined;
}
