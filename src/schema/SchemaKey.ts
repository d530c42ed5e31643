import { EntoSchemaError, EntoSchemaStatus } from "./EntoSchemaError.ts";
import { EntoVersion } from "./EntoVersion.ts";

/** How close a schema that was found has to be to the one that is wanted. Names must agree in every case. */
export const SchemaMatchType = {
  /** The very version. */
  Exact: 0,
  /** Any version. */
  Latest: 1,
  /** The same read and write version, and a minor version that is no older than the wanted one. */
  LatestWriteCompatible: 2,
} as const;
export type SchemaMatchType = (typeof SchemaMatchType)[keyof typeof SchemaMatchType];

const nameAndVersion = /^(.+?)\.(\d+\.\d+\.\d+)$/;
const noVersion = new EntoVersion();

/** Names a schema and its version. Names are compared without regard to case. */
export class SchemaKey {
  readonly name: string;
  readonly version: EntoVersion;

  /** A key without version serves for look-ups by name alone. */
  constructor(name: string, version: EntoVersion = noVersion) {
    this.name = name;
    this.version = version;
  }

  /** Reads "Units.1.0.7" or "Units.01.00.07". */
  static parseString(text: string): SchemaKey {
    const parts = nameAndVersion.exec(text);
    if (parts === null)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidSchemaKey,
        `"${text}" does not name a schema with its version, as in "Units.1.0.7".`,
      );
    return new SchemaKey(parts[1], EntoVersion.fromString(parts[2]));
  }

  get readVersion(): number {
    return this.version.read;
  }

  get writeVersion(): number {
    return this.version.write;
  }

  get minorVersion(): number {
    return this.version.minor;
  }

  toString(padZeroes = false): string {
    return `${this.name}.${this.version.toString(padZeroes)}`;
  }

  compareByName(other: SchemaKey): boolean {
    return this.name === other.name || this.name.toLowerCase() === other.name.toLowerCase();
  }

  /** Whether a schema of the key `found` will do where this key is wanted. */
  matches(found: SchemaKey, matchType: SchemaMatchType = SchemaMatchType.Latest): boolean {
    if (!this.compareByName(found)) return false;
    switch (matchType) {
      case SchemaMatchType.Latest:
        return true;
      case SchemaMatchType.Exact:
        return this.version.compare(found.version) === 0;
      case SchemaMatchType.LatestWriteCompatible:
        return (
          this.readVersion === found.readVersion &&
          this.writeVersion === found.writeVersion &&
          this.minorVersion <= found.minorVersion
        );
    }
  }
}
