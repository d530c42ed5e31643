import { createContext, useContext, useEffect, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { type Telemetry, useTelemetryContext } from "#features/panels/tree/widget/TelemetryContext.tsx";

/** Keeps what people prefer, for the next time. */
export interface PreferencesStorage {
  get(key: string): Promise<string | undefined>;
  set(key: string, value: string): Promise<void>;
}

/** Where panels of properties keep their settings. Without it they forget them. */
export const PreferencesContext = createContext<PreferencesStorage | undefined>(undefined);

const showEmptyValuesKey = "propertyGrid.showEmptyValues";
/** Was used before, and is read as long as there is no other. */
const formerKey = "showNullValues";

export interface EmptyValuesSetting {
  readonly showEmptyValues: boolean;
  readonly setShowEmptyValues: (value: boolean, options?: { readonly persist?: boolean }) => void;
}

/** Whether properties without a value are shown. They are until people decide otherwise. */
export function useEmptyValuesSetting(): EmptyValuesSetting {
  const storage = useContext(PreferencesContext);
  const telemetry = useTelemetryContext();
  const [showEmptyValues, show] = useState(true);
  const isDecided = useRef(false);
  useEffect(() => {
    if (!storage) return;
    let isWanted = true;
    readShowEmptyValues(storage).then((stored) => {
      // What people have chosen meanwhile is newer.
      if (!isWanted || isDecided.current) return;
      reportUse(telemetry, stored);
      show(stored);
    }, UnexpectedErrors.handle);
    return () => {
      isWanted = false;
    };
  }, [storage, telemetry]);
  return {
    showEmptyValues,
    setShowEmptyValues(value, { persist = false } = {}) {
      isDecided.current = true;
      reportUse(telemetry, value);
      show(value);
      if (persist) storage?.set(showEmptyValuesKey, JSON.stringify(value)).catch(UnexpectedErrors.handle);
    },
  };
}

function reportUse({ onFeatureUsed }: Telemetry, showEmptyValues: boolean): void {
  onFeatureUsed({ featureId: `hide-empty-values-${showEmptyValues ? "disabled" : "enabled"}` });
}

async function readShowEmptyValues(storage: PreferencesStorage): Promise<boolean> {
  let stored = await storage.get(showEmptyValuesKey);
  if (stored === undefined) {
    stored = await storage.get(formerKey);
    if (stored === undefined) return true;
    await storage.set(showEmptyValuesKey, stored);
  }
  return JSON.parse(stored) !== false;
}
