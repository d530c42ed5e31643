import { type StatusBarItem, StatusBarSection } from "#ui/stage/items/StatusBarItem.ts";

/** From left to right. */
const sections: readonly StatusBarSection[] = [
  StatusBarSection.Left,
  StatusBarSection.Center,
  StatusBarSection.Context,
  StatusBarSection.Right,
];

/** Returns the items of both, each id once: the screen's own items win over those of providers. */
export function combineItems(
  stageItems: readonly StatusBarItem[],
  addonItems: readonly StatusBarItem[],
): readonly StatusBarItem[] {
  const items = new Map<string, StatusBarItem>();
  for (const item of [...stageItems, ...addonItems]) if (!items.has(item.id)) items.set(item.id, item);
  return [...items.values()];
}

/** Returns the items from left to right, without those whose section isn't known. */
export function sortItems(items: readonly StatusBarItem[]): readonly StatusBarItem[] {
  return sections.flatMap((section) =>
    items.filter((item) => item.section === section).sort((a, b) => a.itemPriority - b.itemPriority),
  );
}

/** Returns the place of an item in the whole bar. */
export function getCombinedSectionItemPriority({ section, itemPriority }: StatusBarItem): number {
  return Math.max(sections.indexOf(section), 0) * 100_000 + itemPriority;
}
