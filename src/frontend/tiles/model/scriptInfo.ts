import type { RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { Id64 } from "#core/ids/Id64.ts";

/** What a tree needs of an animation. */
export interface TreeScriptInfo {
  readonly timeline: ModelTimeline;
  /** The element that holds the script, if the backend has to split the tiles: the page may not know the elements. */
  readonly animationId?: string;
}

/** Returns what the tree of a model needs of a script; `undefined` if ordinary tiles will do. */
export function getScriptInfoForTreeId(
  modelId: string,
  reference: RenderScheduleScriptReference | undefined,
): TreeScriptInfo | undefined {
  if (!reference?.script.requiresBatching) return undefined;
  const timeline = reference.script.find(modelId);
  if (!timeline || (!timeline.requiresBatching && !timeline.containsTransform)) return undefined;
  const isSplitHere = !Id64.isValid(reference.sourceId) || !timeline.omitsElementIds;
  return isSplitHere ? { timeline } : { timeline, animationId: reference.sourceId };
}
