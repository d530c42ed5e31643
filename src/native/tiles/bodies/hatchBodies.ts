/*
 * Adds the pattern of an area next to the area itself. The area is taken into the coordinates of
 * the pattern, where lines or symbol places are found in two dimensions, and the results are taken
 * back to the stream at the height of the area. Symbols become part references at once, while
 * lines are made for the tolerance asked for. A tint in the shape of the area stands in where the
 * lines would be too close together.
 */
import { AreaPatternParams, type AreaPatternProps } from "#common/symbology/AreaPattern.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import {
  findHatchLines,
  findPatternRotation,
  findSymbolPlaces,
  getLineFamilies,
  getSymbolMatrix,
  type LineFamily,
  minSpacingPixels,
} from "#native/geometry/hatchLines.ts";
import {
  identityMatrix,
  type LineShape,
  type Matrix3x4,
  multiplyMatrices,
  type Shape,
  toMatrix3x4,
} from "#native/tiles/shapes/Shape.ts";
import type { Body, Look, PartReference } from "./Body.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/** How opaque that is. */
const tintOpacity = 0.4;

/** Adds a body of a geometry stream, with the pattern that fills it if it is an area. */
export function addBody(body: Body, props: AreaPatternProps | undefined, bodies: Body[], parts: PartReference[]): void {
  // Only bodies with an outline are areas that can be filled; others are added as they are, even
  // under a pattern.
  if (!props || !body.getOutline) {
    bodies.push(body);
    return;
  }
  // An empty outline, rather than none, hides the boundary while the body still counts as an area.
  const noOutline = () => ({ points: new Float64Array(0), lines: new Uint32Array(0), isPoints: false });
  bodies.push(props.invisibleBoundary ? { ...body, getOutline: noOutline } : body);
  const params = AreaPatternParams.fromJSON(props);
  // A rotation given by the pattern wins over the one derived from the plane of the body.
  const rotation = params.rotation?.toMatrix3d() ?? findRotation(body.matrix);
  const toStream = Transform.createOriginAndMatrix(params.origin ?? Point3d.create(), rotation);
  const look: Look = {
    ...body.look,
    geometryClass: GeometryClass.Pattern,
    color: params.color?.tbgr ?? body.look.color,
    weight: params.weight ?? body.look.weight,
    // Patterns have dashes of their own, whatever the style of the element's lines or of its sub-category.
    style: Id64.invalid,
    fill: undefined,
  };
  // A symbol takes precedence: such a pattern gets neither lines nor a tint.
  if (params.symbolId) {
    parts.push(...placeSymbols(body, params.symbolId, params, toStream, look));
    return;
  }
  const families = getLineFamilies(params);
  if (families.length === 0) return;
  const getShape = keepByTolerance((tolerance) => {
    const area = getArea(body, toStream, tolerance);
    // The smallest distance allowed between lines grows with the tolerance, so a coarse view asks
    // for fewer of them. The points come back in stream coordinates, which is why the body below
    // has the identity as its matrix.
    return area && createHatchLines(area, families, toMatrix3x4(toStream), minSpacingPixels * tolerance);
  });
  bodies.push({ look, breadth: body.breadth, matrix: identityMatrix, isCurved: true, isOptional: true, getShape });
  // The second part of a step is the distance between neighbouring lines, whose sign doesn't
  // matter here.
  const closest = Math.min(...families.map(({ step }) => Math.abs(step[1])));
  // Opacity is multiplied, not transparency: an opaque look gets a transparency of 1 - 1 * 0.4 =
  // 0.6, and one of 0.5 gets 0.8.
  bodies.push({
    look: { ...look, transparency: 1 - (1 - look.transparency) * tintOpacity },
    breadth: 0,
    matrix: body.matrix,
    isCurved: true,
    isUnlit: true,
    isOptional: true,
    // Uses the same limit as the lines. The shape is that of the area itself, so it needs the
    // matrix of the area.
    getShape: (tolerance) => (closest < minSpacingPixels * tolerance ? body.getShape(tolerance) : undefined),
  });
}

/** Patterns and gradients that don't say how they lie are level, or upright on what isn't. */
export function findRotation(m: Matrix3x4): Matrix3d {
  // Rows have four numbers, so these three are the third column: the direction of the z axis,
  // which is the normal of a flat area.
  return findPatternRotation(Vector3d.create(m[2], m[6], m[10]));
}

/** An area as its pattern sees it. */
interface PatternArea {
  /** The corners of its triangles, x and y for each. */
  readonly corners: Float64Array;
  /** How far it lies above the plane of the pattern. */
  readonly height: number;
}

function getArea(region: Body, toStream: Transform, tolerance: number): PatternArea | undefined {
  const shape = region.getShape(tolerance);
  const toPattern = toStream.inverse();
  if (!shape || !toPattern || "lines" in shape) return undefined;
  const { points, triangles }: Shape = shape;
  // One matrix from the coordinates of the region straight to those of the pattern, so each corner
  // is transformed only once.
  const m = multiplyMatrices(toMatrix3x4(toPattern), region.matrix);
  const corners = new Float64Array(2 * triangles.length);
  for (let i = 0, at = 0; i < triangles.length; i++) {
    const [x, y, z] = points.subarray(3 * triangles[i], 3 * triangles[i] + 3);
    corners[at++] = m[0] * x + m[1] * y + m[2] * z + m[3];
    corners[at++] = m[4] * x + m[5] * y + m[6] * z + m[7];
  }
  const [x, y, z] = points;
  // The first point stands for the whole area, which fits when the area is parallel to the plane
  // of the pattern.
  return { corners, height: m[8] * x + m[9] * y + m[10] * z + m[11] };
}

function createHatchLines(
  { corners, height }: PatternArea,
  families: readonly LineFamily[],
  m: Matrix3x4,
  minSpacing: number,
): LineShape | undefined {
  const ends = findHatchLines(corners, families, minSpacing);
  if (ends.length === 0) return undefined;
  // Each line has four numbers in `ends`, x and y of both ends. They become six coordinates and
  // three indices, hence the factors 1.5 and 0.75: 400 numbers give 600 and 300.
  const points = new Float64Array(1.5 * ends.length);
  const lines = new Uint32Array(0.75 * ends.length);
  for (let i = 0, at = 0; i < ends.length; i += 2) {
    for (let row = 0; row < 12; row += 4)
      points[at++] = m[row] * ends[i] + m[row + 1] * ends[i + 1] + m[row + 2] * height + m[row + 3];
  }
  for (let i = 0, point = 0; i < lines.length; i += 3) lines.set([point++, point++, endOfPolyline], i);
  return { points, lines, isPoints: false };
}

function placeSymbols(
  region: Body,
  part: string,
  params: AreaPatternParams,
  toStream: Transform,
  look: Look,
): PartReference[] {
  // Symbols are placed once, not for each tolerance, so a fixed one is used for the edge of the
  // area.
  const area = getArea(region, toStream, 0.01);
  const places = area ? findSymbolPlaces(area.corners, params) : [];
  const matrix = getSymbolMatrix(params);
  const symbols: PartReference[] = [];
  for (let i = 0; i < places.length; i += 2) {
    const place = Transform.createOriginAndMatrix(Point3d.create(places[i], places[i + 1], area?.height), matrix);
    // The symbol is first scaled and put in its place within the pattern, then taken to the
    // stream; the other order would misplace it wherever the pattern is turned or moved.
    symbols.push({ part, look, matrix: toMatrix3x4(toStream.multiplyTransformTransform(place)), isSymbol: true });
  }
  return symbols;
}
