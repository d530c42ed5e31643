import { Point3d } from "#geometry/foundation/Point3d.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
import { uncrossLoops } from "#geometry/topology/uncrossLoops.ts";

/**
 * Returns polygons around what a facet encloses that crosses itself: the places that it goes round an odd number of times. They
 * only touch, and face the same way. `undefined` for other facets.
 * @param coordinates x, y and z of all points
 * @param corners the numbers of the facet's points
 */
export function uncrossFacet(coordinates: ArrayLike<number>, corners: readonly number[]): Point3d[][] | undefined {
  if (corners.length < 4) return undefined;
  const points = corners.map((corner) =>
    Point3d.create(coordinates[3 * corner], coordinates[3 * corner + 1], coordinates[3 * corner + 2]),
  );
  const toWorld = FrameBuilder.createRightHandedFrame(undefined, points);
  const local = toWorld?.inverse()?.multiplyPoint3dArray(points);
  if (!toWorld || !local || triangulateLoops(local.flatMap(({ x, y }) => [x, y]))) return undefined;
  return uncrossLoops([local]).map((polygon) => polygon.map(({ x, y, z = 0 }) => toWorld.multiplyXYZ(x, y, z)));
}
