import { join } from "node:path";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { additionalCliArgs } from "#root/cli/launchArguments.ts";
import { isDevToolsEnabled } from "#root/developer/DeveloperSupport.ts";
import { getLumaroVersion, isLumaroInE2E, isPackaged } from "#root/files/getLumaroVersion.ts";
import { initializeLumaroDataDirs } from "#root/files/knownPaths.ts";
import { RootLogger } from "#root/logging/RootLogger.ts";
import type { OpenTelemetryService } from "#root/telemetry/OpenTelemetryService.ts";
import { installTelemetrySink } from "#root/telemetry/TelemetrySink.ts";

/** How often telemetry is sent, and errors are counted anew. */
const flushMs = 10_000;
/** Errors that come in a flood say no more than its first ones. */
const mostErrors = 50;

/**
 * Sends events, metrics and errors to the collector that the variable OTEL_EXPORTER_OTLP_ENDPOINT names. Without it nothing
 * is loaded, kept or sent.
 */
export async function startTelemetry(): Promise<void> {
  if (!process.env.OTEL_EXPORTER_OTLP_ENDPOINT || isLumaroInE2E()) return;
  const [{ OpenTelemetryService }, { OpenTelemetryCache }, { createOtlpExporter }] = await Promise.all([
    import("#root/telemetry/OpenTelemetryService.ts"),
    import("#root/telemetry/OpenTelemetryCache.ts"),
    import("#root/telemetry/createOtlpExporter.ts"),
  ]);
  const folder = join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "telemetry");
  const service = new OpenTelemetryService(new OpenTelemetryCache(folder), createOtlpExporter(getLumaroVersion()));
  installTelemetrySink(service);
  process.once("exit", () => service.shutdown());
  setInterval(() => service.flushOperations().catch(UnexpectedErrors.handle), flushMs).unref();
  if (await mayReportErrors()) await reportErrors(service);
}

async function mayReportErrors(): Promise<boolean> {
  const { LUMARO_FORCE_ENABLE_SENTRY: isForced, LUMARO_DISABLE_ERROR_REPORTING: isOff } = process.env;
  return Boolean(isForced) || (isPackaged() && !isOff && !(await isDevToolsEnabled()));
}

/** The log has the errors of all processes. */
async function reportErrors(service: OpenTelemetryService): Promise<void> {
  const { createErrorReport, getErrorSampleRate } = await import("#root/telemetry/errorReports.ts");
  let rate: number | undefined;
  let count = 0;
  setInterval(() => {
    count = 0;
  }, flushMs).unref();
  RootLogger.onRecord.addListener((record, origin) => {
    if (record.level !== LogLevel.Error) return;
    // The command line is read by now.
    rate ??= getErrorSampleRate(additionalCliArgs.app);
    if (Math.random() >= rate || ++count > mostErrors) return;
    service.postException(createErrorReport(record, origin), origin);
  });
}
