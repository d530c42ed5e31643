import { AppServices } from "#frontend/AppServices.ts";
import type { HitDetailProps } from "#frontend/tools/input/HitDetail.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";

/** Returns the points of a decoration that tools may snap to. */
export function getDecorationPoints(hit: Pick<HitDetailProps, "sourceId" | "viewport">): readonly Point3d[] {
  const owner = AppServices.viewManager.decorators.find(
    (decorator) => decorator.getDecorationGeometry && decorator.testDecorationHit?.(hit.sourceId),
  );
  const geometry = owner?.getDecorationGeometry?.(hit) ?? [];
  return geometry.flatMap((props) => {
    const parsed = VarnixJson.Reader.parse(props);
    return parsed instanceof PointString3d ? parsed.points : [];
  });
}
