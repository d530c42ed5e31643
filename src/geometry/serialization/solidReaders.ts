/*
 * Makes solids from JSON objects, with one function for each kind of solid. Each reads its members
 * through the property parsers, fills gaps from related members or defaults, and calls a create
 * function of the solid's class only when the required ones are there. The sweeps also need
 * curves, which they get through a ParseGeometry function from the caller, so this code doesn't
 * depend on the reader that calls it.
 */
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import {
  isJsonObject,
  parseAngleProperty,
  parseAngleSweepProps,
  parseBooleanProperty,
  parseNumberProperty,
  parseOrientation,
  parsePoint3dProperty,
  parseVector3dProperty,
} from "./jsonProperties.ts";

// Each of these reads what stands under the name of a kind of solid, and gives `undefined` for anything that isn't such a
// solid.

/** Reads geometry inside other geometry. */
export type ParseGeometry = (json: unknown) => GeometryQuery | undefined;

export function parseConeProps(json: unknown): Cone | undefined {
  if (!isJsonObject(json)) return undefined;
  // No identity by default here: `undefined` has to show that no axes were given, so that they can
  // be derived from the axis of the cone below.
  const axes = parseOrientation(json, false);
  const start = parsePoint3dProperty(json, "start");
  const end = parsePoint3dProperty(json, "end");
  // The radii fall back in a chain. A `radius` of 2 alone gives 2 at both ends; with an
  // `endRadius` of 1 it gives 2 and 1.
  const startRadius = parseNumberProperty(json, "startRadius", parseNumberProperty(json, "radius"));
  const endRadius = parseNumberProperty(json, "endRadius", startRadius);
  // The radii are compared with `undefined` and not tested for truth, so a radius of 0, the tip of
  // a cone, gets through.
  if (!start || !end || startRadius === undefined || endRadius === undefined) return undefined;
  // Without given axes, the Z column follows the line from start to end, and the X and Y columns,
  // square to it, span the sections.
  const sections = axes ?? Matrix3d.createRigidHeadsUp(start.vectorTo(end), AxisOrder.ZXY);
  const capped = parseBooleanProperty(json, "capped", false);
  return Cone.createBaseAndTarget(start, end, sections.columnX(), sections.columnY(), startRadius, endRadius, capped);
}

/**
 * There is no class for cylinders: the result is a cone with the same radius at both ends. Axes in
 * the JSON aren't read here.
 */
export function parseCylinderProps(json: unknown): Cone | undefined {
  if (!isJsonObject(json)) return undefined;
  const start = parsePoint3dProperty(json, "start");
  const end = parsePoint3dProperty(json, "end");
  const radius = parseNumberProperty(json, "radius");
  if (!start || !end || radius === undefined) return undefined;
  return Cone.createAxisPoints(start, end, radius, radius, parseBooleanProperty(json, "capped", false));
}

export function parseSphere(json: unknown): Sphere | undefined {
  if (!isJsonObject(json)) return undefined;
  const center = parsePoint3dProperty(json, "center");
  // Each radius falls back to the one before it. A `radiusX` of 3 and a `radiusZ` of 1 give 3, 3,
  // 1.
  const radiusX = parseNumberProperty(json, "radiusX", parseNumberProperty(json, "radius"));
  const radiusY = parseNumberProperty(json, "radiusY", radiusX);
  const radiusZ = parseNumberProperty(json, "radiusZ", radiusY);
  // Tests for truth, so a radius of 0 is refused like a missing one.
  if (!center || !radiusX || !radiusY || !radiusZ) return undefined;
  const latitudes = parseAngleSweepProps(json, "latitudeStartEnd");
  const capped = parseBooleanProperty(json, "capped", false);
  const axes = parseOrientation(json, false);
  return Sphere.createFromAxesAndScales(center, axes, radiusX, radiusY, radiusZ, latitudes, capped);
}

export function parseTorusPipe(json: unknown): TorusPipe | undefined {
  if (!isJsonObject(json)) return undefined;
  const axes = parseOrientation(json, true) ?? Matrix3d.createIdentity();
  const center = parsePoint3dProperty(json, "center");
  const majorRadius = parseNumberProperty(json, "majorRadius");
  const minorRadius = parseNumberProperty(json, "minorRadius");
  if (!center || majorRadius === undefined || minorRadius === undefined) return undefined;
  // A pipe without a usable angle goes all the way round.
  const sweep = parseAngleProperty(json, "sweepAngle") ?? Angle.createDegrees(360);
  const capped = parseBooleanProperty(json, "capped", false) ?? false;
  // Three vectors are taken as columns just as they are, so their lengths count and the full
  // matrix has to be passed on. In the other case only the X and Y columns are used.
  if (Array.isArray(json.xyzVectors) && json.xyzVectors.length === 3) {
    // The pipe may be stretched along its axis too.
    const frame = Transform.createOriginAndMatrix(center, axes);
    return TorusPipe.createInFrame(frame, majorRadius, minorRadius, sweep, capped);
  }
  const x = axes.columnX();
  return TorusPipe.createQvfTorusPipe(center, x, axes.columnY(), majorRadius, minorRadius, sweep, capped);
}

