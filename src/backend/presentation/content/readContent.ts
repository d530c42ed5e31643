/*
 * Makes the items of one content answer. Several instances that are to be merged give a single
 * record; otherwise the page is divided among the sources, whose shares are read at the same time.
 * For each share, an ordered query finds the instances with their labels, a second step reads the
 * values by id, and both are joined into items.
 */
import { readInstances } from "#backend/presentation/labels/readInstances.ts";
import { createLabel } from "#backend/presentation/labels/readLabels.ts";
import { dividePage } from "#backend/presentation/queries/dividePage.ts";
import type { ItemProps, MergedItemProps } from "#common/presentation/ContentProps.ts";
import { ContentFlags } from "#common/presentation/DescriptorProps.ts";
import { maxItemsOfAnswer, type Paged, type PageOptions } from "#common/presentation/PresentationRequests.ts";
import { type ContentSource, countInstances, type RequestedContent } from "./RequestedContent.ts";
import { readMergedRecord } from "./readMergedRecord.ts";
import { readRecords } from "./readRecords.ts";
import { getValueWriters } from "./ValueWriters.ts";
import { writeOrder } from "./writeOrder.ts";

/** How many records there are. */
export function countRecords({ flags, instanceCount }: RequestedContent): number {
  // With merging, 5 instances count as 1 record and none as 0.
  return (flags & ContentFlags.MergeRecords) !== 0 ? Math.min(instanceCount, 1) : instanceCount;
}

/** Reads the records of a page, as many as an answer may have. */
export async function readContent(
  content: RequestedContent,
  page?: PageOptions,
): Promise<Paged<ItemProps | MergedItemProps>> {
  const { sources, instanceCount } = content;
  const total = countRecords(content);
  // This holds only when at least two instances are merged. A single one gives 1 < 1 and is read
  // as an ordinary record, even with the flag set.
  if (total < instanceCount) {
    // A page that gets no part of the one record skips the costly reading but still tells the
    // total.
    const isWanted = dividePage([total], maxItemsOfAnswer, page).length > 0;
    return { total, items: isWanted ? [await readMergedRecord(content)] : [] };
  }
  const parts = dividePage(sources.map(countInstances), maxItemsOfAnswer, page);
  // `Promise.all` keeps the order of the parts, whichever is read first, so the flattened items
  // follow the order of the sources.
  const items = await Promise.all(parts.map(({ index, ...part }) => readItems(content, sources[index], part)));
  return { total, items: items.flat() };
}

async function readItems(
  content: RequestedContent,
  source: ContentSource,
  page: Required<PageOptions>,
): Promise<ItemProps[]> {
  const { context, fields } = content;
  const { model } = context;
  // The order of the page comes from this query alone. The records are later looked up by id while
  // going through `instances`, so grouping them by class doesn't disturb it.
  const instances = await readInstances(model, source.set, page, writeOrder(content, source));
  const groups = Map.groupBy(instances, ({ className }) => className);
  const idsByClass = new Map(Array.from(groups, ([className, group]) => [className, group.map(({ id }) => id)]));
  const records = await readRecords(model, getValueWriters(context), { root: source.set.root, idsByClass }, fields);
  // Classes are described once each here, not again for every item.
  const classInfos = new Map(
    Array.from(groups.keys(), (className) => {
      const entoClass = model.schemas.findClass(className);
      return [className, entoClass && model.describeClass(entoClass)];
    }),
  );
  const { extendedData } = source.specification;
  // What was deleted since the instances were found has no record.
  return instances.flatMap(({ id, className, label }) => {
    const record = records.get(id);
    const classInfo = classInfos.get(className);
    if (!record) return [];
    return {
      primaryKeys: [{ className, id }],
      label: createLabel(label),
      ...(classInfo && { classInfo }),
      ...record,
      mergedFieldNames: [],
      ...(extendedData && { extendedData }),
    };
  });
}
