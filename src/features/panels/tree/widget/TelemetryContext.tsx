import { createContext, type ReactNode, useContext, useMemo } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";

/** Gets events about how panels are used. */
export interface TelemetryListener {
  /** The duration is in milliseconds. */
  readonly onPerformanceMeasured?: (featureName: string, durationMs: number) => void;
  readonly onFeatureUsed?: (featureName: string) => void;
}

interface FeatureUse {
  readonly featureId?: string;
  /** Whether this counts as a use of the tree. It does unless this is `false`. */
  readonly reportInteraction?: boolean;
}

export interface Telemetry {
  readonly onPerformanceMeasured: (featureId: string, durationMs: number) => void;
  readonly onFeatureUsed: (use: FeatureUse) => void;
}

const TelemetryContext = createContext<Telemetry>({ onPerformanceMeasured() {}, onFeatureUsed() {} });

export interface TelemetryContextProviderProps extends TelemetryListener {
  /** Names the tree, and is put before the names of its features. Without it they stay as they are. */
  readonly componentIdentifier?: string;
  readonly children?: ReactNode;
}

/** Reports the use of all components within under the name of their tree. */
export function TelemetryContextProvider({
  componentIdentifier,
  children,
  ...listener
}: TelemetryContextProviderProps) {
  const latest = useLatestRef(listener);
  const telemetry = useMemo((): Telemetry => {
    const toName = (featureId: string) => (componentIdentifier ? `${componentIdentifier}-${featureId}` : featureId);
    return {
      onPerformanceMeasured: (featureId, durationMs) =>
        latest.current.onPerformanceMeasured?.(toName(featureId), durationMs),
      onFeatureUsed({ featureId, reportInteraction = true }) {
        if (componentIdentifier && reportInteraction) latest.current.onFeatureUsed?.(`use-${componentIdentifier}`);
        if (featureId !== undefined) latest.current.onFeatureUsed?.(toName(featureId));
      },
    };
  }, [componentIdentifier, latest]);
  return <TelemetryContext value={telemetry}>{children}</TelemetryContext>;
}

export const useTelemetryContext = (): Telemetry => useContext(TelemetryContext);
