/** One edge of one facet, from its start to its end. */
export class SortableEdge {
  readonly facetIndex: number;
  readonly startVertex: number;
  readonly endVertex: number;

  constructor(startVertex: number, endVertex: number, facetIndex: number) {
    this.startVertex = startVertex;
    this.endVertex = endVertex;
    this.facetIndex = facetIndex;
  }

  get isNullEdge(): boolean {
    return this.startVertex === this.endVertex;
  }

  static areDirectedPartners(edgeA: SortableEdge, edgeB: SortableEdge): boolean {
    return edgeA.startVertex === edgeB.endVertex && edgeA.endVertex === edgeB.startVertex;
  }
}

/** An edge, or several between the same two vertices. */
export type SortableEdgeCluster = SortableEdge | SortableEdge[];

/** Finds the facets on both sides of each edge of a mesh. Vertices are matched by index. */
export class IndexedEdgeMatcher {
  private start = new Int32Array(64);
  private end = new Int32Array(64);
  private facet = new Int32Array(64);
  private count = 0;

  /** The number of edges added. */
  get edgeCount(): number {
    return this.count;
  }

  addEdge(startVertex: number, endVertex: number, facetIndex: number): void {
    if (this.count === this.start.length) {
      this.start = grow(this.start);
      this.end = grow(this.end);
      this.facet = grow(this.facet);
    }
    const i = this.count++;
    this.start[i] = startVertex;
    this.end[i] = endVertex;
    this.facet[i] = facetIndex;
  }

  /** Adds the edges between neighbours, and the one from the last vertex to the first if asked. */
  addPath(vertexIndices: readonly number[], facetIndex: number, closeLoop: boolean = true): void {
    const count = vertexIndices.length;
    for (let i = 1; i < count; i++) this.addEdge(vertexIndices[i - 1], vertexIndices[i], facetIndex);
    if (closeLoop && count > 1) this.addEdge(vertexIndices[count - 1], vertexIndices[0], facetIndex);
  }

  /** The edge that was added at this place. */
  getEdge(index: number): SortableEdge {
    return new SortableEdge(this.start[index], this.end[index], this.facet[index]);
  }

  /**
   * Sorts the edges by what they join and appends them to the arrays that are given. One array may be given twice.
   * @param manifoldPairs two edges in opposite directions
   * @param singletons edges with one facet
   * @param nullEdges from a vertex to itself
   * @param others more than two edges, or two in one direction
   */
  sortAndCollectClusters(
    manifoldPairs?: SortableEdgeCluster[],
    singletons?: SortableEdgeCluster[],
    nullEdges?: SortableEdgeCluster[],
    others?: SortableEdgeCluster[],
  ): void {
    this.announceClusters((order, begin, end) => {
      const first = order[begin];
      if (this.start[first] === this.end[first]) {
        for (let i = begin; i < end; i++) nullEdges?.push(this.getEdge(order[i]));
      } else if (end === begin + 1) {
        singletons?.push(this.getEdge(first));
      } else {
        const isPair = end === begin + 2 && this.start[first] === this.end[order[begin + 1]];
        const target = isPair ? manifoldPairs : others;
        target?.push(Array.from(order.subarray(begin, end), (i) => this.getEdge(i)));
      }
    });
  }

  /**
   * Returns for each edge the place of the only other one between its vertices, if that runs the other way, and -1 for
   * all others.
   */
  findMates(): Int32Array {
    const mates = new Int32Array(this.count).fill(-1);
    this.announceClusters((order, begin, end) => {
      const a = order[begin];
      const b = order[begin + 1];
      if (end !== begin + 2 || this.start[a] === this.end[a] || this.start[a] !== this.end[b]) return;
      mates[a] = b;
      mates[b] = a;
    });
    return mates;
  }

  /** Calls back for each run of edges between the same vertices. */
  announceClusters(announce: (order: Int32Array, begin: number, end: number) => void): void {
    const { start, end, count } = this;
    const lows = new Int32Array(count);
    const highs = new Int32Array(count);
    let vertexCount = 0;
    for (let i = 0; i < count; i++) {
      const isUp = start[i] < end[i];
      lows[i] = isUp ? start[i] : end[i];
      highs[i] = isUp ? end[i] : start[i];
      if (highs[i] >= vertexCount) vertexCount = highs[i] + 1;
    }
    // The edges of each lower vertex lie together, and those few are sorted by the higher one.
    const order = sortByCount(lows, vertexCount);
    for (let begin = 0; begin < count; ) {
      const low = lows[order[begin]];
      let next = begin + 1;
      for (; next < count && lows[order[next]] === low; next++) {
        const edge = order[next];
        let i = next;
        for (; i > begin && highs[order[i - 1]] > highs[edge]; i--) order[i] = order[i - 1];
        order[i] = edge;
      }
      for (let first = begin, last = begin + 1; first < next; first = last++) {
        while (last < next && highs[order[last]] === highs[order[first]]) last++;
        announce(order, first, last);
      }
      begin = next;
    }
  }
}

function grow(numbers: Int32Array<ArrayBuffer>): Int32Array<ArrayBuffer> {
  const larger = new Int32Array(2 * numbers.length);
  larger.set(numbers);
  return larger;
}

/** The indices of the keys in their order, and of equal ones in that of the indices. */
function sortByCount(keys: Int32Array, keyCount: number): Int32Array {
  const next = new Int32Array(keyCount + 1);
  for (let i = 0; i < keys.length; i++) next[keys[i] + 1]++;
  for (let k = 0; k < keyCount; k++) next[k + 1] += next[k];
  const sorted = new Int32Array(keys.length);
  for (let i = 0; i < keys.length; i++) sorted[next[keys[i]]++] = i;
  return sorted;
}
