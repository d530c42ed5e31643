import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { jsonrepair } from "jsonrepair";

const textsAndComments = /("(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*')|\/\/.*|\/\*[\s\S]*?\*\//g;

/** The settings and schema files of a folder, by name. */
export function listSettingsFiles(folder: string): string[] {
  const names = readdirSync(folder).filter((name) => /\.json5?$/i.test(name));
  return names.sort().map((name) => join(folder, name));
}

/** Reads a JSON file that people write by hand: with comments, trailing commas, names and texts quoted as they like. */
export function readSettingsFile(path: string): unknown {
  const text = readFileSync(path, "utf8").replace(textsAndComments, "$1").trim();
  try {
    // What was cut off would be completed with a mere piece of its last value.
    if (!/^(?:\{.*\}|\[.*\])$/s.test(text)) throw new SyntaxError("the text is cut off or isn't JSON");
    return JSON.parse(jsonrepair(text));
  } catch (error) {
    throw new Error(`${path} can't be read: ${error instanceof Error ? error.message : error}`);
  }
}
