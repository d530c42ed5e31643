import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { type PointStringParams, type PolylineParams, PolylineTypeFlags } from "./PolylineParams.ts";
import { tessellatePolylines } from "./tessellatePolylines.ts";
import { VertexIndices } from "./VertexIndices.ts";
import { buildVertexTable, type VertexTableArgs } from "./VertexTable.ts";

/** Lines, or points that are drawn as dots. */
export interface PolylineArgs extends Pick<VertexTableArgs, "points" | "colors" | "features"> {
  /** The vertices of each line. */
  readonly polylines: readonly ArrayLike<number>[];
  /** In pixels; 1 when absent. */
  readonly width?: number;
  readonly linePixels?: LinePixels;
  readonly flags?: {
    readonly isPlanar?: boolean;
    /** Whether the vertices are dots without lines between them. */
    readonly isDisjoint?: boolean;
    readonly type?: PolylineTypeFlags;
  };
  /** For each vertex its distance along its line, so that patterns go on from segment to segment. */
  readonly cumulativeDistances?: Float32Array<ArrayBuffer>;
}

/** Returns `undefined` for dots, and when there is no line with two vertices. */
export function createPolylineParams(args: PolylineArgs, maxDimension: number): PolylineParams | undefined {
  if (args.flags?.isDisjoint) return undefined;
  const vertices = buildVertexTable(args, maxDimension);
  const weight = args.width ?? 1;
  const polyline = tessellatePolylines(args.polylines, weight);
  if (!vertices || !polyline) return undefined;
  return {
    vertices,
    polyline,
    isPlanar: args.flags?.isPlanar === true,
    type: args.flags?.type ?? PolylineTypeFlags.Normal,
    weight,
    linePixels: args.linePixels ?? LinePixels.Solid,
    cumulativeDistances: args.cumulativeDistances,
  };
}

/** Returns `undefined` for lines, and when there are no points. */
export function createPointStringParams(args: PolylineArgs, maxDimension: number): PointStringParams | undefined {
  if (!args.flags?.isDisjoint) return undefined;
  const vertices = buildVertexTable(args, maxDimension);
  const indices = args.polylines.flatMap((line) => Array.from(line));
  if (!vertices || indices.length === 0) return undefined;
  return { vertices, indices: VertexIndices.fromArray(indices), weight: args.width ?? 1 };
}

/**
 * Returns for each vertex its distance along its line. A vertex of several lines has the distance on the first; one on no
 * line has 0. To go on around a closed line, give its last point a vertex of its own.
 * @param starts how far along those lines begin that are the rest of longer ones, by their first vertices
 */
export function computePolylineCumulativeDistances(
  args: Pick<PolylineArgs, "points" | "polylines" | "cumulativeDistances">,
  starts?: ReadonlyMap<number, number>,
): Float32Array<ArrayBuffer> {
  const { points, polylines } = args;
  if (args.cumulativeDistances) return args.cumulativeDistances;
  const distances = new Float32Array(points.length).fill(-1);
  const getPoint = (index: number) => (points instanceof QPoint3dList ? points.unquantize(index) : points[index]);
  for (const line of polylines) {
    if (line.length < 2) continue;
    let total = starts?.get(line[0]) ?? 0;
    let previous = getPoint(line[0]);
    for (let i = 0; i < line.length; i++) {
      const point = getPoint(line[i]);
      total += Math.hypot(point.x - previous.x, point.y - previous.y, point.z - previous.z);
      previous = point;
      if (distances[line[i]] < 0) distances[line[i]] = total;
    }
  }
  return distances.map((distance) => Math.max(0, distance));
}
