/*
 * Uploads measured points, and their colours if there are any, into GPU buffers and draws them as
 * plain GL points without indices. Positions come either as 16-bit whole numbers or as floats
 * relative to an origin, and this choice decides both the layout of the attribute and the way the
 * range is computed. The list of buffers made in the constructor is what statistics and disposal
 * go by later.
 */
import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { PointCloudArgs } from "#frontend/render/RenderSystem.ts";
import { findAttribute } from "#frontend/webgl/gl/attributes.ts";
import { type BufferAttribute, GpuBuffer } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { CachedGeometry, type GeometryPass } from "./CachedGeometry.ts";
import { VertexLookup } from "./VertexLookup.ts";

/** Measured points, each as large as the space that it represents. All of them are the first feature of their batch. */
export class PointCloudGeometry extends CachedGeometry {
  override readonly technique = "point-cloud";
  override readonly renderGeometryType = "point-cloud";
  override readonly isPlanar = false;
  override readonly attributes: readonly BufferAttribute[];
  /** In metres. */
  readonly voxelSize: number;
  /**
   * Kept because `computeRange` reads float points again, so the source arrays stay in memory as
   * long as the geometry.
   */
  private readonly args: PointCloudArgs;
  private readonly buffers: readonly GpuBuffer[];
  private readonly numPoints: number;

  constructor(context: GlContext, args: PointCloudArgs) {
    const { points, params, colors } = args;
    // Three numbers make a point and a remainder is dropped: 10 numbers give 3 points.
    const numVertices = Math.floor(points.length / 3);
    // Nothing looks these vertices up: the table only says what the numbers mean.
    const table = {
      data: new Uint8Array(0),
      width: 1,
      height: 1,
      numVertices,
      numRgbaPerVertex: 3,
      qParams: params,
      uniformColor: colors ? undefined : ColorDef.white,
      hasTranslucency: false,
      featureIndexType: FeatureIndexType.Uniform,
    };
    super(context, new VertexLookup(context, table));
    this.args = args;
    this.voxelSize = args.voxelSize;
    this.numPoints = numVertices;
    const { gl } = context;
    const places = new GpuBuffer(context, points);
    // Type and stride must both fit the array: three numbers take 3 × 2 = 6 bytes as whole numbers
    // and 3 × 4 = 12 as floats.
    const isWhole = points instanceof Uint16Array;
    const attributes: BufferAttribute[] = [
      {
        buffer: places,
        location: findAttribute("a_point"),
        components: 3,
        type: isWhole ? gl.UNSIGNED_SHORT : gl.FLOAT,
        stride: isWhole ? 6 : 12,
        offset: 0,
      },
    ];
    this.buffers = [places];
    if (colors) {
      const buffer = new GpuBuffer(context, colors);
      this.buffers = [places, buffer];
      // Three bytes a point, scaled so that 255 reaches the shader as 1.
      const rgb = { components: 3, type: gl.UNSIGNED_BYTE, isNormalized: true, stride: 3, offset: 0 };
      attributes.push({ ...rgb, buffer, location: findAttribute("a_color") });
    }
    this.attributes = attributes;
  }

  override computeRange(): Range3d {
    const { points, params } = this.args;
    // Whole numbers mean nothing without `params`, which the base class was given with the vertex
    // table.
    if (points instanceof Uint16Array) return super.computeRange();
    const range = Range3d.createNull();
    const { x, y, z } = params.origin;
    // Floats only need the origin added: x = 2 with an origin at 100 lies at 102. Without points
    // the range stays null.
    for (let i = 0; i + 2 < points.length; i += 3) range.extendXYZ(points[i] + x, points[i + 1] + y, points[i + 2] + z);
    return range;
  }

  override getPass(): GeometryPass {
    // Whatever the view flags are. `Primitive.getPass` turns only "opaque" into "translucent", so
    // this pass stays as it is.
    return "point-cloud";
  }

  override draw(gl: WebGL2RenderingContext): void {
    gl.drawArrays(gl.POINTS, 0, this.numPoints);
  }

  override get isInstanceable(): boolean {
    // `draw` takes no notice of the number of instances that `Primitive` passes to it.
    return false;
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addBuffer(
      "pointClouds",
      this.buffers.reduce((sum, { bytesUsed }) => sum + bytesUsed, 0),
    );
  }

  override dispose(): void {
    for (const buffer of this.buffers) buffer.dispose();
    // The constructor made this lookup for these points alone, so it goes with them.
    this.vertices.dispose();
  }
}
