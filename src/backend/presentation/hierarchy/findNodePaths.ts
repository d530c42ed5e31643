import { writeContains } from "#backend/presentation/expressions/writeComparison.ts";
import { readInstances } from "#backend/presentation/labels/readInstances.ts";
import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { getRelationshipEnd } from "#backend/presentation/queries/followPath.ts";
import {
  findRoot,
  type InstanceSet,
  narrow,
  selectClasses,
  uniteSets,
} from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import type { NodePathElementProps } from "#common/presentation/NodeProps.ts";
import type { NodeSpecification } from "#common/presentation/Ruleset.ts";
import { createPaths } from "./createPaths.ts";
import { findAncestors } from "./findAncestors.ts";
import { findSpecifications } from "./findSpecifications.ts";

/** More hits than this help nobody. */
const maxHits = 1000;

/** The ways from the root to the nodes whose labels contain a text, in any case. */
export async function findFilteredNodePaths(context: RulesetContext, text: string): Promise<NodePathElementProps[]> {
  if (text === "") return [];
  const { model } = context;
  const specifications = findSpecifications(context).map(({ specification }) => specification);
  const sets = uniteSets(specifications.flatMap((specification) => selectCandidates(model, specification)));
  const found = await Promise.all(
    sets.map((set) => {
      const hits = narrow(set, writeContains(writeLabel(set.root), text));
      return readInstances(model, hits, { start: 0, size: maxHits });
    }),
  );
  const fixed = specifications.flatMap((entry) =>
    entry.specType === "FixedNode" && entry.label.toLowerCase().includes(text.toLowerCase()) ? [entry.nodeId] : [],
  );
  return createPaths(context, await findAncestors(context, found.flat().slice(0, maxHits), fixed));
}

/** The ways from the root to the nodes of some instances. */
export async function findNodePaths(
  context: RulesetContext,
  keys: readonly InstanceKeyProps[],
): Promise<NodePathElementProps[]> {
  const { model } = context;
  const sets = selectInstances(model, keys);
  const found = await Promise.all(sets.map((set) => readInstances(model, set, { start: 0, size: keys.length })));
  return createPaths(context, await findAncestors(context, found.flat(), []));
}

/** All instances that a specification may give somewhere in the tree. */
function selectCandidates(model: QueriedModel, specification: NodeSpecification): InstanceSet[] {
  if (specification.specType === "FixedNode") return [];
  if (specification.classes) return selectClasses(model, specification.classes);
  const step = specification.specType === "RelatedNodes" ? specification.path.at(-1) : undefined;
  const relationship = step && model.schemas.findClass(step.relationship);
  if (!relationship?.isRelationship()) return [];
  const root = findRoot(getRelationshipEnd(relationship, step?.direction === "Forward"));
  return [{ root, condition: entoSql`TRUE` }];
}
