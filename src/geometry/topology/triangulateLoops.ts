import { orient2d } from "robust-predicates";

/**
 * Triangulates the region inside an odd number of closed loops in the plane: a polygon, one with holes, islands in them.
 * Loops may touch themselves and each other, at vertices and along edges, and may be given in either orientation.
 *
 * @param coordinates x and y of all vertices, each followed by what else a `stride` above 2 makes room for
 * @param loopStarts the index of the vertex with which each loop begins; by default there is one loop
 * @param tolerance how far vertices may be off, so that loops that touch cross a little; at least what rounding does
 * @returns three vertex indices for each counterclockwise triangle; `undefined` when loops cross, which takes new vertices
 *
 * The triangles have exactly the edges of the loops as their boundary. Where more than two vertices lie on a line, some
 * triangles may have no area.
 */
export function triangulateLoops(
  coordinates: ArrayLike<number>,
  loopStarts: ArrayLike<number> = oneLoop,
  stride: number = 2,
  tolerance: number = 0,
): Uint32Array | undefined {
  return sweep.triangulate(coordinates, loopStarts, stride, tolerance);
}

const oneLoop: readonly number[] = [0];

const Side = { Left: 0, Right: 1 } as const;
type Side = (typeof Side)[keyof typeof Side];

/** Arrays for more vertices than this don't stay for the next input. */
const largestKeptCapacity = 100_000;
/** Faces with up to so many vertices are tried as convex ones first. */
const largestQuickFace = 12;
/** Coordinates may be off by this much of the largest one, and still count as being on an edge. */
const relativeNoise = 16 * Number.EPSILON;
/** The products of larger ones are infinite. */
const largestCoordinate = 1e150;
/** Above this part of the sum of its products, the sign of a cross product is certain. */
const orientationErrorBound = (3 + 8 * Number.EPSILON) * 0.5 * Number.EPSILON;

/**
 *       e-----------d
 *       |     n     |
 *     ..|.1../ \.2..|..  the line, with two cells; they merge at n
 *       |   /   \   |
 *       a--b     c--f
 *
 * Moves a horizontal line up through the vertices. It is cut by the edges into cells, the stretches inside the region,
 * each with an edge to its left and its right. A cell grows a polygon that is monotone in y, and cuts off triangles as
 * soon as it can. What remains of it is a chain of vertices along one side, from the last one down.
 *
 * At a vertex between two edges that both come from below, two cells merge into one, which keeps both polygons until the
 * next vertex separates them.
 *
 * Each vertex index also represents the edge to the next vertex of the loop. Equal heights are ordered by x.
 */
class TriangulationSweep {
  private capacity = 0;
  private noise = 0;
  /** How far loops may cross without notice. */
  private crossingNoise = 0;
  private hasFailed = false;

  // Vertices
  private x = new Float64Array(0);
  private y = new Float64Array(0);
  private next = new Int32Array(0);
  private previous = new Int32Array(0);
  private isDone = new Uint8Array(0);
  private order = new Int32Array(0);
  private scratch = new Int32Array(0);
  /** The cell of each edge that cuts the line. */
  private cellOfEdge = new Int32Array(0);

  // Cells
  private leftEdge = new Int32Array(0);
  private rightEdge = new Int32Array(0);
  /** The last link of the chain, and of the one to its right after a merge, or -1. */
  private chain = new Int32Array(0);
  private secondChain = new Int32Array(0);
  private chainSide = new Uint8Array(0);
  private secondChainSide = new Uint8Array(0);
  /** The cells from left to right. */
  private line = new Int32Array(0);
  /** `line` as links: the cell to the left and to the right of each, or -1. */
  private cellBefore = new Int32Array(0);
  private cellAfter = new Int32Array(0);
  private lineLength = 0;
  private cellCount = 0;

  // Links of chains
  private linkVertex = new Int32Array(0);
  private linkBelow = new Int32Array(0);
  private linkCount = 0;

  private triangles = new Uint32Array(0);
  private triangleLength = 0;

