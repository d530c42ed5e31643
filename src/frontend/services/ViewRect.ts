import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** A rectangle in whole pixels. y grows downwards; `right` and `bottom` lie outside. */
export class ViewRect {
  left = 0;
  top = 0;
  right = 0;
  bottom = 0;

  constructor(left = 0, top = 0, right = 0, bottom = 0) {
    this.init(left, top, right, bottom);
  }

  /** Sets the sides, each without its fraction. */
  init(left: number, top: number, right: number, bottom: number): void {
    this.left = Math.floor(left);
    this.top = Math.floor(top);
    this.right = Math.floor(right);
    this.bottom = Math.floor(bottom);
  }

  initFromPoint(low: XAndY, high: XAndY): void {
    this.init(low.x, low.y, high.x, high.y);
  }

  setFrom(other: ViewRect): void {
    this.init(other.left, other.top, other.right, other.bottom);
  }

  clone(result?: ViewRect): ViewRect {
    const rect = result ?? new ViewRect();
    rect.setFrom(this);
    return rect;
  }

  get width(): number {
    return this.right - this.left;
  }

  get height(): number {
    return this.bottom - this.top;
  }

  /** Width through height; 1 for an empty rectangle. */
  get aspect(): number {
    return this.isNull ? 1 : this.width / this.height;
  }

  get area(): number {
    return this.isNull ? 0 : this.width * this.height;
  }

  /** Whether the rectangle holds no pixel. */
  get isNull(): boolean {
    return this.right <= this.left || this.bottom <= this.top;
  }

  equals(other: ViewRect): boolean {
    return (
      this.left === other.left && this.right === other.right && this.bottom === other.bottom && this.top === other.top
    );
  }

  extend(point: XAndY): void {
    if (this.left > point.x) this.left = Math.floor(point.x);
    if (this.right <= point.x) this.right = Math.floor(point.x) + 1;
    if (this.top > point.y) this.top = Math.floor(point.y);
    if (this.bottom <= point.y) this.bottom = Math.floor(point.y) + 1;
  }

  /** Moves each side inwards; negative distances move them outwards. Empty when nothing is left. */
  inset(deltaX: number, deltaY: number): void {
    const x = Math.floor(deltaX);
    const y = Math.floor(deltaY);
    if (this.width - 2 * x <= 0 || this.height - 2 * y <= 0) this.init(0, 0, 0, 0);
    else this.init(this.left + x, this.top + y, this.right - x, this.bottom - y);
  }

  /** Insets by fractions of the width and the height, from 0 to 1. */
  insetByPercent(fraction: number): void {
    this.inset(this.width * fraction, this.height * fraction);
  }

  insetUniform(offset: number): void {
    this.inset(offset, offset);
  }

  scaleAboutCenter(xScale: number, yScale: number): void {
    this.inset(0.5 * (this.width - this.width * xScale), 0.5 * (this.height - this.height * yScale));
  }

  containsPoint(point: XAndY): boolean {
    return point.x >= this.left && point.x < this.right && point.y >= this.top && point.y < this.bottom;
  }

  /** Whether the other rectangle lies within this one. */
  isContained(other: ViewRect): boolean {
    return other.left >= this.left && other.right <= this.right && other.bottom <= this.bottom && other.top >= this.top;
  }

  overlaps(other: ViewRect): boolean {
    return this.left <= other.right && this.top <= other.bottom && this.right >= other.left && this.bottom >= other.top;
  }

  /** The shared rectangle, which is empty for rectangles that share an edge; `undefined` when they lie apart. */
  computeOverlap(other: ViewRect, out?: ViewRect): ViewRect | undefined {
    const left = Math.max(this.left, other.left);
    const top = Math.max(this.top, other.top);
    const right = Math.min(this.right, other.right);
    const bottom = Math.min(this.bottom, other.bottom);
    if (left > right || top > bottom) return undefined;
    const overlap = out ?? new ViewRect();
    overlap.init(left, top, right, bottom);
    return overlap;
  }
}
