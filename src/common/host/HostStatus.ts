import type { LogRecordProps } from "./LogRecordProps.ts";

/** What the root knows of the running host. */
export interface HostStatus {
  /** The title of the window. */
  readonly title: string;
  readonly profileName: string;
  /** Which cloud services it uses. */
  readonly environment: "production" | "dev" | "qa";
  readonly isOnline: boolean;
  /** The name of the lowest level that is logged. */
  readonly logLevel: string;
  /** The latest records of all processes, the last one at the end. */
  readonly logRecords: readonly LogRecordProps[];
}
