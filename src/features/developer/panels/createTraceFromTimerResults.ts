import type { GpuTimerResult } from "#frontend/render/PerformanceMetrics.ts";

/** A step that took some time, in the Trace Event Format. Times are in microseconds. */
export interface TraceEvent {
  readonly ph: "X";
  readonly pid: 1;
  readonly tid: 1;
  readonly name: string;
  readonly ts: number;
  readonly dur: number;
}

/** Shorter steps are left out, with the steps within them. In nanoseconds. */
const shortestStep = 100;

/** Returns a trace for the viewers of browsers. It has the frames one after the other, without the time between them. */
export function createTraceFromTimerResults(frames: readonly GpuTimerResult[]): { readonly traceEvents: TraceEvent[] } {
  const traceEvents: TraceEvent[] = [];
  const add = (name: string, ts: number, { nanoseconds, children = [] }: GpuTimerResult): number => {
    const dur = nanoseconds / 1000;
    traceEvents.push({ ph: "X", pid: 1, tid: 1, name, ts, dur });
    let start = ts;
    for (const child of children) if (child.nanoseconds >= shortestStep) start = add(child.label, start, child);
    return ts + dur;
  };
  let start = 0;
  for (const [index, frame] of frames.entries()) start = add(`Frame ${index}`, start, frame);
  return { traceEvents };
}
