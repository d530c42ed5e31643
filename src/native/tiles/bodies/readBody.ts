/*
 * Turns one geometry, named by its kind, into a body to draw. JSON and geometry objects both end
 * in `readEitherWay`, which tries a quick reader for the kind and holds the general geometry
 * library ready as a callback. A quick reader answers `undefined` for what it doesn't cover, and
 * that leads to the callback just as an exception does. The readers of solids reduce their input
 * to a simple shape and a 3×4 matrix in row order, whose last column is the origin.
 */
import { isRecord } from "#core/json/isRecord.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { AngleProps, AngleSweepProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import type { Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";
import { createGeometryBody, readAnyGeometry } from "./geometryBodies.ts";
import { readIndexedMesh } from "./meshBodies.ts";
import { readPath, readPointString, readRegion, readSweep } from "./readFlatGeometry.ts";
import { readPoint } from "./readPoint.ts";
import { createConeBody, createSphereBody, createTorusBody } from "./roundBodies.ts";
import { secureBody } from "./secureBody.ts";
import { createBoxBody, createCylinderBody } from "./simpleBodies.ts";

type BodyReader = (value: unknown, look: Look) => Body | undefined;

/** What is read without the general geometry library, because most elements consist of it. */
const readers: Readonly<Record<string, BodyReader>> = {
  box: readBox,
  cylinder: readCylinder,
  cone: readCone,
  sphere: readSphere,
  torusPipe: readTorusPipe,
  linearSweep: readSweep,
  indexedMesh: readIndexedMesh,
  // The value goes back under its key, because `readRegion` tells loops from regions by that key.
  loop: (loop, look) => readRegion({ loop }, look),
  parityRegion: (parityRegion, look) => readRegion({ parityRegion }, look),
  path: readPath,
  // A single curve becomes a path of one piece, in the keyed form that `readPieces` expects.
  lineSegment: (lineSegment, look) => readPath([{ lineSegment }], look),
  lineString: (lineString, look) => readPath([{ lineString }], look),
  arc: (arc, look) => readPath([{ arc }], look),
  pointString: readPointString,
};

/** Reads geometry in its JSON form. What the quick way can't read or draw takes the general road. */
export function readBody(kind: string, value: unknown, look: Look): Body | undefined {
  return readEitherWay(kind, value, look, () => readAnyGeometry(kind, value, look));
}

/** Like `readBody`, for geometry that was read from bytes: it looks as it would if it were stored as JSON. */
export function createBody(geometry: GeometryQuery, look: Look): Body | undefined {
  // The writer's first key is the kind. If it writes nothing, the kind "nothing" has no reader, so
  // the geometry object itself takes the general road.
  const [[kind, value]] = Object.entries(VarnixJson.Writer.toVarnixJson(geometry) ?? { nothing: undefined });
  return readEitherWay(kind, value, look, () => createGeometryBody(geometry, look));
}

function readEitherWay(
  kind: string,
  value: unknown,
  look: Look,
  readGeneral: () => Body | undefined,
): Body | undefined {
  // Kinds come from data: without the check for own keys, one like "constructor" would find an
  // inherited function.
  const quick = Object.hasOwn(readers, kind) ? readQuickly(readers[kind], value, look) : undefined;
  return quick ? secureBody(quick, readGeneral) : readGeneral();
}

/**
 * Malformed input may make a reader throw; that counts as not covered, so the general road still
 * gets its turn. Errors of the general road itself are not caught here.
 */
function readQuickly(read: BodyReader, value: unknown, look: Look): Body | undefined {
  try {
    return read(value, look);
  } catch {
    return undefined;
  }
}

function readBox(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value)) return undefined;
  const origin = readPoint(value.origin ?? value.baseOrigin);
  // Each default builds on those before it, so the order matters: `baseX: 2` alone gives a cube of
  // side 2.
  const { baseX, baseY = baseX, topX = baseX, topY = baseY, height = baseX } = value;
  if (!origin || typeof baseX !== "number" || typeof baseY !== "number" || typeof height !== "number") return undefined;
  // Bodies that get narrower or lean on turned axes are left to the general road.
  if (topX !== baseX || topY !== baseY || hasOrientation(value)) return undefined;
  // A given top origin decides both height and lean; `height` then has no effect on the matrix.
  const top = value.topOrigin === undefined ? { ...origin, z: origin.z + height } : readPoint(value.topOrigin);
  if (!top) return undefined;
  const [x, y, z] = [top.x - origin.x, top.y - origin.y, top.z - origin.z];
  // The columns are the two sides, the way to the top and the origin. For sides 2 and 3, height 5
  // and origin (1, 1, 0), the point (1, 1, 1) goes to (3, 4, 5).
  const matrix = [baseX, 0, x, origin.x, 0, baseY, y, origin.y, 0, 0, z, origin.z];
  return createBoxBody(matrix, value.capped === true, look);
}

