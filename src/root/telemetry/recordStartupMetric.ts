import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { postMetric } from "./TelemetrySink.ts";

/** Records when something of the start was done, in seconds; since the start of this process unless given. */
export function recordStartupMetric(
  name: string,
  seconds = performance.now() / 1000,
  properties?: Readonly<Record<string, unknown>>,
): void {
  Logger.logTrace(LogCategory.Root, `${name}: ${seconds.toFixed(3)} s`, properties);
  postMetric({ ...properties, metricName: name, value: seconds }, "root");
}
