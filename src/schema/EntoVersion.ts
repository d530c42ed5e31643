import { EntoSchemaError, EntoSchemaStatus } from "./EntoSchemaError.ts";

const threeNumbers = /^(\d+)\.(\d+)\.(\d+)$/;

/**
 * The version of a schema. A new `read` version shuts out older readers, a new `write` version older writers;
 * a new `minor` version only adds.
 */
export class EntoVersion {
  readonly read: number;
  readonly write: number;
  readonly minor: number;

  constructor(read = 0, write = 0, minor = 0) {
    this.read = read;
    this.write = write;
    this.minor = minor;
  }

  /** Reads "1.0.7" or "01.00.07". */
  static fromString(text: string): EntoVersion {
    const parts = threeNumbers.exec(text);
    if (parts === null)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidSchemaKey,
        `"${text}" is not a schema version: three numbers are expected, as in "1.0.7".`,
      );
    return new EntoVersion(Number(parts[1]), Number(parts[2]), Number(parts[3]));
  }

  /** "1.0.7", or "01.00.07" with padding. */
  toString(padZeroes = false): string {
    if (!padZeroes) return `${this.read}.${this.write}.${this.minor}`;
    return [this.read, this.write, this.minor].map((number) => String(number).padStart(2, "0")).join(".");
  }

  /** Below 0 when this version is the older one, above 0 when it is the newer one, 0 for the same version. */
  compare(other: EntoVersion): number {
    return this.read - other.read || this.write - other.write || this.minor - other.minor;
  }
}
