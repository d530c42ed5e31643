import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { StandardViewIndex, standardViewRotation } from "#geometry/matrices/StandardViewIndex.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";

/** The window that tiles are prepared for, in pixels. */
const windowWidth = 1600;
const windowHeight = 900;
/** Further away than any model is large, in metres. */
const farAway = 1e9;
/** Nothing is seen from nearer, in metres. */
const nearest = 1;

/** What a view shows of models in space, as far as it decides which tiles a page asks for. */
export class TileView {
  /** From the world to the view: its rows point right, up and towards the eye. */
  private readonly rotation: Matrix3d;
  /** The eye; without a camera the middle of the view. */
  private readonly center: Point3d;
  private readonly hasCamera: boolean;
  /** Half of what the view shows from left to right: at a distance of one metre for a camera, else everywhere. */
  private readonly halfWidth: number;

  private constructor(rotation: Matrix3d, center: Point3d, halfWidth: number, hasCamera: boolean) {
    this.rotation = rotation;
    this.center = center;
    this.halfWidth = halfWidth;
    this.hasCamera = hasCamera;
  }

  /** `undefined` for a view that isn't of models in space. */
  static fromProps({ origin, extents, angles, cameraOn, camera }: ViewDefinition3dProps): TileView | undefined {
    const size = Point3d.fromJSON(extents);
    if (!(size.x > 0)) return undefined;
    const rotation = YawPitchRollAngles.fromJSON(angles).toMatrix3d();
    if (cameraOn && camera && camera.focusDist > 0)
      return new TileView(rotation, Point3d.fromJSON(camera.eye), size.x / 2 / camera.focusDist, true);
    const middle = rotation.multiplyTransposeXYZ(size.x / 2, size.y / 2, size.z / 2);
    return new TileView(rotation, Point3d.fromJSON(origin).plus(middle), size.x / 2, false);
  }

  /** The view that pages open where none is saved. */
  static ofEverything(range: Range3d): TileView {
    const rotation = standardViewRotation(StandardViewIndex.Iso);
    const size = new Range3d();
    for (const corner of range.corners()) size.extendPoint(rotation.multiplyPoint(corner));
    const halfWidth = Math.max(size.xLength(), (size.yLength() * windowWidth) / windowHeight) / 2;
    return new TileView(rotation, range.center, halfWidth, false);
  }

  /** Where the view looks from: without a camera, from very far away. */
  get viewpoint(): Point3d {
    return this.hasCamera ? this.center : this.center.plus(this.rotation.rowZ().scale(farAway));
  }

  /**
   * How many pixels it is from the middle of a tile to its corners, where it is nearest to the eye; 0 outside of the view.
   * @param contentRange around what the tile shows
   */
  measure(range: Range3d, contentRange: Range3d): number {
    if (!this.meets(range)) return 0;
    const distance = this.hasCamera ? Math.max(contentRange.distanceToPoint(this.center), nearest) : 1;
    return (range.diagonal().magnitude() * windowWidth) / (4 * this.halfWidth * distance);
  }

  private meets(range: Range3d): boolean {
    const { center, rotation, halfWidth } = this;
    /** A bit for each side of the view that all corners lie beyond. */
    let beyond = 15;
    for (const corner of range.corners()) {
      const { x, y, z } = rotation.multiplyPoint(corner.minus(center));
      const width = this.hasCamera ? -z * halfWidth : halfWidth;
      const height = (width * windowHeight) / windowWidth;
      beyond &= (x < -width ? 1 : 0) | (x > width ? 2 : 0) | (y < -height ? 4 : 0) | (y > height ? 8 : 0);
    }
    return beyond === 0;
  }
}
