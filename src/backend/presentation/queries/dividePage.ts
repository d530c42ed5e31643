import type { PageOptions } from "#common/presentation/PresentationRequests.ts";

export interface PagePart extends Required<PageOptions> {
  /** The list that the part is of. */
  readonly index: number;
}

/** Says which parts of some lists a page covers, when they follow each other. `maxSize` is the most that it may have. */
export function dividePage(
  counts: readonly number[],
  maxSize: number,
  { start = 0, size = maxSize }: PageOptions = {},
): PagePart[] {
  const end = start + Math.min(size, maxSize);
  const parts: PagePart[] = [];
  let before = 0;
  for (const [index, count] of counts.entries()) {
    const offset = Math.max(start - before, 0);
    const wanted = Math.min(end - before, count) - offset;
    if (wanted > 0) parts.push({ index, start: offset, size: wanted });
    before += count;
  }
  return parts;
}
