/*
 * Parses a file's UTF-8 text as JSON; a missing file or malformed text throws.
 */
import { readFileSync } from "node:fs";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

/** Reads a schema document. */
export function readSchemaFile(path: string): SchemaProps {
  return JSON.parse(readFileSync(path, "utf8"));
}
