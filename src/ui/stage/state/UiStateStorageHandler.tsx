import { createContext, type ReactNode, useContext, useState } from "react";
import type { UiStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { useConditionalValue } from "#ui/stage/sync/useConditionalValue.ts";
import { getUiStateStorage } from "./uiStateStorage.ts";

const UiStateStorageContext = createContext<UiStateStorage | undefined>(undefined);

/** Offers the storage of layouts and settings to what is below, also after it was replaced. */
export function UiStateStorageHandler({ children }: { readonly children?: ReactNode }) {
  const storage = useConditionalValue(getUiStateStorage, storageEvents);
  return <UiStateStorageContext value={storage}>{children}</UiStateStorageContext>;
}

const storageEvents = [SyncUiEventId.UiStateStorageChanged];

/** Returns where layouts and settings are kept. */
export function useUiStateStorageHandler(): UiStateStorage {
  const [fallback] = useState(getUiStateStorage);
  return useContext(UiStateStorageContext) ?? fallback;
}
