import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { PolylineCompressionContext } from "#geometry/polygons/PolylineCompressionContext.ts";
import type { LineShape } from "./Shape.ts";

/** Longer stretches of a path are thinned out part by part: of zigzag lines, all points would be compared with all others. */
const maxStretch = 256;

/** The same lines with fewer points: those that are left out lie within the tolerance of what is left, in metres. */
export function thinOutLines(shape: LineShape, tolerance: number): LineShape {
  const hasBends = shape.lines.length > 3;
  if (shape.isPoints || !hasBends) return shape;
  const points = new GrowableXYZArray(shape.points.length / 3);
  const lines: number[] = [];
  let path = new GrowableXYZArray();
  for (const vertex of shape.lines) {
    if (vertex !== endOfPolyline) {
      path.pushXYZ(shape.points[3 * vertex], shape.points[3 * vertex + 1], shape.points[3 * vertex + 2]);
      continue;
    }
    const seen = path.length > 2 ? compress(path, tolerance) : path;
    for (let i = 0; i < seen.length; i++) lines.push(points.length + i);
    lines.push(endOfPolyline);
    points.pushFromGrowableXYZArray(seen);
    path = new GrowableXYZArray();
  }
  if (lines.length === shape.lines.length) return shape;
  return { points: points.float64Data.slice(0, 3 * points.length), lines: Uint32Array.from(lines), isPoints: false };
}

/** Returns the path itself where nothing would be left of a small loop. */
function compress(path: GrowableXYZArray, tolerance: number): GrowableXYZArray {
  const result = new GrowableXYZArray();
  result.pushFromGrowableXYZArray(path, 0);
  const context = new PolylineCompressionContext(path, result, tolerance);
  const last = path.length - 1;
  for (let start = 0; start < last; start += maxStretch)
    context.recursiveCompressByChordErrorGo(start, Math.min(start + maxStretch, last));
  return result.length > 2 || !result.almostEqualUncheckedIndexIndex(0, 1, tolerance) ? result : path;
}
