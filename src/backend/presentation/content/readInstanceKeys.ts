/*
 * Reads one page of instance keys, with one query for each class that the page touches. The counts
 * already known for each class decide which part of the page falls on it, so nothing has to be
 * counted here.
 */
import { dividePage } from "#backend/presentation/queries/dividePage.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import type { InstanceKeysProps } from "#common/presentation/KeySetProps.ts";
import { maxKeysOfAnswer, type PageOptions } from "#common/presentation/PresentationRequests.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { RequestedContent } from "./RequestedContent.ts";

/** The keys of all instances of a content, by class and id. */
export async function readInstanceKeys(
  { context: { model }, sources, instanceCount }: RequestedContent,
  page?: PageOptions,
): Promise<{ total: number; items: { instanceKeys: InstanceKeysProps[] } }> {
  const classes = sources.flatMap(({ set, counts }) =>
    Array.from(counts, ([className, count]) => ({ set, className, count })),
  );
  // With classes of 3 and 5 instances, a page of 4 keys from 2 takes the last key of the first
  // class and the first three of the second.
  const parts = dividePage(
    classes.map(({ count }) => count),
    maxKeysOfAnswer,
    page,
  );
  const reading = parts.map(async ({ index, start, size }): Promise<InstanceKeysProps> => {
    const { set, className } = classes[index];
    const from = writeFrom(set, { onlyClass: model.schemas.findClass(className) });
    // Without a fixed order, limit and offset could repeat or miss ids from one page to the next.
    const query = entoSql`SELECT this.EntoInstanceId ${from} ORDER BY 1 LIMIT ${size} OFFSET ${start}`;
    const rows = await model.query<[id: Id64String]>(query);
    return [className, CompressedId64Set.sortAndCompress(rows.map(([id]) => id))];
  });
  // The total counts instances, although an entry of `instanceKeys` holds many ids of a class.
  return { total: instanceCount, items: { instanceKeys: await Promise.all(reading) } };
}
