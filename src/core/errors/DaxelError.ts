import { CorvaneError } from "./CorvaneError.ts";
import type { LoggingMetaData } from "./LoggingMetaData.ts";

/** What kind of error it is: a key within a scope, both of them fixed texts. */
export interface DaxelErrorId {
  readonly scope: string;
  readonly key: string;
}

export interface DaxelErrorProps {
  readonly daxelErrorId: DaxelErrorId;
  readonly message: string;
  /** Details for the log. */
  readonly metadata?: LoggingMetaData;
}

/** An error that is told from others by its identity rather than by a number. */
export class DaxelError extends Error {
  readonly daxelErrorId: DaxelErrorId;
  /** Plain data, so that it also reaches other processes. */
  readonly loggingMetadata?: object;

  constructor({ daxelErrorId, message, metadata }: DaxelErrorProps) {
    super(message);
    this.daxelErrorId = { scope: daxelErrorId.scope, key: daxelErrorId.key };
    const loggingMetadata = CorvaneError.getMetaData(metadata);
    if (loggingMetadata) this.loggingMetadata = loggingMetadata;
  }

  override get name(): string {
    return this.daxelErrorId.key;
  }

  getMetaData(): object | undefined {
    return this.loggingMetadata;
  }

  static throwError(props: DaxelErrorProps): never {
    throw new DaxelError(props);
  }

  /** Whether the value carries an identity, of this scope and key when they are given. */
  static isError(value: unknown, scope?: string, key?: string): value is { readonly daxelErrorId: DaxelErrorId } {
    if (typeof value !== "object" || value === null || !("daxelErrorId" in value)) return false;
    const id = value.daxelErrorId;
    if (typeof id !== "object" || id === null || !("scope" in id && "key" in id)) return false;
    if (typeof id.scope !== "string" || typeof id.key !== "string") return false;
    return (scope === undefined || id.scope === scope) && (key === undefined || id.key === key);
  }
}
