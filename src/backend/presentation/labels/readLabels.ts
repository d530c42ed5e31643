/*
 * Finds out what instances are called, with the label computed by the database as a column of the
 * query. `writeLabel` supplies that column for a root class, `readLabels` queries it for ids under
 * one root, and `getLabels` serves mixed keys by sending one query for each root and putting the
 * answers back in the order of the keys. Instances that can't be found drop out of the maps and
 * become empty labels only at the end.
 */
import { entoSql, QueryText } from "#backend/presentation/queries/entoSql.ts";
import { findRoot, writeFrom, writeIdTest } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, toFullName } from "#backend/presentation/queries/QueriedModel.ts";
import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import { dropLocalizationMarks } from "#common/presentation/localizationKeys.ts";
import { type LabeledInstances, writeLabelClause } from "#common/presentation/writeLabelClause.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";

export interface LabeledInstance {
  /** "Schema:Class". */
  readonly className: string;
  readonly label: string;
}

/**
 * Root classes whose labels have a clause of their own; the rest fall back to "other".
 */
const labeledRoots: Readonly<Record<string, LabeledInstances>> = {
  "FundoCore:Element": "element",
  "FundoCore:Model": "model",
  "FundoCore:CodeSpec": "codeSpec",
};

/** Writes what the instances of a root class are called. `alias` is the query's own name for them. */
export function writeLabel(root: SchemaViewClass, alias = "this"): QueryText {
  return new QueryText(writeLabelClause(alias, labeledRoots[root.fullName] ?? "other"));
}

/** What instances under one root class are called, by their ids. Those that are gone have no entry. */
export async function readLabels(
  model: QueriedModel,
  root: SchemaViewClass,
  ids: readonly Id64String[],
): Promise<ReadonlyMap<Id64String, LabeledInstance>> {
  // Without ids there is nothing to ask, so the query is spared.
  if (ids.length === 0) return new Map();
  const condition = writeIdTest(ids);
  const query = entoSql`SELECT this.EntoInstanceId, this.EntoClassId, ${writeLabel(root)} ${writeFrom({ root, condition })}`;
  const rows = await model.query<[id: Id64String, className: string, label: string | null]>(query);
  return new Map(rows.map(([id, className, label]) => [id, { className: toFullName(className), label: label ?? "" }]));
}

/** One label for each key, in their order; an empty one for an instance that is gone. */
export async function getLabels(model: QueriedModel, keys: readonly InstanceKeyProps[]): Promise<LabelDefinition[]> {
  // Runs parallel to `keys`: the root at an index belongs to the key at that index, and is
  // undefined for a class that the model lacks.
  const roots = keys.map(({ className }) => {
    const found = model.schemas.findClass(className);
    return found && findRoot(found);
  });
  // Ids are grouped by root because the same id can mean different instances under different
  // roots. Keys for Element 0x1, Model 0x1 and Element 0x2 make two groups: indexes 0 and 2 share
  // a query, and index 1 has its own.
  const groups = Map.groupBy(keys.entries(), ([index]) => roots[index]?.idx);
  const labels = new Map<SchemaViewClass["idx"] | undefined, ReadonlyMap<Id64String, LabeledInstance>>(
    await Promise.all(
      Array.from(groups, async ([idx, entries]) => {
        const root = roots[entries[0][0]];
        // Malformed ids never reach the query; their keys find no entry below and get an empty
        // label.
        const ids = entries.map(([, { id }]) => id).filter(Id64.isValidId64);
        return [idx, root ? await readLabels(model, root, ids) : new Map()] as const;
      }),
    ),
  );
  // Going through `keys` again restores their order, and gives a repeated key its label each time.
  return keys.map(({ id }, index) => createLabel(labels.get(roots[index]?.idx)?.get(id)?.label ?? ""));
}

export function createLabel(text: string): LabelDefinition {
  const displayValue = dropLocalizationMarks(text);
  return { displayValue, rawValue: displayValue, typeName: "string" };
}
