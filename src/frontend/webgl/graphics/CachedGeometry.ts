import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { RenderGeometry } from "#frontend/render/RenderSystem.ts";
import type { BufferAttribute, GpuBuffer } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { VertexLookup } from "./VertexLookup.ts";

/** The kind of program that draws a geometry. */
export type TechniqueId = "surface" | "edge" | "polyline" | "point-string" | "point-cloud" | "grid";

/** How long after the first draw the page keeps what it has sent, in milliseconds. */
const forgetDelay = 1000;

/** How a geometry takes part in a frame under certain view flags. */
export type GeometryPass = "none" | "opaque" | "translucent" | "linear" | "background-fill" | "point-cloud";

/** What a graphic draws: vertices in a texture, and how they are joined. */
export abstract class CachedGeometry implements RenderGeometry {
  abstract readonly technique: TechniqueId;
  abstract readonly renderGeometryType: RenderGeometry["renderGeometryType"];
  /** Whether all of it lies in one plane. */
  abstract readonly isPlanar: boolean;
  readonly context: GlContext;
  readonly vertices: VertexLookup;
  /** The geometry keeps facing the viewer, turned about this point. */
  readonly viewIndependentOrigin: Point3d | undefined;
  /** What programs read for each vertex. */
  readonly attributes: readonly BufferAttribute[] = [];
  /** `undefined` when vertices are drawn one after the other. */
  readonly indices: GpuBuffer | undefined = undefined;
  noDispose = false;
  /** Whether somebody makes it again after a lost context: then what is on the graphics card isn't kept here, too. */
  isReloaded = false;
  private isForgetting = false;

  constructor(context: GlContext, vertices: VertexLookup, viewIndependentOrigin?: Point3d) {
    this.context = context;
    this.vertices = vertices;
    this.viewIndependentOrigin = viewIndependentOrigin;
  }

  get isInstanceable(): boolean {
    return this.viewIndependentOrigin === undefined;
  }

  /** Whether it is the edges of surfaces, which the view may draw in a style of its own. */
  get isEdge(): boolean {
    return false;
  }

  computeRange(): Range3d {
    return this.vertices.computeRange();
  }

  abstract getPass(flags: ViewFlags): GeometryPass;
  /**
   * Draws it with the program in use and the vertex array that is bound.
   * @param isThin whether lines are those of the graphics card
   * @param toClip from the geometry to clip space; `undefined` if vertices are moved on the way
   * @param isCulled whether only the fronts of triangles are drawn
   */
  abstract draw(
    gl: WebGL2RenderingContext,
    numInstances: number,
    isThin: boolean,
    toClip: Float32Array | undefined,
    isCulled: boolean,
  ): void;
  abstract collectStatistics(statistics: RenderMemoryStatistics): void;
  abstract dispose(): void;

  /** Call this with each draw. */
  protected forgetSourcesLater(): void {
    if (!this.isReloaded || this.isForgetting) return;
    this.isForgetting = true;
    // After this time, edges have arrived too: the same vertices are sent for them once more.
    setTimeout(() => this.forgetSources(), forgetDelay);
  }

  /** Keeps what has been sent on the graphics card only. */
  protected forgetSources(): void {}
}
