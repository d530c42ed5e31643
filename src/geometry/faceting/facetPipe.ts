/*
 * Slides a ring of points along a polyline and joins the resulting rings by strips. The first loop
 * visits the vertices in order, because the ring at a vertex is the previous ring moved along the
 * piece between them, and keeps the coordinates as well as the point indexes. The second loop
 * follows the corners of the rail and writes strips between the stored rings, with radial normals
 * and unrolled distances as params where they are wanted. The ends of an open pipe get no caps.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { StrokedChain } from "#geometry/solids/StrokedChain.ts";
import type { FacetRow, FacetWriter } from "./FacetWriter.ts";

/**
 * Adds the facets of a pipe around a polyline. Where the line bends, the pieces of the pipe meet in the plane between
 * them.
 */
export function facetPipe(writer: FacetWriter, rail: StrokedChain, radius: number): void {
  const { coordinates, corners, tangents, isClosed } = rail;
  const count = rail.vertexCount;
  if (count < 2 || !(Math.abs(radius) > 0)) return;
  // Wraps round in both directions, so that a closed rail can ask beyond its ends: with 4
  // vertices, -1 gives vertex 3 and 4 gives vertex 0.
  const pointAt = (i: number) => {
    const k = 3 * (((i % count) + count) % count);
    return Point3d.create(coordinates[k], coordinates[k + 1], coordinates[k + 2]);
  };
  const directionAt = (i: number) => pointAt(i).vectorTo(pointAt(i + 1));
  const strokeCount = Math.max(3, writer.options.applyTolerancesToArc(Math.abs(radius)));
  const axes = Matrix3d.createRigidHeadsUp(directionAt(0));
  let ring: number[] = [];
  for (let i = 0; i < strokeCount; i++) {
    const angle = (2 * Math.PI * i) / strokeCount;
    const across = axes.multiplyXYZ(Math.abs(radius) * Math.cos(angle), Math.abs(radius) * Math.sin(angle), 0);
    ring.push(...pointAt(0).plus(across).toArray());
  }
  const rings: number[][] = [];
  const ringCoordinates: number[][] = [];
  // A closed rail visits its first vertex twice, since the ring that comes back may be turned
  // against the one that set out.
  const stationCount = isClosed ? count + 1 : count;
  for (let i = 0; i < stationCount; i++) {
    // Along the piece that arrives, or at the start back along the first one
    const arriving = i > 0 ? directionAt(i - 1) : directionAt(0);
    const hasBend = isClosed || (i > 0 && i < count - 1);
    const before = hasBend ? directionAt(i - 1).normalize() : arriving;
    const after = hasBend ? directionAt(i).normalize() : arriving;
    // A line that turns back has no plane between its pieces.
    const canMiter = before && after && before.dotProduct(after) > -0.99;
    // The sum of two unit directions is normal to the plane that halves the bend: (1, 0, 0) and
    // (0, 1, 0) give (1, 1, 0). With directions of unequal length the plane would tilt, and the
    // pipe would change its width at the bend.
    const normal = canMiter ? before.plus(after) : arriving;
    const flatten = Transform.createFlattenAlongVectorToPlane(arriving, pointAt(i), normal);
    ring = flatten ? transformCoordinates(ring, flatten) : ring;
    ringCoordinates.push(ring);
    const isEnd = isClosed && i === count;
    // Taking the indexes of the first ring closes the pipe; a ring that arrives turned gets points
    // of its own.
    rings.push(isEnd && isSameRing(ring, ringCoordinates[0]) ? rings[0] : writer.addPoints(ring));
  }
  const closeRow = <T>(row: readonly T[]): T[] => [...row, row[0]];
  let distance = 0;
  for (let i = 0; i + 1 < corners.length; i++) {
    // Tangents are stored by corner, so a vertex can be listed twice in a row with a tangent for
    // either side. No piece lies between two such entries.
    if (corners[i] === corners[i + 1]) continue;
    const start = corners[i];
    // The piece that leads back to vertex 0 ends at the extra station: with 4 vertices it runs
    // from 3 to 4, not from 3 to 0.
    const end = corners[i + 1] === 0 ? count : corners[i + 1];
    const rowAt = (station: number, corner: number, v: number): FacetRow => ({
      points: closeRow(rings[station]),
      normals:
        tangents &&
        closeRow(writer.addNormals(radialVectors(ringCoordinates[station], pointAt(station), tangents, 3 * corner))),
      params: writer.needParams
        ? writer.addParams(
            closeRow(rings[station]).map((_, k) => (2 * Math.PI * radius * k) / strokeCount),
            v,
          )
        : undefined,
    });
    const length = pointAt(start).distance(pointAt(end));
    writer.addStrip(rowAt(start, i, distance), rowAt(end, i + 1, distance + length), false, true);
    distance += length;
  }
  writer.endFace();
}

/**
 * Returns a new array, because the caller still holds the earlier ring in its list.
 */
function transformCoordinates(coordinates: readonly number[], transform: Transform): number[] {
  const result: number[] = [];
  const point = new Point3d();
  for (let i = 0; i < coordinates.length; i += 3) {
    transform.multiplyXYZ(coordinates[i], coordinates[i + 1], coordinates[i + 2], point);
    result.push(point.x, point.y, point.z);
  }
  return result;
}

function isSameRing(a: readonly number[], b: readonly number[]): boolean {
  return a.every((value, i) => Geometry.isSameCoordinate(value, b[i]));
}

/** Returns the vectors from the axis of the pipe to the points of a ring, at right angles to a direction. */
function radialVectors(
  ring: readonly number[],
  center: Point3d,
  tangents: readonly number[],
  tangentStart: number,
): Float64Array {
  const vectors = new Float64Array(ring.length);
  const tangent = Vector3d.create(tangents[tangentStart], tangents[tangentStart + 1], tangents[tangentStart + 2]);
  tangent.normalizeInPlace();
  for (let i = 0; i < ring.length; i += 3) {
    const vector = Vector3d.create(ring[i] - center.x, ring[i + 1] - center.y, ring[i + 2] - center.z);
    // A mitred ring is oblique to the pipe, so its points also lie ahead of the center or behind
    // it. Taking away the part along the tangent leaves the radial direction.
    vector.addScaledInPlace(tangent, -vector.dotProduct(tangent));
    vectors[i] = vector.x;
    vectors[i + 1] = vector.y;
    vectors[i + 2] = vector.z;
  }
  return vectors;
}
