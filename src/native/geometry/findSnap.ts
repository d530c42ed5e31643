import {
  HitGeomType,
  SnapHeat,
  SnapMode,
  type SnapRequestProps,
  type SnapResponseProps,
} from "#common/rpc/model/SnapRequestProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { findSeenNormal } from "./findSeenNormal.ts";
import { listHatchCurves } from "./listHatchCurves.ts";
import { listSnapCurves, type SnapCurve } from "./listSnapCurves.ts";
import { SnapView } from "./SnapView.ts";
import type { UnsavedElements } from "./unsavedElements.ts";
import {
  facesViewer,
  type PlacedPrimitive,
  readPlacement,
  type StreamReader,
  toPlacement,
  tryWithElement,
  walkElement,
  walkPart,
} from "./walkElement.ts";

/** A point that may be meant. */
interface Candidate {
  readonly point: Point3d;
  readonly mode: SnapMode;
  readonly on?: SnapCurve;
  readonly other?: { readonly id: Id64String; readonly curve: CurvePrimitive };
}

/** A curve near the cursor, with its point that is nearest. */
interface NearCurve extends SnapCurve {
  readonly point: Point3d;
  readonly distance: number;
  /** As the distance, with some more for curves in front of or behind the hit. */
  readonly weight: number;
}

/** Curves that are farther from the cursor than this many times the hot distance aren't meant. */
const reach = 4;
/** This many of the nearest curves are looked at. */
const maxCurves = 12;
/** And this many lines of patterns. */
const maxHatches = 4;

/**
 * Finds the exact point of an element that is meant by a point near it. Without one of the kinds asked for, it is the point
 * itself where that lies on a surface, and else `undefined`.
 * @param createReader see `walkElement`; may leave out what lies far from the cursor
 * @param unsaved what the connection doesn't see yet
 */
export function findSnap(
  connection: SqliteConnection,
  request: SnapRequestProps,
  createReader?: (view: SnapView) => StreamReader,
  unsaved?: UnsavedElements,
): SnapResponseProps | undefined {
  const { element, modes, hotDistance, others = [] } = request;
  const view = new SnapView(request);
  const read = createReader?.(view);
  const readContent = (id: Id64String) => {
    const changed = unsaved?.get(idToInteger(id));
    const stored = changed ? toPlacement(changed.placement) : readPlacement(connection, id);
    const place =
      stored && facesViewer(connection, id, changed?.stream?.bytes)
        ? Transform.createOriginAndMatrix(stored.getOrigin(), view.findScreenAxes())
        : stored;
    const primitives = place ? walkElement(connection, id, read, place) : [];
    return listContent(primitives, view, place, (part, toWorld) => walkPart(connection, part, toWorld, read));
  };
  const content = readContent(element);
  const curves = findNearCurves(content.curves, view);
  // The lines of a pattern are many: they must not take the place of edges.
  const hatches = content.hatches.length > 0 ? findNearCurves(content.hatches, view).slice(0, maxHatches) : [];
  curves.push(...hatches);
  curves.sort((a, b) => a.weight - b.weight);
  const candidates: Candidate[] = [...content.points, ...curves.flatMap((curve) => listKeypoints(curve, request))];
  if (modes.includes(SnapMode.Intersection)) {
    candidates.push(...intersect(curves, curves, element, view));
    for (const id of others) {
      const crossings = () => intersect(curves, findNearCurves(readContent(id).curves, view), id, view);
      candidates.push(...(tryWithElement(id, crossings) ?? []));
    }
  }
  // An edge or a corner belongs to several faces: the one under the cursor is meant.
  const respond = (candidate: Candidate, heat: SnapHeat): SnapResponseProps => {
    const normal = findSeenNormal(content.surfaces, view);
    return { ...toResponse(candidate, heat), ...(normal && { normal: normal.toJSON() }) };
  };
  const best = findBest(candidates, modes, view);
  if (best && view.distanceTo(best.point) <= hotDistance) return respond(best, SnapHeat.InRange);
  // Any point of the element will do, but an edge under the cursor is what is meant.
  if (modes.includes(SnapMode.Nearest)) {
    const [nearest] = curves;
    if (nearest && (nearest.distance <= hotDistance || content.surfaces.length === 0))
      return respond({ point: nearest.point, mode: SnapMode.Nearest, on: nearest }, SnapHeat.InRange);
    if (content.surfaces.length > 0) return snapToSurface(content.surfaces, view);
  }
  if (best) return respond(best, SnapHeat.NotInRange);
  // Without an exact point, tools still want to know how the face lies.
  return content.surfaces.length > 0 ? { ...snapToSurface(content.surfaces, view), heat: SnapHeat.None } : undefined;
}

