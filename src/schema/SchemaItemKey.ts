import { EntoName } from "./EntoName.ts";
import { type SchemaKey, SchemaMatchType } from "./SchemaKey.ts";

const schemaAndItem = /^([a-zA-Z_][a-zA-Z0-9_]*(?:\.\d+\.\d+\.\d+)?)[.:]([a-zA-Z_][a-zA-Z0-9_]*)$/;

/** Names an item and the schema that owns it. */
export class SchemaItemKey {
  readonly name: string;
  readonly schemaKey: SchemaKey;
  private _identity?: string;

  constructor(name: string, schemaKey: SchemaKey) {
    this.name = new EntoName(name).name;
    this.schemaKey = schemaKey;
  }

  get schemaName(): string {
    return this.schemaKey.name;
  }

  /** "Schema.Item". */
  get fullName(): string {
    return `${this.schemaKey.name}.${this.name}`;
  }

  /** The same text for all keys of the item, whatever their case and the version of its schema. */
  get identity(): string {
    this._identity ??= this.fullName.toLowerCase();
    return this._identity;
  }

  /** Whether both name the same item, whatever the versions of its schema. Case counts in the item's name. */
  matches(other: SchemaItemKey): boolean {
    return this.name === other.name && other.schemaKey.matches(this.schemaKey, SchemaMatchType.Latest);
  }

  /** Whether a text names this item: "Schema.Item" or "Schema:Item", with or without "1.0.7" between, in any case. */
  matchesFullName(text: string): boolean {
    if (text === this.fullName) return true;
    const given = text.toLowerCase();
    const schema = this.schemaName.toLowerCase();
    if (!given.startsWith(schema)) return false;
    const version = `.${this.schemaKey.version}`;
    const start = schema.length + (given.startsWith(version, schema.length) ? version.length : 0);
    const separator = given[start];
    return (separator === "." || separator === ":") && given.slice(start + 1) === this.name.toLowerCase();
  }
}

/**
 * Splits "Schema.Item" or "Schema:Item" into both parts; a version stays with the schema part.
 * Any other text is taken for the name of an item, with an empty schema part.
 */
export function parseFullName(fullName: string): [schemaName: string, itemName: string] {
  const parts = schemaAndItem.exec(fullName);
  return parts === null ? ["", fullName] : [parts[1], parts[2]];
}
