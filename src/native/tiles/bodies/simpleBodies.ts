import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { countSides } from "#native/tiles/shapes/countSides.ts";
import {
  createFromOutlines,
  createOutline,
  type FlatLoop,
  isArc,
  measureOutline,
} from "#native/tiles/shapes/outlines.ts";
import {
  createPrismShape,
  createSheetShape,
  getBoxShape,
  getCylinderShape,
  type Outline,
  ShapeParts,
} from "#native/tiles/shapes/prismShapes.ts";
import type { Matrix3x4, Shape } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";

/** What is thinner than this many times the tolerance is shown without its thickness. */
const thinPixels = 2;
/** Thin bars that are hardly broader than half a pixel are twisted strips, see `createTwist`: in parts of what counts as thin. */
const hairShare = 0.6 / thinPixels;
/** Together with two that lead upwards, such normals have as much light from above as a round bar, on average. */
const [sideX, sideY] = [0.935, 0.355];
/** The ends of long bodies are left out when they are smaller. */
const capPixels = 5;

/** @param matrix takes the cube from 0 to 1 to the box */
export function createBoxBody(matrix: Matrix3x4, isCapped: boolean, look: Look): Body {
  const [x, y, z] = [0, 1, 2].map((column) => Math.hypot(matrix[column], matrix[column + 4], matrix[column + 8]));
  return {
    look,
    matrix,
    breadth: breadthOf(x, y, z),
    isCurved: false,
    ...(isCapped && { exactTolerance: Math.min(Math.min(x, y, z) / thinPixels, Math.max(x, y) / capPixels) }),
    getShape: (tolerance) => {
      if (!isCapped) return getBoxShape(false);
      const thin = thinPixels * tolerance;
      if (Math.min(x, y, z) < thin) {
        const shapes = breadthOf(x, y, z) < hairShare * thin ? hairShapes : thinShapes;
        return shapes[(x < thin ? 1 : 0) + (y < thin ? 2 : 0) + (z < thin ? 4 : 0)];
      }
      return getBoxShape(Math.max(x, y) >= capPixels * tolerance || z < capPixels * tolerance, true);
    },
  };
}

/** @param matrix takes the cylinder around z from 0 to 1, with radius 1, to its place */
export function createCylinderBody(matrix: Matrix3x4, radius: number, isCapped: boolean, look: Look): Body {
  const length = Math.hypot(matrix[2], matrix[6], matrix[10]);
  return {
    look,
    matrix,
    breadth: 2 * radius,
    isCurved: true,
    getShape: (tolerance) => {
      const thin = thinPixels * tolerance;
      if (2 * radius < thin) return getThinCylinder(2 * radius, thin);
      const hasCaps = 2 * radius >= capPixels * tolerance || length < capPixels * tolerance;
      return getCylinderShape(countSides(radius, tolerance), isCapped && hasCaps, isCapped);
    },
  };
}

/**
 * An area that is swept along a vector.
 * @param loops the largest one first, in the plane z = 0
 * @param matrix from there to the stream; its third column is the vector
 */
export function createSweepBody(loops: readonly FlatLoop[], matrix: Matrix3x4, isCapped: boolean, look: Look): Body {
  const length = Math.hypot(matrix[2], matrix[6], matrix[10]);
  const ranges = loops.map((loop) => measureOutline(createOutline(loop, 0.01).xy));
  const [lowX, lowY, highX, highY] = measureOutline(ranges.flat());
  const [width, height] = [highX - lowX, highY - lowY];
  const isCurved = loops.some((loop) => loop.some(isArc));
  const holeSizes = ranges.map((range, i) =>
    i > 0 && doOverlap(range, ranges[0]) ? Math.max(range[2] - range[0], range[3] - range[1]) : Infinity,
  );
  return {
    look,
    matrix,
    breadth: breadthOf(width, height, length),
    isCurved,
    exactTolerance: Math.min(length / thinPixels, Math.max(width, height) / capPixels, ...holeSizes) / toleranceStep,
    getShape: keepByTolerance((tolerance) => {
      const thin = thinPixels * tolerance;
      if (Math.max(width, height) < hairShare * thin) return createTwist([lowX, lowY, highX, highY]);
      if (Math.max(width, height) < thin) return createRidge([lowX, lowY, highX, highY]);
      // Holes that are smaller than a pixel aren't seen.
      const seen = loops.filter((_, i) => holeSizes[i] >= tolerance);
      const hasCaps = Math.max(width, height) >= capPixels * tolerance || length < capPixels * tolerance;
      const create = (outlines: readonly Outline[]) =>
        length < thin && isCapped
          ? createSheetShape(outlines, 0.5)
          : createPrismShape(outlines, isCapped && hasCaps, isCapped);
      return createFromOutlines(seen, tolerance, create);
    }),
  };
}

function doOverlap(a: readonly number[], b: readonly number[]): boolean {
  return a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
}

export function breadthOf(x: number, y: number, z: number): number {
  return x + y + z - Math.min(x, y, z) - Math.max(x, y, z);
}

/** How many times larger the tolerance of a kept shape may be than the one that was asked for. */
const toleranceStep = 2 ** 0.25;

