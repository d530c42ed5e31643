import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
import type { AreaPatternProps } from "#common/symbology/AreaPattern.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { AngleProps, AngleSweepProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { TextFonts } from "#native/fonts/ModelFonts.ts";
import { type Matrix3x4, toMatrix3x4 } from "#native/tiles/shapes/Shape.ts";
import { type Body, type Look, type PartReference, plainLook, type StreamContent } from "./Body.ts";
import { readAnyGeometry } from "./geometryBodies.ts";
import { addBody } from "./hatchBodies.ts";
import type { LargeMesh } from "./LargeMesh.ts";
import { readIndexedMesh } from "./meshBodies.ts";
import { createPictureBodies } from "./pictureBodies.ts";
import { readPath, readPointString, readRegion, readSweep } from "./readFlatGeometry.ts";
import { readPoint } from "./readPoint.ts";
import { createConeBody, createSphereBody, createTorusBody } from "./roundBodies.ts";
import { secureBody } from "./secureBody.ts";
import { createBoxBody, createCylinderBody } from "./simpleBodies.ts";
import { createTextBody } from "./textBodies.ts";

/** Entries that change nothing that is seen. */
const silentKinds = new Set(["header", "subRange"]);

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
  loop: (loop, look) => readRegion({ loop }, look),
  parityRegion: (parityRegion, look) => readRegion({ parityRegion }, look),
  path: readPath,
  lineSegment: (lineSegment, look) => readPath([{ lineSegment }], look),
  lineString: (lineString, look) => readPath([{ lineString }], look),
  arc: (arc, look) => readPath([{ arc }], look),
  pointString: readPointString,
};

/**
 * Reads the JSON form of a geometry stream. What can't be read is left out and named.
 * @param fonts that texts are drawn with
 * @param largeMeshes those that entries `{ largeMesh: index }` stand for
 */
export function readGeometry(
  stream: GeometryStreamProps,
  fonts: TextFonts,
  largeMeshes: readonly LargeMesh[] = [],
): StreamContent {
  const bodies: Body[] = [];
  const parts: PartReference[] = [];
  const unreadable = new Set<string>();
  let look = plainLook;
  let pattern: AreaPatternProps | undefined;
  const readEntry = (entry: GeometryStreamProps[number]) => {
    if (entry.appearance) {
      look = readAppearance(entry.appearance, look);
      pattern = undefined;
    } else if (entry.pattern) pattern = entry.pattern;
    else if (entry.fill) look = { ...look, fill: entry.fill };
    else if (entry.styleMod) look = { ...look, styleMod: entry.styleMod };
    else if (entry.material) look = { ...look, material: entry.material.materialId };
    else if (entry.geomPart) parts.push(readPartReference(entry.geomPart, look));
    else if (entry.textString) {
      const body = createTextBody(entry.textString, look, fonts);
      if (body) bodies.push(body);
    } else if (entry.image) bodies.push(...createPictureBodies(entry.image, look));
    else {
      const [kind, value] = Object.entries(entry)[0] ?? ["nothing", undefined];
      if (silentKinds.has(kind)) return;
      if (kind === "largeMesh" && typeof value === "number" && value in largeMeshes) {
        bodies.push(largeMeshes[value].createBody(look));
        return;
      }
      const body = readBody(kind, value, look);
      if (body) addBody(body, pattern, bodies, parts);
      else unreadable.add(kind);
    }
  };
  for (const entry of stream) {
    try {
      readEntry(entry);
    } catch (error) {
      // The others are shown all the same.
      unreadable.add(`${Object.keys(entry ?? {})[0]}: ${error}`);
    }
  }
  const facesViewer = ((stream[0]?.header?.flags ?? 0) & GeometryStreamFlags.ViewIndependent) !== 0;
  return { bodies, parts, unreadable: [...unreadable], ...(facesViewer && { facesViewer }) };
}

