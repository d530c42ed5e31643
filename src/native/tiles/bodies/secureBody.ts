import { changeShape } from "#native/tiles/shapes/changeShape.ts";
import { type LineShape, multiplyMatrices, type Shape, toMatrix3x4, toTransform } from "#native/tiles/shapes/Shape.ts";
import type { Body } from "./Body.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/**
 * A body that takes the general road where the quick way to its shape throws or leads to nothing.
 * @param readGeneral reads the same geometry through the geometry library
 */
export function secureBody(body: Body, readGeneral: () => Body | undefined): Body {
  // Meshes have their facets already.
  if (body.surface) return body;
  const getGeneralShape = keepByTolerance((tolerance) => {
    const general = readGeneral();
    const shape = general?.getShape(tolerance);
    return shape && general && moveShape(shape, general, body);
  });
  return {
    ...body,
    getShape(tolerance) {
      try {
        const shape = body.getShape(tolerance);
        if (!isEmptyShape(shape)) return shape;
      } catch {
        // So does the general road, if it fails as well.
      }
      return getGeneralShape(tolerance);
    },
  };
}

/** Whether nothing is to be seen. */
export function isEmptyShape(shape: Shape | LineShape | undefined): boolean {
  return !shape || ("lines" in shape ? shape.lines : shape.triangles).length === 0;
}

/** Takes a shape from the coordinates of one body to those of another. */
function moveShape(shape: Shape | LineShape, from: Body, to: Body): Shape | LineShape | undefined {
  if (from.matrix === to.matrix) return shape;
  const inverse = toTransform(to.matrix).inverse();
  if (!inverse || "lines" in shape) return undefined;
  return changeShape(shape, multiplyMatrices(toMatrix3x4(inverse), from.matrix), (polyface) => polyface);
}

/**
 * What is seen of a body: its shape, or the outline of an area that has collapsed. Throws when there is nothing, unless that
 * depends on the tolerance.
 */
export function drawBody(body: Body, tolerance: number): Shape | LineShape | undefined {
  const shape = body.getShape(tolerance);
  if (body.isOptional) return shape;
  if (!isEmptyShape(shape)) return showAsPoint(shape);
  const outline = body.getOutline?.(tolerance);
  if (isEmptyShape(outline)) throw new Error("There is nothing to draw");
  return showAsPoint(outline);
}

/** Returns a point for lines without any length, with which many drawings mark places. Other shapes come back as they are. */
function showAsPoint(shape: Shape | LineShape | undefined): Shape | LineShape | undefined {
  if (!shape || !("lines" in shape) || shape.isPoints) return shape;
  const { points } = shape;
  for (let i = 3; i < points.length; i++) if (points[i] !== points[i - 3]) return shape;
  return { points: points.slice(0, 3), lines: Uint32Array.of(0), isPoints: true };
}

/** Like `drawBody`, but `undefined` for what can't be drawn. */
export function tryToDraw(body: Body, tolerance: number): Shape | LineShape | undefined {
  try {
    return drawBody(body, tolerance);
  } catch {
    return undefined;
  }
}
