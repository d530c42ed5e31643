/**
 * Tells whether a point lies in a closed polygon in the plane, from the polygon's vertices one after the other: begin
 * at the end of an edge that `tryStartEdge` accepts, and `advance` along all vertices back to that one.
 *
 * It counts the edges that cross the horizontal line through the point to its right. All comparisons are exact, and an
 * edge gives the same answer in both directions, so of polygons side by side no point is in two or in none.
 */
export class XYParitySearchContext {
  private readonly _x: number;
  private readonly _y: number;
  /** The vertex before the next one. */
  private _x0 = 0;
  private _y0 = 0;
  private _isInside = false;
  private _isOnBoundary = false;

  constructor(x: number, y: number) {
    this._x = x;
    this._y = y;
  }

  /** False for an edge that ends at the height of the point. A polygon of such edges alone is flat. */
  tryStartEdge(_x0: number, _y0: number, x1: number, y1: number): boolean {
    if (!(y1 < this._y || y1 > this._y)) return false;
    this._x0 = x1;
    this._y0 = y1;
    return true;
  }

  /** Goes on to the next vertex. False when the point is on the boundary, and the walk can end. */
  advance(x1: number, y1: number): boolean {
    const x = this._x;
    const y = this._y;
    const x0 = this._x0;
    const y0 = this._y0;
    this._x0 = x1;
    this._y0 = y1;
    if (y0 > y !== y1 > y) this.countCrossing(x0 - x, y0 - y, x1 - x, y1 - y);
    else if (y1 === y && (x1 === x || (y0 === y && x0 < x !== x1 < x))) this._isOnBoundary = true;
    return !this._isOnBoundary;
  }

  /** Takes an edge whose ends, seen from the point, are one above and one at its height or below. */
  private countCrossing(ux: number, uy: number, vx: number, vy: number): void {
    if (ux < 0 && vx < 0) return;
    const cross = ux * vy - uy * vx;
    if (cross === 0) this._isOnBoundary = true;
    else if (cross > 0 === vy > uy) this._isInside = !this._isInside;
  }

  /** 1 inside, -1 outside, 0 on the boundary. */
  classifyCounts(): 1 | 0 | -1 {
    return this._isOnBoundary ? 0 : this._isInside ? 1 : -1;
  }
}
