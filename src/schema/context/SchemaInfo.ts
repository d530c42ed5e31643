import type { SchemaKey } from "#schema/SchemaKey.ts";

/** What is known of a schema before its items are: its key, its texts and the schemas that it references. */
export interface SchemaInfo {
  readonly schemaKey: SchemaKey;
  readonly alias: string;
  readonly label?: string;
  readonly description?: string;
  readonly references: readonly SchemaReferenceInfo[];
}

export interface SchemaReferenceInfo {
  readonly schemaKey: SchemaKey;
}
