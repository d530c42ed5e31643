/*
 * Turns linear, rotational and ruled sweeps into strips of facets and hands them to a FacetWriter.
 * Contours are stroked into loops first, then each loop gives a row of points per step of the
 * sweep, and neighbouring rows are joined. The points of the first and last rows are collected
 * loop by loop in the order of the region, so that caps can share them with the sides. A region
 * decides which way strips and caps face; contours without one are neither flipped nor capped.
 * Ruled sweeps whose chains differ in structure go to a callback instead.
 */
import { Path } from "#geometry/curves/chains/Path.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { listRuledParts } from "#geometry/solids/listRuledParts.ts";
import { facetRegion, type RegionFacets } from "#geometry/solids/RegionFacets.ts";
import type { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import type { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { listChains, StrokedChain } from "#geometry/solids/StrokedChain.ts";
import type { SweepContour } from "#geometry/solids/SweepContour.ts";
import type { FacetRow, FacetWriter } from "./FacetWriter.ts";
import { measureTwist } from "./measureTwist.ts";

/** A part of a contour that is connected or bounds one region, as strokes. */
interface Section {
  readonly loops: readonly StrokedChain[];
  /** `undefined` for open chains. */
  readonly region: RegionFacets | undefined;
}

/**
 * For a region, the loops of its facets replace the strokes they were made from. Strips and caps
 * have to go by the same loops, since isRegionLeft and the points of a cap are looked up by their
 * position.
 */
function strokeSections(writer: FacetWriter, contour: SweepContour): Section[] {
  const { options } = writer;
  const isRegion = contour.curves.isAnyRegion();
  return listChains(contour.outlines).map((chains) => {
    const loops = chains.map((chain) => StrokedChain.create(chain, options));
    const region = isRegion ? facetRegion(loops, contour.localToWorld, options.maximizeConvexFacets) : undefined;
    return { loops: region?.loops ?? loops, region };
  });
}

/** Whether the strip that goes from a loop along its z axis, or against it, has its outside turned over. */
function isStripFlipped(region: RegionFacets | undefined, loop: number, isAlongZ: boolean): boolean {
  // A region on the left with a sweep along z needs no flip, nor does one on the right with a
  // sweep against z; the two mixed cases do. Without a region there is no outside to turn.
  return region !== undefined && region.isRegionLeft[loop] !== isAlongZ;
}

/**
 * Points go by vertex, but normals and parameters by corner. With corners 0, 1, 1, 2 the point of
 * vertex 1 is listed twice, so it can carry two normals.
 */
function rowOfPoints(
  writer: FacetWriter,
  chain: StrokedChain,
  points: readonly number[],
  normals: readonly number[] | undefined,
  distances: readonly number[] | undefined,
  v: number,
): FacetRow {
  return {
    points: chain.corners.map((vertex) => points[vertex]),
    normals,
    params: distances && writer.addParams(distances, v),
  };
}

/**
 * Each row is the loop moved by a fraction of the whole vector, not by a step from the row before,
 * so rounding doesn't add up and the last row lies at the full vector.
 */
export function facetLinearSweep(writer: FacetWriter, sweep: LinearSweep): void {
  const contour = sweep.getSweepContourRef();
  const vector = sweep.cloneSweepVector();
  const length = vector.magnitude();
  if (length === 0) return;
  const rowCount = writer.options.applyMaxEdgeLength(1, length);
  // Only the sign counts, so a slanted vector is along z as long as it is less than 90 degrees
  // away from it.
  const isAlongZ = vector.dotProduct(contour.localToWorld.matrix.columnZ()) > 0;
  for (const { loops, region } of strokeSections(writer, contour)) {
    // Both ends count: 2 rows of facets over loops of 4 and 3 vertices take 3 · 7 = 21 points.
    writer.reservePoints((rowCount + 1) * loops.reduce((sum, { vertexCount }) => sum + vertexCount, 0));
    const startPoints: number[] = [];
    const endPoints: number[] = [];
    for (const [i, loop] of loops.entries()) {
      const flip = isStripFlipped(region, i, isAlongZ);
      // A translation keeps directions, so one set of normals serves all rows. The vector is
      // negated together with the flip, to keep the normals on the side that the facets face.
      const normals = loop.tangents && writer.addNormals(crossProducts(loop.tangents, flip ? vector.negate() : vector));
      const distances = writer.needParams ? loop.getCornerDistances() : undefined;
      let points = writer.addPoints(loop.coordinates);
      let row = rowOfPoints(writer, loop, points, normals, distances, 0);
      for (const point of points) startPoints.push(point);
      for (let j = 1; j <= rowCount; j++) {
        const fraction = j / rowCount;
        points = writer.addPoints(loop.coordinates, Transform.createTranslation(vector.scale(fraction)));
        // The second parameter is a length, not a fraction: a vector of length 6 in 3 rows gives
        // 0, 2, 4 and 6.
        const next = rowOfPoints(writer, loop, points, normals, distances, fraction * length);
        writer.addStrip(row, next, flip);
        row = next;
      }
      for (const point of points) endPoints.push(point);
    }
    // The strips of all loops in a section make one face; each cap becomes a face of its own.
    writer.endFace();
    if (sweep.capped && region)
      addCaps(writer, region, startPoints, endPoints, contour.localToWorld, undefined, isAlongZ);
  }
}

/** Closes both ends. @param motion takes the frame of the start to the end; a translation doesn't matter */
function addCaps(
  writer: FacetWriter,
  region: RegionFacets,
  startPoints: readonly number[],
  endPoints: readonly number[],
  localToWorld: Transform,
  motion: Transform | undefined,
  isAlongZ: boolean,
): void {
  // Both caps look away from the body. When the sweep goes along z, the start is turned over and
  // the end stays as it is; against z it is the other way round.
  writer.addRegion(region, startPoints, localToWorld, isAlongZ);
  writer.endFace();
  writer.addRegion(region, endPoints, motion?.multiplyTransformTransform(localToWorld) ?? localToWorld, !isAlongZ);
  writer.endFace();
}

/**
 * Takes flat triples and crosses each with the same vector on the right: (1, 0, 0) with (0, 0, 1)
 * gives (0, -1, 0). The results are not brought to unit length.
 */
function crossProducts(vectors: readonly number[], { x, y, z }: Vector3d): number[] {
  const products: number[] = [];
  for (let i = 0; i < vectors.length; i += 3) {
    const u = vectors[i];
    const v = vectors[i + 1];
    const w = vectors[i + 2];
    products.push(v * z - w * y, w * x - u * z, u * y - v * x);
  }
  return products;
}

/**
 * The normals are worked out once, for the contour where it starts, from its tangents and its z
 * axis. Every later row rotates them by the same transform as the points.
 */
export function facetRotationalSweep(writer: FacetWriter, sweep: RotationalSweep): void {
  const contour = sweep.getSweepContourRef();
  const { localToWorld } = contour;
  const axis = sweep.cloneAxisRay();
  const angle = sweep.getSweep();
  if (angle.isAlmostZero) return;
  const across = localToWorld.matrix.columnZ();
  for (const { loops, region } of strokeSections(writer, contour)) {
    const { radius, motion } = measureRotation(loops, axis.origin, axis.direction);
    // The motion is measured for a positive turn; a negative one moves the contour the opposite
    // way.
    if (angle.radians < 0) motion.scaleInPlace(-1);
    const isAlongZ = motion.dotProduct(across) > 0;
    const direction = isAlongZ ? across : across.negate();
    const strokeCount = writer.options.applyTolerancesToArc(radius, Math.abs(angle.radians));
    // The last row of a full turn is the first one again, so with two rows of facets the strips
    // out and back would lie on each other.
    const rowCount = angle.isFullCircle ? Math.max(3, strokeCount) : strokeCount;
    const startPoints: number[] = [];
    const endPoints: number[] = [];
    for (const [i, loop] of loops.entries()) {
      const flip = isStripFlipped(region, i, isAlongZ);
      const vectors = loop.tangents && crossProducts(loop.tangents, flip ? direction.negate() : direction);
      const distances = writer.needParams ? loop.getCornerDistances() : undefined;
      const firstPoints = writer.addPoints(loop.coordinates);
      let points = firstPoints;
      let row = rowOfPoints(writer, loop, points, vectors && writer.addNormals(vectors), distances, 0);
      for (const point of points) startPoints.push(point);
      for (let j = 1; j <= rowCount; j++) {
        const fraction = j / rowCount;
        // Closing on the first points joins the surface without doubling them. Normals and
        // parameters are still added for this row, as the parameter has to end at the full length
        // and not jump back to 0.
        const isClosing = j === rowCount && angle.isFullCircle;
        const rotation = sweep.getFractionalRotationTransform(fraction);
        // Points on the axis stay where they are.
        points = isClosing ? firstPoints : writer.addPoints(loop.coordinates, rotation, points);
        const normals = vectors && writer.addNormals(vectors, rotation);
        // The arc length at the largest radius, used for the whole row: radius 2 and a quarter
        // turn in 2 rows give 0, π/2 and π.
        const next = rowOfPoints(writer, loop, points, normals, distances, fraction * radius * Math.abs(angle.radians));
        writer.addStrip(row, next, flip);
        row = next;
      }
      for (const point of points) endPoints.push(point);
    }
    writer.endFace();
    // After a full turn both ends are in the same place, so there is nothing to close.
    if (sweep.capped && region && !angle.isFullCircle) {
      addCaps(writer, region, startPoints, endPoints, localToWorld, sweep.getFractionalRotationTransform(1), isAlongZ);
    }
  }
}

/** The largest distance from an axis, and the direction in which most of the contour moves. */
function measureRotation(
  loops: readonly StrokedChain[],
  origin: Point3d,
  direction: Vector3d,
): { radius: number; motion: Vector3d } {
  let radius = 0;
  const motion = new Vector3d();
  const toPoint = new Vector3d();
  const velocity = new Vector3d();
  for (const { coordinates } of loops) {
    for (let i = 0; i < coordinates.length; i += 3) {
      toPoint.set(coordinates[i] - origin.x, coordinates[i + 1] - origin.y, coordinates[i + 2] - origin.z);
      // With an axis of unit length, the cross product is as long as the distance from the axis:
      // around z through the origin, the point (3, 0, 5) gives (0, 3, 0) and so a radius of 3.
      direction.crossProduct(toPoint, velocity);
      radius = Math.max(radius, velocity.magnitude());
      // Points farther out move faster and so weigh more in the sum.
      motion.addInPlace(velocity);
    }
  }
  return { radius, motion };
}

export function facetRuledSweep(writer: FacetWriter, sweep: RuledSweep, joinUnlike: JoinUnlikeChains): void {
  for (const sections of listRuledParts(sweep.getSweepContoursRef())) {
    const loopCount = sections[0].length;
    // Regroups the chains from one list per contour to one column per loop, because strokes have
    // to match along the sweep: 3 contours of 2 loops give 2 columns of 3 chains. This needs the
    // same number of loops in each section.
    const columns = sections[0].map((_, i) =>
      StrokedChain.createMatching(
        sections.map((chains) => chains[i]),
        writer.options,
      ),
    );
    const matching = columns.filter((column) => column !== undefined);
    // A single column without matching strokes sends the whole part to the callback. For 3
    // contours of 2 loops that makes 2 · 2 = 4 calls.
    if (matching.length === loopCount) {
      facetMatchingSections(writer, sweep, matching);
    } else {
      // Unlike chains are joined in the mesh itself.
      writer.flush();
      for (let i = 0; i + 1 < sections.length; i++) {
        for (let j = 0; j < loopCount; j++) {
          const start = StrokedChain.create(sections[i][j], writer.options);
          joinUnlike(start, StrokedChain.create(sections[i + 1][j], writer.options));
        }
      }
      writer.endFace();
    }
  }
}

/** Fills the strip between two chains that differ in structure. */
export type JoinUnlikeChains = (start: StrokedChain, end: StrokedChain) => void;

/** @param columns for each loop its strokes in all contours */
function facetMatchingSections(
  writer: FacetWriter,
  sweep: RuledSweep,
  columns: readonly (readonly StrokedChain[])[],
): void {
  const contours = sweep.getSweepContoursRef();
  const last = contours.length - 1;
  if (last < 1) return;
  const findRegion = (index: number) => {
    const { curves, localToWorld } = contours[index];
    const loops = columns.map((column) => column[index]);
    return curves.isAnyRegion() ? facetRegion(loops, localToWorld, writer.options.maximizeConvexFacets) : undefined;
  };
  const firstRegion = findRegion(0);
  const lastRegion = findRegion(last);
  // A ruled sweep has no vector of its own, so the way from one center to the next stands in for
  // it. The sweep may bend, which is why the start goes by the first pair of contours and the end
  // by the last.
  const isAlongZ = (index: number, from: number, to: number) =>
    centerOf(columns, from).vectorTo(centerOf(columns, to)).dotProduct(contours[index].localToWorld.matrix.columnZ()) >
    0;
  const startPoints: number[] = [];
  const endPoints: number[] = [];
  for (const [i, column] of columns.entries()) {
    // A body that begins with a point or an edge has its area at the end.
    const flip = firstRegion
      ? isStripFlipped(firstRegion, i, isAlongZ(0, 0, 1))
      : isStripFlipped(lastRegion, i, isAlongZ(last, last - 1, last));
    let points = writer.addPoints(column[0].coordinates);
    for (const point of points) startPoints.push(point);
    let distance = 0;
    for (let j = 0; j < last; j++) {
      // Each strip begins on the points where the one before ended, but adds its own normals, so a
      // crease can show between them. The parameter runs on: strips of length 2 and 3 go from 0 to
      // 2 and from 2 to 5.
      const strip = addRuledStrip(writer, column[j], column[j + 1], points, flip, distance);
      points = strip.points;
      distance += strip.length;
    }
    for (const point of points) endPoints.push(point);
  }
  writer.endFace();
  if (!sweep.capped) return;
  addRuledCap(writer, firstRegion, columns, 0, startPoints, contours[0], isAlongZ(0, 0, 1));
  addRuledCap(writer, lastRegion, columns, last, endPoints, contours[last], !isAlongZ(last, last - 1, last));
}

function addRuledCap(
  writer: FacetWriter,
  region: RegionFacets | undefined,
  columns: readonly (readonly StrokedChain[])[],
  index: number,
  points: readonly number[],
  { localToWorld }: SweepContour,
  flip: boolean,
): void {
  if (!region) return;
  // Loops that cross have other vertices than the strips.
  const isSame = region.loops.every((loop, i) => loop === columns[i]?.[index]);
  // The loops are compared by identity. If they are the strokes of the strips, the cap shares
  // their points; otherwise it gets points of its own, in the order of the region's loops.
  const ownPoints = isSame ? points : region.loops.flatMap(({ coordinates }) => writer.addPoints(coordinates));
  writer.addRegion(region, ownPoints, localToWorld, flip);
  writer.endFace();
}

/**
 * The mean of the stroke vertices, not of the area, so densely stroked parts weigh more. Without
 * vertices it is the origin.
 */
function centerOf(columns: readonly (readonly StrokedChain[])[], index: number): Point3d {
  const center = new Point3d();
  let count = 0;
  for (const column of columns) {
    const { coordinates } = column[index];
    for (let i = 0; i < coordinates.length; i += 3) {
      center.x += coordinates[i];
      center.y += coordinates[i + 1];
      center.z += coordinates[i + 2];
    }
    count += coordinates.length / 3;
  }
  if (count > 0) center.scaleInPlace(1 / count);
  return center;
}

/** Adds the rows between two contours, and returns the points of the last one and the length of the strip. */
function addRuledStrip(
  writer: FacetWriter,
  start: StrokedChain,
  end: StrokedChain,
  startPoints: readonly number[],
  flip: boolean,
  distance: number,
): { points: number[]; length: number } {
  // The longest line between vertices of the same index counts for the whole strip: lines of 3 and
  // 5 give 5. Both chains must therefore have their vertices in the same order.
  let length = 0;
  for (let i = 0; i < start.coordinates.length; i += 3) {
    const [x, y, z] = start.coordinates.slice(i, i + 3);
    const [u, v, w] = end.coordinates.slice(i, i + 3);
    length = Math.max(length, Geometry.distanceXYZXYZ(x, y, z, u, v, w));
  }
  const rowCount = writer.options.applyMaxEdgeLength(countTwistedRows(writer, start, end), length);
  const rowAt = (fraction: number, points: readonly number[]) => {
    // Tangents can turn on the way from one chain to the other, so each row needs normals of its
    // own, unlike in a linear sweep.
    const between = interpolateChains(start, fraction, end);
    const normals = between.tangents && writer.addNormals(ruledNormals(start, end, between.tangents, flip));
    const distances = writer.needParams ? between.getCornerDistances() : undefined;
    return rowOfPoints(writer, between, points, normals, distances, distance + fraction * length);
  };
  let points = [...startPoints];
  let row = rowAt(0, points);
  for (let j = 1; j <= rowCount; j++) {
    points = writer.addPoints(interpolateChains(start, j / rowCount, end).coordinates, undefined, points);
    const next = rowAt(j / rowCount, points);
    writer.addStrip(row, next, flip, true);
    row = next;
  }
  return { points, length };
}

/** Finer ones would hardly be seen. */
const maxTwistedRows = 100;

/** How many rows of facets it takes to follow the twist between two chains. */
function countTwistedRows({ options }: FacetWriter, start: StrokedChain, end: StrokedChain): number {
  if (!options.chordTol) return 1;
  const pointAt = ({ coordinates }: StrokedChain, corner: number) =>
    Point3d.fromJSON(coordinates.slice(3 * start.corners[corner], 3 * start.corners[corner] + 3));
  let twist = 0;
  for (let i = 1; i < start.corners.length; i++)
    twist = Math.max(
      twist,
      measureTwist(pointAt(start, i - 1), pointAt(start, i), pointAt(end, i - 1), pointAt(end, i)),
    );
  // One row is off by half the twist, and n rows share it out: a twist of 0.5 with a tolerance of
  // 0.1 gives 0.5 / 0.2 = 2.5, so 3 rows. Without twist it is 1 row.
  return Math.min(Math.max(1, Math.ceil(twist / (2 * options.chordTol))), maxTwistedRows);
}

/**
 * Works index by index and takes the corners from the start, so it holds only for chains that were
 * stroked to match.
 */
function interpolateChains(start: StrokedChain, fraction: number, end: StrokedChain): StrokedChain {
  const between = new StrokedChain(start.tangents !== undefined);
  for (let i = 0; i < start.coordinates.length; i++) {
    between.coordinates.push(Geometry.interpolate(start.coordinates[i], fraction, end.coordinates[i]));
  }
  between.corners.push(...start.corners);
  if (start.tangents && end.tangents) {
    for (let i = 0; i < start.tangents.length; i += 3) {
      const a = start.tangents.slice(i, i + 3);
      const b = end.tangents.slice(i, i + 3);
      // A contour that is a point has the directions of the other one.
      const from = a.some(Boolean) ? a : b;
      // With a zero and b (1, 0, 0), every fraction gives (1, 0, 0), so the tip still has a
      // tangent to make a normal from.
      const to = b.some(Boolean) ? b : a;
      for (let k = 0; k < 3; k++) between.tangents?.push(Geometry.interpolate(from[k], fraction, to[k]));
    }
  }
  return between;
}

function ruledNormals(
  { coordinates: a, corners }: StrokedChain,
  { coordinates: b }: StrokedChain,
  tangents: readonly number[],
  flip: boolean,
): Float64Array {
  const normals = new Float64Array(tangents.length);
  const tangent = new Vector3d();
  const rule = new Vector3d();
  for (let i = 0; i < corners.length; i++) {
    // Tangents are stored by corner, but coordinates by vertex.
    const k = 3 * corners[i];
    // The lines between the chains are straight, so the same direction serves a row at any
    // fraction. Where two vertices coincide, it is zero and so is the normal.
    rule.set(b[k] - a[k], b[k + 1] - a[k + 1], b[k + 2] - a[k + 2]);
    tangent.set(tangents[3 * i], tangents[3 * i + 1], tangents[3 * i + 2]);
    tangent.crossProduct(rule, tangent);
    const sign = flip ? -1 : 1;
    normals[3 * i] = sign * tangent.x;
    normals[3 * i + 1] = sign * tangent.y;
    normals[3 * i + 2] = sign * tangent.z;
  }
  return normals;
}

/** Adds the strip between two line strings, for each segment of one to the segment of the other. */
export function addStripBetween(writer: FacetWriter, a: LineString3d, vA: number, b: LineString3d, vB: number): void {
  // Only the need for normals is taken over from the writer; its tolerances are not.
  const options = StrokeOptions.createForFacets();
  options.needNormals = writer.needNormals;
  const chains = StrokedChain.createMatching([Path.create(a), Path.create(b)], options);
  // Line strings that can't be stroked to match add nothing.
  if (!chains) return;
  const [start, end] = chains;
  const rows = chains.map((chain, i) =>
    rowOfPoints(
      writer,
      chain,
      writer.addPoints(chain.coordinates),
      chain.tangents && writer.addNormals(ruledNormals(start, end, chain.tangents, false)),
      writer.needParams ? chain.getCornerDistances() : undefined,
      i === 0 ? vA : vB,
    ),
  );
  // The face is left open, so ending it is up to the caller.
  writer.addStrip(rows[0], rows[1], false, true);
}