  triangulate(
    coordinates: ArrayLike<number>,
    loopStarts: ArrayLike<number>,
    stride: number,
    tolerance: number,
  ): Uint32Array | undefined {
    const vertexCount = Math.floor(coordinates.length / stride);
    if (loopStarts.length === 1 && vertexCount <= largestQuickFace) {
      const triangles = triangulateConvexFace(coordinates, stride, vertexCount);
      if (triangles) return triangles;
    }
    this.reserve(vertexCount, loopStarts.length);
    // Without any tolerance, loops are triangulated that don't cross but come closer to that than rounding.
    const triangles =
      this.sweepLoops(coordinates, loopStarts, stride, vertexCount, tolerance) ??
      this.sweepLoops(coordinates, loopStarts, stride, vertexCount, undefined);
    if (this.capacity > largestKeptCapacity) this.allocate(0);
    return triangles;
  }

  private sweepLoops(
    coordinates: ArrayLike<number>,
    loopStarts: ArrayLike<number>,
    stride: number,
    vertexCount: number,
    tolerance: number | undefined,
  ): Uint32Array | undefined {
    let count = this.linkLoops(coordinates, loopStarts, stride, vertexCount);
    if (count < 0) return undefined;
    this.crossingNoise = Math.max(this.noise, tolerance ?? 0);
    this.noise = tolerance === undefined ? 0 : this.crossingNoise;
    this.hasFailed = false;
    this.lineLength = 0;
    this.cellCount = 0;
    this.linkCount = 0;
    this.triangleLength = 0;

    this.sortVertices(count);
    if (this.noise > 0 && this.alignVertices(count)) count = this.dropRepeatedVertices(count);
    this.sortVerticesAtSamePoints(count);
    const order = this.order;
    const isDone = this.isDone;
    for (let i = 0; i < count && !this.hasFailed; i++) {
      if (isDone[order[i]] === 0) this.passVertex(order[i]);
    }
    return this.hasFailed || this.lineLength > 0 ? undefined : this.triangles.slice(0, this.triangleLength);
  }

  private reserve(vertexCount: number, loopCount: number): void {
    const needed = vertexCount + 2 * loopCount;
    if (needed > this.capacity) this.allocate(Math.max(64, Math.ceil(1.5 * needed)));
  }

  private allocate(capacity: number): void {
    this.capacity = capacity;
    this.x = new Float64Array(capacity);
    this.y = new Float64Array(capacity);
    this.next = new Int32Array(capacity);
    this.previous = new Int32Array(capacity);
    this.isDone = new Uint8Array(capacity);
    this.order = new Int32Array(capacity);
    this.scratch = new Int32Array(capacity);
    this.cellOfEdge = new Int32Array(capacity);
    this.leftEdge = new Int32Array(capacity);
    this.rightEdge = new Int32Array(capacity);
    this.chain = new Int32Array(capacity);
    this.secondChain = new Int32Array(capacity);
    this.chainSide = new Uint8Array(capacity);
    this.secondChainSide = new Uint8Array(capacity);
    this.line = new Int32Array(capacity);
    this.cellBefore = new Int32Array(capacity);
    this.cellAfter = new Int32Array(capacity);
    // A vertex makes at most four links: two where it ends a chain, two where it begins another.
    this.linkVertex = new Int32Array(4 * capacity);
    this.linkBelow = new Int32Array(4 * capacity);
    this.triangles = new Uint32Array(3 * capacity);
  }

  /**
   * Reads the vertices, without those that repeat the one before. Returns how many there are to pass, or -1 when the
   * coordinates are no numbers to calculate with.
   */
  private linkLoops(
    coordinates: ArrayLike<number>,
    loopStarts: ArrayLike<number>,
    stride: number,
    vertexCount: number,
  ): number {
    const x = this.x;
    const y = this.y;
    const next = this.next;
    const previous = this.previous;
    const order = this.order;
    let count = 0;
    let largest = 0;
    for (let loop = 0; loop < loopStarts.length; loop++) {
      const start = loopStarts[loop];
      const end = loop + 1 < loopStarts.length ? loopStarts[loop + 1] : vertexCount;
      const firstPosition = count;
      let last = -1;
      for (let i = start, j = stride * start; i < end; i++, j += stride) {
        const xi = coordinates[j];
        const yi = coordinates[j + 1];
        if (last >= 0 && x[last] === xi && y[last] === yi) continue;
        x[i] = xi;
        y[i] = yi;
        const size = Math.max(Math.abs(xi), Math.abs(yi));
        if (!(size < largestCoordinate)) return -1;
        if (size > largest) largest = size;
        previous[i] = last;
        if (last >= 0) next[last] = i;
        last = i;
        order[count++] = i;
      }
      while (count - firstPosition > 1 && x[last] === x[start] && y[last] === y[start]) {
        last = previous[last];
        count--;
      }
      if (count - firstPosition < 3) {
        count = firstPosition;
        continue;
      }
      next[last] = start;
      previous[start] = last;
    }
    this.noise = relativeNoise * largest;
    this.isDone.fill(0, 0, vertexCount);
    return count;
  }

