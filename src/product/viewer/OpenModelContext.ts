import { createContext, useCallback, useSyncExternalStore } from "react";
import type { ModelContents } from "#product/model/ModelContents.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";

/** What the panels of the workspace share. */
export const OpenModelContext = createContext<ModelContents | undefined>(undefined);
OpenModelContext.displayName = "an open model";

export const useOpenModel = (): ModelContents => useSafeContext(OpenModelContext);

/** Returns what is selected in the open model: another object after each change. */
export function useCurrentSelection(): ModelContents["selected"]["current"] {
  const { selected } = useOpenModel();
  return useSyncExternalStore(
    useCallback((onChange) => selected.onChanged.addListener(onChange), [selected]),
    () => selected.current,
  );
}
