import { jsonrepair } from "jsonrepair";
import { type FileEncryption, FileHandler } from "./FileHandler.ts";

/**
 * A JSON file. What people break when they edit one by hand (a comment, a comma too many, a missing quote) is
 * repaired on reading. The contents are unchecked: the caller knows what they should be.
 */
export class JSONFileHandler extends FileHandler<unknown> {
  constructor(path: string, options: { readonly encryption?: FileEncryption } = {}) {
    super({ ...options, path, transform: { read: parseJson, write: formatJson }, recover: [repairJson] });
  }
}

/** Some editors put a byte order mark in front; trimming takes it away. */
function parseJson(text: string): unknown {
  return JSON.parse(text.trim());
}

function formatJson(value: unknown): string {
  const text = JSON.stringify(value, null, 2);
  if (text === undefined) throw new TypeError(`A value of type ${typeof value} has no JSON form`);
  return text;
}

/** Refuses what never was JSON, and a text that was cut off: its last value may be a mere piece of the true one. */
function repairJson(text: string): unknown {
  const ends = `${text.trim().at(0)}${text.trim().at(-1)}`;
  if (ends !== "{}" && ends !== "[]") throw new SyntaxError("The text is cut off or isn't JSON");
  return JSON.parse(jsonrepair(text));
}