/** Takes the quick way if there is one. What that can't read or draw takes the general road. */
function readBody(kind: string, value: unknown, look: Look): Body | undefined {
  const readGeneral = () => readAnyGeometry(kind, value, look);
  const quick = Object.hasOwn(readers, kind) ? readQuickly(readers[kind], value, look) : undefined;
  return quick ? secureBody(quick, readGeneral) : readGeneral();
}

function readQuickly(read: BodyReader, value: unknown, look: Look): Body | undefined {
  try {
    return read(value, look);
  } catch {
    return undefined;
  }
}

function readAppearance(appearance: NonNullable<GeometryStreamEntryProps["appearance"]>, before: Look): Look {
  const { subCategory = before.subCategory, color, weight, style, transparency, displayPriority } = appearance;
  const look: Look = {
    subCategory: subCategory === "0" ? undefined : subCategory,
    geometryClass: appearance.geometryClass ?? GeometryClass.Primary,
    color: typeof color === "number" ? color >>> 0 : undefined,
    transparency: Math.min(Math.max(transparency ?? 0, 0), 1),
    weight,
    style,
    displayPriority,
    ...(before.open && appearance.subCategory === undefined && { open: "subCategory" }),
  };
  const key = `${look.open} ${look.subCategory} ${look.geometryClass} ${look.color} ${look.transparency} ${weight} ${style} ${displayPriority}`;
  const known = looks.get(key);
  if (known) return known;
  if (looks.size === maxLooks) looks.clear();
  looks.set(key, look);
  return look;
}

/** Most pieces look like others. They share their looks, so that tiles find out only once what those mean. */
const looks = new Map<string, Look>();
const maxLooks = 10_000;

function readPartReference(
  { part, origin, rotation, scale = 1 }: NonNullable<GeometryStreamEntryProps["geomPart"]>,
  look: Look,
): PartReference {
  const matrix = YawPitchRollAngles.fromJSON(rotation).toMatrix3d();
  matrix.scaleColumnsInPlace(scale, scale, scale);
  return { part, look, matrix: toMatrix3x4(Transform.createOriginAndMatrix(Point3d.fromJSON(origin), matrix)) };
}

function readBox(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value)) return undefined;
  const origin = readPoint(value.origin ?? value.baseOrigin);
  const { baseX, baseY = baseX, topX = baseX, topY = baseY, height = baseX } = value;
  if (!origin || typeof baseX !== "number" || typeof baseY !== "number" || typeof height !== "number") return undefined;
  // Bodies that get narrower or lean on turned axes are left to the general road.
  if (topX !== baseX || topY !== baseY || hasOrientation(value)) return undefined;
  const top = value.topOrigin === undefined ? { ...origin, z: origin.z + height } : readPoint(value.topOrigin);
  if (!top) return undefined;
  const [x, y, z] = [top.x - origin.x, top.y - origin.y, top.z - origin.z];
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
  if (!(majorRadius > 0 && minorRadius > 0) || sweep === 0 || !Number.isFinite(sweep)) return undefined;
  const [x, y] = Array.isArray(xyVectors)
    ? xyVectors.map(readPoint)
    : [Point3d.create(1, 0, 0), Point3d.create(0, 1, 0)];
  if (!x || !y || (xyVectors === undefined && hasOrientation(value))) return undefined;
  const axisX = Vector3d.createFrom(x).normalize();
  // A pipe that turns the other way does so about the opposite axis.
  const axisZ = axisX?.crossProduct(y).scale(Math.sign(sweep)).normalize();
  if (!axisX || !axisZ) return undefined;
  const axisY = axisZ.crossProduct(axisX);
  const matrix = [
    ...[axisX.x, axisY.x, axisZ.x, center.x],
    ...[axisX.y, axisY.y, axisZ.y, center.y],
    ...[axisX.z, axisY.z, axisZ.z, center.z],
  ];
  return createTorusBody(matrix, majorRadius, minorRadius, Math.abs(sweep), value.capped === true, look);
}

function hasOrientation(value: object): boolean {
  return "xyVectors" in value || "xyzVectors" in value || "zxVectors" in value || "yawPitchRollAngles" in value;
}
