import type { VertexTable } from "#common/render/table/VertexTable.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { RenderGeometry } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";

/** The kind of program that draws a geometry. */
export type TechniqueId = "surface" | "edge" | "polyline" | "point-string" | "grid";

/** How a geometry takes part in a frame under certain view flags. */
export type GeometryPass = "none" | "opaque" | "translucent" | "linear" | "background-fill";

/** Vertices on the graphics card, shared by the surface of a mesh and its edges. */
export class VertexLookup {
  readonly table: VertexTable;
  readonly texture: DataTexture;

  constructor(context: GlContext, table: VertexTable) {
    this.table = table;
    this.texture = new DataTexture(context, table.width, table.height, table.data, texelFormats.rgba8ui);
  }

  /** The box of the quantized positions, or of the positions themselves. */
  computeRange(): Range3d {
    const { qParams, data, numVertices, numRgbaPerVertex } = this.table;
    if (qParams) {
      const { origin, scale } = qParams;
      const end = (from: number, by: number) => (by === 0 ? from : from + 0xffff / by);
      const high = { x: end(origin.x, scale.x), y: end(origin.y, scale.y), z: end(origin.z, scale.z) };
      return Range3d.create(origin, high);
    }
    const range = Range3d.createNull();
    const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
    for (let i = 0, at = 0; i < numVertices; i++, at += numRgbaPerVertex * 4) {
      range.extendXYZ(view.getFloat32(at, true), view.getFloat32(at + 4, true), view.getFloat32(at + 8, true));
    }
    return range;
  }
}

/** What a graphic draws: vertices in a texture, and how they are joined. */
export abstract class CachedGeometry implements RenderGeometry {
  abstract readonly technique: TechniqueId;
  abstract readonly renderGeometryType: "mesh" | "polyline" | "point-string";
  /** Whether all of it lies in one plane. */
  abstract readonly isPlanar: boolean;
  readonly context: GlContext;
  readonly vertices: VertexLookup;
  /** The geometry keeps facing the viewer, turned about this point. */
  readonly viewIndependentOrigin: Point3d | undefined;
  noDispose = false;

  constructor(context: GlContext, vertices: VertexLookup, viewIndependentOrigin?: Point3d) {
    this.context = context;
    this.vertices = vertices;
    this.viewIndependentOrigin = viewIndependentOrigin;
  }

  get isInstanceable(): boolean {
    return this.viewIndependentOrigin === undefined;
  }

  computeRange(): Range3d {
    return this.vertices.computeRange();
  }

  abstract getPass(flags: ViewFlags): GeometryPass;
  /** Draws it with the program in use and the vertex array that is bound. `isThin`: as lines of the graphics card. */
  abstract draw(gl: WebGL2RenderingContext, numInstances: number, isThin: boolean): void;
  abstract collectStatistics(statistics: RenderMemoryStatistics): void;
  abstract dispose(): void;
}
