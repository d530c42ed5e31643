/*
 * Builds the single record that stands for many instances. The first instance is compared with the
 * others to find the fields that differ; the remaining fields are then read from that instance
 * alone, since its values hold for all.
 */
import type { MergedItemProps } from "#common/presentation/ContentProps.ts";
import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import { markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { findDifferences } from "./findDifferences.ts";
import type { RequestedContent } from "./RequestedContent.ts";
import { readRecords } from "./readRecords.ts";
import { getValueWriters } from "./ValueWriters.ts";

/** One record of all instances: what they have in common, and the names of the fields in which they differ. */
export async function readMergedRecord(content: RequestedContent): Promise<MergedItemProps> {
  const { context, fields, sources, instanceCount } = content;
  const { model } = context;
  // Only sources whose members were read take part, in the comparison as well as in the keys.
  const instances = sources.flatMap(({ set, members }) => (members ? [{ set, members }] : []));
  const instanceKeys = instances.flatMap(({ members }) => [...members.ids]);
  // There has to be at least one class with an id here: taking apart an empty list would throw.
  // `readContent` comes here only for two or more instances.
  const [[className, ids]] = instanceKeys;
  const [id] = CompressedId64Set.iterable(ids);
  const entoClass = model.schemas.findClass(className);
  const differences = entoClass
    ? await findDifferences(model, instances, { entoClass, id }, fields.properties)
    : new Set<string>();

  // Related fields aren't compared or read; they are always listed among the differing ones below.
  const shared = { properties: fields.properties.filter(({ props }) => !differences.has(props.name)), related: [] };
  const { root } = sources[0].set;
  const records = await readRecords(
    model,
    getValueWriters(context),
    { root, idsByClass: new Map([[className, [id]]]) },
    shared,
  );
  // Several sources can bring the same class, so the names are compared instead of counting the
  // entries.
  const isOneClass = instanceKeys.every(([name]) => name === className);
  // The empty `values` and `displayValues` remain when the first instance has no record, for
  // example because it was just deleted; otherwise the spread record replaces them.
  return {
    instanceKeys,
    label: createCountLabel(instanceCount, root.fullName === "FundoCore:Element"),
    ...(entoClass && isOneClass && { classInfo: model.describeClass(entoClass) }),
    values: {},
    displayValues: {},
    ...records.get(id),
    mergedFieldNames: [...differences, ...fields.related.map(({ props }) => props.name)],
  };
}

function createCountLabel(count: number, areElements: boolean): LabelDefinition {
  const things = markLocalizationKey(areElements ? "RulesEngine:elements" : "RulesEngine:instances");
  return { displayValue: `${count} ${things}`, rawValue: count, typeName: "int" };
}
