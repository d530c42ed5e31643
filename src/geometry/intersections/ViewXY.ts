import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/**
 * The plane in which curves are seen to meet: xy itself, or xy after a map that may have perspective. Its origin is moved
 * to where the curves are, so that they keep their digits far from the origin of the model.
 */
export class ViewXY {
  /** Rows for x, y and weight. Points in the plane are (x, y) over the weight. */
  private readonly rows = Float64Array.of(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1);
  readonly isPerspective: boolean;
  /** The map without the moved origin; `undefined` for none and for one with perspective. */
  readonly transform: Transform | undefined;
  /** The place in the plane that is the origin of the view. */
  originX = 0;
  originY = 0;

  constructor(worldToLocal?: Matrix4d) {
    if (worldToLocal && !worldToLocal.isIdentity()) {
      const entries = worldToLocal.clone()._coffs;
      for (let i = 0; i < 8; i++) this.rows[i] = entries[i];
      for (let i = 0; i < 4; i++) this.rows[8 + i] = entries[12 + i];
      this.transform = worldToLocal.asTransform;
    } else {
      this.transform = Transform.createIdentity();
    }
    this.isPerspective = this.transform === undefined;
  }

  /** Makes the image of a point the origin. */
  moveOriginTo(x: number, y: number, z: number): void {
    const { rows } = this;
    this.project(x, y, z, 1, image, 0);
    if (!(Math.abs(image[2]) > 0)) return;
    const dx = image[0] / image[2];
    const dy = image[1] / image[2];
    for (let i = 0; i < 4; i++) {
      rows[i] -= dx * rows[8 + i];
      rows[4 + i] -= dy * rows[8 + i];
    }
    this.originX += dx;
    this.originY += dy;
  }

  /** Writes x, y and weight of the image of a weighted point. Weight 0 makes the point a vector. */
  project(x: number, y: number, z: number, w: number, result: Float64Array, index: number): void {
    const { rows } = this;
    result[index] = rows[0] * x + rows[1] * y + rows[2] * z + rows[3] * w;
    result[index + 1] = rows[4] * x + rows[5] * y + rows[6] * z + rows[7] * w;
    result[index + 2] = rows[8] * x + rows[9] * y + rows[10] * z + rows[11] * w;
  }
}

/** Scratch space: each call overwrites it. */
const image = new Float64Array(3);
