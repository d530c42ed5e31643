import type { RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import type { SceneView } from "#frontend/tiles/TileUser.ts";
import type { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { ModelTreeView } from "./ModelTreeView.ts";

/** What an animation is read from. Views have it. */
export interface AnimatedView extends Pick<SceneView, "modelDisplayTransformProvider"> {
  readonly displayStyle: {
    readonly scheduleScriptReference?: RenderScheduleScriptReference;
    readonly settings: Pick<ModelTreeView["displayStyle"]["settings"], "timePoint">;
  };
}

/** Returns which time of its animation a view shows, in seconds since the start of 1970. */
export function getAnimationTime({ displayStyle }: AnimatedView): number {
  return displayStyle.settings.timePoint ?? displayStyle.scheduleScriptReference?.script.duration.low ?? 0;
}

function findTimeline({ displayStyle }: AnimatedView, modelId: string): ModelTimeline | undefined {
  return displayStyle.scheduleScriptReference?.script.find(modelId);
}

/** Returns how a view moves a whole model in the world: first by its animation, then by the display transform. */
export function getModelMovement(view: AnimatedView, modelId: string): Transform | undefined {
  const animated = findTimeline(view, modelId)?.transform?.getTransform(getAnimationTime(view));
  const shown = view.modelDisplayTransformProvider?.getModelDisplayTransform(modelId);
  return shown && animated ? shown.multiplyTransformTransform(animated) : (shown ?? animated);
}

/** Returns the clip by which the animation cuts a whole model. */
export function getModelCut(view: AnimatedView, modelId: string): ClipVector | undefined {
  return findTimeline(view, modelId)?.getClipVector(getAnimationTime(view));
}

/** Returns how the parts of a model have moved in the world, in addition to the movement of the model, by animation node. */
export function getPartMovements(view: AnimatedView, modelId: string): ReadonlyMap<number, Transform> {
  const movements = new Map<number, Transform>();
  const timeline = findTimeline(view, modelId);
  if (!timeline?.containsTransform) return movements;
  const time = getAnimationTime(view);
  const outer = getModelMovement(view, modelId);
  const inverse = outer?.inverse();
  for (const { batchId, transform } of timeline.elementTimelines) {
    const movement = batchId === 0 ? undefined : transform?.getTransform(time);
    if (!movement || movement.isIdentity) continue;
    // The script moves a part before the model: the other way round it is the same movement, seen from the moved model.
    const seen =
      outer && inverse ? outer.multiplyTransformTransform(movement.multiplyTransformTransform(inverse)) : movement;
    movements.set(batchId, seen);
  }
  return movements;
}
