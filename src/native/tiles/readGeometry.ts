import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { type Body, type Look, type PartReference, plainLook, type StreamContent } from "./Body.ts";
import { identityMatrix, type Matrix3x4 } from "./Shape.ts";
import { createBoxBody, createCylinderBody } from "./simpleBodies.ts";

/** Entries that change nothing that is seen. */
const silentKinds = new Set(["header", "subRange"]);

type BodyReader = (value: unknown, look: Look) => Body | undefined;

/** What is read without the general geometry library, because most elements consist of it. */
const readers: Readonly<Record<string, BodyReader>> = { box: readBox, cylinder: readCylinder };

/** Reads the JSON form of a geometry stream. What can't be read is left out and named. */
export function readGeometry(stream: GeometryStreamProps): StreamContent {
  const bodies: Body[] = [];
  const parts: PartReference[] = [];
  const unreadable = new Set<string>();
  let look = plainLook;
  for (const entry of stream) {
    if (entry.appearance) look = readAppearance(entry.appearance, look);
    else if (entry.material) look = { ...look, material: entry.material.materialId };
    else if (entry.geomPart) parts.push(readPartReference(entry.geomPart, look));
    else {
      const [kind, value] = Object.entries(entry)[0] ?? ["nothing", undefined];
      if (silentKinds.has(kind)) continue;
      const body = Object.hasOwn(readers, kind) ? readers[kind](value, look) : undefined;
      if (body) bodies.push(body);
      else unreadable.add(kind);
    }
  }
  return { bodies, parts, unreadable: [...unreadable] };
}

function readAppearance(appearance: NonNullable<GeometryStreamEntryProps["appearance"]>, before: Look): Look {
  const { subCategory = before.subCategory, color, weight, style, transparency, displayPriority } = appearance;
  return {
    subCategory: subCategory === "0" ? undefined : subCategory,
    geometryClass: appearance.geometryClass ?? GeometryClass.Primary,
    color: typeof color === "number" ? color >>> 0 : undefined,
    transparency: Math.min(Math.max(transparency ?? 0, 0), 1),
    weight,
    style,
    displayPriority,
  };
}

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
  const matrix = Float64Array.of(baseX, 0, x, origin.x, 0, baseY, y, origin.y, 0, 0, z, origin.z);
  return createBoxBody(matrix, value.capped === true, look);
}

function readCylinder(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value)) return undefined;
  const [start, end, radius] = [readPoint(value.start), readPoint(value.end), value.radius];
  if (!start || !end || typeof radius !== "number" || radius === 0) return undefined;
  const axis = Vector3d.createStartEnd(start, end);
  if (!(axis.magnitude() > 0)) return undefined;
  const { coffs } = Matrix3d.createRigidHeadsUp(axis);
  const r = Math.abs(radius);
  const matrix = identityMatrix.slice();
  for (let row = 0; row < 3; row++) {
    matrix[4 * row] = coffs[3 * row] * r;
    matrix[4 * row + 1] = coffs[3 * row + 1] * r;
  }
  [matrix[2], matrix[6], matrix[10]] = [axis.x, axis.y, axis.z];
  [matrix[3], matrix[7], matrix[11]] = [start.x, start.y, start.z];
  return createCylinderBody(matrix, r, value.capped === true, look);
}

function hasOrientation(value: object): boolean {
  return "xyVectors" in value || "xyzVectors" in value || "zxVectors" in value || "yawPitchRollAngles" in value;
}

/** `undefined` unless it has two or three finite numbers. */
export function readPoint(value: unknown): Point3d | undefined {
  if (!Array.isArray(value) && !isRecord(value)) return undefined;
  const point = Point3d.fromJSON(value as XYZProps);
  return Number.isFinite(point.x + point.y + point.z) ? point : undefined;
}

export function toMatrix3x4({ matrix: { coffs }, origin }: Transform): Matrix3x4 {
  const [a, b, c, d, e, f, g, h, i] = coffs;
  return Float64Array.of(a, b, c, origin.x, d, e, f, origin.y, g, h, i, origin.z);
}
