/*
 * Cuts the vertices into consecutive ranges, each small enough for one table, and makes a piece of
 * each range. Points, color indices and feature IDs are cut at the same bounds, so they stay
 * aligned. The dots are then filtered by range and renumbered from its start. As dots have no
 * lines between them, no vertex needs to be in two pieces.
 */
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import type { PolylineArgs } from "./createPolylineParams.ts";
import { countRgbaPerVertex, maxVerticesOfTable } from "./VertexTable.ts";

/**
 * Divides points that are drawn as dots into pieces whose vertices fit into a table each.
 * @param maxDimension the largest width and height of a texture
 */
export function dividePoints(args: PolylineArgs, maxDimension: number): PolylineArgs[] {
  const { points, colors } = args;
  const numRgba = countRgbaPerVertex(points instanceof QPoint3dList, false, false, colors.isUniform);
  const maxVertices = maxVerticesOfTable(maxDimension, numRgba, colors.numColors);
  // A limit of 0 would keep the loop below from advancing.
  if (points.length <= maxVertices || maxVertices < 1) return [args];
  const pieces: PolylineArgs[] = [];
  // With 250 points and a limit of 100, the ranges start at 0, 100 and 200, and the last has 50
  // points.
  for (let start = 0; start < points.length; start += maxVertices)
    pieces.push(takeRange(args, start, Math.min(start + maxVertices, points.length)));
  return pieces;
}

function takeRange(args: PolylineArgs, start: number, end: number): PolylineArgs {
  const { points, polylines } = args;
  const taken = { colors: args.colors, features: args.features };
  const { nonUniform, hasAlpha } = args.colors;
  if (nonUniform) {
    taken.colors = new ColorIndex();
    taken.colors.initNonUniform(nonUniform.colors, nonUniform.indices.subarray(start, end), hasAlpha);
  }
  const { featureIDs } = args.features;
  if (featureIDs) {
    taken.features = new FeatureIndex();
    taken.features.type = FeatureIndexType.NonUniform;
    taken.features.featureIDs = featureIDs.subarray(start, end);
  }
  return {
    ...args,
    ...taken,
    points:
      points instanceof QPoint3dList
        ? QPoint3dList.fromTypedArray(points.params, points.toTypedArray().subarray(3 * start, 3 * end))
        : points.slice(start, end),
    polylines: polylines.map((dots) => takeDots(dots, start, end)),
  };
}

function takeDots(dots: ArrayLike<number>, start: number, end: number): Uint32Array {
  const taken = new Uint32Array(dots.length);
  let count = 0;
  // Order and repeated dots are kept. In the range from 100 to 200, dot 120 becomes 20 and dot 200
  // is left for the next piece.
  for (let i = 0; i < dots.length; i++) if (dots[i] >= start && dots[i] < end) taken[count++] = dots[i] - start;
  return taken.slice(0, count);
}