  // The order of the vertices

  private isBelow(a: number, b: number): boolean {
    const ya = this.y[a];
    const yb = this.y[b];
    return ya < yb || (ya === yb && this.x[a] < this.x[b]);
  }

  private isSamePoint(a: number, b: number): boolean {
    return this.x[a] === this.x[b] && this.y[a] === this.y[b];
  }

  /** Merges sorted runs; an outline has long ones. */
  private sortVertices(count: number): void {
    const x = this.x;
    const y = this.y;
    let from = this.order;
    let to = this.scratch;
    // Runs of a few, by insertion
    const runLength = 8;
    for (let start = 0; start < count; start += runLength) {
      const end = Math.min(start + runLength, count);
      for (let i = start + 1; i < end; i++) {
        const vertex = from[i];
        const xv = x[vertex];
        const yv = y[vertex];
        let j = i - 1;
        while (j >= start && (y[from[j]] > yv || (y[from[j]] === yv && x[from[j]] > xv))) {
          from[j + 1] = from[j];
          j--;
        }
        from[j + 1] = vertex;
      }
    }
    for (let width = runLength; width < count; width *= 2) {
      for (let start = 0; start < count; start += 2 * width) {
        const middle = Math.min(start + width, count);
        const end = Math.min(middle + width, count);
        let i = start;
        let j = middle;
        let k = start;
        if (i < middle && j < end) {
          let a = from[i];
          let b = from[j];
          for (;;) {
            const ya = y[a];
            const yb = y[b];
            if (yb < ya || (yb === ya && x[b] < x[a])) {
              to[k++] = b;
              if (++j >= end) break;
              b = from[j];
            } else {
              to[k++] = a;
              if (++i >= middle) break;
              a = from[i];
            }
          }
        }
        while (i < middle) to[k++] = from[i++];
        while (j < end) to[k++] = from[j++];
      }
      const sorted = to;
      to = from;
      from = sorted;
    }
    this.order = from;
    this.scratch = to;
  }

  /**
   * Gives vertices one height that have it except for rounding, and one place where x is the same too. Rows of a turned grid
   * would otherwise come in any order. False when nothing was to be done.
   */
  private alignVertices(count: number): boolean {
    const x = this.x;
    const y = this.y;
    const order = this.order;
    const noise = this.noise;
    let hasMoved = false;
    for (let start = 0, end = 1; start < count; start = end++) {
      const height = y[order[start]];
      let isAligned = true;
      for (; end < count && y[order[end]] - height <= noise; end++) {
        if (y[order[end]] === height) continue;
        y[order[end]] = height;
        isAligned = false;
      }
      if (end === start + 1) continue;
      if (!isAligned) {
        order.subarray(start, end).sort((a, b) => x[a] - x[b]);
        hasMoved = true;
      }
      for (let i = start + 1, place = x[order[start]]; i < end; i++) {
        const vertex = order[i];
        if (x[vertex] === place) continue;
        if (x[vertex] - place > noise) {
          place = x[vertex];
        } else {
          x[vertex] = place;
          hasMoved = true;
        }
      }
    }
    return hasMoved;
  }

  /** Takes vertices out of their loops that came to lie on the next one, and returns how many are left to pass. */
  private dropRepeatedVertices(count: number): number {
    const next = this.next;
    const previous = this.previous;
    const order = this.order;
    const isDone = this.isDone;
    let hasDropped = false;
    for (let i = 0; i < count; i++) {
      const vertex = order[i];
      if (isDone[vertex] !== 0 || !this.isSamePoint(vertex, next[vertex])) continue;
      hasDropped = true;
      isDone[vertex] = 1;
      next[previous[vertex]] = next[vertex];
      previous[next[vertex]] = previous[vertex];
      // Two vertices make no loop.
      const rest = next[vertex];
      if (next[next[rest]] !== rest) continue;
      isDone[rest] = 1;
      isDone[next[rest]] = 1;
    }
    if (!hasDropped) return count;
    let left = 0;
    for (let i = 0; i < count; i++) if (isDone[order[i]] === 0) order[left++] = order[i];
    return left;
  }

