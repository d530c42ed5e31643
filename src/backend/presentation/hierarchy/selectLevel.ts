/*
 * Builds the instance sets of one tree level and narrows them down to a group within it.
 * `selectLevel` has `selectNodes` turn the specification and its parent into sets, takes away what
 * the specifications in `except` give, then applies the filters and finally the groups. Each step
 * wraps the condition of the set before it, so the sets stay descriptions for a later query. There
 * may be several sets, because instances under different root classes can't share one.
 */
import type { ExpressionNode } from "#backend/presentation/expressions/ExpressionTree.ts";
import { filterByText, filterInstances } from "#backend/presentation/expressions/filterInstances.ts";
import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { selectRelated } from "#backend/presentation/queries/followPath.ts";
import { exclude, type InstanceSet, narrow, selectClasses } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { GroupProps, LevelProps } from "#common/presentation/NodeProps.ts";
import type { InstanceNodeSpecification } from "#common/presentation/Ruleset.ts";

/** The instances of a level, or of the group that it lies in. */
export async function selectLevel(model: QueriedModel, level: LevelProps): Promise<InstanceSet[]> {
  const { specification, parent, except = [], filters, groups } = level;
  // Without a parent, a specification that follows a path gives no sets; one that names classes
  // doesn't look at parents.
  const parents = parent ? selectInstances(model, [parent]) : [];
  const sets = await selectNodes(model, specification, parents);
  // These are evaluated below the same parent, so an instance is left out only if it would appear
  // at this very place.
  const before = (await Promise.all(except.map((other) => selectNodes(model, other, parents)))).flat();
  return Promise.all(
    sets.map(async (start) => {
      let set = start;
      // A condition reads columns of its own root class, so it can only be applied to a set under
      // the same root.
      for (const { root, condition } of before) if (root.idx === set.root.idx) set = exclude(set, condition);
      for (const filter of filters) set = await filterByText(model, set, filter.expression, filter);
      // Groups lie within each other: each one narrows what the one before it left, so they can't
      // run side by side.
      for (const group of groups) set = await selectGroup(model, set, group);
      return set;
    }),
  );
}

/** The instances that a specification gives below some others. */
export async function selectNodes(
  model: QueriedModel,
  specification: InstanceNodeSpecification,
  parents: readonly InstanceSet[],
): Promise<InstanceSet[]> {
  const { instanceFilter, classes } = specification;
  let sets: InstanceSet[] = [];
  if (specification.specType === "NodesOfClasses") sets = selectClasses(model, specification.classes);
  else {
    // With no classes the list is empty, and `narrow` hands back the set as it is.
    const condition = classes ? [model.writeClassTest(entoSql`this.EntoClassId`, classes)] : [];
    const related = parents.flatMap((set) => selectRelated(model, set, specification.path) ?? []);
    sets = related.map((set) => narrow(set, ...condition));
  }
  return instanceFilter ? Promise.all(sets.map((set) => filterByText(model, set, instanceFilter))) : sets;
}

/** The instances of a set that are in a group. */
export async function selectGroup(model: QueriedModel, set: InstanceSet, group: GroupProps): Promise<InstanceSet> {
  switch (group.type) {
    case "class": {
      // "A:B" becomes `IS (ONLY [A].[B])`, since `arePolymorphic` isn't set. Instances of classes
      // derived from B are therefore not in this group.
      const [schemaName, className] = group.className.split(":");
      return narrow(set, model.writeClassTest(entoSql`this.EntoClassId`, { schemaName, classNames: [className] }));
    }
    case "label":
      return narrow(set, entoSql`${writeLabel(set.root)}=${group.label}`);
    case "property": {
      const compare = (operator: "=" | "<>"): ExpressionNode => ({
        kind: "comparison",
        left: { kind: "property", alias: "this", names: [group.property] },
        operator,
        right: group.value,
      });
      if (group.value !== null) return filterInstances(model, set, compare("="));
      // Instances of classes that lack the property have no value either.
      const specified = await filterInstances(model, set, compare("<>"));
      // `exclude` writes `IS NOT TRUE`, so an instance also stays when the condition comes out as
      // NULL. A plain `NOT` would lose it.
      return exclude(set, specified.condition);
    }
  }
}
