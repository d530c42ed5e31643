import type { TelemetryEvent } from "#common/host/telemetryRecords.ts";
import type { TelemetryMetric } from "./TelemetrySink.ts";

/** An error that support should know of. */
export interface ExceptionRecord {
  readonly message: string;
  /** Which errors are one, and what they are found by. */
  readonly attributes: Readonly<Record<string, string>>;
}

/** What is recorded, until a collector has taken it. `time` is in milliseconds since 1970. */
export type TelemetryOperation = { readonly origin: string; readonly time: number } & (
  | { readonly type: "telemetry"; readonly telemetry: TelemetryEvent }
  | { readonly type: "metric"; readonly metric: TelemetryMetric }
  | { readonly type: "exception"; readonly exception: ExceptionRecord }
);
