import type { Varnix } from "#common/element/Varnix.ts";
import { defaultProjectExtents } from "#common/element/VarnixProps.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";

/** Models with a shorter diagonal are shown whole, in metres. */
const maxWhole = 10_000;
/** So are those that are at most this many times as large as the project. */
const maxGrowth = 10;

/**
 * Returns the part of a model to fit a view to. That is all of it, unless elements that went astray make it so large that
 * nothing could be seen of the project.
 * @param range the box around all elements
 */
export function leaveOutStrays(range: Range3d, { projectExtents }: Varnix): Range3d {
  const project = range.intersect(projectExtents);
  const size = range.diagonal().magnitude();
  if (project.isNull || size <= maxWhole || size <= maxGrowth * projectExtents.diagonal().magnitude()) return range;
  // Nobody has said yet where the project is.
  return projectExtents.isAlmostEqual(Range3d.fromJSON(defaultProjectExtents)) ? range : project;
}
