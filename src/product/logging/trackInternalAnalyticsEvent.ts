import type { AnalyticsEvent } from "#common/host/telemetryRecords.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "./reportFailure.ts";

/** Records what people do with the product, if this machine records anything. Returns at once. */
export function trackInternalAnalyticsEvent(event: AnalyticsEvent): void {
  LumaroIpcApp.callRoot.trackInternalAnalyticsEvent(event).catch(reportFailure);
}
