import type { TextAnnotationFrameShape } from "#common/text/TextStyleSettings.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

export interface ComputeFrameArgs {
  /** "none" has no frame. */
  readonly frame: TextAnnotationFrameShape;
  /** Around the text with its margins. */
  readonly range: Range2d;
  /** From the coordinates of the text to those of the result. */
  readonly transform: Transform;
}

/** The curve around a text. All shapes but "line" enclose its range. A square extends the range that is given. */
export function computeFrame({ frame, range, transform }: ComputeFrameArgs): Loop | Path {
  const curves = createCurves(frame, range);
  const path = frame === "line" ? Path.create(...curves) : Loop.create(...curves);
  path.tryTransformInPlace(transform);
  return path;
}

export interface ComputeIntervalPointsArgs extends ComputeFrameArgs {
  /** The step on straight sides, as a fraction of their length. */
  readonly lineIntervalFactor?: number;
  readonly arcIntervalFactor?: number;
}

/** Points along a frame at which leaders end and to which tools snap. Those between two sides come twice. */
export function computeIntervalPoints(args: ComputeIntervalPointsArgs): Point3d[] {
  const { lineIntervalFactor = 0.5, arcIntervalFactor = 0.25 } = args;
  const points: Point3d[] = [];
  for (const curve of listSides(computeFrame(args))) {
    const step = curve instanceof Arc3d ? arcIntervalFactor : lineIntervalFactor;
    for (let fraction = 0; fraction <= 1 && step > 0; fraction += step) points.push(curve.fractionToPoint(fraction));
  }
  return points;
}

/** The single sides of a frame. */
export function listSides(frame: Loop | Path): CurvePrimitive[] {
  return frame.children.flatMap((curve) => {
    if (!(curve instanceof LineString3d)) return [curve];
    const count = curve.numPoints() - 1;
    return Array.from({ length: count }, (_, i) => curve.getIndexedSegment(i)).filter((side) => side !== undefined);
  });
}

function createCurves(shape: TextAnnotationFrameShape, range: Range2d): CurvePrimitive[] {
  const { low, high } = range;
  const [width, height] = [range.xLength(), range.yLength()];
  const [x, y] = [(low.x + high.x) / 2, (low.y + high.y) / 2];
  const reach = Math.hypot(width, height) / 2;
  switch (shape) {
    case "line":
      return [LineSegment3d.createXYZXYZ(low.x, low.y, 0, high.x, low.y, 0)];
    case "circle":
      return [Arc3d.createXY(Point3d.create(x, y), reach)];
    case "equilateralTriangle": {
      const longer = Math.max(width, height);
      const shorter = Math.min(width, height);
      // A tall, narrow text would reach beyond the lower side.
      return [createPolygon(x, y, Math.max((longer * Math.sqrt(3) + shorter) / 2, height), 3, 90)];
    }
    case "diamond":
      return [createPolygon(x, y, (width + height) / 2, 4, 90, -1)];
    case "square": {
      const half = Math.max(width, height) / 2;
      range.extendXY(x - half, y - half);
      range.extendXY(x + half, y + half);
      return [createRectangle(range)];
    }
    case "pentagon":
      return [createPolygon(x, y, reach / Math.cos(Math.PI / 5), 5, 90)];
    case "hexagon":
      return [createPolygon(x, y, reach / Math.cos(Math.PI / 6), 6, 0)];
    case "octagon":
      return [createPolygon(x, y, reach / Math.cos(Math.PI / 8), 8, 22.5)];
    case "capsule":
      return createRounded(low.x, low.y, high.x, high.y, height / 2, height / 2);
    case "roundedRectangle": {
      const radius = Math.min(width, height) / 4;
      // So that the corners of the text lie on the round ones.
      const margin = radius * (1 - Math.SQRT1_2);
      return createRounded(low.x - margin, low.y - margin, high.x + margin, high.y + margin, radius, 0);
    }
    default:
      return [createRectangle(range)];
  }
}

function createRectangle({ low, high }: Range2d): LineString3d {
  return LineString3d.createRectangleXY(Point3d.create(low.x, low.y), high.x - low.x, high.y - low.y);
}

/** A regular polygon, counterclockwise unless `direction` is -1. @param start the direction of the first corner in degrees */
function createPolygon(
  x: number,
  y: number,
  radius: number,
  sides: number,
  start: number,
  direction = 1,
): LineString3d {
  const points = Array.from({ length: sides }, (_, i) => {
    const angle = (start * Math.PI) / 180 + (direction * 2 * Math.PI * i) / sides;
    return Point3d.create(x + radius * Math.cos(angle), y + radius * Math.sin(angle));
  });
  return LineString3d.createPoints([...points, points[0]]);
}

/** A rectangle with round corners. @param bulge how far it reaches beyond `low` and `high` to the left and right */
function createRounded(
  lowX: number,
  lowY: number,
  highX: number,
  highY: number,
  radius: number,
  bulge: number,
): CurvePrimitive[] {
  const [left, right] = [lowX - bulge + radius, highX + bulge - radius];
  const [bottom, top] = [lowY + radius, highY - radius];
  const arc = (x: number, y: number, quarter: number) => {
    const corner = Arc3d.createXY(Point3d.create(x, y), radius);
    corner.sweep.setStartEndRadians((quarter * Math.PI) / 2, ((quarter + 1) * Math.PI) / 2);
    return corner;
  };
  const sides: [number, number, number, number, Arc3d][] = [
    [left, lowY, right, lowY, arc(right, bottom, -1)],
    [right + radius, bottom, right + radius, top, arc(right, top, 0)],
    [right, highY, left, highY, arc(left, top, 1)],
    [left - radius, top, left - radius, bottom, arc(left, bottom, 2)],
  ];
  return sides.flatMap(([x0, y0, x1, y1, corner]) => {
    const isPoint = Math.hypot(x1 - x0, y1 - y0) < 1e-9;
    return [...(isPoint ? [] : [LineSegment3d.createXYZXYZ(x0, y0, 0, x1, y1, 0)]), corner];
  });
}
