import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { PolylineCompressionContext } from "#geometry/polygons/PolylineCompressionContext.ts";
import type { LineShape } from "./Shape.ts";
import { keptArrays } from "./ShortArrays.ts";

/** Longer stretches of a path are thinned out part by part: of zigzag lines, all points would be compared with all others. */
const maxStretch = 256;

// What `thinOutLines` works with: most lines are short, and new arrays would take longer than the rest.
let path = new GrowableXYZArray();
let pathLeft = new GrowableXYZArray();
let allLeft = new GrowableXYZArray();
/** An array with room for more numbers gives its memory back. */
const maxRoom = 2 ** 18;

/** The same lines with fewer points: those that are left out lie within the tolerance of what is left, in metres. */
export function thinOutLines(shape: LineShape, tolerance: number): LineShape {
  const hasBends = shape.lines.length > 3;
  if (shape.isPoints || !hasBends) return shape;
  const lines: number[] = [];
  path = empty(path);
  pathLeft = empty(pathLeft);
  allLeft = empty(allLeft);
  for (const vertex of shape.lines) {
    if (vertex !== endOfPolyline) {
      path.pushXYZ(shape.points[3 * vertex], shape.points[3 * vertex + 1], shape.points[3 * vertex + 2]);
      continue;
    }
    const seen = path.length > 2 ? compress(tolerance) : path;
    for (let i = 0; i < seen.length; i++) lines.push(allLeft.length + i);
    lines.push(endOfPolyline);
    allLeft.pushFromGrowableXYZArray(seen);
    path.clear();
  }
  if (lines.length === shape.lines.length) return shape;
  const points = keptArrays.createFloats(3 * allLeft.length);
  points.set(allLeft.float64Data.subarray(0, points.length));
  return { points, lines: keptArrays.copyIndices(lines), isPoints: false };
}

function empty(points: GrowableXYZArray): GrowableXYZArray {
  if (points.float64Data.length > maxRoom) return new GrowableXYZArray();
  points.clear();
  return points;
}

/** Returns the path itself where nothing would be left of a small loop. */
function compress(tolerance: number): GrowableXYZArray {
  pathLeft.clear();
  pathLeft.pushFromGrowableXYZArray(path, 0);
  const context = new PolylineCompressionContext(path, pathLeft, tolerance);
  const last = path.length - 1;
  for (let start = 0; start < last; start += maxStretch)
    context.recursiveCompressByChordErrorGo(start, Math.min(start + maxStretch, last));
  return pathLeft.length > 2 || !pathLeft.almostEqualUncheckedIndexIndex(0, 1, tolerance) ? pathLeft : path;
}
