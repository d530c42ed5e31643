/*
 * Builds bodies for points, for paths of lines and arcs, and for flat areas. Points have one shape
 * for every tolerance, while paths and areas are turned into corners when a shape is asked for,
 * with the tolerance divided by `flatCurveFineness`. Paths and points are already in stream
 * coordinates, so their matrix is the identity; areas stay in the plane z = 0 and rely on their
 * matrix. Polylines are lists of point numbers, each list closed by `endOfPolyline`.
 */
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import {
  createFromOutlines,
  createOutline,
  type FlatLoop,
  isArc as isFlatArc,
  measureOutline,
} from "#native/tiles/shapes/outlines.ts";
import { createSheetShape, type Outline } from "#native/tiles/shapes/prismShapes.ts";
import { identityMatrix, type LineShape, type Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import { keptArrays } from "#native/tiles/shapes/ShortArrays.ts";
import type { Body, Look } from "./Body.ts";
import { isArc, type Piece } from "./readPieces.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/**
 * How many times finer the curves of lines and areas are than those of solids. They are light, and seen from the front,
 * where few corners show: small circles would become diamonds.
 */
export const flatCurveFineness = 4;

/** Paths of lines and arcs, in the coordinates of the stream. */
export function createLineBody(paths: readonly (readonly Piece[])[], look: Look): Body {
  const isCurved = paths.some((pieces) => pieces.some(isArc));
  return {
    look,
    matrix: identityMatrix,
    breadth: 0,
    isCurved,
    getShape: keepByTolerance((tolerance) => createLineShape(paths, tolerance / flatCurveFineness)),
  };
}

export function createPointBody(points: readonly XYAndZ[], look: Look): Body {
  const shape: LineShape = {
    points: Float64Array.from(points.flatMap(({ x, y, z }) => [x, y, z])),
    lines: Uint32Array.from(points.keys()),
    isPoints: true,
  };
  // A point shape lists each point number once, with no `endOfPolyline` between them.
  return { look, matrix: identityMatrix, breadth: 0, isCurved: false, getShape: () => shape };
}

/**
 * An area in a plane, with a front and a back. Drawings show its outline.
 * @param matrix from the plane z = 0 to the stream
 */
export function createRegionBody(loops: readonly FlatLoop[], matrix: Matrix3x4, look: Look): Body {
  // Only the first loop is measured, so there must be at least one, and the others don't count for
  // the breadth. An outline of 6 by 2 gives a breadth of 2.
  const [lowX, lowY, highX, highY] = measureOutline(createOutline(loops[0], 0.01).xy);
  const outlinesOf = (tolerance: number) => loops.map((loop) => createOutline(loop, tolerance / flatCurveFineness));
  return {
    look,
    matrix,
    breadth: Math.min(highX - lowX, highY - lowY),
    isCurved: loops.some((loop) => loop.some(isFlatArc)),
    getShape: keepByTolerance((tolerance) =>
      createFromOutlines(loops, tolerance / flatCurveFineness, (outlines) => createSheetShape(outlines, 0)),
    ),
    getOutline: keepByTolerance((tolerance) => createClosedLines(outlinesOf(tolerance))),
  };
}

function createClosedLines(outlines: readonly Outline[]): LineShape {
  const points: number[] = [];
  const lines: number[] = [];
  for (const { xy } of outlines) {
    const first = points.length / 3;
    // `push` returns the new length, so dividing by 3 and subtracting 1 gives the number of the
    // point just added: a length of 9 means point 2.
    for (let i = 0; i < xy.length; i += 2) lines.push(points.push(xy[i], xy[i + 1], 0) / 3 - 1);
    // Repeating the number of the first point closes the loop without storing that point twice.
    lines.push(first, endOfPolyline);
  }
  return { points: keptArrays.copyFloats(points), lines: keptArrays.copyIndices(lines), isPoints: false };
}

function createLineShape(paths: readonly (readonly Piece[])[], tolerance: number): LineShape {
  const points: number[] = [];
  const lines: number[] = [];
  for (const pieces of paths) {
    const first = lines.length;
    const add = (x: number, y: number, z: number) => {
      // A point equal to the one before it is dropped, as where an arc starts at the end of a
      // line. The comparison stays within one path; otherwise a path that starts where the
      // previous one ended would lose its first point.
      const last = points.length - 3;
      const isSame = lines.length > first && points[last] === x && points[last + 1] === y && points[last + 2] === z;
      if (!isSame) lines.push(points.push(x, y, z) / 3 - 1);
    };
    for (const piece of pieces) {
      if (!isArc(piece)) {
        for (const { x, y, z } of piece) add(x, y, z);
        continue;
      }
      const { center, vectorX, vectorY, sweep } = piece;
      const radius = Math.max(Math.hypot(vectorX.x, vectorX.y, vectorX.z), Math.hypot(vectorY.x, vectorY.y, vectorY.z));
      // The angle at which a chord strays from its arc by just the tolerance. With radius 1 and
      // tolerance 0.01 it is about 0.283, so a full circle gets 23 chords. A tolerance above the
      // radius is cut off at half a turn.
      const step = 2 * Math.acos(Math.max(0, 1 - tolerance / radius));
      const count = Math.min(Math.max(1, Math.ceil(Math.abs(sweep.sweepRadians) / step)), 256);
      for (let i = 0; i <= count; i++) {
        const angle = sweep.fractionToRadians(i / count);
        const [c, s] = [Math.cos(angle), Math.sin(angle)];
        add(
          center.x + c * vectorX.x + s * vectorY.x,
          center.y + c * vectorX.y + s * vectorY.y,
          center.z + c * vectorX.z + s * vectorY.z,
        );
      }
    }
    // A path that added no points gets no end mark either.
    if (lines.length > first) lines.push(endOfPolyline);
  }
  return { points: keptArrays.copyFloats(points), lines: keptArrays.copyIndices(lines), isPoints: false };
}
