import { type Ancestry, type Place, rootPlace } from "./findAncestors.ts";
import type { NumberedSpecification } from "./findSpecifications.ts";

/** A node on the ways from the root to hits. */
export interface WayNode {
  readonly place: Place;
  /** What leads on to hits, by the specification that gives it. */
  readonly below: ReadonlyMap<NumberedSpecification, readonly WayNode[]>;
}

/** More nodes than this help nobody. */
const maxNodes = 5000;

interface OpenNode extends WayNode {
  readonly parent?: OpenNode;
  readonly specification?: NumberedSpecification;
  readonly below: Map<NumberedSpecification, OpenNode[]>;
}

/**
 * Makes a tree of all ways from the root to the hits. Things may refer to each other in circles: a way never comes to the
 * same place twice. Where there are too many ways, the shortest are kept, and at least one to each hit.
 */
export function layOutWays({ hits, children }: Ancestry): WayNode {
  const root: OpenNode = { place: rootPlace, below: new Map() };
  const seen = new Set([root.place]);
  const nodes = [root];
  // The list grows while it is read: one level after the other.
  for (const parent of nodes) {
    const beside = new Set<Place>();
    const inOrder = [...(children.get(parent.place) ?? [])].sort(([a], [b]) => a.number - b.number);
    for (const [specification, lists] of inOrder) {
      for (const place of lists.flat()) {
        if (beside.has(place) || (seen.has(place) && (nodes.length >= maxNodes || isOnWay(place, parent)))) continue;
        beside.add(place);
        seen.add(place);
        nodes.push({ place, parent, specification, below: new Map() });
      }
    }
  }
  // From the last, so that what leads nowhere is left out.
  for (const node of nodes.reverse()) {
    const { place, parent, specification, below } = node;
    if (!parent || !specification || (below.size === 0 && !hits.has(place))) continue;
    const others = parent.below.get(specification);
    if (others) others.push(node);
    else parent.below.set(specification, [node]);
  }
  return root;
}

function isOnWay(place: Place, end: OpenNode): boolean {
  for (let node: OpenNode | undefined = end; node; node = node.parent) if (node.place === place) return true;
  return false;
}
