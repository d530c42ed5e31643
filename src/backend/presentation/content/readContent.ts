import { readInstances } from "#backend/presentation/labels/readInstances.ts";
import { createLabel } from "#backend/presentation/labels/readLabels.ts";
import { dividePage } from "#backend/presentation/queries/dividePage.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { type InstanceSet, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import { toFullName } from "#backend/presentation/queries/QueriedModel.ts";
import type { ItemProps } from "#common/presentation/ContentProps.ts";
import { ContentFlags } from "#common/presentation/DescriptorProps.ts";
import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import { markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import { maxItemsOfAnswer, type Paged, type PageOptions } from "#common/presentation/PresentationRequests.ts";
import { findDifferences } from "./findDifferences.ts";
import { type ContentSource, countInstances, type RequestedContent } from "./RequestedContent.ts";
import { readRecords } from "./readRecords.ts";
import { getValueWriters } from "./ValueWriters.ts";
import { writeOrder } from "./writeOrder.ts";

/** How many records there are. */
export function countRecords({ flags, instanceCount }: RequestedContent): number {
  return (flags & ContentFlags.MergeRecords) !== 0 ? Math.min(instanceCount, 1) : instanceCount;
}

/** Reads the records of a page, as many as an answer may have. */
export async function readContent(content: RequestedContent, page?: PageOptions): Promise<Paged<ItemProps>> {
  const { sources, instanceCount } = content;
  const total = countRecords(content);
  if (total < instanceCount) {
    const isWanted = dividePage([total], maxItemsOfAnswer, page).length > 0;
    return { total, items: isWanted ? [await readMergedRecord(content)] : [] };
  }
  const parts = dividePage(sources.map(countInstances), maxItemsOfAnswer, page);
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
  const instances = await readInstances(model, source.set, page, writeOrder(content, source.set));
  const groups = Map.groupBy(instances, ({ className }) => className);
  const idsByClass = new Map(Array.from(groups, ([className, group]) => [className, group.map(({ id }) => id)]));
  const records = await readRecords(model, getValueWriters(context), { root: source.set.root, idsByClass }, fields);
  const classInfos = new Map(
    Array.from(groups.keys(), (className) => {
      const entoClass = model.schemas.findClass(className);
      return [className, entoClass && model.getClassInfo(entoClass)];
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

/** One record of all instances: what they have in common, and the names of the fields in which they differ. */
async function readMergedRecord(content: RequestedContent): Promise<ItemProps> {
  const { context, fields, sources, instanceCount } = content;
  const { model } = context;
  const [differences, keys] = await Promise.all([
    findDifferences(model, sources, fields.properties),
    Promise.all(sources.map(({ set }) => readKeys(content, set))),
  ]);
  const primaryKeys = keys.length === 1 ? keys[0] : keys.flat();
  const [first] = primaryKeys;
  const shared = { properties: fields.properties.filter(({ props }) => !differences.has(props.name)), related: [] };
  const { root } = sources[0].set;
  const idsByClass = new Map([[first.className, [first.id]]]);
  const records = await readRecords(model, getValueWriters(context), { root, idsByClass }, shared);
  const classNames = new Set(sources.flatMap(({ counts }) => [...counts.keys()]));
  const onlyClass = classNames.size === 1 ? model.schemas.findClass(first.className) : undefined;
  return {
    primaryKeys,
    label: createCountLabel(instanceCount, root.fullName === "FundoCore:Element"),
    ...(onlyClass && { classInfo: model.getClassInfo(onlyClass) }),
    values: {},
    displayValues: {},
    ...records.get(first.id),
    mergedFieldNames: [...differences, ...fields.related.map(({ props }) => props.name)],
  };
}

/** One row a class is read much faster than one an instance. */
async function readKeys({ context }: RequestedContent, set: InstanceSet): Promise<InstanceKeyProps[]> {
  const query = entoSql`SELECT this.EntoClassId, group_concat(this.EntoInstanceId) ${writeFrom(set)} GROUP BY 1`;
  const rows = await context.model.query<[className: string, ids: string]>(query);
  const keys: InstanceKeyProps[] = [];
  for (const [queriedClass, ids] of rows) addKeys(keys, toFullName(queriedClass), ids);
  return keys;
}

/** The last digits of an id: neighbours share all others. */
const tails = Array.from({ length: 0x1000 }, (_, value) => value.toString(16).padStart(3, "0"));

/** Adds the keys of ids that are given in decimal digits, with "," between them. */
function addKeys(keys: InstanceKeyProps[], className: string, decimals: string): void {
  const ids = JSON.parse(`[${decimals}]`) as number[];
  if (!ids.every((id) => id >= 0 && id <= Number.MAX_SAFE_INTEGER)) {
    // A number can't hold the ids of some briefcases.
    for (const id of decimals.split(","))
      keys.push({ className, id: `0x${BigInt.asUintN(64, BigInt(id)).toString(16)}` });
    return;
  }
  let lastHead = 0;
  let head = "0x";
  for (const id of ids) {
    const tail = id % 0x1000;
    const idHead = (id - tail) / 0x1000;
    if (idHead !== lastHead) {
      lastHead = idHead;
      head = `0x${idHead.toString(16)}`;
    }
    keys.push({ className, id: idHead === 0 ? `0x${tail.toString(16)}` : head + tails[tail] });
  }
}

function createCountLabel(count: number, areElements: boolean): LabelDefinition {
  const things = markLocalizationKey(areElements ? "RulesEngine:elements" : "RulesEngine:instances");
  return { displayValue: `${count} ${things}`, rawValue: count, typeName: "int" };
}
