import { writeContains } from "#backend/presentation/expressions/writeComparison.ts";
import { type FoundInstance, readInstances } from "#backend/presentation/labels/readInstances.ts";
import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { type InstanceSet, narrow, uniteSets } from "#backend/presentation/queries/InstanceSet.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import type { NodePathElementProps } from "#common/presentation/NodeProps.ts";
import { createPaths } from "./createPaths.ts";
import { findAncestors, listReached, placeOf } from "./findAncestors.ts";
import { findGroupHits, hasText } from "./findGroupHits.ts";
import { findSpecifications } from "./findSpecifications.ts";
import { selectCandidates } from "./selectCandidates.ts";

/** More hits than this help nobody. */
const maxHits = 1000;
/** This many instances are looked at whose labels contain the text. Not all of them need to be in the tree. */
const maxCandidates = 100_000;

/** The ways from the root to the nodes whose labels contain a text, in any case. */
export async function findFilteredNodePaths(context: RulesetContext, text: string): Promise<NodePathElementProps[]> {
  if (text === "") return [];
  const { model } = context;
  const numbered = findSpecifications(context);
  const groupHits = findGroupHits(context, numbered, text);
  const specifications = numbered.map(({ specification }) => specification);
  const candidates = await Promise.all(specifications.map((specification) => selectCandidates(model, specification)));
  const found = await Promise.all(uniteSets(candidates.flat()).map((set) => findHits(context, set, text)));
  const fixed = specifications.flatMap((entry) =>
    entry.specType === "FixedNode" && hasText(entry.label, text) ? [entry.nodeId] : [],
  );
  const groups = await groupHits;
  const hits = [...found.flat().slice(0, maxHits), ...groups.instances];
  return createPaths(context, await findAncestors(context, hits, [...fixed, ...groups.nodeIds]), { text, groups });
}

/** The instances of a set that are in the tree and have a text in their labels. Those that are called just so come first. */
async function findHits(context: RulesetContext, set: InstanceSet, text: string): Promise<FoundInstance[]> {
  const { model } = context;
  const label = writeLabel(set.root);
  const order = { joins: entoSql``, terms: entoSql`${label}=${text} COLLATE NOCASE DESC` };
  const page = { start: 0, size: maxCandidates };
  const candidates = await readInstances(model, narrow(set, writeContains(label, text)), page, order);
  const hits: FoundInstance[] = [];
  for (let start = 0; start < candidates.length && hits.length < maxHits; start += maxHits) {
    const some = candidates.slice(start, start + maxHits);
    const reached = listReached(await findAncestors(context, some, []));
    hits.push(...some.filter((instance) => reached.has(placeOf(model, instance))));
  }
  return hits;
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
