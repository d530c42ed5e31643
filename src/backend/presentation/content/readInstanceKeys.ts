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
  { start = 0, size = maxKeysOfAnswer }: PageOptions = {},
): Promise<{ total: number; items: { instanceKeys: InstanceKeysProps[] } }> {
  const end = start + Math.min(size, maxKeysOfAnswer);
  const reading: Promise<InstanceKeysProps>[] = [];
  let before = 0;
  for (const { set, counts } of sources) {
    for (const [className, count] of counts) {
      const offset = Math.max(start - before, 0);
      const wanted = Math.min(end - before, count) - offset;
      before += count;
      if (wanted <= 0) continue;
      const from = writeFrom(set, { onlyClass: model.schemas.findClass(className) });
      const query = entoSql`SELECT this.EntoInstanceId ${from} ORDER BY 1 LIMIT ${wanted} OFFSET ${offset}`;
      const rows = model.query<[id: Id64String]>(query);
      reading.push(rows.then((ids) => [className, CompressedId64Set.sortAndCompress(ids.map(([id]) => id))]));
    }
  }
  return { total: instanceCount, items: { instanceKeys: await Promise.all(reading) } };
}
