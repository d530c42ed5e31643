/*
 * Pairs each handle type with its class and builds, for one tool, a new handle for every type
 * whose bit is set in the tool's mask.
 */
import { ViewHandleType, type ViewManipHandle } from "./ViewHandle.ts";
import { ViewLookAndMove } from "./ViewLookAndMove.ts";
import type { ViewManip } from "./ViewManip.ts";
import { ViewFly, ViewWalk } from "./ViewNavigate.ts";
import { ViewLook, ViewPan, ViewRotate, ViewScroll, ViewTargetCenter, ViewZoom } from "./viewHandles.ts";

/**
 * The handles are created in this order, whatever the mask is.
 */
const handleClasses: readonly (readonly [ViewHandleType, new (tool: ViewManip) => ViewManipHandle])[] = [
  [ViewHandleType.Rotate, ViewRotate],
  [ViewHandleType.TargetCenter, ViewTargetCenter],
  [ViewHandleType.Pan, ViewPan],
  [ViewHandleType.Scroll, ViewScroll],
  [ViewHandleType.Zoom, ViewZoom],
  [ViewHandleType.Walk, ViewWalk],
  [ViewHandleType.Fly, ViewFly],
  [ViewHandleType.Look, ViewLook],
  [ViewHandleType.LookAndMove, ViewLookAndMove],
];

/** Returns the handles that a tool's mask asks for. */
export function createHandles(tool: ViewManip): ViewManipHandle[] {
  // The types are bits, so a mask can combine several; a mask of 0 gives an empty list.
  return handleClasses.filter(([type]) => tool.handleMask & type).map(([, HandleClass]) => new HandleClass(tool));
}
