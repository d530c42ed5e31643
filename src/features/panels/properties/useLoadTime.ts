import { useEffect, useRef } from "react";
import { useTelemetryContext } from "#features/panels/tree/widget/TelemetryContext.tsx";

/** Reports how long properties take to load. What ends before they are there isn't reported. */
export function useLoadTime(isLoading: boolean): void {
  const { onPerformanceMeasured } = useTelemetryContext();
  const start = useRef<number>(undefined);
  useEffect(() => {
    if (isLoading) start.current = performance.now();
    else if (start.current !== undefined) {
      onPerformanceMeasured("properties-load", performance.now() - start.current);
      start.current = undefined;
    }
  }, [isLoading, onPerformanceMeasured]);
}