  private sortVerticesAtSamePoints(count: number): void {
    const order = this.order;
    for (let start = 0, end = 1; start < count; start = end++) {
      while (end < count && this.isSamePoint(order[start], order[end])) end++;
      if (end > start + 1) order.subarray(start, end).sort((a, b) => this.compareAtSamePoint(a, b));
    }
  }

  /** What ends at a point comes first, then what goes on, then what begins there, from left to right and outside in. */
  private compareAtSamePoint(a: number, b: number): number {
    const upA = this.countEdgesUp(a);
    const upB = this.countEdgesUp(b);
    if (upA !== upB || upA < 2) return upA - upB;
    const isPreviousLeftA = this.isPreviousLeft(a);
    const isPreviousLeftB = this.isPreviousLeft(b);
    const left = this.compareChains(a, !isPreviousLeftA, b, !isPreviousLeftB);
    return left !== 0 ? -left : this.compareChains(a, isPreviousLeftA, b, isPreviousLeftB);
  }

  private countEdgesUp(vertex: number): number {
    return (this.isBelow(vertex, this.previous[vertex]) ? 1 : 0) + (this.isBelow(vertex, this.next[vertex]) ? 1 : 0);
  }

  /** Whether the edge to the previous vertex is the left one, at a vertex with both edges going up. */
  private isPreviousLeft(vertex: number): boolean {
    return this.orientation(vertex, this.next[vertex], this.previous[vertex]) > 0;
  }

  /** Positive when the vertices go counterclockwise. The sign is exact. */
  private orientation(a: number, b: number, c: number): number {
    const x = this.x;
    const y = this.y;
    const left = (x[a] - x[c]) * (y[b] - y[c]);
    const right = (y[a] - y[c]) * (x[b] - x[c]);
    const cross = left - right;
    if (Math.abs(cross) >= orientationErrorBound * (Math.abs(left) + Math.abs(right))) return cross;
    return -orient2d(x[a], y[a], x[b], y[b], x[c], y[c]);
  }

  // Vertices

  private passVertex(vertex: number): void {
    this.isDone[vertex] = 1;
    const previous = this.previous[vertex];
    const isPreviousBelow = this.isBelow(previous, vertex);
    if (isPreviousBelow !== this.isBelow(this.next[vertex], vertex)) {
      if (isPreviousBelow) this.replaceEdge(vertex, previous, vertex);
      else this.replaceEdge(vertex, vertex, previous);
    } else if (isPreviousBelow) {
      this.endEdges(vertex);
    } else {
      this.beginEdges(vertex);
    }
  }

  private replaceEdge(vertex: number, edgeBelow: number, edgeAbove: number): void {
    const cell = this.cellOfEdge[edgeBelow];
    this.cellOfEdge[edgeAbove] = cell;
    if (this.leftEdge[cell] === edgeBelow) {
      this.checkCellBefore(cell, vertex);
      this.leftEdge[cell] = edgeAbove;
      this.appendLeft(cell, vertex);
    } else {
      this.checkCellAfter(cell, vertex);
      this.rightEdge[cell] = edgeAbove;
      this.appendRight(cell, vertex);
    }
  }

  /** Loops cross when a vertex on the left edge of a cell lies inside the cell before it. */
  private checkCellBefore(cell: number, vertex: number): void {
    const before = this.cellBefore[cell];
    if (before >= 0 && this.isClearlyBeside(vertex, this.rightEdge[before], 1)) this.hasFailed = true;
  }

  private checkCellAfter(cell: number, vertex: number): void {
    const after = this.cellAfter[cell];
    if (after >= 0 && this.isClearlyBeside(vertex, this.leftEdge[after], -1)) this.hasFailed = true;
  }

