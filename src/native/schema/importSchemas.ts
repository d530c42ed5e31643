import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { EntoName } from "#schema/EntoName.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { checkSchema } from "./checkSchema.ts";
import { rebuildClassHierarchy } from "./classHierarchy.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { readAllSchemaProps } from "./readSchemaProps.ts";
import { SchemaCatalog } from "./SchemaCatalog.ts";
import { SchemaStore } from "./SchemaStore.ts";
import { TableMapper } from "./TableMapper.ts";
import type { TableChange } from "./tableChanges.ts";
import { UpgradeCheck } from "./UpgradeCheck.ts";

export interface SchemaImport {
  /** The names of the schemas that are new or newer now. */
  readonly imported: readonly string[];
  readonly tableChanges: readonly TableChange[];
}

/**
 * Adds schemas to a file, or brings them to a newer version, within the current transaction. Schemas that the file
 * has in the same version or a newer compatible one are left alone. When anything is wrong with any of them,
 * nothing changes at all.
 */
export function importSchemas(connection: SqliteConnection, schemas: readonly SchemaProps[]): SchemaImport {
  // Files are mostly up to date: so their documents wait until something is missing.
  const wanted = schemas.filter((schema) => isNews(schema, readVersion(connection, schema.name)));
  if (wanted.length === 0) return { imported: [], tableChanges: [] };
  const [before, after] = [new SchemaCatalog(), new SchemaCatalog()];
  const stored = loadFileSchemas(connection);
  for (const schema of readAllSchemaProps(connection, stored.documents)) {
    before.add(schema);
    after.add(schema);
  }
  for (const schema of wanted) after.add(schema);
  const ordered = orderByReferences([...after.allSchemas()], after);
  const isUpgrade = wanted.some(({ name }) => before.findSchema(name));
  // What builds on an upgraded schema has to go with it, unless something was wrong with it before.
  for (const schema of isUpgrade ? ordered : wanted)
    if (wanted.includes(schema) || isSound(schema, before)) checkSchema(schema, after);
  if (isUpgrade) {
    const upgrade = new UpgradeCheck(connection, stored, before, after);
    for (const schema of wanted) {
      const known = before.findSchema(schema.name);
      if (known) upgrade.check(known, schema);
    }
    upgrade.checkInherited();
  }

  return connection.writeTogether(() => {
    const store = new SchemaStore(connection, after);
    const lastOldId = store.lastId;
    const news = ordered.filter((schema) => wanted.includes(schema));
    store.store(news);
    rebuildClassHierarchy(connection);
    const tableChanges = new TableMapper(connection, after, store.classIds).mapAll(lastOldId);
    return { imported: news.map(({ name }) => name), tableChanges };
  });
}

function isSound(schema: SchemaProps, catalog: SchemaCatalog): boolean {
  try {
    checkSchema(schema, catalog);
    return true;
  } catch (error) {
    if (error instanceof EntoSchemaError) return false;
    throw error;
  }
}

function readVersion(connection: SqliteConnection, schemaName: string): EntoVersion | undefined {
  const sql = "SELECT VersionMajor,VersionWrite,VersionMinor FROM ento_Schema WHERE Name=?";
  const row = connection.readRow(sql, schemaName);
  return row && new EntoVersion(...row.map(Number));
}

function isNews(schema: SchemaProps, known: EntoVersion | undefined): boolean {
  if (!EntoName.validate(schema.name ?? ""))
    throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoName, `"${schema.name}" is not a valid name for a schema`);
  const version = EntoVersion.fromString(schema.version);
  if (!known) return true;
  if (version.read < known.read)
    throw new EntoSchemaError(
      EntoSchemaStatus.DuplicateSchema,
      `The file has the schema ${schema.name} in version ${known}, which does not go with version ${version}`,
    );
  return version.compare(known) > 0;
}

/** Each schema after those that it refers to, which have to be there in a version that will do. */
function orderByReferences(schemas: readonly SchemaProps[], catalog: SchemaCatalog): SchemaProps[] {
  const ordered = new Set<SchemaProps>();
  const visit = (schema: SchemaProps, path: readonly SchemaProps[]) => {
    if (ordered.has(schema)) return;
    if (path.includes(schema))
      throw new EntoSchemaError(EntoSchemaStatus.UnableToLoadSchema, `The schema ${schema.name} refers to itself`);
    for (const { name, version } of schema.references ?? []) {
      const reference = catalog.findSchema(name);
      if (!reference || !isCompatible(EntoVersion.fromString(reference.version), EntoVersion.fromString(version)))
        throw new EntoSchemaError(
          EntoSchemaStatus.UnableToLocateSchema,
          `The schema ${schema.name} needs ${name} ${version}; the file has ${reference ? reference.version : "none"}`,
        );
      if (schemas.includes(reference)) visit(reference, [...path, schema]);
    }
    ordered.add(schema);
  };
  for (const schema of schemas) visit(schema, []);
  return [...ordered];
}

function isCompatible(found: EntoVersion, wanted: EntoVersion): boolean {
  return found.read === wanted.read && found.compare(wanted) >= 0;
}
