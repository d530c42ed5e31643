import { Id64 } from "#core/ids/Id64.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** A point where people see it, and where it lies in its model. */
export interface Location {
  readonly point: Point3d;
  readonly adjustedPoint: Point3d;
}

/**
 * Returns where the point of an event lies in its model, which the view may show in another place. A snap to one of the
 * measured points means that point.
 */
export function adjustPoint({ point, viewport }: QoButtonEvent, measured: readonly Location[]): Point3d {
  const hit = ToolServices.ferrix.currHit;
  if (!viewport || hit?.modelId === undefined) return point.clone();
  if (hit.modelId === Id64.invalid)
    return (measured.find((location) => location.point.isExactEqual(point))?.adjustedPoint ?? point).clone();
  const transform = viewport.view.computeDisplayTransform({ modelId: hit.modelId, elementId: hit.sourceId });
  return transform?.multiplyInversePoint3d(point) ?? point.clone();
}
