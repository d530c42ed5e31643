/** A place on the screen, in pixels. */
export class Point {
  readonly x: number;
  readonly y: number;

  constructor(x = 0, y = 0) {
    this.x = x;
    this.y = y;
  }

  static create({ x, y }: { readonly x: number; readonly y: number }): Point {
    return new Point(x, y);
  }

  getDistanceTo({ x, y }: Point): number {
    return Math.hypot(this.x - x, this.y - y);
  }

  offset({ x, y }: { readonly x: number; readonly y: number }): Point {
    return new Point(this.x + x, this.y + y);
  }

  toProps(): { readonly x: number; readonly y: number } {
    return { x: this.x, y: this.y };
  }
}

export const Corner = { TopLeft: 0, TopRight: 1, BottomRight: 2, BottomLeft: 3 } as const;
export type Corner = (typeof Corner)[keyof typeof Corner];

export interface RectangleProps {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface SizeProps {
  readonly width: number;
  readonly height: number;
}

/** A part of the screen, in pixels. */
export class Rectangle implements RectangleProps {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;

  constructor(left = 0, top = 0, right = 0, bottom = 0) {
    this.left = left;
    this.top = top;
    this.right = right;
    this.bottom = bottom;
  }

  static create({ left, top, right, bottom }: RectangleProps): Rectangle {
    return new Rectangle(left, top, right, bottom);
  }

  static createFromSize({ width, height }: SizeProps): Rectangle {
    return new Rectangle(0, 0, width, height);
  }

  getSize(): SizeProps {
    return { width: this.right - this.left, height: this.bottom - this.top };
  }

  topLeft(): Point {
    return new Point(this.left, this.top);
  }

  center(): Point {
    return new Point((this.left + this.right) / 2, (this.top + this.bottom) / 2);
  }

  getCorner(corner: Corner): Point {
    const isLeft = corner === Corner.TopLeft || corner === Corner.BottomLeft;
    const isTop = corner === Corner.TopLeft || corner === Corner.TopRight;
    return new Point(isLeft ? this.left : this.right, isTop ? this.top : this.bottom);
  }

  offset({ x, y }: { readonly x: number; readonly y: number }): Rectangle {
    return new Rectangle(this.left + x, this.top + y, this.right + x, this.bottom + y);
  }

  /** Whether a rectangle lies within this one. */
  contains({ left, top, right, bottom }: RectangleProps): boolean {
    return this.left <= left && this.top <= top && this.right >= right && this.bottom >= bottom;
  }

  containsPoint({ x, y }: { readonly x: number; readonly y: number }): boolean {
    return this.left <= x && x <= this.right && this.top <= y && y <= this.bottom;
  }

  /** Returns this rectangle moved into a container. One that is too large begins at the container's top left. */
  containIn(container: RectangleProps): Rectangle {
    const x = Math.max(Math.min(0, container.right - this.right), container.left - this.left);
    const y = Math.max(Math.min(0, container.bottom - this.bottom), container.top - this.top);
    return this.offset({ x, y });
  }

  /** Returns 0 for a point inside or on an edge. */
  getShortestDistanceToPoint({ x, y }: { readonly x: number; readonly y: number }): number {
    const dx = Math.max(this.left - x, 0, x - this.right);
    const dy = Math.max(this.top - y, 0, y - this.bottom);
    return Math.hypot(dx, dy);
  }
}
