import { QoEvent } from "#core/events/QoEvent.ts";
import type { GpuTimerResult } from "#frontend/render/PerformanceMetrics.ts";
import type { GlContext } from "./GlContext.ts";

/** The extension `EXT_disjoint_timer_query_webgl2`, which TypeScript's library doesn't know. */
interface DisjointTimerQuery {
  readonly TIME_ELAPSED_EXT: number;
  readonly GPU_DISJOINT_EXT: number;
}

interface Step {
  readonly label: string;
  readonly query: WebGLQuery;
}

/** Times the steps of frames on the graphics card, while its event has listeners. Results come some frames later. */
export class GpuTimer {
  /** Raised for each frame, in their order. */
  readonly onFrameTimed = new QoEvent<(result: GpuTimerResult) => void>();
  private readonly context: GlContext;
  private current: Step[] | undefined;
  private readonly waiting: { readonly generation: number; readonly steps: Step[] }[] = [];

  constructor(context: GlContext) {
    this.context = context;
  }

  private get extension(): DisjointTimerQuery | undefined {
    return this.context.capabilities.queryExtensionObject("EXT_disjoint_timer_query_webgl2");
  }

  get isSupported(): boolean {
    return this.extension !== undefined;
  }

  beginFrame(): void {
    this.collect();
    this.current = this.onFrameTimed.numberOfListeners > 0 && this.extension ? [] : undefined;
  }

  /** Runs a step of the frame. Steps can't lie within each other. */
  time(label: string, draw: () => void): void {
    const { gl } = this.context;
    const query = this.current && this.extension ? gl.createQuery() : undefined;
    if (!query || !this.extension) {
      draw();
      return;
    }
    gl.beginQuery(this.extension.TIME_ELAPSED_EXT, query);
    try {
      draw();
    } finally {
      gl.endQuery(this.extension.TIME_ELAPSED_EXT);
      this.current?.push({ label, query });
    }
  }

  endFrame(): void {
    if (this.current) this.waiting.push({ generation: this.context.generation, steps: this.current });
    this.current = undefined;
  }

  dispose(): void {
    const { gl, generation } = this.context;
    for (const frame of this.waiting.splice(0)) {
      if (frame.generation === generation) for (const { query } of frame.steps) gl.deleteQuery(query);
    }
  }

  /** Tells of the frames that the graphics card is done with. */
  private collect(): void {
    const { gl, generation } = this.context;
    while (this.waiting.length > 0 && this.extension) {
      const [{ generation: frameGeneration, steps }] = this.waiting;
      const isLost = frameGeneration !== generation;
      if (!isLost && !steps.every(({ query }) => gl.getQueryParameter(query, gl.QUERY_RESULT_AVAILABLE))) return;
      this.waiting.shift();
      if (isLost) continue;
      const children = steps.map(({ label, query }) => ({
        label,
        nanoseconds: gl.getQueryParameter(query, gl.QUERY_RESULT) as number,
      }));
      for (const { query } of steps) gl.deleteQuery(query);
      // Something else, such as a change of its clock, has made the card's times worthless.
      if (gl.getParameter(this.extension.GPU_DISJOINT_EXT)) continue;
      const nanoseconds = children.reduce((sum, child) => sum + child.nanoseconds, 0);
      this.onFrameTimed.raiseEvent({ label: "Total", nanoseconds, children });
    }
  }
}
