/** Severity of a log record. The numbers travel in the records that processes send each other. */
export const LogLevel = {
  Trace: 0,
  Info: 1,
  Warning: 2,
  Error: 3,
  /** Above every real level: a category set to it writes nothing. */
  None: 4,
} as const;
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel];
