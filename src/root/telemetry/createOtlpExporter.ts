/*
 * Turns batches of recorded operations into OTLP requests and tells the caller which operations to
 * keep for another try. The SDK's providers only build the data: log records land in an array and
 * metrics are collected by hand, so nothing is sent before the returned function is called. That
 * function splits a batch, sends the log records first and the metrics after them, and judges each
 * part by its own result.
 */
import { OTLPLogExporter } from "@opentelemetry/exporter-logs-otlp-http";
import { AggregationTemporalityPreference, OTLPMetricExporter } from "@opentelemetry/exporter-metrics-otlp-http";
import { resourceFromAttributes } from "@opentelemetry/resources";
import { LoggerProvider, type ReadableLogRecord } from "@opentelemetry/sdk-logs";
import { MeterProvider, MetricReader } from "@opentelemetry/sdk-metrics";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ExportOperations } from "./OpenTelemetryService.ts";
import type { TelemetryOperation } from "./TelemetryOperation.ts";

type Result = { readonly code: number; readonly error?: Error };

/** Sends events and errors as log records and metrics as gauges, to where the variables "OTEL_EXPORTER_OTLP_…" say. */
export function createOtlpExporter(version: string): ExportOperations {
  const resource = resourceFromAttributes({ "service.name": "Daxel Lumaro", "service.version": version });
  const records: ReadableLogRecord[] = [];
  const collectRecords = {
    onEmit: (record: ReadableLogRecord) => void records.push(record),
    // Nothing to flush or close: records stay in the array only until `sendRecords` takes them
    // out.
    forceFlush: async () => {},
    shutdown: async () => {},
  };
  const logger = new LoggerProvider({ resource, processors: [collectRecords] }).getLogger("lumaro");
  // Both exporters read the environment when they are made, so the variables must be set before
  // this function is called.
  const logExporter = new OTLPLogExporter();
  const metricExporter = new OTLPMetricExporter({ temporalityPreference: AggregationTemporalityPreference.DELTA });
  const reader = new ManualReader({
    // Else each export had the last values of all metrics again.
    aggregationTemporalitySelector: (type) => metricExporter.selectAggregationTemporality(type),
  });
  const meter = new MeterProvider({ resource, readers: [reader] }).getMeter("lumaro");

  const sendRecords = (operations: readonly TelemetryOperation[]): Promise<Result> => {
    for (const operation of operations) logger.emit(toLogRecord(operation));
    // `emit` has filled the array synchronously, so `splice` takes out just this batch and leaves
    // the array empty for the next one.
    return new Promise((resolve) => logExporter.export(records.splice(0), resolve));
  };
  const sendMetrics = async (operations: readonly TelemetryOperation[]): Promise<Result> => {
    for (const operation of operations) {
      // The caller passes metrics only; the check narrows the type.
      if (operation.type !== "metric") continue;
      const { metricName, value, ...attributes } = operation.metric;
      // `origin` comes last, so it wins over a property of the same name. Values of one gauge with
      // different attributes stay separate points.
      meter.createGauge(metricName).record(value, toAttributes({ ...attributes, origin: operation.origin }));
    }
    const { resourceMetrics } = await reader.collect();
    return new Promise((resolve) => metricExporter.export(resourceMetrics, resolve));
  };

  return async (operations) => {
    const metrics = operations.filter(({ type }) => type === "metric");
    const others = operations.filter(({ type }) => type !== "metric");
    // A part is kept or given up as a whole. An empty part causes no request.
    const send = async (type: string, send: typeof sendRecords, some: readonly TelemetryOperation[]) =>
      some.length === 0 || !mayBeSentAgain(type, await send(some)) ? [] : some;
    // Log records come before metrics here, whatever their order in the batch was.
    return [
      ...(await send("logExporter", sendRecords, others)),
      ...(await send("metricExporter", sendMetrics, metrics)),
    ];
  };
}

/** Reads the metrics only when the test calls for it. */
class ManualReader extends MetricReader {
  protected override async onForceFlush(): Promise<void> {}
  protected override async onShutdown(): Promise<void> {}
}

/** What the collector refuses is lost; what doesn't arrive isn't. */
function mayBeSentAgain(type: string, { code, error }: Result): boolean {
  if (code === 0) return false;
  // A network failure may carry a code such as "ECONNREFUSED", which becomes NaN. All comparisons
  // with NaN that decide a refusal fail, so the operations are kept.
  const status = error && "code" in error ? Number(error.code) : Number.NaN;
  // 400 is final, but 408 (timeout) and 429 (too many requests) pass with time, as do statuses
  // from 500 up: 503 is kept.
  const isRefused = status >= 400 && status < 500 && status !== 408 && status !== 429;
  if (isRefused)
    Logger.logWarning(LogCategory.Root, `Dropping ${type} after permanent OTLP export failure`, { status });
  return !isRefused;
}

function toLogRecord(operation: TelemetryOperation) {
  const { time: timestamp, origin } = operation;
  if (operation.type === "exception") {
    const { message, attributes } = operation.exception;
    return {
      timestamp,
      severityText: "error",
      severityNumber: 17,
      body: message,
      attributes: { ...attributes, origin },
    };
  }
  // Metrics go through `sendMetrics`, so the second branch only completes the union type.
  const { eventName, additionalProperties } =
    operation.type === "telemetry" ? operation.telemetry : { eventName: "", additionalProperties: {} };
  const attributes = toAttributes({ ...additionalProperties, origin });
  return { timestamp, severityText: "info", severityNumber: 9, body: eventName, attributes };
}

/** Plain values as they are, all others as JSON. */
function toAttributes(properties: Readonly<Record<string, unknown>>): Record<string, string | number | boolean> {
  // An example: { a: null, b: [1], c: 2 } becomes { b: "[1]", c: 2 }.
  const entries = Object.entries(properties).flatMap(([name, value]) => {
    if (value === undefined || value === null) return [];
    const isPlain = typeof value === "string" || typeof value === "number" || typeof value === "boolean";
    return [[name, isPlain ? value : JSON.stringify(value)] as const];
  });
  return Object.fromEntries(entries);
}
