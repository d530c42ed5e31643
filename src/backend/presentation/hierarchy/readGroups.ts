/*
 * Turns the instances of a level into group nodes, by class, label or property. findGroups asks
 * the database for counts, so the instances themselves are not read, and readGroups joins the
 * groups of all sets, orders them and makes the nodes. Equal values are merged across the classes
 * of one set, but groups from different sets stay separate.
 */
import { getTargetId, NavigationTargets } from "#backend/presentation/content/NavigationTargets.ts";
import { getValueWriters } from "#backend/presentation/content/ValueWriters.ts";
import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql, writeName } from "#backend/presentation/queries/entoSql.ts";
import { countClasses, type InstanceSet, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { dropLocalizationMarks, markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import type { GroupProps, LevelProps, NodeProps } from "#common/presentation/NodeProps.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { NodeGrouping } from "#common/presentation/Ruleset.ts";
import { createGroupNode, type NodePlace } from "./createNode.ts";

/** Instances with something in common. */
export interface Group {
  readonly group: GroupProps;
  readonly label: string;
  readonly count: number;
}

/** Makes a node for each group of a level, in the order of their labels. That of instances without a value is the last. */
export async function readGroups(
  context: RulesetContext,
  place: NodePlace,
  level: LevelProps,
  sets: readonly InstanceSet[],
  grouping: NodeGrouping,
): Promise<NodeProps[]> {
  const found = await Promise.all(sets.map((set) => findGroups(context, set, grouping)));
  // With `numeric`, "Storey 2" comes before "Storey 10".
  const { compare } = new Intl.Collator(context.locale, { numeric: true });
  // False counts as 0 and true as 1, so a group with a value gives 0 - 1 = -1 against one without
  // and comes first. Only when both are alike do the labels decide.
  return found
    .flat()
    .sort((a, b) => Number(hasNoValue(a)) - Number(hasNoValue(b)) || compare(a.label, b.label))
    .map(({ group, ...members }) => createGroupNode(place, group, members, level));
}

function hasNoValue({ group }: Group): boolean {
  return group.type === "property" && group.value === null;
}

/** Finds what the instances of a set have in common. */
export async function findGroups(context: RulesetContext, set: InstanceSet, grouping: NodeGrouping): Promise<Group[]> {
  const { model } = context;
  switch (grouping.type) {
    case "class":
      return Array.from(await countClasses(model, set), ([className, count]) => ({
        group: { type: "class", className },
        label: model.schemas.findClass(className)?.label ?? className,
        count,
      }));
    case "label": {
      const query = entoSql`SELECT ${writeLabel(set.root)}, count(*) ${writeFrom(set)} GROUP BY 1`;
      const rows = await model.query<[label: string | null, count: number]>(query);
      // The group keeps the label as the query gave it, with localization marks, and only the text
      // to show loses them.
      return rows.map(([label, count]) => ({
        group: { type: "label", label: label ?? "" },
        label: dropLocalizationMarks(label ?? ""),
        count,
      }));
    }
    case "property":
      return findPropertyGroups(context, set, grouping.property);
  }
}

/** Instances without a value, or of classes that lack the property, are one group. */
async function findPropertyGroups(context: RulesetContext, set: InstanceSet, name: string): Promise<Group[]> {
  const { model } = context;
  const groups = new Map<string, Group>();
  const add = (value: string | number | boolean | null, label: string, count: number) => {
    // JSON keeps values of different types apart: 1 and "1" have different keys, and so have null
    // and "null". If one class has 4 instances with a value and the next has 6, the group ends
    // with 10.
    const key = JSON.stringify(value);
    const before = groups.get(key)?.count ?? 0;
    groups.set(key, { group: { type: "property", property: name, value }, label, count: before + count });
  };
  // Goes class by class, because a property may be missing in one class of the set and present in
  // another.
  for (const [className, total] of await countClasses(model, set)) {
    const onlyClass = model.schemas.findClass(className);
    const property = onlyClass?.getProperty(name);
    if (!property) {
      add(null, notSpecified, total);
      continue;
    }
    const query = entoSql`SELECT this.${writeName(property.name)}, count(*) ${writeFrom(set, { onlyClass })} GROUP BY 1`;
    const rows = await model.query<[value: unknown, count: number]>(query);
    // The order matters: the values are collected first, then the instances they lead to are read
    // together, and only then can the writer give their labels.
    const targets = new NavigationTargets();
    targets.add(
      property,
      rows.map(([value]) => value),
    );
    await targets.read(model);
    const write = await getValueWriters(context).createWriter(property, targets);
    for (const [stored, count] of rows) {
      const written = write(stored);
      // A navigation property is grouped by the id of its target, others by their written value.
      const value = getTargetId(written?.value) ?? written?.value ?? null;
      // Arrays and structs arrive as objects. Null is one too for `typeof`, but it is a valid
      // group.
      if (typeof value === "object" && value !== null)
        throw new PresentationError(
          PresentationStatus.Error,
          `Nodes can't be grouped by "${name}": it has several values`,
        );
      add(value, written ? String(written.displayValue) : notSpecified, count);
    }
  }
  return [...groups.values()];
}

/**
 * Declared below the functions that use it, which works because they run only after the module has
 * loaded.
 */
const notSpecified = markLocalizationKey("RulesEngine:notSpecified");
