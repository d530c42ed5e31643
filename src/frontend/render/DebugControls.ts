import type { Frustum } from "#common/frustum/Frustum.ts";
import type { QoEvent } from "#core/events/QoEvent.ts";
import type { GpuTimerResult } from "./PerformanceMetrics.ts";

/** Which graphics of the scene are drawn: those that repeat a geometry, all others, or both. */
export const PrimitiveVisibility = { All: 0, Instanced: 1, Uninstanced: 2 } as const;
export type PrimitiveVisibility = (typeof PrimitiveVisibility)[keyof typeof PrimitiveVisibility];

/** Switches of one target, for those who look for faults in what it draws. */
export interface RenderTargetDebugControl {
  primitiveVisibility: PrimitiveVisibility;
  /** Shows what is picked at each pixel, in a colour for each feature, in place of the picture. */
  drawForReadPixels: boolean;
  /** Whether surfaces look as uneven as the pictures of their materials say. */
  displayNormalMaps: boolean;
  /** What the last shadows were drawn of, as the sun sees it; `undefined` without shadows. */
  readonly shadowFrustum: Frustum | undefined;
}

/** Switches of a whole render system. */
export interface RenderSystemDebugControl {
  /** Whether dense screens get finer tiles. */
  dpiAwareLOD: boolean;
  /** Whether the graphics card tells how long it takes. */
  readonly isGLTimerSupported: boolean;
  /** Raised for each frame, some frames later. Frames are timed only while somebody listens. */
  readonly onFrameTimed: QoEvent<(result: GpuTimerResult) => void>;
  /** Compiles every shader program. Returns whether all can be used; the log says why one can't. */
  compileAllShaders(): boolean;
}
