import type { Timeline } from "#common/schedule/timelines.ts";

/** Returns the times at which an animation changes its course, each once: first those at which it cuts. */
export function collectTimelineEntryTimes({ cuttingPlane, visibility, transform, color }: Timeline): Set<number> {
  const lists = [cuttingPlane, visibility, transform, color];
  return new Set(lists.flatMap((list) => [...(list ?? [])].map(({ time }) => time)));
}
