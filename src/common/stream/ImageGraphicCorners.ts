import type { ImageGraphicProps } from "#common/element/GeometryStreamProps.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** The corners of a picture: its lower left, lower right, upper left and upper right one. */
export class ImageGraphicCorners {
  readonly points: readonly [Point3d, Point3d, Point3d, Point3d];

  private constructor(points: ImageGraphicCorners["points"]) {
    this.points = points;
  }

  static fromJSON([p0, p1, p2, p3]: ImageGraphicProps["corners"]): ImageGraphicCorners {
    return new ImageGraphicCorners([
      Point3d.fromJSON(p0),
      Point3d.fromJSON(p1),
      Point3d.fromJSON(p2),
      Point3d.fromJSON(p3),
    ]);
  }

  /** Keeps the first four points themselves. */
  static from4Points([p0, p1, p2, p3]: readonly Point3d[]): ImageGraphicCorners {
    return new ImageGraphicCorners([p0, p1, p2, p3]);
  }

  clone(): ImageGraphicCorners {
    return ImageGraphicCorners.from4Points(this.points.map((point) => point.clone()));
  }

  toJSON(): ImageGraphicProps["corners"] {
    const [p0, p1, p2, p3] = this.points;
    return [p0.toJSON(), p1.toJSON(), p2.toJSON(), p3.toJSON()];
  }
}
