import { create } from "zustand";
import type { DaxelCacheEntry } from "#common/host/DaxelCacheEntry.ts";
import type { LocalCopyProps } from "#common/host/LocalChanges.ts";

/** What is on this computer of shared models. */
export interface LocalModels {
  /** The copies of this profile, by model id. */
  readonly copies: ReadonlyMap<string, LocalCopyProps>;
  /** Projects with the models that people have opened, the latest first. */
  readonly opened: readonly DaxelCacheEntry[];
  /** Whether all this was read at least once. */
  readonly isKnown: boolean;
}

export const useLocalModels = create<LocalModels>(() => ({ copies: new Map(), opened: [], isKnown: false }));
