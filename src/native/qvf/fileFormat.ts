import { SchemaState } from "#common/element/SchemaState.ts";
import { DomainOptions, ProfileOptions, type UpgradeOptions } from "#common/element/upgradeOptions.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { modelSchemas } from "#native/builtin/builtInSchemas.ts";
import { importSchemas, type SchemaImport } from "#native/schema/importSchemas.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";

/** Marks SQLite files that are model files: "QVF1". */
const applicationId = 0x51564631;

/** The version of the tables of a model file. `ProfileOptions` calls it the profile. */
const formatVersion = new EntoVersion(1, 0, 0);

export function writeFileFormat(connection: SqliteConnection): void {
  const { read, write, minor } = formatVersion;
  connection.execute(
    `PRAGMA application_id=${applicationId}; PRAGMA user_version=${(read << 16) | (write << 8) | minor}`,
  );
}

/** Throws for a file that is no model file, and for one that this program can't open in the way that is wanted. */
export function checkFileFormat(connection: SqliteConnection, options: UpgradeOptions = {}): void {
  const readNumber = (sql: string) => Number(connection.readRow(sql)?.[0]);
  if (readNumber("PRAGMA application_id") !== applicationId)
    throw new CorvaneError(DbResult.QO_SQLITE_NOTADB, `${connection.path} is not a model file`);
  const packed = readNumber("PRAGMA user_version");
  const version = new EntoVersion(packed >> 16, (packed >> 8) & 0xff, packed & 0xff);
  checkVersion(connection, "profile", version, formatVersion, options.profile === ProfileOptions.Upgrade);
  const known = new Map<string, EntoVersion>();
  for (const [name, ...numbers] of connection.readRows(
    "SELECT Name,VersionMajor,VersionWrite,VersionMinor FROM ento_Schema",
  ))
    known.set(String(name), new EntoVersion(...numbers.map(Number)));
  for (const schema of modelSchemas) {
    const found = known.get(schema.name) ?? new EntoVersion();
    const wanted = EntoVersion.fromString(schema.version);
    checkVersion(connection, `schema ${schema.name}`, found, wanted, options.domain === DomainOptions.Upgrade);
  }
}

function checkVersion(
  connection: SqliteConnection,
  what: string,
  found: EntoVersion,
  own: EntoVersion,
  canUpgrade: boolean,
) {
  const state = schemaState(found, own, connection.isReadonly);
  const says = `${connection.path} has the ${what} in version ${found}, this program in ${own}`;
  if (state === SchemaState.TooNew)
    throw new CorvaneError(VarnixStatus.VersionTooNew, `${says}: a newer program is needed`);
  if (state === SchemaState.TooOld || (state === SchemaState.UpgradeRequired && !canUpgrade))
    throw new CorvaneError(VarnixStatus.VersionTooOld, `${says}: the file has to be upgraded`);
}

/** What it means for a program that something in a file has another version than its own. */
function schemaState(found: EntoVersion, own: EntoVersion, forReading: boolean): SchemaState {
  if (found.read > own.read) return SchemaState.TooNew;
  // Version 0 is a draft, or missing. The file can be read without it.
  if (found.read === 0) return forReading ? SchemaState.UpgradeRecommended : SchemaState.UpgradeRequired;
  if (found.read < own.read) return SchemaState.TooOld;
  if (found.write > own.write && !forReading) return SchemaState.TooNew;
  if (found.write < own.write && !forReading) return SchemaState.UpgradeRequired;
  return found.compare(own) < 0 ? SchemaState.UpgradeRecommended : SchemaState.UpToDate;
}

/** Brings what is older than this program up to date, as far as the options say. The caller saves it. */
export function upgradeFile(connection: SqliteConnection, options: UpgradeOptions): SchemaImport {
  const nothing = { imported: [], tableChanges: [] };
  if (options.profile !== ProfileOptions.Upgrade && options.domain !== DomainOptions.Upgrade) return nothing;
  if (!options.schemaLockHeld)
    throw new CorvaneError(VarnixStatus.BadRequest, `Upgrading ${connection.path} takes the schema lock`);
  if (options.profile === ProfileOptions.Upgrade) writeFileFormat(connection);
  return options.domain === DomainOptions.Upgrade ? importSchemas(connection, modelSchemas) : nothing;
}
