import type { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

/**
 * A set of edges, each at most once whichever of its sides is added. Membership is a mask on the half-edges, so that
 * adding, removing and looking up take one step. Give the mask back with `teardown`.
 */
export class MarkedEdgeSet implements Iterable<HalfEdge> {
  private readonly graph: HalfEdgeGraph;
  private mask: number;
  private candidates: HalfEdge[] = [];

  private constructor(graph: HalfEdgeGraph, mask: number) {
    this.graph = graph;
    this.mask = mask;
  }

  /** `undefined` when the graph has no mask left. */
  static create(graph: HalfEdgeGraph): MarkedEdgeSet | undefined {
    const mask = graph.grabMask(true);
    return mask === HalfEdgeMask.NULL_MASK ? undefined : new MarkedEdgeSet(graph, mask);
  }

  /** Empties the set and gives its mask back to the graph. */
  teardown(): void {
    for (const node of this.candidates) node.clearMaskAroundEdge(this.mask);
    this.graph.dropMask(this.mask);
    this.mask = HalfEdgeMask.NULL_MASK;
    this.candidates = [];
  }

  isCandidateInSet(node: HalfEdge): boolean {
    return node.isMaskSet(this.mask);
  }

  /** False for an edge that is in the set already. */
  addToSet(node: HalfEdge): boolean {
    if (node.isMaskSet(this.mask)) return false;
    node.setMaskAroundEdge(this.mask);
    this.candidates.push(node);
    return true;
  }

  addAroundFace(seed: HalfEdge): void {
    let node = seed;
    do {
      this.addToSet(node);
      node = node.faceSuccessor;
    } while (node !== seed);
  }

  addAroundVertex(seed: HalfEdge): void {
    let node = seed;
    do {
      this.addToSet(node);
      node = node.vertexSuccessor;
    } while (node !== seed);
  }

  /** Removes a member and returns it. */
  chooseAndRemoveAny(): HalfEdge | undefined {
    for (;;) {
      const node = this.candidates.pop();
      if (!node) return undefined;
      if (!node.isMaskSet(this.mask)) continue;
      node.clearMaskAroundEdge(this.mask);
      return node;
    }
  }

  /** The number of members, and of those that others took the mask from. */
  getNumCandidates(): number {
    return this.candidates.length;
  }

  /** `undefined` for a candidate that is no longer a member. */
  getAtIndex(index: number): HalfEdge | undefined {
    const node = this.candidates[index];
    return node?.isMaskSet(this.mask) ? node : undefined;
  }

  [Symbol.iterator](): IterableHalfEdgeMarkSetIterator {
    return new IterableHalfEdgeMarkSetIterator(this);
  }
}

/** Walks the members of a set that are candidates by the time it comes to them. */
export class IterableHalfEdgeMarkSetIterator implements IterableIterator<HalfEdge> {
  private readonly set: MarkedEdgeSet;
  private nextIndex = 0;

  constructor(set: MarkedEdgeSet) {
    this.set = set;
  }

  next(): IteratorResult<HalfEdge> {
    while (this.nextIndex < this.set.getNumCandidates()) {
      const value = this.set.getAtIndex(this.nextIndex++);
      if (value) return { done: false, value };
    }
    return { done: true, value: undefined };
  }

  [Symbol.iterator](): IterableHalfEdgeMarkSetIterator {
    return this;
  }
}
