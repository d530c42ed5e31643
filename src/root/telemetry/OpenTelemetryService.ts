import { randomUUID } from "node:crypto";
import type { AnalyticsEvent, TelemetryEvent } from "#common/host/telemetryRecords.ts";
import type { OpenTelemetryCache } from "./OpenTelemetryCache.ts";
import type { ExceptionRecord, TelemetryOperation } from "./TelemetryOperation.ts";
import type { AnalyticsApp, TelemetryMetric, TelemetrySink } from "./TelemetrySink.ts";

/** Sends operations to a collector. Returns those that it may take another time. */
export type ExportOperations = (operations: readonly TelemetryOperation[]) => Promise<readonly TelemetryOperation[]>;

/** Records what the product's processes tell, and keeps it until a collector has taken it. */
export class OpenTelemetryService implements TelemetrySink {
  private readonly cache: OpenTelemetryCache;
  private readonly exportOperations: ExportOperations;
  /** Tells what belongs together, but not whose it is. */
  private readonly sessionId = randomUUID();
  private flushing: Promise<void> | undefined;
  /** Left the cache, but may not have arrived. */
  private underWay: readonly TelemetryOperation[] = [];

  constructor(cache: OpenTelemetryCache, exportOperations: ExportOperations) {
    this.cache = cache;
    this.exportOperations = exportOperations;
  }

  async postTelemetry(telemetry: TelemetryEvent, origin: string): Promise<void> {
    this.cache.push({ type: "telemetry", telemetry, origin, time: Date.now() });
  }

  postMetric(metric: TelemetryMetric, origin: string): void {
    this.cache.push({ type: "metric", metric, origin, time: Date.now() });
  }

  postException(exception: ExceptionRecord, origin: string): void {
    this.cache.push({ type: "exception", exception, origin, time: Date.now() });
  }

  async trackAnalyticsEvent({ event_name, ...properties }: AnalyticsEvent, app: AnalyticsApp): Promise<void> {
    const additionalProperties = { ...properties, vrk_id: app.vrk_id, session_id: this.sessionId };
    await this.postTelemetry({ eventName: `${app.app_name} | ${event_name}`, additionalProperties }, "analytics");
  }

  /**
   * Sends what is there, unless the network has just gone. Calls at the same time share one run. Where only the internet
   * can't be reached, the collector may: it is tried from time to time.
   */
  flushOperations(isOnline = true): Promise<void> {
    if (!isOnline) return Promise.resolve();
    this.flushing ??= this.flush().finally(() => {
      this.flushing = undefined;
    });
    return this.flushing;
  }

  /** Keeps for the next start what hasn't been sent. It happens at once: the process may be about to end. */
  shutdown(): void {
    this.cache.push(...this.underWay);
    this.underWay = [];
    this.cache.persistAllPendingOperations();
  }

  private async flush(): Promise<void> {
    this.underWay = this.cache.takeAll();
    if (this.underWay.length === 0) return;
    const remaining = await this.exportOperations(this.underWay);
    this.underWay = [];
    this.cache.push(...remaining);
  }
}