/** Chooses the point to snap to: the nearest one, whether it is an end, a middle, a centre or a crossing. */
function findBest(candidates: readonly Candidate[], modes: readonly SnapMode[], view: SnapView): Candidate | undefined {
  let best: Candidate | undefined;
  let bestDistance = Infinity;
  for (const candidate of candidates) {
    if (!modes.includes(candidate.mode)) continue;
    const distance = view.weigh(candidate.point);
    if (distance >= bestDistance) continue;
    best = candidate;
    bestDistance = distance;
  }
  return best;
}

/** What an element has for snaps, in the world. */
interface SnapContent {
  readonly curves: readonly SnapCurve[];
  /** The lines of patterns that people can snap to. */
  readonly hatches: readonly SnapCurve[];
  readonly surfaces: readonly GeometryQuery[];
  readonly points: readonly Candidate[];
}

function listContent(
  primitives: Iterable<PlacedPrimitive>,
  view: SnapView,
  place: Transform | undefined,
  walkSymbol: (part: Id64String, toWorld: Transform) => Iterable<PlacedPrimitive>,
): SnapContent {
  const curves: SnapCurve[] = [];
  const hatches: SnapCurve[] = [];
  const surfaces: GeometryQuery[] = [];
  const points: Candidate[] = [];
  if (place) points.push({ point: place.getOrigin(), mode: SnapMode.Origin });
  for (const { primitive, toWorld } of primitives) {
    if (primitive.type === "textString")
      points.push({ point: toWorld.multiplyPoint3d(primitive.textString.origin), mode: SnapMode.Origin });
    const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(toWorld) : undefined;
    if (!geometry) continue;
    if (geometry instanceof PointString3d)
      for (const point of geometry.points) points.push({ point, mode: SnapMode.NearestKeypoint });
    if (primitive.snapPattern && primitive.type === "geometryQuery")
      hatches.push(...listHatchCurves(primitive.geometry, primitive.snapPattern, toWorld, view, walkSymbol));
    const own = listSnapCurves(geometry, (start, end) => view.isEdgeNear(start, end));
    for (const curve of own) curves.push(curve);
    if (!(geometry instanceof CurvePrimitive) && (own.length === 0 || own.some((curve) => curve.parentGeomType)))
      surfaces.push(geometry);
  }
  return { curves, hatches, surfaces, points };
}

function findNearCurves(curves: readonly SnapCurve[], view: SnapView): NearCurve[] {
  const near: NearCurve[] = [];
  for (const curve of curves) {
    const point = view.findNearest(curve.curve);
    const distance = view.distanceTo(point);
    if (distance <= reach * view.hotDistance) near.push({ ...curve, point, distance, weight: view.weigh(point) });
  }
  return near.sort((a, b) => a.weight - b.weight).slice(0, maxCurves);
}

