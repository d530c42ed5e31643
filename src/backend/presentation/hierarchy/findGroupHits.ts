import { type FoundInstance, readInstances } from "#backend/presentation/labels/readInstances.ts";
import { reversePath, selectRelated } from "#backend/presentation/queries/followPath.ts";
import { type InstanceSet, intersectSets, selectClasses } from "#backend/presentation/queries/InstanceSet.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { type Place, placeOf, rootPlace } from "./findAncestors.ts";
import type { NumberedSpecification } from "./findSpecifications.ts";
import { findGroups } from "./readGroups.ts";
import { selectCandidates } from "./selectCandidates.ts";
import { selectGroup } from "./selectLevel.ts";

/** Nodes that may have groups below them whose labels contain a text. */
export interface GroupHits {
  readonly instances: readonly FoundInstance[];
  readonly nodeIds: readonly string[];
  /** The numbers of the specifications that give such groups. */
  readonly specifications: ReadonlyMap<Place, ReadonlySet<number>>;
}

/** More nodes than this help nobody. */
const maxParents = 1000;

/** Finds where groups are whose labels contain a text. Groups by label need no search: their members have that label. */
export async function findGroupHits(
  context: RulesetContext,
  specifications: readonly NumberedSpecification[],
  text: string,
): Promise<GroupHits> {
  const { model } = context;
  const instances = new Map<Place, FoundInstance>();
  const nodeIds = new Set<string>();
  const numbers = new Map<Place, Set<number>>();
  const finding = specifications.map(async (entry) => {
    const { parent, number } = entry;
    const members = await findMembers(context, entry, text);
    if (members.length === 0) return;
    const add = (place: Place) => numbers.set(place, (numbers.get(place) ?? new Set()).add(number));
    if (!parent) add(rootPlace);
    else if ("nodeId" in parent) {
      add(placeOf(model, parent));
      nodeIds.add(parent.nodeId);
    } else {
      const { specification } = entry;
      const wayBack = specification.specType === "RelatedNodes" && reversePath(specification.path);
      const classes = selectClasses(model, parent);
      const related = wayBack && members.flatMap((set) => selectRelated(model, set, wayBack) ?? []);
      for (const set of related ? intersectSets(related, classes) : classes) {
        for (const instance of await readInstances(model, set, { start: 0, size: maxParents })) {
          add(placeOf(model, instance));
          instances.set(placeOf(model, instance), instance);
        }
      }
    }
  });
  await Promise.all(finding);
  return { instances: [...instances.values()], nodeIds: [...nodeIds], specifications: numbers };
}

/** The instances in the groups of a specification whose labels contain a text, wherever in the tree these are. */
async function findMembers(
  context: RulesetContext,
  { specification }: NumberedSpecification,
  text: string,
): Promise<InstanceSet[]> {
  const groupings = specification.specType === "FixedNode" ? [] : (specification.groupBy ?? []);
  const others = groupings.filter(({ type }) => type !== "label");
  if (others.length === 0) return [];
  const members: InstanceSet[] = [];
  for (const set of await selectCandidates(context.model, specification))
    for (const grouping of others)
      for (const { label, group } of await findGroups(context, set, grouping))
        if (hasText(label, text)) members.push(await selectGroup(context.model, set, group));
  return members;
}

/** Whether a label contains a text, in any case. */
export function hasText(label: string, text: string): boolean {
  return label.toLowerCase().includes(text.toLowerCase());
}
