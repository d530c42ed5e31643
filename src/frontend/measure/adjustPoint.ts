import { Id64 } from "#core/ids/Id64.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** A point where people see it, and where it lies in its model. */
export interface Location {
  readonly point: Point3d;
  readonly adjustedPoint: Point3d;
  /** From the model to where the view shows it; `undefined` when that is the same. */
  readonly shown?: Transform;
}

/**
 * Returns the point of an event with where it lies in its model, which the view may show in another place or, on a sheet,
 * in another size. A snap to one of the measured points means that point.
 */
export function locatePoint(event: QoButtonEvent, measured: readonly Location[] = []): Location {
  const { point } = event;
  const hit = ToolServices.ferrix.currHit;
  const known =
    hit?.modelId === Id64.invalid ? measured.find((location) => location.point.isExactEqual(point)) : undefined;
  const shown = known ? known.shown : findDisplayTransform(event);
  const adjustedPoint = known?.adjustedPoint ?? shown?.multiplyInversePoint3d(point) ?? point;
  return { point: point.clone(), adjustedPoint: adjustedPoint.clone(), ...(shown && { shown }) };
}

/** Returns where the view shows the model under the cursor; `undefined` when that is where it is. */
export function findDisplayTransform({ viewport }: QoButtonEvent): Transform | undefined {
  const hit = ToolServices.ferrix.currHit;
  if (!viewport || hit?.modelId === undefined || hit.modelId === Id64.invalid) return undefined;
  const { modelId, sourceId: elementId, viewAttachmentId, inSectionDrawingAttachment } = hit;
  return viewport.view.computeDisplayTransform({ modelId, elementId, viewAttachmentId, inSectionDrawingAttachment });
}

/** Returns where in its model the point of an event lies. */
export function adjustPoint(event: QoButtonEvent, measured: readonly Location[] = []): Point3d {
  return locatePoint(event, measured).adjustedPoint;
}

/**
 * Returns the vector from one point to another in their models. On paper, a point beside all lines belongs to the drawing
 * that the other one lies in.
 */
export function getDelta(start: Location, end: Location, isOnPaper: boolean): ReturnType<Point3d["vectorTo"]> {
  const shown = isOnPaper && !(start.shown && end.shown) ? (start.shown ?? end.shown) : undefined;
  const [from, to] = [start, end].map(
    ({ point, adjustedPoint }) => shown?.multiplyInversePoint3d(point) ?? adjustedPoint,
  );
  return from.vectorTo(to);
}
