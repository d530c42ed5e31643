import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Tells once when the page first showed something, in milliseconds since it began to load. */
export function recordFirstContentfulPaint(onPaint: (startTime: number) => void): void {
  try {
    const observer = new PerformanceObserver((list) => {
      const [paint] = list.getEntriesByName("first-contentful-paint");
      if (!paint) return;
      observer.disconnect();
      onPaint(paint.startTime);
    });
    observer.observe({ type: "paint", buffered: true });
  } catch {
    const message = "PerformanceObserver unavailable; skipping first contentful paint measurement.";
    Logger.logTrace(LogCategory.Frontend, message);
  }
}
