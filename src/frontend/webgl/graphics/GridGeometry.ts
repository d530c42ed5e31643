/*
 * Cuts a grid's plane with the view frustum and draws the resulting polygon, on which shaders
 * place the lines. `create` does the geometry in doubles, moves the polygon close to zero and
 * returns the origin that this takes away. The private constructor then packs the points into a
 * vertex table that the grid owns. The caller has to draw the geometry at that origin, or the grid
 * is misplaced.
 */
import type { Frustum } from "#common/frustum/Frustum.ts";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex } from "#common/render/FeatureIndex.ts";
import { buildVertexTable } from "#common/render/table/VertexTable.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { type PlanarGridArgs, PlanarGridTransparency } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { CachedGeometry, type GeometryPass } from "./CachedGeometry.ts";
import { VertexLookup } from "./VertexLookup.ts";

/** Lines on a plane, which shaders draw on one polygon. */
export class GridGeometry extends CachedGeometry {
  override readonly technique = "grid";
  override readonly renderGeometryType = "mesh";
  override readonly isPlanar = true;
  /** Takes a point to grid coordinates: x, y, z and what is added, for each of the two. */
  readonly axes: Float32Array;
  readonly gridsPerRef: number;
  readonly transparency: PlanarGridTransparency;
  private readonly numPoints: number;

  private constructor(context: GlContext, points: readonly Point3d[], args: PlanarGridArgs, axes: Float32Array) {
    const colors = new ColorIndex();
    colors.initUniform(args.color);
    const table = buildVertexTable({ points, colors, features: new FeatureIndex() }, points.length * 4);
    if (!table) throw new Error("A grid needs points");
    super(context, new VertexLookup(context, table));
    this.axes = axes;
    this.gridsPerRef = args.gridsPerRef;
    this.transparency = args.transparency ?? new PlanarGridTransparency();
    this.numPoints = points.length;
  }

  /** Returns the grid and the point that its coordinates are relative to; `undefined` outside of the frustum. */
  static create(
    context: GlContext,
    frustum: Frustum,
    args: PlanarGridArgs,
  ): { readonly geometry: GridGeometry; readonly origin: Point3d } | undefined {
    const { rMatrix, spacing } = args;
    // The rows of the matrix are the grid's directions: the first two run along the plane, the
    // third is its normal.
    const plane = Plane3dByOriginAndUnitNormal.create(Point3d.createFrom(args.origin), rMatrix.rowZ());
    const polygon = plane && frustum.getIntersectionWithPlane(plane);
    // Written as a negation so that a spacing of NaN is refused too, besides zero and negative
    // ones, by which the axes couldn't be divided.
    if (!polygon || !(spacing.x > 0 && spacing.y > 0)) return undefined;
    // The grid is the same after each stronger line: begin at the one nearest to the polygon, to keep numbers small.
    const toGrid = (axis: Vector3d, step: number, point: Point3d) => axis.dotProductStartEnd(args.origin, point) / step;
    // At least 1, as `offset` divides by it.
    const period = Math.max(1, args.gridsPerRef);
    const [x, y] = [rMatrix.rowX(), rMatrix.rowY()];
    const middle = polygon[0];
    const offset = (axis: Vector3d, step: number) => {
      const at = toGrid(axis, step, middle);
      // `Math.floor` keeps the result from 0 up to the period on both sides of the origin: with a
      // period of 10, 23.4 becomes 3.4 and -3 becomes 7, where `%` would leave -3.
      return at - Math.floor(at / period) * period;
    };
    // With a spacing of 2 and an offset of 3.4, a point 6 units along the axis from `middle` gets
    // the coordinate 6 / 2 + 3.4 = 6.4.
    const axes = Float32Array.of(
      x.x / spacing.x,
      x.y / spacing.x,
      x.z / spacing.x,
      offset(x, spacing.x),
      y.x / spacing.y,
      y.y / spacing.y,
      y.z / spacing.y,
      offset(y, spacing.y),
    );
    const points = polygon.map((point) => Point3d.create(point.x - middle.x, point.y - middle.y, point.z - middle.z));
    return { geometry: new GridGeometry(context, points, args, axes), origin: middle };
  }

  override getPass(): GeometryPass {
    return "translucent";
  }

  override draw(gl: WebGL2RenderingContext): void {
    // A fan fills the polygon without indices because a plane cuts a frustum in a convex shape.
    gl.drawArrays(gl.TRIANGLE_FAN, 0, this.numPoints);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addVertexTable(this.vertices.bytesUsed);
  }

  override dispose(): void {
    this.vertices.dispose();
  }
}
