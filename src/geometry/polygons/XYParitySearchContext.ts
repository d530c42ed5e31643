/**
 * Tells whether a point lies in a closed polygon in the plane, from the polygon's vertices one after the other: begin
 * at the end of an edge that `tryStartEdge` accepts, and `advance` along all vertices back to that one.
 *
 * It counts the edges that cross the horizontal line through the point to its right. All comparisons are exact, and an
 * edge gives the same answer in both directions, so of polygons side by side no point is in two or in none.
 */
export class XYParitySearchContext {
  // First values keep the engine from boxing the numbers.
  private readonly x: number = 0;
  private readonly y: number = 0;
  /** The vertex before the next one. */
  private x0 = 0;
  private y0 = 0;
  private isInside = false;
  private isOnBoundary = false;

  constructor(x: number, y: number) {
    this.x = x;
    this.y = y;
  }

  /** False for an edge that ends at the height of the point. A polygon of such edges alone is flat. */
  tryStartEdge(_x0: number, _y0: number, x1: number, y1: number): boolean {
    if (!(y1 < this.y || y1 > this.y)) return false;
    this.x0 = x1;
    this.y0 = y1;
    return true;
  }

  /** Goes on to the next vertex. False when the point is on the boundary, and the walk can end. */
  advance(x1: number, y1: number): boolean {
    const passage = passEdge(this.x, this.y, this.x0, this.y0, x1, y1);
    if (passage < 0) this.isOnBoundary = true;
    else if (passage > 0) this.isInside = !this.isInside;
    this.x0 = x1;
    this.y0 = y1;
    return !this.isOnBoundary;
  }

  /** 1 inside, -1 outside, 0 on the boundary. */
  classifyCounts(): 1 | 0 | -1 {
    return this.isOnBoundary ? 0 : this.isInside ? 1 : -1;
  }
}

/**
 * How an edge from (x0, y0) to (x1, y1) passes a point: 1 if it crosses the horizontal line through the point to its
 * right, -1 if the point is on it, and 0 otherwise. The start of the edge isn't looked at: the edge before ends there.
 */
export function passEdge(x: number, y: number, x0: number, y0: number, x1: number, y1: number): 1 | 0 | -1 {
  if (y0 > y === y1 > y) return y1 === y && (x1 === x || (y0 === y && x0 < x !== x1 < x)) ? -1 : 0;
  if (x0 < x && x1 < x) return 0;
  const cross = (x0 - x) * (y1 - y) - (y0 - y) * (x1 - x);
  if (cross === 0) return -1;
  return cross > 0 === y1 > y0 ? 1 : 0;
}
