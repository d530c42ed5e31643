import type { Frustum } from "#common/frustum/Frustum.ts";
import { Npc } from "#common/frustum/Npc.ts";

/** A grid has faded where the view is this many times as wide as the distance between its stronger lines. */
const fadedAfter = 1000;

/**
 * Divides what a camera sees into a part in which the lines of a grid can be seen, and the rest behind it. In models of hundreds of
 * kilometres, the coordinates on one polygon would be too coarse for the lines before the eye.
 * @param period the distance of the stronger lines
 */
export function divideForGrid(frustum: Frustum, period: number): readonly Frustum[] {
  const { points } = frustum;
  const front = points[Npc.LeftBottomFront].distance(points[Npc.RightTopFront]);
  const growth = points[Npc.LeftBottomRear].distance(points[Npc.RightTopRear]) - front;
  const fraction = (fadedAfter * period) / growth;
  if (!(growth > 0 && fraction < 0.5)) return [frustum];
  const [near, far] = [frustum.clone(), frustum.clone()];
  // The corners at the front follow those at the rear.
  for (let i = 0; i < 4; i++) {
    const between = points[i + 4].interpolate(fraction, points[i]);
    near.points[i].setFromPoint3d(between);
    far.points[i + 4].setFromPoint3d(between);
  }
  return [near, far];
}
