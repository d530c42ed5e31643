import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import JSON5 from "json5";

/** The settings and schema files of a folder, by name. */
export function listSettingsFiles(folder: string): string[] {
  const names = readdirSync(folder).filter((name) => /\.json5?$/i.test(name));
  return names.sort().map((name) => join(folder, name));
}

/** Reads a JSON5 file, as people write them by hand. */
export function readSettingsFile(path: string): unknown {
  try {
    return JSON5.parse(readFileSync(path, "utf8"));
  } catch (error) {
    throw new Error(`${path} can't be read: ${error instanceof Error ? error.message : error}`);
  }
}
