/*
 * Goes through the element timelines of a schedule script and gathers, under a key of model and
 * batch id, the state of those parts that differ from plain drawing at the view's time. A part
 * that is left out gets no clip, and a part without any change gets no entry.
 */
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { AnimationBranchState } from "#frontend/render/RenderTarget.ts";
import { type AnimatedView, getAnimationTime, getPartMovements } from "#frontend/tiles/model/modelAnimation.ts";
import { formatAnimationBranchId } from "#frontend/tiles/vxtl/animationBranchId.ts";

/**
 * Returns what the animation of a view hides, cuts and moves at its time. `undefined` when it does none of these; else
 * the caller disposes of the clips.
 */
export function createAnimationBranches(
  view: AnimatedView,
  renderSystem: RenderSystem | undefined,
): ReadonlyMap<string, AnimationBranchState> | undefined {
  const script = view.displayStyle.scheduleScriptReference?.script;
  if (!script || !renderSystem) return undefined;
  const time = getAnimationTime(view);
  const branches = new Map<string, AnimationBranchState>();
  for (const { modelId, elementTimelines } of script.modelTimelines) {
    const movements = getPartMovements(view, modelId);
    for (const timeline of elementTimelines) {
      const { batchId } = timeline;
      // Batch id 0 gets no branch, even if its timeline hides or cuts something.
      if (batchId === 0) continue;
      const omit = timeline.getVisibility(time) <= 0 || timeline.isHiddenByCuttingPlane(time);
      // Nothing of an omitted part is drawn, so no clip is created that somebody would have to
      // dispose of.
      const cut = omit ? undefined : timeline.getClipVector(time);
      const clip = cut && renderSystem.createClipVolume(cut);
      const transform = movements.get(batchId);
      // A clip is reason enough for an entry, so the caller can reach it through the map.
      if (omit || clip || transform) branches.set(formatAnimationBranchId(modelId, batchId), { omit, clip, transform });
    }
  }
  return branches.size > 0 ? branches : undefined;
}
