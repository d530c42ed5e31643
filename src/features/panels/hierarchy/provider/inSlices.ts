import { createMainThreadReleaseOnTimePassedHandler } from "#features/presentation/access/releaseMainThread.ts";

/** Converts all items side by side, without holding up the page. */
export async function mapInSlices<T, R>(items: readonly T[], convert: (item: T) => Promise<R>): Promise<R[]> {
  const release = createMainThreadReleaseOnTimePassedHandler();
  const converted: Promise<R>[] = [];
  for (const item of items) {
    converted.push(convert(item));
    await release();
  }
  return Promise.all(converted);
}

/** How many items are sorted in one go: some milliseconds' work. */
const sliceSize = 1000;

/** Sorts long lists without holding up the page. Items that are equal stay in their order. */
export async function sortInSlices<T>(items: readonly T[], compare: (a: T, b: T) => number): Promise<T[]> {
  if (items.length <= sliceSize) return items.toSorted(compare);
  const middle = items.length >> 1;
  const release = createMainThreadReleaseOnTimePassedHandler();
  const left = await sortInSlices(items.slice(0, middle), compare);
  await release();
  const right = await sortInSlices(items.slice(middle), compare);
  const sorted: T[] = [];
  let leftIndex = 0;
  let rightIndex = 0;
  while (leftIndex < left.length && rightIndex < right.length) {
    const isLeft = compare(left[leftIndex], right[rightIndex]) <= 0;
    sorted.push(isLeft ? left[leftIndex++] : right[rightIndex++]);
    if (sorted.length % 100 === 0) await release();
  }
  return sorted.concat(left.slice(leftIndex), right.slice(rightIndex));
}
