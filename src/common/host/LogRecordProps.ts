import type { LogLevel } from "#core/logging/LogLevel.ts";

/** A log record on its way to the root, which writes the log of all processes. */
export interface LogRecordProps {
  readonly level: LogLevel;
  readonly category: string;
  readonly message: string;
  /** JSON text. */
  readonly metadata?: string;
}
