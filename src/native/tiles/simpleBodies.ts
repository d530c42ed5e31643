import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import type { Body, Look } from "./Body.ts";
import { countSides, getBoxShape, getCylinderShape, ShapeParts } from "./prismShapes.ts";
import type { Matrix3x4, Shape } from "./Shape.ts";

/** @param matrix takes the cube from 0 to 1 to the box */
export function createBoxBody(matrix: Matrix3x4, isCapped: boolean, look: Look): Body {
  const [x, y, z] = [0, 1, 2].map((column) => Math.hypot(matrix[column], matrix[column + 4], matrix[column + 8]));
  const shape = getBoxShape(isCapped);
  return {
    look,
    matrix,
    radius: Math.hypot(x, y, z) / 2,
    isCurved: false,
    getShape: (tolerance) =>
      Math.min(x, y, z) >= tolerance || !isCapped
        ? shape
        : thinShapes[(x < tolerance ? 1 : 0) + (y < tolerance ? 2 : 0) + (z < tolerance ? 4 : 0)],
  };
}

/** @param matrix takes the cylinder around z from 0 to 1, with radius 1, to its place */
export function createCylinderBody(matrix: Matrix3x4, radius: number, isCapped: boolean, look: Look): Body {
  const length = Math.hypot(matrix[2], matrix[6], matrix[10]);
  return {
    look,
    matrix,
    radius: Math.hypot(length / 2, radius),
    isCurved: true,
    getShape: (tolerance) => {
      // Thinner than the tolerance: two strips through the axis look the same.
      if (2 * radius < tolerance) return thinCylinder;
      return getCylinderShape(countSides(radius, tolerance), isCapped && length >= tolerance / 2);
    },
  };
}

/**
 * What stands for the cube from 0 to 1 where it is thinner than a pixel, by the axes on which it is: 1 for x, 2 for y
 * and 4 for z. One sheet through the middle if it is thin on one axis, two that cross if it is thin on two.
 */
const thinShapes: readonly Shape[] = [
  getBoxShape(true),
  createSheets(["x"], 0, 1),
  createSheets(["y"], 0, 1),
  createSheets(["x", "y"], 0, 1),
  createSheets(["z"], 0, 1),
  createSheets(["x", "z"], 0, 1),
  createSheets(["y", "z"], 0, 1),
  getBoxShape(true),
];
const thinCylinder = createSheets(["x", "y"], -1, 1);

/** Sheets with a front and a back, each through the middle of an axis. `low` and `high` are where x and y begin and end. */
function createSheets(axes: readonly ("x" | "y" | "z")[], low: number, high: number): Shape {
  const { Visible, Hidden } = VxtlEdgeVisibility;
  const parts = new ShapeParts();
  const middle = (low + high) / 2;
  for (const axis of axes) {
    const normal = parts.addNormal(axis === "x" ? 1 : 0, axis === "y" ? 1 : 0, axis === "z" ? 1 : 0);
    const corners = [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ].map(([u, v]) => {
      const across = low + u * (high - low);
      if (axis === "x") return parts.addVertex(middle, across, v, normal);
      if (axis === "y") return parts.addVertex(low + v * (high - low), middle, u, normal);
      return parts.addVertex(across, low + v * (high - low), 0.5, normal);
    });
    parts.addTriangle(corners[0], corners[1], corners[2], Visible, Visible, Hidden);
    parts.addTriangle(corners[0], corners[2], corners[3], Hidden, Visible, Visible);
  }
  return parts.toShape();
}
