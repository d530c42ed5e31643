/*
 * Works out, without a parent node at hand, which instances a node specification could ever show.
 * The classes that a specification names decide; if it names none, the class at the end of its
 * path does. Its instance filter then narrows each set.
 */
import { filterByText } from "#backend/presentation/expressions/filterInstances.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { getRelationshipEnd } from "#backend/presentation/queries/followPath.ts";
import { findRoot, type InstanceSet, selectClasses } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import type { NodeSpecification, RelatedPath } from "#common/presentation/Ruleset.ts";
import { selectNodes } from "./selectLevel.ts";

/** All instances that a specification may give somewhere in the tree. */
export async function selectCandidates(model: QueriedModel, specification: NodeSpecification): Promise<InstanceSet[]> {
  if (specification.specType === "FixedNode") return [];
  // `selectNodes` uses parents for paths only, so an empty list loses nothing here.
  if (specification.specType === "NodesOfClasses") return selectNodes(model, specification, []);
  const { classes, instanceFilter } = specification;
  const sets = classes ? selectClasses(model, classes) : selectPathEnd(model, specification.path);
  return instanceFilter ? Promise.all(sets.map((set) => filterByText(model, set, instanceFilter))) : sets;
}

/** All instances of the class that a path leads to. */
function selectPathEnd(model: QueriedModel, path: RelatedPath): InstanceSet[] {
  // Only the last step tells what the path ends in. An empty path has no step and gives no set.
  const step = path.at(-1);
  const relationship = step && model.schemas.findClass(step.relationship);
  if (!relationship?.isRelationship()) return [];
  const end = getRelationshipEnd(relationship, step?.direction === "Forward");
  // Conditions are written against a root class, so the end class itself goes into the condition.
  const root = findRoot(end);
  // Any number of steps may also be none.
  return [{ root, condition: step?.isRecursive ? entoSql`TRUE` : entoSql`this.EntoClassId IS (${writeClass(end)})` }];
}