  /** Whether a vertex is to the left of an edge, or to its right with a sign of -1, by more than rounding. */
  private isClearlyBeside(vertex: number, edge: number, sign: number): boolean {
    const area = sign * this.orientationToEdge(vertex, edge);
    if (area <= 0) return false;
    const next = this.next[edge];
    const length = Math.abs(this.x[next] - this.x[edge]) + Math.abs(this.y[next] - this.y[edge]);
    return area > 2 * this.crossingNoise * length;
  }

  /** Outside the region a new cell begins; inside, the vertex splits the cell around it. */
  private beginEdges(vertex: number): void {
    const previous = this.previous[vertex];
    const isPreviousLeft = this.isPreviousLeft(vertex);
    const leftEdge = isPreviousLeft ? previous : vertex;
    const rightEdge = isPreviousLeft ? vertex : previous;

    const line = this.line;
    let low = 0;
    let high = this.lineLength;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.isRightOfEdge(vertex, this.leftEdge[line[middle]])) low = middle + 1;
      else high = middle;
    }
    const newCell = this.cellCount++;
    const cell = low > 0 ? line[low - 1] : -1;
    this.secondChain[newCell] = -1;
    this.leftEdge[newCell] = leftEdge;
    this.rightEdge[newCell] = rightEdge;
    this.cellOfEdge[leftEdge] = newCell;
    this.cellOfEdge[rightEdge] = newCell;
    if (cell < 0 || this.isRightOfEdge(vertex, this.rightEdge[cell])) {
      this.chain[newCell] = this.addLink(vertex, -1);
      this.chainSide[newCell] = Side.Left;
    } else {
      // The new cell takes over what is to the right of the vertex.
      const cellRight = this.rightEdge[cell];
      this.leftEdge[newCell] = rightEdge;
      this.rightEdge[newCell] = cellRight;
      this.cellOfEdge[cellRight] = newCell;
      this.rightEdge[cell] = leftEdge;
      this.cellOfEdge[leftEdge] = cell;
      this.splitChains(cell, newCell, vertex);
    }
    const after = low < this.lineLength ? line[low] : -1;
    this.cellBefore[newCell] = cell;
    this.cellAfter[newCell] = after;
    if (cell >= 0) this.cellAfter[cell] = newCell;
    if (after >= 0) this.cellBefore[after] = newCell;
    line.copyWithin(low + 1, low, this.lineLength);
    line[low] = newCell;
    this.lineLength++;
  }

  private splitChains(left: number, right: number, vertex: number): void {
    const chain = this.chain[left];
    const side = this.chainSide[left] as Side;
    if (this.secondChain[left] >= 0) {
      this.chain[right] = this.secondChain[left];
      this.chainSide[right] = this.secondChainSide[left];
      this.secondChain[left] = -1;
    } else {
      // The vertex sees the last one of the chain: one side starts again with the edge between them.
      const top = this.linkVertex[chain];
      this.chain[right] = side === Side.Left ? chain : this.addLink(top, -1);
      this.chainSide[right] = Side.Left;
      if (side === Side.Left) this.chain[left] = this.addLink(top, -1);
      this.chainSide[left] = Side.Right;
    }
    this.appendRight(left, vertex);
    this.appendLeft(right, vertex);
  }

  private endEdges(vertex: number): void {
    const edgeA = this.previous[vertex];
    const edgeB = vertex;
    if (this.cellOfEdge[edgeA] === this.cellOfEdge[edgeB]) {
      const cell = this.cellOfEdge[edgeA];
      this.checkCellBefore(cell, vertex);
      this.checkCellAfter(cell, vertex);
      this.finishChain(this.chain[cell], this.chainSide[cell] as Side, vertex);
      if (this.secondChain[cell] >= 0) {
        this.finishChain(this.secondChain[cell], this.secondChainSide[cell] as Side, vertex);
      }
      this.removeFromLine(this.findOnLine(cell, vertex));
      return;
    }
    for (;;) {
      const cellA = this.cellOfEdge[edgeA];
      const cellB = this.cellOfEdge[edgeB];
      if (cellA === cellB) {
        this.endEdges(vertex);
        return;
      }
      const positionA = this.findOnLine(cellA, vertex);
      const positionB = this.findOnLine(cellB, vertex);
      const isALeft = positionA < positionB;
      const left = isALeft ? cellA : cellB;
      const right = isALeft ? cellB : cellA;
      const position = isALeft ? positionA : positionB;
      const isLeftInner = this.rightEdge[left] === (isALeft ? edgeA : edgeB);
      const isRightInner = this.leftEdge[right] === (isALeft ? edgeB : edgeA);
      if (isLeftInner && isRightInner && Math.abs(positionA - positionB) === 1) {
        this.mergeCells(left, right, vertex);
        this.removeFromLine(position + 1);
        return;
      }
      if (!this.endEdgesBetween(position, Math.max(positionA, positionB), isLeftInner, isRightInner, vertex)) {
        this.hasFailed = true;
        return;
      }
    }
  }

  private mergeCells(left: number, right: number, vertex: number): void {
    this.appendRight(left, vertex);
    this.appendLeft(right, vertex);
    this.secondChain[left] = this.chain[right];
    this.secondChainSide[left] = this.chainSide[right];
    const rightEdge = this.rightEdge[right];
    this.rightEdge[left] = rightEdge;
    this.cellOfEdge[rightEdge] = left;
  }

  /**
   * Two edges that end together have others between them. If those end at the same height except for rounding, they are
   * ended first. False when none does, because loops cross.
   */
  private endEdgesBetween(
    first: number,
    last: number,
    isLeftInner: boolean,
    isRightInner: boolean,
    vertex: number,
  ): boolean {
    const edges: number[] = [];
    for (let position = first; position <= last; position++) {
      const cell = this.line[position];
      if (position > first && !(position === last && isRightInner)) edges.push(this.leftEdge[cell]);
      if (position < last && !(position === first && isLeftInner)) edges.push(this.rightEdge[cell]);
    }
    let hasEnded = false;
    for (const edge of edges) {
      const top = this.isBelow(edge, this.next[edge]) ? this.next[edge] : edge;
      if (top === vertex || this.isDone[top] === 1 || this.y[top] - this.y[vertex] > this.noise) continue;
      this.passVertex(top);
      if (this.hasFailed) return false;
      hasEnded = true;
    }
    return hasEnded;
  }

  // The line

  private findOnLine(cell: number, vertex: number): number {
    const line = this.line;
    let low = 0;
    let high = this.lineLength;
    if (high > 16) {
      while (high - low > 4) {
        const middle = (low + high) >> 1;
        if (this.orientationToEdge(vertex, this.leftEdge[line[middle]]) <= 0) low = middle;
        else high = middle;
      }
      low = Math.max(0, low - 2);
      high = Math.min(this.lineLength, high + 2);
    }
    for (let i = low; i < high; i++) if (line[i] === cell) return i;
    return line.subarray(0, this.lineLength).indexOf(cell);
  }

  private removeFromLine(position: number): void {
    const before = this.cellBefore[this.line[position]];
    const after = this.cellAfter[this.line[position]];
    if (before >= 0) this.cellAfter[before] = after;
    if (after >= 0) this.cellBefore[after] = before;
    this.line.copyWithin(position, position + 1, this.lineLength);
    this.lineLength--;
  }

  /** Positive when the vertex is to the left of the edge. */
  private orientationToEdge(vertex: number, edge: number): number {
    const next = this.next[edge];
    return this.isBelow(edge, next) ? this.orientation(edge, next, vertex) : this.orientation(next, edge, vertex);
  }

  /** Whether a vertex with both edges going up is to the right of an edge. One that lies on it is where its edges go. */
  private isRightOfEdge(vertex: number, edge: number): boolean {
    const next = this.next[edge];
    const isUp = this.isBelow(edge, next);
    const bottom = isUp ? edge : next;
    const top = isUp ? next : edge;
    const cross = this.orientation(bottom, top, vertex);
    const length = Math.abs(this.x[top] - this.x[bottom]) + Math.abs(this.y[top] - this.y[bottom]);
    if (Math.abs(cross) > this.noise * length) return cross < 0;
    const a = this.compareChains(vertex, true, bottom, isUp);
    const b = this.compareChains(vertex, false, bottom, isUp);
    const farther = Math.abs(a) > Math.abs(b) ? a : b;
    return farther !== 0 ? farther < 0 : cross < 0;
  }

  /**
   * Follows two chains that start on each other, forwards or backwards along their loops, to where they part. Returns the
   * distance between them there: positive when the first goes left, 0 when they stay together.
   */
  private compareChains(startA: number, isForwardA: boolean, startB: number, isForwardB: boolean): number {
    const stepA = isForwardA ? this.next : this.previous;
    const stepB = isForwardB ? this.next : this.previous;
    let belowA = -1;
    let belowB = -1;
    let a0 = startA;
    let b0 = startB;
    let a1 = stepA[a0];
    let b1 = stepB[b0];
    for (;;) {
      const isAUp = this.isBelow(a0, a1);
      const isBUp = this.isBelow(b0, b1);
      if (!isAUp && !isBUp) return 0;
      let isAShorter = isAUp && isBUp ? this.isBelow(a1, b1) : isBUp;
      if (isAUp && !isBUp && this.isSamePoint(a1, b0)) {
        isAShorter = true;
      } else if (isBUp && !isAUp && this.isSamePoint(b1, a0)) {
        isAShorter = false;
      } else {
        // A chain that turns down ends the search. It is on one side of the way on which both came up.
        if (!isAUp && belowA >= 0 && this.isSamePoint(a0, b0)) return this.distanceToLine(belowA, a0, a1);
        if (!isBUp && belowB >= 0 && this.isSamePoint(a0, b0)) return -this.distanceToLine(belowB, b0, b1);
        const distance = isAShorter ? this.distanceToLine(b0, b1, a1) : -this.distanceToLine(a0, a1, b1);
        if (Math.abs(distance) > this.noise || !isAUp || !isBUp) return distance;
      }
      if (isAShorter) {
        belowA = a0;
        a0 = a1;
        a1 = stepA[a1];
      } else {
        belowB = b0;
        b0 = b1;
        b1 = stepB[b1];
      }
    }
  }

  /** Positive to the left of the line from a to b. */
  private distanceToLine(a: number, b: number, point: number): number {
    const length = Math.hypot(this.x[b] - this.x[a], this.y[b] - this.y[a]);
    return this.orientation(a, b, point) / length;
  }

  // Chains

  private addLink(vertex: number, below: number): number {
    const link = this.linkCount++;
    this.linkVertex[link] = vertex;
    this.linkBelow[link] = below;
    return link;
  }

  private appendLeft(cell: number, vertex: number): void {
    if (this.secondChain[cell] >= 0) {
      this.finishChain(this.chain[cell], this.chainSide[cell] as Side, vertex);
      this.chain[cell] = this.secondChain[cell];
      this.chainSide[cell] = this.secondChainSide[cell];
      this.secondChain[cell] = -1;
    }
    this.append(cell, vertex, Side.Left);
  }

  private appendRight(cell: number, vertex: number): void {
    if (this.secondChain[cell] >= 0) {
      this.finishChain(this.secondChain[cell], this.secondChainSide[cell] as Side, vertex);
      this.secondChain[cell] = -1;
    }
    this.append(cell, vertex, Side.Right);
  }

  /** Adds a vertex of one side to the cell's only chain, and cuts off the triangles it completes. */
  private append(cell: number, vertex: number, side: Side): void {
    const linkVertex = this.linkVertex;
    const linkBelow = this.linkBelow;
    let link = this.chain[cell];
    if (this.chainSide[cell] !== side) {
      const top = linkVertex[link];
      this.finishChain(link, this.chainSide[cell] as Side, vertex);
      this.chainSide[cell] = side;
      this.chain[cell] = this.addLink(vertex, this.addLink(top, -1));
      return;
    }
    for (let below = linkBelow[link]; below >= 0; below = linkBelow[link]) {
      const bottom = linkVertex[below];
      const middle = linkVertex[link];
      const area = this.orientation(bottom, vertex, middle);
      const isConvex = side === Side.Left ? area > 0 : area < 0;
      const isCut = isConvex && !this.isStraight(bottom, middle, vertex, area);
      if (!isCut && !(area === 0 && (this.isSamePoint(middle, bottom) || this.isSamePoint(middle, vertex)))) break;
      if (side === Side.Left) this.addTriangle(bottom, vertex, middle);
      else this.addTriangle(bottom, middle, vertex);
      link = below;
    }
    this.chain[cell] = this.addLink(vertex, link);
  }

  /**
   * Whether a corner is between its neighbours except for rounding. It stays then, for a better triangle with the other
   * side.
   * @param area twice that of the three
   */
  private isStraight(before: number, corner: number, after: number, area: number): boolean {
    const x = this.x;
    const y = this.y;
    const size = Math.abs(x[after] - x[before]) + Math.abs(y[after] - y[before]);
    if (Math.abs(area) > this.noise * size) return false;
    const dot = (x[before] - x[corner]) * (x[after] - x[corner]) + (y[before] - y[corner]) * (y[after] - y[corner]);
    return dot < 0;
  }

  /** Joins the vertex, which is on the other side or on top, to all of the chain. */
  private finishChain(chain: number, side: Side, vertex: number): void {
    const linkVertex = this.linkVertex;
    const linkBelow = this.linkBelow;
    for (let link = chain, below = linkBelow[link]; below >= 0; link = below, below = linkBelow[link]) {
      const bottom = linkVertex[below];
      const middle = linkVertex[link];
      const a = side === Side.Left ? vertex : middle;
      const b = side === Side.Left ? middle : vertex;
      if (this.orientation(bottom, a, b) < 0 && !this.isFlat(bottom, a, b)) this.hasFailed = true;
      this.addTriangle(bottom, a, b);
    }
  }

  /** Whether a triangle is thinner than the rounding of its coordinates. */
  private isFlat(a: number, b: number, c: number): boolean {
    const x = this.x;
    const y = this.y;
    const size = Math.max(
      Math.abs(x[b] - x[a]) + Math.abs(y[b] - y[a]),
      Math.abs(x[c] - x[a]) + Math.abs(y[c] - y[a]),
      Math.abs(x[c] - x[b]) + Math.abs(y[c] - y[b]),
    );
    return Math.abs(this.orientation(a, b, c)) <= 2 * this.noise * size;
  }

  private addTriangle(a: number, b: number, c: number): void {
    const triangles = this.triangles;
    const i = this.triangleLength;
    triangles[i] = a;
    triangles[i + 1] = b;
    triangles[i + 2] = c;
    this.triangleLength = i + 3;
  }
}

