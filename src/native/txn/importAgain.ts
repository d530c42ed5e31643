import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { SchemaImport } from "#native/schema/importSchemas.ts";
import { readSchemaProps } from "#native/schema/readSchemaProps.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { ClassProps, PropertyProps, SchemaProps } from "#schema/json/SchemaProps.ts";

/**
 * Imports the schemas of a local transaction once more, on top of those that others have imported. Where these don't go
 * together, versions that later transactions import may: `newer` has them. Throws when nothing fits.
 */
export function importAgain(
  file: EntoFile,
  schemas: readonly SchemaProps[],
  newer: readonly SchemaProps[],
): SchemaImport {
  try {
    return importBeside(file, schemas);
  } catch (error) {
    if (!(error instanceof EntoSchemaError)) throw error;
    const refusal = new CorvaneError(
      VarnixStatus.VersionTooOld,
      `Schemas that were imported here don't go with those of others. Import a version that has all of both: ${error.message}`,
    );
    if (newer.length === 0) throw refusal;
    try {
      return importBeside(file, findNewest([...schemas, ...newer]));
    } catch (second) {
      throw second instanceof EntoSchemaError ? refusal : second;
    }
  }
}

function importBeside(file: EntoFile, schemas: readonly SchemaProps[]): SchemaImport {
  for (const schema of schemas) {
    const known = readSchemaProps(file.connection, schema.name);
    if (!known || versionOf(known).compare(versionOf(schema)) < 0) continue;
    // The import would leave it alone. It may be another one of the same name and version.
    const missing = findMissing(known, schema);
    if (missing !== undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.DuplicateSchema,
        `${missing} isn't in ${known.name} ${known.version} of others`,
      );
  }
  return file.importSchemas(schemas);
}

function findNewest(schemas: readonly SchemaProps[]): SchemaProps[] {
  const newest = new Map<string, SchemaProps>();
  for (const schema of schemas) {
    const known = newest.get(schema.name);
    if (!known || versionOf(known).compare(versionOf(schema)) < 0) newest.set(schema.name, schema);
  }
  return [...newest.values()];
}

function versionOf({ version }: SchemaProps): EntoVersion {
  return EntoVersion.fromString(version);
}

/** The full name of an item or property that the other version lacks, or has in another form. */
function findMissing(known: SchemaProps, wanted: SchemaProps): string | undefined {
  const items = new Map(Object.entries(known.items ?? {}).map(([name, item]) => [name.toLowerCase(), item]));
  for (const [name, item] of Object.entries(wanted.items ?? {})) {
    const other = items.get(name.toLowerCase());
    if (other?.schemaItemType !== item.schemaItemType) return `${wanted.name}.${name}`;
    const properties = new Map(
      (other as ClassProps).properties?.map((property) => [property.name.toLowerCase(), property]),
    );
    for (const property of (item as ClassProps).properties ?? []) {
      const known = properties.get(property.name.toLowerCase());
      if (!known || typeOf(known) !== typeOf(property)) return `${wanted.name}.${name}.${property.name}`;
    }
  }
  return undefined;
}

function typeOf({ type, typeName }: PropertyProps): string {
  return `${type} ${typeName}`.toLowerCase();
}
