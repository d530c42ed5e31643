/** The key and the width of an entry. */
export type MeasuredEntry = readonly [key: string, width: number];

/**
 * Returns the keys of the entries that don't fit into a bar, in their order. They are the last ones; then what opens them
 * needs room, too. All sizes are in pixels.
 * @param activeIndex the entry that always stays in the bar
 */
export function getOverflown(
  width: number,
  docked: readonly MeasuredEntry[],
  overflowWidth: number,
  activeIndex?: number,
  gapSize = 0,
): readonly string[] {
  const active = activeIndex === undefined ? undefined : docked[activeIndex];
  const others = docked.filter((entry) => entry !== active);
  let total = active?.[1] ?? 0;
  let hasFirst = active !== undefined;
  const getRoom = (size: number) => {
    const room = hasFirst ? size + gapSize : size;
    hasFirst = true;
    return room;
  };
  let shownCount = 0;
  for (const [, size] of others) {
    const next = total + getRoom(size);
    if (next > width) break;
    total = next;
    shownCount++;
  }
  if (shownCount === others.length) return [];
  total += getRoom(overflowWidth);
  while (total > width && shownCount > 0) total -= others[--shownCount][1] + gapSize;
  return others.slice(shownCount).map(([key]) => key);
}