function listKeypoints(on: NearCurve, { divisor, modes }: SnapRequestProps): Candidate[] {
  const { curve, whole, findRegionCenter } = on;
  const candidates: Candidate[] = [];
  if (modes.includes(SnapMode.MidPoint)) candidates.push({ point: findMiddle([curve]), mode: SnapMode.MidPoint, on });
  if (modes.includes(SnapMode.Bisector)) candidates.push({ point: findMiddle(whole), mode: SnapMode.Bisector, on });
  if (modes.includes(SnapMode.NearestKeypoint))
    for (const point of divideEvenly(curve, Math.max(1, Math.round(divisor))))
      candidates.push({ point, mode: SnapMode.NearestKeypoint, on });
  if (modes.includes(SnapMode.Center)) {
    const center = curve instanceof Arc3d ? curve.center : findRegionCenter?.();
    if (center) candidates.push({ point: center, mode: SnapMode.Center, on });
  }
  return candidates;
}

/** Returns both ends of a curve and the points between that divide its length into equal parts. */
function divideEvenly(curve: CurvePrimitive, parts: number): Point3d[] {
  // Fractions of splines and elliptic arcs aren't those of their length.
  const length = curve.getFractionToDistanceScale() === undefined ? curve.curveLength() : 0;
  return Array.from({ length: parts + 1 }, (_, i) =>
    length > 0 && i > 0 && i < parts
      ? curve.moveSignedDistanceFromFraction(0, (length * i) / parts, false).point
      : curve.fractionToPoint(i / parts),
  );
}

/** Halfway along several curves. */
function findMiddle(curves: readonly CurvePrimitive[]): Point3d {
  if (curves.length === 1) return divideEvenly(curves[0], 2)[1];
  const lengths = curves.map((curve) => curve.curveLength());
  let rest = lengths.reduce((sum, length) => sum + length, 0) / 2;
  for (const [i, curve] of curves.entries()) {
    if (rest <= lengths[i]) return curve.moveSignedDistanceFromFraction(0, rest, false).point;
    rest -= lengths[i];
  }
  return curves[0].fractionToPoint(0.5);
}

function intersect(
  curves: readonly NearCurve[],
  others: readonly NearCurve[],
  id: Id64String,
  view: SnapView,
): Candidate[] {
  return curves.flatMap((on) =>
    others.flatMap((other) => {
      if (on.curve === other.curve) return [];
      return CurveCurve.intersectionProjectedXYPairs(view.worldToView, on.curve, false, other.curve, false).map(
        ({ detailA }) => ({
          point: detailA.point,
          mode: SnapMode.Intersection,
          on,
          other: { id, curve: other.curve },
        }),
      );
    }),
  );
}

/** The point under the cursor, with the direction that the surface faces there. */
function snapToSurface(surfaces: readonly GeometryQuery[], view: SnapView): SnapResponseProps {
  const normal = findSeenNormal(surfaces, view);
  return {
    snapPoint: view.hitPoint.toJSON(),
    snapMode: SnapMode.Nearest,
    heat: SnapHeat.InRange,
    geomType: HitGeomType.Surface,
    ...(normal && { normal: normal.toJSON() }),
  };
}

function toResponse({ point, mode, on, other }: Candidate, heat: SnapHeat): SnapResponseProps {
  return {
    snapPoint: point.toJSON(),
    snapMode: mode,
    heat,
    geomType: on ? geomTypeOf(on.curve) : HitGeomType.Point,
    ...(on?.parentGeomType !== undefined && { parentGeomType: on.parentGeomType }),
    ...(on && { primitive: toProps(on.curve) }),
    ...(other && { otherId: other.id, otherPrimitive: toProps(other.curve) }),
  };
}

function geomTypeOf(curve: CurvePrimitive): HitGeomType {
  if (curve instanceof LineSegment3d) return HitGeomType.Segment;
  return curve instanceof Arc3d ? HitGeomType.Arc : HitGeomType.Curve;
}

function toProps(curve: CurvePrimitive): GeometryProps {
  return VarnixJson.Writer.toVarnixJson(curve) as GeometryProps;
}
