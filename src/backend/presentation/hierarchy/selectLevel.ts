import type { ExpressionNode } from "#backend/presentation/expressions/ExpressionTree.ts";
import { filterByText, filterInstances } from "#backend/presentation/expressions/filterInstances.ts";
import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { selectRelated } from "#backend/presentation/queries/followPath.ts";
import { exclude, type InstanceSet, narrow, selectClasses } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { GroupProps, LevelProps } from "#common/presentation/NodeProps.ts";

/** The instances of a level, or of the group that it lies in. */
export async function selectLevel(model: QueriedModel, level: LevelProps): Promise<InstanceSet[]> {
  const { specification, filters, groups } = level;
  const sets = selectSpecification(model, level);
  return Promise.all(
    sets.map(async (start) => {
      let set = start;
      if (specification.instanceFilter) set = await filterByText(model, set, specification.instanceFilter);
      for (const filter of filters) set = await filterByText(model, set, filter.expression, filter);
      for (const group of groups) set = await selectGroup(model, set, group);
      return set;
    }),
  );
}

function selectSpecification(model: QueriedModel, { specification, parent }: LevelProps): InstanceSet[] {
  if (specification.specType === "NodesOfClasses") return selectClasses(model, specification.classes);
  const { path, classes } = specification;
  const parents = parent ? selectInstances(model, [parent]) : [];
  const related = parents.flatMap((set) => selectRelated(model, set, path) ?? []);
  if (!classes) return related;
  const condition = model.writeClassTest(entoSql`this.EntoClassId`, classes);
  return related.map((set) => narrow(set, condition));
}

async function selectGroup(model: QueriedModel, set: InstanceSet, group: GroupProps): Promise<InstanceSet> {
  switch (group.type) {
    case "class": {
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
      return exclude(set, specified.condition);
    }
  }
}
