import type { FlashSettings } from "#frontend/render/FlashSettings.ts";
import type { HiliteSettings } from "#frontend/render/HiliteSettings.ts";
import { createEmptyRenderPlan, type RenderPlan } from "#frontend/render/RenderPlan.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { ViewingSpace } from "./ViewingSpace.ts";

/** What a viewport says of how it draws, in addition to its view. */
export interface RenderPlanSource {
  readonly view: ViewState;
  readonly viewingSpace: ViewingSpace;
  readonly hilite: HiliteSettings;
  readonly emphasisSettings: HiliteSettings;
  readonly flashSettings: FlashSettings;
  readonly isFadeOutActive: boolean;
}

/** Returns how a target has to draw a viewport's scene. */
export function createRenderPlan(source: RenderPlanSource): RenderPlan {
  const { view, viewingSpace } = source;
  const { displayStyle } = view;
  const is3d = view.is3d();
  return {
    ...createEmptyRenderPlan(),
    is3d,
    viewFlags: is3d ? displayStyle.viewFlags.normalize() : displayStyle.viewFlags,
    bgColor: displayStyle.backgroundColor,
    hiliteSettings: is3d ? source.hilite : keepReadable(source.hilite),
    emphasisSettings: source.emphasisSettings,
    flashSettings: source.flashSettings,
    isFadeOutActive: source.isFadeOutActive,
    clip: view.getViewClip(),
    frustum: viewingSpace.getFrustum(),
    fraction: viewingSpace.frustFraction,
    globalViewTransition: is3d ? (view as ViewState3d).globalViewTransition() : 0,
    isGlobeMode3D: view.isGlobeMode3D,
    backgroundMapOn: displayStyle.viewFlags.backgroundMap,
    upVector: view.getUpVector(view.getTargetPoint()),
    ...displayStyle.renderSettings,
  };
}

/** Texts of drawings often lie on a fill of the same element: more of one colour on both would hide them. */
function keepReadable(hilite: HiliteSettings): HiliteSettings {
  return hilite.clone({ visibleRatio: Math.min(hilite.visibleRatio, 0.35) });
}
