/*
 * Takes the first decorator that both offers geometry and recognises the hit's source, and
 * flattens the point strings of its geometry into one list.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { HitDetailProps } from "#frontend/tools/input/HitDetail.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** Returns the points of a decoration that tools may snap to. */
export function getDecorationPoints(hit: Pick<HitDetailProps, "sourceId" | "viewport">): readonly Point3d[] {
  const owner = AppServices.viewManager.decorators.find(
    (decorator) => decorator.getDecorationGeometry && decorator.testDecorationHit?.(hit.sourceId),
  );
  // Without an owner the list is empty; geometry without a `pointString` adds nothing.
  const geometry = owner?.getDecorationGeometry?.(hit) ?? [];
  return geometry.flatMap(({ pointString = [] }) => pointString.map((point) => Point3d.fromJSON(point)));
}