function readCylinder(value: unknown, look: Look): Body | undefined {
  const axis = readAxis(value);
  if (!axis || !isRecord(value) || typeof value.radius !== "number" || value.radius === 0) return undefined;
  const radius = Math.abs(value.radius);
  // Its first two columns.
  const matrix = axis.map((value, i) => (i % 4 < 2 ? value * radius : value));
  return createCylinderBody(matrix, radius, value.capped === true, look);
}

function readCone(value: unknown, look: Look): Body | undefined {
  const axis = readAxis(value);
  if (!axis || !isRecord(value) || hasOrientation(value)) return undefined;
  // `radius: 2, endRadius: 0` gives 2 at the start and a tip at the end. Only two zero radii are
  // refused.
  const { startRadius = value.radius, endRadius = startRadius } = value;
  if (typeof startRadius !== "number" || typeof endRadius !== "number") return undefined;
  const [start, end] = [Math.abs(startRadius), Math.abs(endRadius)];
  return start + end > 0 ? createConeBody(axis, start, end, value.capped === true, look) : undefined;
}

/** Reads the transform that takes the z axis from 0…1 to `start`…`end`. The other axes keep their length. */
function readAxis(value: unknown): Matrix3x4 | undefined {
  if (!isRecord(value)) return undefined;
  const [start, end] = [readPoint(value.start), readPoint(value.end)];
  const axis = start && end && Vector3d.createStartEnd(start, end);
  if (!start || !axis || !(axis.magnitude() > 0)) return undefined;
  const { coffs: c } = Matrix3d.createRigidHeadsUp(axis);
  // The rigid matrix supplies two columns of length 1 across the axis. The third is the axis in
  // full length, so that z = 1 lands on `end`: from (0, 0, 0) to (0, 0, 4) it is (0, 0, 4).
  return [c[0], c[1], axis.x, start.x, c[3], c[4], axis.y, start.y, c[6], c[7], axis.z, start.z];
}

function readSphere(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value) || hasOrientation(value)) return undefined;
  const { radiusX = value.radius, radiusY = radiusX, radiusZ = radiusY } = value;
  const center = readPoint(value.center);
  if (!center || typeof radiusX !== "number" || typeof radiusY !== "number" || typeof radiusZ !== "number")
    return undefined;
  if (radiusX === 0 || radiusY === 0 || radiusZ === 0) return undefined;
  const latitudes =
    value.latitudeStartEnd === undefined
      ? AngleSweep.createFullLatitude()
      : AngleSweep.fromJSON(value.latitudeStartEnd as AngleSweepProps);
  const { startRadians, endRadians } = latitudes;
  // `createSphereBody` finds out whether the sphere is whole from end minus start, so a sweep from
  // 90° to -90° has to be put in ascending order.
  const [low, high] = [Math.min(startRadians, endRadians), Math.max(startRadians, endRadians)];
  const matrix = [
    ...[Math.abs(radiusX), 0, 0, center.x],
    ...[0, Math.abs(radiusY), 0, center.y],
    ...[0, 0, Math.abs(radiusZ), center.z],
  ];
  return createSphereBody(matrix, low, high, value.capped === true, look);
}

function readTorusPipe(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value)) return undefined;
  const center = readPoint(value.center);
  const { majorRadius, minorRadius, xyVectors, sweepAngle = 360 } = value;
  if (!center || typeof majorRadius !== "number" || typeof minorRadius !== "number") return undefined;
  const sweep = Angle.fromJSON(sweepAngle as AngleProps).radians;
  // Written as a negation so that NaN is refused too.
  if (!(majorRadius > 0 && minorRadius > 0) || sweep === 0 || !Number.isFinite(sweep)) return undefined;
  const [x, y] = Array.isArray(xyVectors)
    ? xyVectors.map(readPoint)
    : [Point3d.create(1, 0, 0), Point3d.create(0, 1, 0)];
  // Without `xyVectors` the pipe lies in the xy plane, which would be wrong if another key turned
  // it.
  if (!x || !y || (xyVectors === undefined && hasOrientation(value))) return undefined;
  const axisX = Vector3d.createFrom(x).normalize();
  // A pipe that turns the other way does so about the opposite axis.
  const axisZ = axisX?.crossProduct(y).scale(Math.sign(sweep)).normalize();
  if (!axisX || !axisZ) return undefined;
  // Computed anew because the given y need not be perpendicular to x, while the torus needs a
  // rigid matrix. With plain axes and a sweep of -90°, z is (0, 0, -1) and y becomes (0, -1, 0),
  // so a positive quarter turn leads from x to -y.
  const axisY = axisZ.crossProduct(axisX);
  const matrix = [
    ...[axisX.x, axisY.x, axisZ.x, center.x],
    ...[axisX.y, axisY.y, axisZ.y, center.y],
    ...[axisX.z, axisY.z, axisZ.z, center.z],
  ];
  return createTorusBody(matrix, majorRadius, minorRadius, Math.abs(sweep), value.capped === true, look);
}

/**
 * Tests only whether a key is there, so even a rotation by nothing counts.
 */
function hasOrientation(value: object): boolean {
  return "xyVectors" in value || "xyzVectors" in value || "zxVectors" in value || "yawPitchRollAngles" in value;
}
