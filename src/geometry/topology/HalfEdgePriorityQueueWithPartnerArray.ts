/*
 * Keeps half-edges in an array-backed heap, so adding one or taking the lowest needs only about as
 * many comparisons as the heap has levels. The active edges are a plain list beside it, and
 * nothing here moves a half-edge between the two.
 */
import type { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeGraphOps } from "./HalfEdgeGraphOps.ts";

/** Half-edges that come out from low to high, and those that are being worked on meanwhile. */
export class HalfEdgePriorityQueueWithPartnerArray {
  readonly priorityQueue: HalfEdgeQueue = new HalfEdgeQueue();
  readonly activeEdges: HalfEdge[] = [];
}

/** A binary heap by `compareNodesYXUp`. */
class HalfEdgeQueue {
  private readonly heap: HalfEdge[] = [];

  get length(): number {
    return this.heap.length;
  }

  push(node: HalfEdge): void {
    const heap = this.heap;
    let i = heap.length;
    heap.push(node);
    // Higher parents sink into the gap until the node fits: from index 4 it can climb to 1, then
    // to 0.
    while (i > 0) {
      const parent = (i - 1) >> 1;
      if (HalfEdgeGraphOps.compareNodesYXUp(node, heap[parent]) >= 0) break;
      heap[i] = heap[parent];
      i = parent;
    }
    heap[i] = node;
  }

  /** Removes the lowest one. */
  pop(): HalfEdge | undefined {
    const heap = this.heap;
    const lowest = heap[0];
    const last = heap.pop();
    const count = heap.length;
    // When one element was left, it was both lowest and last, so writing it back would keep it in
    // the queue.
    if (last === undefined || count === 0) return lowest;
    let i = 0;
    for (let child = 1; child < count; child = 2 * i + 1) {
      if (child + 1 < count && HalfEdgeGraphOps.compareNodesYXUp(heap[child + 1], heap[child]) < 0) child++;
      if (HalfEdgeGraphOps.compareNodesYXUp(last, heap[child]) <= 0) break;
      heap[i] = heap[child];
      i = child;
    }
    heap[i] = last;
    return lowest;
  }
}