export function parseBox(json: unknown): Box | undefined {
  if (!isJsonObject(json)) return undefined;
  const origin = parsePoint3dProperty(json, "origin") ?? parsePoint3dProperty(json, "baseOrigin");
  // A single size is enough: `baseX` stands in for the rest. With `baseX` 2 and `baseY` 3, the top
  // is 2 by 3 as well and the height is 2.
  const baseX = parseNumberProperty(json, "baseX");
  const baseY = parseNumberProperty(json, "baseY", baseX);
  const topX = parseNumberProperty(json, "topX", baseX);
  const topY = parseNumberProperty(json, "topY", baseY);
  const height = parseNumberProperty(json, "height", baseX);
  const axes = parseOrientation(json, true) ?? Matrix3d.createIdentity();
  let topOrigin = parsePoint3dProperty(json, "topOrigin");
  // A given top origin wins over the height. Otherwise the origin is moved along the Z column:
  // from 1, 0, 0 with identity axes and a height of 2 it goes to 1, 0, 2. A height of 0 makes no
  // top origin, and so no box.
  if (origin && !topOrigin && height) {
    topOrigin = Matrix3d.xyzPlusMatrixTimesXYZ(origin, axes, Vector3d.create(0, 0, height), new Point3d());
  }
  if (!origin || !topOrigin || baseX === undefined || baseY === undefined) return undefined;
  if (topX === undefined || topY === undefined) return undefined;
  const capped = parseBooleanProperty(json, "capped", false) ?? false;
  return Box.createQvfBoxWithAxes(origin, axes, topOrigin, baseX, baseY, topX, topY, capped);
}

export function parseLinearSweep(json: unknown, parse: ParseGeometry): LinearSweep | undefined {
  if (!isJsonObject(json)) return undefined;
  const contour = parse(json.contour);
  // No default here: a linear or rotational sweep that doesn't say true or false is refused, while
  // the other solids count as open.
  const capped = parseBooleanProperty(json, "capped");
  const vector = parseVector3dProperty(json, "vector");
  // The parse function may return any kind of geometry, so the contour has to prove that it is a
  // collection of curves.
  if (!(contour instanceof CurveCollection) || capped === undefined || !vector) return undefined;
  return LinearSweep.create(contour as AnyCurve, vector, capped);
}

export function parseRotationalSweep(json: unknown, parse: ParseGeometry): RotationalSweep | undefined {
  if (!isJsonObject(json)) return undefined;
  const contour = parse(json.contour);
  const capped = parseBooleanProperty(json, "capped");
  const axis = parseVector3dProperty(json, "axis");
  const center = parsePoint3dProperty(json, "center");
  // Must be a plain number, in degrees. The pipe's member of the same name is read by
  // parseAngleProperty, which takes an object too.
  const degrees = parseNumberProperty(json, "sweepAngle");
  if (!(contour instanceof CurveCollection) || capped === undefined) return undefined;
  if (!axis || !center || degrees === undefined) return undefined;
  const ray = Ray3d.createCapture(center, axis);
  return RotationalSweep.create(contour as AnyCurve, ray, Angle.createDegrees(degrees), capped);
}

export function parseRuledSweep(json: unknown, parse: ParseGeometry): RuledSweep | undefined {
  if (!isJsonObject(json)) return undefined;
  // The member is called `contour`, as in the other sweeps, but holds an array here.
  const contours = loadContourArray(json, "contour", parse);
  return contours && RuledSweep.create(contours, parseBooleanProperty(json, "capped", false) ?? false);
}

/** The collections of curves in an array; `undefined` when there is none. */
export function loadContourArray(json: object, name: string, parse: ParseGeometry): AnyCurve[] | undefined {
  const value = (json as Record<string, unknown>)[name];
  if (!Array.isArray(value)) return undefined;
  const contours: AnyCurve[] = [];
  for (const entry of value) {
    const contour = parse(entry);
    // Entries of another kind are dropped and the others keep their order. If none is left, the
    // result is `undefined`, so a caller never gets an empty array.
    if (contour instanceof CurveCollection) contours.push(contour as AnyCurve);
  }
  return contours.length > 0 ? contours : undefined;
}
