import { type BackstageItem, isBackstageStageLauncher } from "#ui/stage/items/BackstageItem.ts";

/** Returns the app's own entries with those of providers. Of entries with the same id, the first one counts. */
export function combineItems(
  ownItems: readonly BackstageItem[],
  providedItems: readonly BackstageItem[],
  /** Whether to leave out the entry of a screen when there is only one. */
  hideSoloStageEntry = false,
): readonly BackstageItem[] {
  const byId = new Map<string, BackstageItem>();
  for (const item of [...ownItems, ...providedItems]) if (!byId.has(item.id)) byId.set(item.id, item);
  const items = [...byId.values()];
  const isSolo = hideSoloStageEntry && items.filter(isBackstageStageLauncher).length === 1;
  return isSolo ? items.filter((item) => !isBackstageStageLauncher(item)) : items;
}

/** Returns the entries as they stand in the menu. */
export function groupItems(items: readonly BackstageItem[]): readonly (readonly BackstageItem[])[] {
  const groups = Map.groupBy(
    items.toSorted((a, b) => a.groupPriority - b.groupPriority || a.itemPriority - b.itemPriority),
    ({ groupPriority }) => groupPriority,
  );
  return [...groups.values()];
}
