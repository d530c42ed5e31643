import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import type { AngleProps, AngleSweepProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";

/** A JSON object whose members are yet to be checked. */
export type JsonObject = Readonly<Record<string, unknown>>;

export function isJsonObject(json: unknown): json is JsonObject {
  return typeof json === "object" && json !== null;
}

/** [x, y, z], [x, y] or a record. `undefined` when a coordinate is no finite number. */
export function readPoint(json: unknown, result: Point3d = new Point3d()): Point3d | undefined {
  if (!isJsonObject(json)) return undefined;
  const isArray = Array.isArray(json);
  const x = isArray ? json[0] : json.x;
  const y = isArray ? json[1] : json.y;
  const z = (isArray ? json[2] : json.z) ?? 0;
  if (!Number.isFinite(x) || !Number.isFinite(y) || !Number.isFinite(z)) return undefined;
  result.set(x as number, y as number, z as number);
  return result;
}

function readVector(json: unknown): Vector3d | undefined {
  const point = readPoint(json);
  return point && Vector3d.createFrom(point);
}

// Each of these reads one member, and gives the default when it is absent or unusable.

export function parsePoint3dProperty(json: JsonObject, name: string, defaultValue?: Point3d): Point3d | undefined {
  return readPoint(json[name]) ?? defaultValue;
}

export function parseVector3dProperty(json: JsonObject, name: string, defaultValue?: Vector3d): Vector3d | undefined {
  return readVector(json[name]) ?? defaultValue;
}

export function parseSegment1dProperty(
  json: JsonObject,
  name: string,
  defaultValue?: Segment1d,
): Segment1d | undefined {
  const value = json[name];
  if (!Array.isArray(value) || !Number.isFinite(value[0]) || !Number.isFinite(value[1])) return defaultValue;
  return Segment1d.create(value[0], value[1]);
}

export function parseNumberProperty(json: JsonObject, name: string, defaultValue?: number): number | undefined {
  const value = json[name];
  return typeof value === "number" && Number.isFinite(value) ? value : defaultValue;
}

/** A copy of an array with a number of entries between two limits. The entries aren't checked. */
export function parseNumberArrayProperty(
  json: JsonObject,
  name: string,
  minValues: number,
  maxValues?: number,
  defaultValue?: number[],
): number[] | undefined {
  const value = json[name];
  const isRight =
    Array.isArray(value) && value.length >= minValues && (maxValues === undefined || value.length <= maxValues);
  return isRight ? value.slice() : defaultValue;
}

/** Only true and false count. */
export function parseBooleanProperty(json: JsonObject, name: string, defaultValue?: boolean): boolean | undefined {
  const value = json[name];
  return typeof value === "boolean" ? value : defaultValue;
}

export function parseAngleProperty(json: JsonObject, name: string, defaultValue?: Angle): Angle | undefined {
  const value = json[name];
  const isAngle = Number.isFinite(value) || isJsonObject(value);
  return isAngle ? Angle.fromJSON(value as AngleProps) : defaultValue;
}

/** An unusable value gives the full circle. */
export function parseAngleSweepProps(
  json: JsonObject,
  name: string,
  defaultFunction?: () => AngleSweep,
): AngleSweep | undefined {
  if (json[name] === undefined) return defaultFunction?.();
  return AngleSweep.fromJSON(json[name] as AngleSweepProps);
}

// Axes

/** The columns of three vectors as they are, or a rotation by the directions of two. */
export function parseAxesFromVectors(
  json: unknown,
  axisOrder: AxisOrder,
  createDefaultIdentity: boolean,
): Matrix3d | undefined {
  const vectors = Array.isArray(json) && json.length <= 3 ? json.map(readVector) : [];
  const [a, b, c] = vectors;
  let matrix: Matrix3d | undefined;
  if (a && b && c) matrix = Matrix3d.createColumnsInAxisOrder(axisOrder, a, b, c);
  else if (a && b && vectors.length === 2) matrix = Matrix3d.createRigidFromColumns(a, b, axisOrder);
  return matrix ?? (createDefaultIdentity ? Matrix3d.createIdentity() : undefined);
}

export function parseYawPitchRollAnglesToMatrix3d(json: unknown): Matrix3d {
  return YawPitchRollAngles.fromJSON(isJsonObject(json) ? json : undefined).toMatrix3d();
}

/** The axes of a solid, by the first member that says something about them. */
export function parseOrientation(json: JsonObject, createDefaultIdentity: boolean): Matrix3d | undefined {
  if (json.xyzVectors) return parseAxesFromVectors(json.xyzVectors, AxisOrder.XYZ, createDefaultIdentity);
  if (json.yawPitchRollAngles) return parseYawPitchRollAnglesToMatrix3d(json.yawPitchRollAngles);
  if (json.xyVectors) return parseAxesFromVectors(json.xyVectors, AxisOrder.XYZ, createDefaultIdentity);
  if (json.zxVectors) return parseAxesFromVectors(json.zxVectors, AxisOrder.ZXY, createDefaultIdentity);
  return createDefaultIdentity ? Matrix3d.createIdentity() : undefined;
}
