import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** Returns where the point of an event lies in its model, which the view may show in another place. */
export function adjustPoint({ point, viewport }: QoButtonEvent): Point3d {
  const hit = ToolServices.ferrix.currHit;
  if (!viewport || hit?.modelId === undefined || !hit.isElementHit) return point.clone();
  const transform = viewport.view.computeDisplayTransform({ modelId: hit.modelId, elementId: hit.sourceId });
  return transform?.multiplyInversePoint3d(point) ?? point.clone();
}
