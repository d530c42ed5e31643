import { LogCategory } from "#common/host/LogCategory.ts";
import type { AnalyticsEvent, TelemetryEvent } from "#common/host/telemetryRecords.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

export interface TelemetryMetric {
  readonly metricName: string;
  readonly value: number;
  readonly [property: string]: unknown;
}

/** Whose event it is, in the records of what people do. */
export interface AnalyticsApp {
  readonly app_name: string;
  /** The key by which the app is registered. */
  readonly vrk_id?: string;
}

/** What records events. Without one nothing is recorded. */
export interface TelemetrySink {
  postMetric(metric: TelemetryMetric, activity: string): void;
  /** `activity` says where the event comes from, such as "root" or "backend". */
  postTelemetry(event: TelemetryEvent, activity: string): Promise<void>;
  trackAnalyticsEvent(event: AnalyticsEvent, app: AnalyticsApp): Promise<void>;
  /** Sends what is there, if the product is online. */
  flushOperations?(isOnline: boolean): Promise<void>;
}

let sink: TelemetrySink | undefined;

export function installTelemetrySink(newSink: TelemetrySink | undefined): void {
  sink = newSink;
}

/** Returns at once; a failure is only logged. */
export function postTelemetry(event: TelemetryEvent, activity: string): void {
  sink?.postTelemetry(event, activity).catch((error: unknown) => logFailure(event.eventName, error));
}

export function postMetric(metric: TelemetryMetric, activity: string): void {
  sink?.postMetric(metric, activity);
}

/** Returns at once; a failure is only logged. */
export function trackAnalyticsEvent(event: AnalyticsEvent, app: AnalyticsApp): void {
  sink?.trackAnalyticsEvent(event, app).catch((error: unknown) => logFailure(event.event_name, error));
}

/** Records an event of the product itself. `vrk_id` is that of the startup app, if there is one. */
export function trackInternalAnalyticsEvent(event: AnalyticsEvent, vrk_id?: string): void {
  trackAnalyticsEvent(event, { app_name: "Daxel Lumaro", vrk_id });
}

/** Sends what has waited for the network, or has the rest wait for it. */
export function followConnectivity(isOnline: boolean): void {
  sink?.flushOperations?.(isOnline).catch((error: unknown) => logFailure("flush", error));
}

function logFailure(eventName: string, error: unknown): void {
  const message = CorvaneError.getErrorMessage(error);
  Logger.logWarning(LogCategory.Common, `Failed to post telemetry event '${eventName}': ${message}`);
}
