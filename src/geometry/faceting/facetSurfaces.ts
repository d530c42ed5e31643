/*
 * Facets surfaces that can be evaluated at fractions u and v, and boxes, which have a lattice of
 * their own. Stroke counts come first, from the options and the size of the shape; then a grid is
 * written row by row, with u running within a row and v from row to row. The rows are returned so
 * that caps can reuse the point indexes at the ends and stay joined to the sides. A flip flag goes
 * along with this and reverses facets and computed normals together where the parametrization
 * faces inwards. Sides and caps are separated by ending the face after each.
 */
import { type BSpline2dNd, UVSelect } from "#geometry/bspline/BSpline2dNd.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { BSplineCurve3dH } from "#geometry/bspline/BSplineCurve3dH.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import type { Box } from "#geometry/solids/Box.ts";
import type { Cone } from "#geometry/solids/Cone.ts";
import type { Sphere } from "#geometry/solids/Sphere.ts";
import type { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import type { IsoParametricSurface, UVSurface } from "#geometry/solids/UVSurface.ts";
import type { FacetRow, FacetWriter } from "./FacetWriter.ts";
import { measureTwist } from "./measureTwist.ts";

/**
 * Adds a grid of facets over a surface, and returns its rows along u. Edges of the surface that coincide are joined.
 * @param uMap the parameters at the start and the end of u
 * @param flip the outside is opposite to the cross product of the derivatives along u and v
 */
export function addGrid(
  writer: FacetWriter,
  surface: UVSurface,
  numU: number,
  numV: number,
  uMap: Segment1d,
  vMap: Segment1d,
  flip: boolean = false,
): FacetRow[] {
  return addGridAtFractions(writer, surface, evenFractions(numU), evenFractions(numV), uMap, vMap, flip);
}

/**
 * Returns one more fraction than there are strokes: 4 gives 0, 0.25, 0.5, 0.75 and 1. There is at
 * least one stroke, and the last value is exactly 1, because it is count / count.
 */
function evenFractions(strokeCount: number): number[] {
  const count = Math.max(1, Math.round(strokeCount));
  const fractions: number[] = [];
  for (let i = 0; i <= count; i++) fractions.push(i / count);
  return fractions;
}

/** Like `addGrid`, with lines at any fractions, which begin with 0 and end with 1. */
function addGridAtFractions(
  writer: FacetWriter,
  surface: UVSurface,
  fractionsU: readonly number[],
  fractionsV: readonly number[],
  uMap: Segment1d,
  vMap: Segment1d,
  flip: boolean,
): FacetRow[] {
  const countU = fractionsU.length - 1;
  const countV = fractionsV.length - 1;
  const rows: FacetRow[] = [];
  const { needNormals, needParams } = writer;
  // Counts one point less per row than the grid has lines, as on a surface that closes along u.
  writer.reservePoints(countU * (countV + 1));
  const plane = Plane3dByOriginAndVectors.createXYPlane();
  const normal = new Vector3d();
  for (let j = 0; j <= countV; j++) {
    const v = fractionsV[j];
    const points: number[] = [];
    const vectors: number[] = [];
    const params: number[] = [];
    for (let i = 0; i <= countU; i++) {
      const u = fractionsU[i];
      if (needNormals) {
        // Fills the origin of the plane too, which is read as the point below, so either branch
        // leaves the point there.
        surface.uvFractionToPointAndTangents(u, v, plane);
        evaluateNormal(surface, u, v, plane, normal);
        if (flip) normal.scaleInPlace(-1);
        vectors.push(normal.x, normal.y, normal.z);
      } else {
        surface.uvFractionToPoint(u, v, plane.origin);
      }
      // A surface that closes along v, like a full torus, ends on its first row, so the last row
      // is matched with that one.
      const opposite = j === countV && j > 0 ? rows[0].points[i] : undefined;
      // The last point of a row may close it and is compared with the first. The others are
      // compared with the point before, which coincides where a whole row shrinks to a pole.
      const prior = i === countU ? points[0] : points.at(-1);
      points.push(writer.findOrAddPoint(plane.origin, prior, opposite));
      // Params aren't joined as points are: at a seam, the same point has the param of the start
      // in one facet and that of the end in another.
      if (needParams) params.push(writer.addParam(uMap.fractionToPoint(u), vMap.fractionToPoint(v)));
    }
    const row: FacetRow = {
      points,
      normals: needNormals ? writer.addNormals(vectors) : undefined,
      params: needParams ? params : undefined,
    };
    if (j > 0) writer.addStrip(rows[j - 1], row, flip);
    rows.push(row);
  }
  return rows;
}

/** Where a surface comes to a point, as a cone does, the normal is that close by. */
function evaluateNormal(
  surface: UVSurface,
  u: number,
  v: number,
  { vectorU, vectorV }: Plane3dByOriginAndVectors,
  normal: Vector3d,
): void {
  vectorU.crossProduct(vectorV, normal);
  // At an apex or a pole the derivative along u vanishes, and the cross product has no usable
  // direction. The limit grows with the square of the derivative along v, so that the scale of the
  // surface cancels out.
  if (normal.magnitude() > Geometry.smallFraction * vectorV.magnitudeSquared()) return;
  // Steps towards the middle, to stay within the surface: 0 becomes 0.001 and 1 becomes 0.999. The
  // plane of the caller isn't passed on, since its origin must remain the point at v itself.
  const { vectorU: closeU, vectorV: closeV } = surface.uvFractionToPointAndTangents(u, v < 0.5 ? v + 1e-3 : v - 1e-3);
  closeU.crossProduct(closeV, normal);
}

/** The outside of the surface is where the cross product of its derivatives points. */
export function facetBSplineSurface(writer: FacetWriter, surface: BSpline2dNd): void {
  const [u, v] = [UVSelect.uDirection, UVSelect.vDirection].map((select) =>
    listSurfaceStrokes(writer, surface, select),
  );
  // Strokes along u and v follow the bending in those directions only. A surface with straight
  // edges can still be twisted between them, which this second count covers.
  const parts = countTwistedParts(writer, surface, u.fractions, v.fractions);
  const [uFractions, vFractions] = [u, v].map(({ fractions }) => divideSteps(fractions, parts));
  const uMap = Segment1d.create(0, u.length);
  addGridAtFractions(writer, surface, uFractions, vFractions, uMap, Segment1d.create(0, v.length), false);
  writer.endFace();
}

/** Finer ones would hardly be seen. */
const maxTwistedParts = 32;

/** Into how many parts the steps have to be divided, along u and v, so that flat facets follow the twist between them. */
function countTwistedParts(
  { options }: FacetWriter,
  surface: BSpline2dNd,
  uFractions: readonly number[],
  vFractions: readonly number[],
): number {
  // Without a chord tolerance there is nothing to measure the twist against, and the division
  // below would have no divisor.
  if (!options.chordTol) return 1;
  const rows = vFractions.map((v) => uFractions.map((u) => surface.fractionToPoint(u, v)));
  let twist = 0;
  for (let j = 1; j < rows.length; j++)
    for (let i = 1; i < uFractions.length; i++)
      twist = Math.max(twist, measureTwist(rows[j - 1][i - 1], rows[j - 1][i], rows[j][i - 1], rows[j][i]));
  // Dividing both directions into n parts makes the twist of a cell about n² times smaller, hence
  // the root. A twist of 8 with a tolerance of 1 gives the root of 4, so 2 parts.
  return Math.min(Math.max(1, Math.ceil(Math.sqrt(twist / (2 * options.chordTol)))), maxTwistedParts);
}

/**
 * Keeps the existing lines and puts evenly spaced ones between them: 0, 0.5, 1 in 2 parts becomes
 * 0, 0.25, 0.5, 0.75, 1. The input has to begin with 0, as that value is written without being
 * read.
 */
function divideSteps(fractions: readonly number[], parts: number): number[] {
  const divided = [0];
  for (let i = 1; i < fractions.length; i++)
    for (let k = 1; k <= parts; k++) divided.push(Geometry.interpolate(fractions[i - 1], k / parts, fractions[i]));
  return divided;
}

/** As many strokes in each span as the rows of poles along it need at most: the surface bends less than they do. */
function listSurfaceStrokes(
  writer: FacetWriter,
  surface: BSpline2dNd,
  select: UVSelect,
): { fractions: number[]; length: number } {
  const { coffs, poleDimension: dimension } = surface;
  const knots = surface.knots[select];
  const numPolesU = surface.numPolesUV(UVSelect.uDirection);
  // Poles are stored with u running fastest, so neighbours along u are 1 pole apart and neighbours
  // along v a whole row. For v with 4 poles along u, pole 3 of row 2 is number 2 * 1 + 3 * 4 = 14.
  const [along, across] = select === UVSelect.uDirection ? [1, numPolesU] : [numPolesU, 1];
  const other = select === UVSelect.uDirection ? UVSelect.vDirection : UVSelect.uDirection;
  const counts: number[] = [];
  let length = 0;
  for (let row = 0; row < surface.numPolesUV(other); row++) {
    const poles = new Float64Array(surface.numPolesUV(select) * dimension);
    for (let i = 0; i * dimension < poles.length; i++) {
      const start = (row * across + i * along) * dimension;
      poles.set(coffs.subarray(start, start + dimension), i * dimension);
    }
    // Poles with four coordinates carry weights and need the rational curve.
    const create = dimension === 4 ? BSplineCurve3dH.create : BSplineCurve3d.create;
    const curve = create(poles, knots.knots, knots.degree + 1);
    for (let span = 0; curve && span < curve.numSpan; span++) {
      const strokes = curve.getSaturatedBezierSpan3dOr3dH(span, false)?.computeStrokeCountForOptions(writer.options);
      // The row that needs the most strokes decides for the span, since a grid line crosses the
      // whole surface.
      counts[span] = Math.max(counts[span] ?? 0, strokes ?? 0);
    }
    length = Math.max(length, curve?.quickLength() ?? 0);
  }
  const fractions = [0];
  for (const [span, count] of counts.entries()) {
    // Spans are divided evenly within themselves, so lines fall on the knots between them. Counts
    // of 2 and 1 in two spans of equal length give 0, 0.25, 0.5 and 1. A span with a count of 0
    // adds no line.
    for (let i = 1; i <= count; i++) fractions.push(knots.spanFractionToFraction(span, i / count));
  }
  return { fractions, length };
}

function addSurfaceGrid(
  writer: FacetWriter,
  surface: IsoParametricSurface,
  numU: number,
  numV: number,
  flip: boolean,
): FacetRow[] {
  // Params run over distances instead of fractions, so they keep roughly the proportions of the
  // surface.
  const { x, y } = surface.maxIsoParametricDistance();
  const rows = addGrid(writer, surface, numU, numV, Segment1d.create(0, x), Segment1d.create(0, y), flip);
  writer.endFace();
  return rows;
}

/**
 * Closes the end of a surface by a flat face between the points of a row.
 * @param normal points outwards
 * @param flip the points go round clockwise as seen from outside
 */
function addCap(
  writer: FacetWriter,
  { points }: FacetRow,
  pointAt: (u: number) => Point3d,
  normal: Vector3d,
  flip: boolean,
): void {
  // The 0 is never used as an index: without normals, none are handed to the writer below.
  const index = writer.needNormals ? writer.addNormal(normal) : 0;
  const count = points.length - 1;
  let params: number[] | undefined;
  if (writer.needParams) {
    // Half a turn apart, the two points are the ends of a diameter, so their midpoint is the
    // center of the circle or ellipse.
    const center = pointAt(0).interpolate(0.5, pointAt(0.5));
    const x = center.unitVectorTo(pointAt(0)) ?? Vector3d.unitX();
    // Seen from outside, y lies a quarter turn counterclockwise from x, so params aren't mirrored.
    // With the normal along z and x towards (1, 0, 0), the point (0, 1, 0) gets the param (0, 1).
    const y = normal.crossProduct(x);
    params = points.map((_, i) => {
      const toPoint = center.vectorTo(pointAt(i / count));
      return writer.addParam(toPoint.dotProduct(x), toPoint.dotProduct(y));
    });
  }
  const normals = writer.needNormals ? points.map(() => index) : undefined;
  writer.addConvexPolygon({ points, normals, params }, flip);
  writer.endFace();
}

export function facetCone(writer: FacetWriter, cone: Cone): void {
  const { options } = writer;
  const scale = Math.max(cone.getVectorX().magnitude(), cone.getVectorY().magnitude());
  // The wider end decides for both, as the two ends have the same number of points. Fewer than 3
  // would enclose no area.
  const count = Math.max(3, options.applyTolerancesToArc(scale * Math.abs(largestRadius(cone))));
  let slant = Number.POSITIVE_INFINITY;
  if (options.hasMaxEdgeLength) {
    for (let i = 0; i < count; i++) {
      slant = Math.min(slant, cone.uvFractionToPoint(i / count, 0).distance(cone.uvFractionToPoint(i / count, 1)));
    }
  }
  // The sides are straight along v, so one row is enough unless edges are limited in length; the
  // slant is then still infinite.
  const axialCount = Number.isFinite(slant) ? options.applyMaxEdgeLength(1, slant) : 1;
  const flip = cone.isLeftHanded;
  const rows = addSurfaceGrid(writer, cone, count, axialCount, flip);
  if (!cone.capped) return;
  // Turned so that it points from the start of v to its end also when the axes are left-handed. It
  // is then the outward normal of the second cap, and its opposite that of the first.
  const up = cone.getVectorX().unitCrossProductWithDefault(cone.getVectorY(), 0, 0, 1);
  if (flip) up.scaleInPlace(-1);
  // An end without a radius is an apex: its row has come down to a point, and there is nothing to
  // close.
  if (!Geometry.isSmallMetricDistance(scale * cone.getRadiusA())) {
    addCap(writer, rows[0], (u) => cone.uvFractionToPoint(u, 0), up.negate(), !flip);
  }
  if (!Geometry.isSmallMetricDistance(scale * cone.getRadiusB())) {
    addCap(writer, rows[axialCount], (u) => cone.uvFractionToPoint(u, 1), up, flip);
  }
}

function largestRadius(cone: Cone): number {
  return Math.max(Math.abs(cone.getRadiusA()), Math.abs(cone.getRadiusB()));
}

/** @param strokeCount how many facets go once round; by default the options decide */
export function facetSphere(writer: FacetWriter, sphere: Sphere, strokeCount?: number): void {
  const wanted = Math.max(4, Math.round(strokeCount ?? writer.options.applyTolerancesToArc(sphere.maxAxisRadius())));
  // Rounds odd counts up: 5 becomes 6.
  const countU = wanted + (wanted % 2);
  // Keeps facets about as high as they are wide, with at most half as many rows as there are
  // facets round. With 8 round, a fraction of 0.25 gives 2 rows, and larger fractions stop at 4.
  const countV = Geometry.clamp(Math.round(Math.abs(countU * sphere.latitudeSweepFraction)), 1, Math.ceil(countU / 2));
  // Latitudes may also go from north to south.
  const flip = sphere.isLeftHanded !== sphere.latitudeSweepFraction < 0;
  const rows = addSurfaceGrid(writer, sphere, countU, countV, flip);
  if (!sphere.capped) return;
  // After the flip this points the way the latitudes run, whether north or south, so the first row
  // is closed against it and the last row along it.
  const up = sphere.cloneVectorX().unitCrossProductWithDefault(sphere.cloneVectorY(), 0, 0, 1);
  if (flip) up.scaleInPlace(-1);
  addCap(writer, rows[0], (u) => sphere.uvFractionToPoint(u, 0), up.negate(), !flip);
  addCap(writer, rows[countV], (u) => sphere.uvFractionToPoint(u, 1), up, flip);
}

export function facetTorusPipe(writer: FacetWriter, torus: TorusPipe): void {
  const { options } = writer;
  const minorRadius = Math.abs(torus.getMinorRadius());
  const scale = Math.max(torus.cloneVectorX().magnitude(), torus.cloneVectorY().magnitude());
  const sweep = torus.getSweepAngle();
  const countU = Math.max(3, options.applyTolerancesToArc(scale * minorRadius));
  // Measured at the outer rim, the longest way along the pipe, so the tolerances hold further in
  // as well.
  const alongCount = options.applyTolerancesToArc(scale * (torus.getMajorRadius() + minorRadius), sweep.radians);
  // A full turn needs 3 sections to enclose anything, while a partial sweep can do with fewer.
  const countV = sweep.isFullCircle ? Math.max(3, alongCount) : alongCount;
  // Around the pipe and then along it leads inwards.
  const flip = !torus.isLeftHanded;
  const rows = addSurfaceGrid(writer, torus, countU, countV, flip);
  // After a full turn the last row lies on the first, so there are no ends to close.
  if (!torus.capped || sweep.isFullCircle) return;
  const normalAt = (v: number) => {
    const { children } = torus.constantVSection(v);
    const start = children[0].fractionToPoint(0);
    // Two diameters of the section, through its points at 0 and at a quarter turn, span the plane
    // of the cap. With the first along x and the second along z, the product points along -y.
    const across = children[0].fractionToPoint(0.5).vectorTo(start);
    const up = children[0].fractionToPoint(0.75).vectorTo(children[0].fractionToPoint(0.25));
    // Against the sweep at the start
    const normal = across.unitCrossProductWithDefault(up, 0, 0, 1);
    return torus.isLeftHanded ? normal.negate() : normal;
  };
  // The sweep leaves the first section and arrives at the last, so the outward normals are
  // opposite, and so are the directions in which the points go round.
  addCap(writer, rows[0], (u) => torus.uvFractionToPoint(u, 0), normalAt(0), !flip);
  addCap(writer, rows[countV], (u) => torus.uvFractionToPoint(u, 1), normalAt(1).negate(), flip);
}

/**
 * The sides of a box: the directions that run along each, counterclockwise as seen from outside, and the third one with the
 * end of it where the side is. The base and the top come first.
 */
const boxSides = [
  { u: 1, v: 0, w: 2, isFar: false },
  { u: 0, v: 1, w: 2, isFar: true },
  { u: 0, v: 2, w: 1, isFar: false },
  { u: 1, v: 2, w: 0, isFar: true },
  { u: 2, v: 0, w: 1, isFar: true },
  { u: 2, v: 1, w: 0, isFar: false },
];

export function facetBox(writer: FacetWriter, box: Box): void {
  const { needNormals, needParams } = writer;
  const corners = box.getCorners();
  const lattice = new BoxLattice(writer, box, corners);
  const { counts, sizes } = lattice;
  // A negative size along x or y mirrors the box just as left-handed axes do, and two mirrorings
  // cancel out. The comparison with 0 is evaluated before the inequality. Adding base and top
  // keeps the sign when one of them is 0.
  const flip = box.isLeftHanded !== (box.getBaseX() + box.getTopX()) * (box.getBaseY() + box.getTopY()) < 0;
  // Skips the first two entries of the table, the base and the top, when the box is open.
  for (let side = box.capped ? 0 : 2; side < boxSides.length; side++) {
    const { u, v, w, isFar } = boxSides[side];
    const normal = needNormals ? writer.addNormal(sideNormal(corners, u, v, w, isFar, flip)) : 0;
    const place = [0, 0, 0];
    // The third direction stays fixed for the whole side, at step 0 or at the last step, while the
    // loops move the other two.
    place[w] = isFar ? counts[w] : 0;
    let last: FacetRow | undefined;
    for (let b = 0; b <= counts[v]; b++) {
      const points: number[] = [];
      const params: number[] = [];
      place[v] = b;
      for (let a = 0; a <= counts[u]; a++) {
        place[u] = a;
        points.push(lattice.findOrAddPoint(place[0], place[1], place[2]));
        // Measured with the larger of base and top, so params on a tapered side form a rectangle
        // although its points don't.
        if (needParams) params.push(writer.addParam((a / counts[u]) * sizes[u], (b / counts[v]) * sizes[v]));
      }
      const row: FacetRow = {
        points,
        normals: needNormals ? points.map(() => normal) : undefined,
        params: needParams ? params : undefined,
      };
      if (last) writer.addStrip(last, row, flip);
      last = row;
    }
    writer.endFace();
  }
}

/** The points into which a box is divided, of which neighbouring sides share some. */
class BoxLattice {
  /** Along x, y and z. */
  readonly sizes: readonly number[];
  /**
   * Steps along x, y and z. Shared by the sides, so that their points meet along the common edges.
   */
  readonly counts: readonly number[];
  private readonly _writer: FacetWriter;
  private readonly _corners: readonly Point3d[];
  /**
   * The point index for each lattice key, filled when a side first asks for it. Places inside the
   * box are never asked for and stay empty.
   */
  private readonly indices: (number | undefined)[] = [];

  constructor(writer: FacetWriter, box: Box, corners: readonly Point3d[]) {
    this._writer = writer;
    this._corners = corners;
    this.sizes = [
      Math.max(Math.abs(box.getBaseX()), Math.abs(box.getTopX())) * box.getVectorX().magnitude(),
      Math.max(Math.abs(box.getBaseY()), Math.abs(box.getTopY())) * box.getVectorY().magnitude(),
      box.getVectorZ().magnitude(),
    ];
    // Flat sides need one step, and more only to keep edges within the maximum length.
    this.counts = this.sizes.map((size) => writer.options.applyMaxEdgeLength(1, size));
    writer.reservePoints(8);
  }

  findOrAddPoint(i: number, j: number, k: number): number {
    const { counts, indices } = this;
    const stepY = counts[0] + 1;
    // Numbers the places with x running fastest, then y, then z. With counts 2, 3 and 1, the place
    // (1, 2, 1) has the key 1 + 3 * (2 + 4 * 1) = 19.
    const key = i + stepY * (j + (counts[1] + 1) * k);
    const known = indices[key];
    if (known !== undefined) return known;
    // Where the top or the base is a line or a point, neighbours coincide.
    const besideX = i > 0 ? indices[key - 1] : indices[key + 1];
    // At step 0 there is no neighbour before, and a smaller key would belong to another row, so
    // the one after is taken. It is undefined if no side has been there yet.
    const besideY = j > 0 ? indices[key - stepY] : indices[key + stepY];
    const index = this._writer.findOrAddPoint(this.evaluate(i, j, k), besideX, besideY);
    indices[key] = index;
    return index;
  }

  private evaluate(i: number, j: number, k: number): Point3d {
    const { counts, _corners: corners } = this;
    // An undivided box takes its corners as they are, without rounding from interpolation. They
    // are numbered by bits, 1 for x, 2 for y and 4 for z: corner 5 is at (1, 0, 1).
    if (counts[0] * counts[1] * counts[2] === 1) return corners[i + 2 * j + 4 * k];
    const x = i / counts[0];
    const y = j / counts[1];
    // Interpolates along x, then y, and between base and top last, so a top of another size tapers
    // evenly.
    const bottom = corners[0].interpolate(x, corners[1]).interpolate(y, corners[2].interpolate(x, corners[3]));
    const top = corners[4].interpolate(x, corners[5]).interpolate(y, corners[6].interpolate(x, corners[7]));
    return bottom.interpolate(k / counts[2], top);
  }
}

/** Computes the normal from the diagonals, since one edge of the side may have no length. */
function sideNormal(
  corners: readonly Point3d[],
  u: number,
  v: number,
  w: number,
  isFar: boolean,
  flip: boolean,
): Vector3d {
  // Steps along a direction add its bit to the corner number, so a far side starts at the bit of
  // its third direction.
  const base = isFar ? 1 << w : 0;
  // For the top, with u = 0, v = 1 and w = 2, the diagonals run from corner 4 to 7 and from 5 to
  // 6, and their product points up. If corners 6 and 7 coincide, the diagonals become two sides of
  // a triangle and still give a normal.
  const first = corners[base].vectorTo(corners[base + (1 << u) + (1 << v)]);
  const second = corners[base + (1 << u)].vectorTo(corners[base + (1 << v)]);
  return first.crossProduct(second).scale(flip ? -1 : 1);
}
