import type { ViewedSpace } from "#frontend/tiles/TileUser.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { pointFromTarsi } from "./fromTarsi.ts";

/** Takes places in a point cloud to the view, with the eye at the origin: those with a larger z are nearer. */
export class TileSortProjector {
  private readonly sortTransform: Transform;

  /**
   * @param varnixTransform leads from the cloud's tree to the model
   * @param centerOffset is the origin of the tree in the coordinates that are projected, negated
   */
  constructor(
    varnixTransform: Transform,
    { rotation, eyePoint, viewOrigin, viewDelta }: ViewedSpace,
    centerOffset: XYAndZ,
  ) {
    // Without a camera, far enough before the middle of the view.
    const toEye = Vector3d.create(viewDelta.x / 2, viewDelta.y / 2, 10 * viewDelta.z);
    const eye = eyePoint ?? viewOrigin.plus(rotation.multiplyTransposeVector(toEye));
    const view = Transform.createOriginAndMatrix(
      rotation.multiplyVector(Vector3d.create(-eye.x, -eye.y, -eye.z)),
      rotation,
    );
    const toModel = varnixTransform.multiplyTransformTransform(Transform.createTranslation(centerOffset));
    this.sortTransform = view.multiplyTransformTransform(toModel);
  }

  projectToViewForSort(coordinate: Coordinate): void {
    const { x, y, z } = this.sortTransform.multiplyPoint3d(pointFromTarsi(coordinate));
    coordinate.setXYZ(x, y, z);
  }
}
