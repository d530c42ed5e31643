import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";

/** Files that change every bundle. */
const common = ["package-lock.json", "vite.config.ts", "rolldown.config.ts"];

/** @param {string} name */
const getRecordPath = (name) => join("dist", `${name}.inputs.json`);

/**
 * A plugin for both bundlers, which notes the files that a bundle was made of.
 * @param {string} name of the bundle
 * @param {string} [copiedFolder] whose files go along as they are
 */
export function recordInputs(name, copiedFolder) {
  const folder = process.cwd();
  let start = 0;
  return {
    name: "record-inputs",
    buildStart() {
      start = Date.now();
    },
    /** @this {{ getModuleIds(): Iterable<string> }} */
    writeBundle() {
      const modules = Array.from(this.getModuleIds(), (id) => id.split("?")[0]);
      // Relative, so that a copy of the project looks at its own files.
      const files = modules
        .filter((id) => id.startsWith(folder) && !id.includes("node_modules"))
        .map((id) => relative(folder, id));
      if (copiedFolder) files.push(...readdirSync(copiedFolder).map((file) => join(copiedFolder, file)));
      mkdirSync(join(folder, "dist"), { recursive: true });
      writeFileSync(join(folder, getRecordPath(name)), JSON.stringify({ start, files: [...common, ...files] }));
    },
  };
}

/**
 * Whether the bundle is missing, or one of its files has changed since it was made.
 * @param {string} name of the bundle
 */
export function isStale(name) {
  try {
    const { start, files } = JSON.parse(readFileSync(getRecordPath(name), "utf8"));
    return files.some((/** @type {string} */ file) => statSync(file).mtimeMs > start);
  } catch {
    return true;
  }
}
