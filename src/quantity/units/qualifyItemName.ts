/** The full name of an item that a schema names: "FT" and "u:FT" in the schema "Units" are "Units.FT". */
export function qualifyItemName(raw: string, schemaName: string): string {
  return raw.includes(".") ? raw : `${schemaName}.${stripAliasPrefix(raw)}`;
}

/** The name without the alias of a schema: "FT" for "u:FT". */
export function stripAliasPrefix(raw: string): string {
  return raw.includes(":") ? raw.split(":")[1] : raw;
}