/** Most faces are small and convex. `undefined` for all others. */
function triangulateConvexFace(
  coordinates: ArrayLike<number>,
  stride: number,
  vertexCount: number,
): Uint32Array | undefined {
  if (vertexCount < 3) return new Uint32Array(0);
  const x0 = coordinates[0];
  const y0 = coordinates[1];
  const x1 = coordinates[stride] - x0;
  const y1 = coordinates[stride + 1] - y0;
  let xa = x1;
  let ya = y1;
  let xb = coordinates[2 * stride] - x0;
  let yb = coordinates[2 * stride + 1] - y0;
  const sign = xa * yb - ya * xb > 0 ? 1 : -1;
  // Seen from the first vertex, all others are on one side of the first edge, in order; and each corner turns their way.
  for (let i = 2; ; i++) {
    if (!isClearTurn(sign, xa, ya, xb, yb) || !isClearTurn(sign, x1, y1, xb, yb)) return undefined;
    const isLast = i === vertexCount - 1;
    const xc = isLast ? 0 : coordinates[(i + 1) * stride] - x0;
    const yc = isLast ? 0 : coordinates[(i + 1) * stride + 1] - y0;
    if (!isClearTurn(sign, xb - xa, yb - ya, xc - xb, yc - yb)) return undefined;
    if (isLast) break;
    xa = xb;
    ya = yb;
    xb = xc;
    yb = yc;
  }
  const triangles = new Uint32Array(3 * (vertexCount - 2));
  for (let i = 2, k = 0; i < vertexCount; i++) {
    triangles[k++] = 0;
    triangles[k++] = sign > 0 ? i - 1 : i;
    triangles[k++] = sign > 0 ? i : i - 1;
  }
  return triangles;
}

/** Whether the second direction is to the left of the first, or to its right with a sign of -1, by more than rounding. */
function isClearTurn(sign: number, ux: number, uy: number, vx: number, vy: number): boolean {
  const left = ux * vy;
  const right = uy * vx;
  return sign * (left - right) > 1e-12 * (Math.abs(left) + Math.abs(right));
}

/** Its arrays hold nothing between calls. */
const sweep = new TriangulationSweep();
