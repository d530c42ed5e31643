import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles, type YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";

export interface Placement3dProps {
  readonly origin: XYZProps;
  readonly angles: YawPitchRollProps;
  readonly bbox?: Range3dProps;
}

/** Where an element lies in the world, how it is turned, and how large it is. */
export class Placement3d {
  origin: Point3d;
  angles: YawPitchRollAngles;
  /** The box around the geometry, in the element's own coordinates. */
  bbox: Range3d;

  /** Takes over the values. */
  constructor(origin: Point3d, angles: YawPitchRollAngles, bbox: Range3d) {
    this.origin = origin;
    this.angles = angles;
    this.bbox = bbox;
  }

  /** Returns the placement of a record; without one, a placement at the origin that isn't turned and has no size. */
  static fromJSON(json?: Partial<Placement3dProps> | null): Placement3d {
    return new Placement3d(
      Point3d.fromJSON(json?.origin),
      YawPitchRollAngles.fromJSON(json?.angles),
      Range3d.fromJSON(json?.bbox),
    );
  }

  /** Whether the element has a size: a null box belongs to an element without geometry. */
  get isValid(): boolean {
    return !this.bbox.isNull;
  }

  /** From the element's own coordinates to the world's. */
  get transform(): Transform {
    return Transform.createOriginAndMatrix(this.origin, this.angles.toMatrix3d());
  }

  /** The box around the element along the world's axes. */
  calculateRange(): Range3d {
    const range = new Range3d();
    if (this.isValid) range.extendArray(this.bbox.corners(), this.transform);
    return range;
  }

  /** A null box is left out. */
  toJSON(): Placement3dProps {
    return {
      origin: this.origin.toJSON(),
      angles: this.angles.toJSON(),
      ...(this.isValid && { bbox: this.bbox.toJSON() }),
    };
  }
}