/** Tolerances that differ little give the same shape: they are taken to the nearest of two steps in a power of two. */
export function keepByTolerance<T>(create: (tolerance: number) => T): (tolerance: number) => T {
  let last: { readonly level: number; readonly shape: T } | undefined;
  // Most are needed at one level only.
  let shapes: Map<number, T> | undefined;
  return (tolerance) => {
    const level = 2 ** (Math.round(2 * Math.log2(tolerance)) / 2);
    if (last?.level === level) return last.shape;
    if (last) {
      shapes ??= new Map();
      shapes.set(last.level, last.shape);
    }
    const shape = shapes?.get(level) ?? create(level);
    last = { level, shape };
    return shape;
  };
}

/**
 * What represents the cube from 0 to 1 where it is thinner than a pixel, by the axes on which it is: 1 for x, 2 for y and 4
 * for z. One sheet through the middle if it is thin on one axis, a ridge if it is thin on two.
 */
const thinShapes: readonly Shape[] = [
  getBoxShape(true),
  createSheet("x"),
  createSheet("y"),
  createRidge([0, 0, 1, 1]),
  createSheet("z"),
  createRidge([0, 0, 1, 1], "y"),
  createRidge([0, 0, 1, 1], "x"),
  getBoxShape(true),
];
/** `thinShapes` for boxes whose second longest side is thinner than `hairShare` says. */
const hairShapes = thinShapes
  .with(3, createTwist([0, 0, 1, 1]))
  .with(5, createTwist([0, 0, 1, 1], "y"))
  .with(6, createTwist([0, 0, 1, 1], "x"));
const thinCylinder = createRidge([-1, -1, 1, 1]);
const hairCylinder = createTwist([-1, -1, 1, 1]);

/**
 * What represents the cylinder around z from 0 to 1, with radius 1, where it is thin.
 * @param breadth how broad it looks, in metres
 * @param thickness how broad thin ones are at most, in metres
 */
export function getThinCylinder(breadth: number, thickness: number): Shape {
  return breadth < hairShare * thickness ? hairCylinder : thinCylinder;
}

/** A square through the middle of the cube from 0 to 1, across an axis. */
function createSheet(axis: "x" | "y" | "z"): Shape {
  const { Visible, Hidden } = VxtlEdgeVisibility;
  const parts = new ShapeParts();
  const normal = parts.addNormal(...turn(0, 0, 1, axis));
  const corners = [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ].map(([u, v]) => parts.addVertex(...turn(u, v, 0.5, axis), normal));
  parts.addTriangle(corners[0], corners[1], corners[2], Visible, Visible, Hidden);
  parts.addTriangle(corners[0], corners[2], corners[3], Hidden, Visible, Visible);
  return parts.toShape();
}

/**
 * Two strips along an axis from 0 to 1 that meet like the sides of a roof: from wherever one looks, one of them is seen.
 * Its normals are those of a round bar, as far as its broad side shows them.
 * @param range low x and y, high x and y of the bar's section, for the z axis
 */
function createRidge([lowX, lowY, highX, highY]: readonly number[], axis: "x" | "y" | "z" = "z"): Shape {
  const { Visible, VisibleDuplicate, Hidden } = VxtlEdgeVisibility;
  const parts = new ShapeParts();
  const section = [
    [0, 0.1],
    [0.5, 0.9],
    [1, 0.1],
  ];
  const slant = Math.SQRT1_2;
  const normals = section.map(([x]) =>
    parts.addNormal(...turn(x === 0.5 ? 0 : (2 * x - 1) * slant, x === 0.5 ? 1 : slant, 0, axis)),
  );
  for (const z of [0, 1])
    for (const [i, [x, y]] of section.entries())
      parts.addVertex(...turn(lowX + x * (highX - lowX), lowY + y * (highY - lowY), z, axis), normals[i]);
  // From as far as it is seen, one line is as broad as the bar.
  parts.addTriangle(0, 3, 4, Hidden, Hidden, Hidden);
  parts.addTriangle(0, 4, 1, Hidden, Visible, Hidden);
  parts.addTriangle(1, 4, 5, VisibleDuplicate, Hidden, Hidden);
  parts.addTriangle(1, 5, 2, Hidden, Hidden, Hidden);
  return { ...parts.toShape(), isBar: true };
}

/**
 * One strip along an axis from 0 to 1 that twists by a right angle. It takes half as many triangles as `createRidge`, and
 * covers as much, but is as broad as the bar only on average along it. It is seen from exactly above, too.
 */
function createTwist([lowX, lowY, highX, highY]: readonly number[], axis: "x" | "y" | "z" = "z"): Shape {
  const { Visible, VisibleDuplicate, Hidden } = VxtlEdgeVisibility;
  const parts = new ShapeParts();
  // Seen from the side, its two triangles hide a part of each other: so it is higher than the bar.
  const corners = [
    [0, -0.1, 0, 0, 1],
    [1, 1.1, 0, -sideX, sideY],
    [1, -0.1, 1, 0, 1],
    [0, 1.1, 1, sideX, sideY],
  ];
  for (const [x, y, z, normalX, normalY] of corners)
    parts.addVertex(
      ...turn(lowX + x * (highX - lowX), lowY + y * (highY - lowY), z, axis),
      parts.addNormal(...turn(normalX, normalY, 0, axis)),
    );
  parts.addTriangle(0, 2, 1, Visible, Hidden, Hidden);
  parts.addTriangle(3, 2, 0, Hidden, VisibleDuplicate, Hidden);
  return { ...parts.toShape(), isBar: true };
}

/** Takes a point whose z leads along an axis there. */
function turn(x: number, y: number, z: number, axis: "x" | "y" | "z"): [x: number, y: number, z: number] {
  return axis === "z" ? [x, y, z] : axis === "x" ? [z, x, y] : [y, z, x];
}
