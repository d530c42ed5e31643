import type { Frustum } from "#common/frustum/Frustum.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";

const earthRadius = Constant.earthRadiusWGS84.equator;

/**
 * Returns between which depths a frustum meets a plane that represents the ground, along the axis that points to the eye;
 * null when it doesn't. An eye above the plane sees it up to the horizon of the round earth.
 */
export function getFrustumPlaneIntersectionDepthRange(frustum: Frustum, plane: Plane3dByOriginAndUnitNormal): Range1d {
  const depths = Range1d.createNull();
  const rotation = frustum.getRotation();
  if (!rotation) return depths;
  const eye = frustum.getEyePoint();
  const toDepth = (point: Point3d) => rotation.multiplyPoint(point).z;
  let seesHorizon = false;
  const meeting = Point3d.createZero();
  for (let corner = 0; corner < 4; corner++) {
    const ray = Ray3d.createStartEnd(eye ?? frustum.points[corner + 4], frustum.points[corner]);
    const fraction = ray.intersectionWithPlane(plane, meeting);
    if (fraction !== undefined && (!eye || fraction > 0)) depths.extendX(toDepth(meeting));
    else seesHorizon = true;
  }
  if (seesHorizon && eye) {
    const height = plane.altitude(eye);
    const distance = height < 0 ? 0 : Math.sqrt(height * height + 2 * height * earthRadius);
    depths.extendX(toDepth(eye) - distance);
  }
  return depths;
}
