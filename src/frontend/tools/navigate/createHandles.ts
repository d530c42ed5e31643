import { ViewHandleType, type ViewManipHandle } from "./ViewHandle.ts";
import type { ViewManip } from "./ViewManip.ts";
import { ViewLook, ViewPan, ViewRotate, ViewScroll, ViewTargetCenter, ViewZoom } from "./viewHandles.ts";

const handleClasses: readonly (readonly [ViewHandleType, new (tool: ViewManip) => ViewManipHandle])[] = [
  [ViewHandleType.Rotate, ViewRotate],
  [ViewHandleType.TargetCenter, ViewTargetCenter],
  [ViewHandleType.Pan, ViewPan],
  [ViewHandleType.Scroll, ViewScroll],
  [ViewHandleType.Zoom, ViewZoom],
  [ViewHandleType.Look, ViewLook],
];

/** Returns the handles that a tool's mask asks for. */
export function createHandles(tool: ViewManip): ViewManipHandle[] {
  return handleClasses.filter(([type]) => tool.handleMask & type).map(([, HandleClass]) => new HandleClass(tool));
}
