import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { AngleProps, Range2dProps, XYProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

export interface Placement2dProps {
  readonly origin: XYProps;
  readonly angle: AngleProps;
  readonly bbox?: Range2dProps;
}

/** Where an element lies in a drawing, how it is turned, and how large it is. */
export class Placement2d {
  origin: Point2d;
  angle: Angle;
  /** The rectangle around the geometry, in the element's own coordinates. */
  bbox: Range2d;

  /** Takes over the values. */
  constructor(origin: Point2d, angle: Angle, bbox: Range2d) {
    this.origin = origin;
    this.angle = angle;
    this.bbox = bbox;
  }

  /** Returns the placement of a record; without one, a placement at the origin that isn't turned and has no size. */
  static fromJSON(json?: Partial<Placement2dProps> | null): Placement2d {
    return new Placement2d(Point2d.fromJSON(json?.origin), Angle.fromJSON(json?.angle), Range2d.fromJSON(json?.bbox));
  }

  /** Whether the element has a size: a null rectangle belongs to an element without geometry. */
  get isValid(): boolean {
    return !this.bbox.isNull;
  }

  /** From the element's own coordinates to those of the drawing, with z = 0. */
  get transform(): Transform {
    const [c, s] = [this.angle.cos(), this.angle.sin()];
    return Transform.createOriginAndMatrix(
      { x: this.origin.x, y: this.origin.y, z: 0 },
      Matrix3d.createRowValues(c, -s, 0, s, c, 0, 0, 0, 1),
    );
  }

  /** The rectangle around the element along the drawing's axes, as a flat box. */
  calculateRange(): Range3d {
    const range = new Range3d();
    if (!this.isValid) return range;
    const { transform } = this;
    const { low, high } = this.bbox;
    for (const x of [low.x, high.x]) for (const y of [low.y, high.y]) range.extendTransformedXYZ(transform, x, y, 0);
    return range;
  }

  /** A null rectangle is left out. */
  toJSON(): Placement2dProps {
    return {
      origin: this.origin.toJSON(),
      angle: this.angle.toJSON(),
      ...(this.isValid && { bbox: this.bbox.toJSON() }),
    };
  }
}
