import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { compressPolyface } from "#geometry/mesh/compressPolyface.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { SweepContour } from "#geometry/solids/SweepContour.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { createStrokeOptions, facetGeometry } from "./facetGeometry.ts";
import { findAreaPlane } from "./findAreaPlane.ts";
import { measureRegion } from "./measureRegion.ts";
import { sumBodies } from "./sumBodies.ts";
import { type Mass, sumAreas, sumVolumes } from "./sumFacets.ts";
import { tryWithElement, walkElement } from "./walkElement.ts";

/** Adds up the lengths, areas or volumes of elements. What has none is skipped; `ERROR` when nothing is left. */
export function measureMass(
  connection: SqliteConnection,
  { operation, candidates }: MassPropertiesRequestProps,
): MassPropertiesResponseProps {
  const measure = measures[operation];
  if (!measure) return { status: CorvaneStatus.ERROR };
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const id of candidates) {
    for (const mass of tryWithElement(id, () => measureElement(connection, id, measure)) ?? []) {
      amount += mass.amount;
      centroid.plusScaled(mass.centroid, mass.amount, centroid);
    }
  }
  return respond(operation, amount, centroid);
}

function measureElement(
  connection: SqliteConnection,
  id: Id64String,
  measure: (geometry: GeometryQuery) => Mass | undefined,
): Mass[] {
  const masses: Mass[] = [];
  for (const { primitive, toWorld } of walkElement(connection, id)) {
    const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(toWorld) : undefined;
    const mass = geometry && measure(geometry);
    if (mass && mass.amount > 0) masses.push(mass);
  }
  return masses;
}

/** Adds up what was measured of several groups of elements. */
export function combineMasses(
  operation: MassPropertiesOperation,
  masses: readonly MassPropertiesResponseProps[],
): MassPropertiesResponseProps {
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const mass of masses) {
    const part = mass[names[operation]] ?? 0;
    amount += part;
    centroid.plusScaled(Point3d.fromJSON(mass.centroid), part, centroid);
  }
  return respond(operation, amount, centroid);
}

/** `weighted` is the middle times the amount. */
function respond(operation: MassPropertiesOperation, amount: number, weighted: Point3d): MassPropertiesResponseProps {
  if (!(amount > 0)) return { status: CorvaneStatus.ERROR };
  const centroid = Point3d.createScale(weighted, 1 / amount).toJSON();
  return { status: CorvaneStatus.SUCCESS, [names[operation]]: amount, centroid };
}

const names = {
  [MassPropertiesOperation.AccumulateLengths]: "length",
  [MassPropertiesOperation.AccumulateAreas]: "area",
  [MassPropertiesOperation.AccumulateVolumes]: "volume",
} as const;

const measures: Readonly<Record<number, (geometry: GeometryQuery) => Mass | undefined>> = {
  [MassPropertiesOperation.AccumulateLengths]: measureLength,
  [MassPropertiesOperation.AccumulateAreas]: measureArea,
  [MassPropertiesOperation.AccumulateVolumes]: measureVolume,
};

/** In degrees. */
const strokeAngle = 1;
const facetAngle = 10;

function measureLength(geometry: GeometryQuery): Mass | undefined {
  const isCollection = geometry instanceof CurveCollection;
  if (!(isCollection ? !geometry.isAnyRegion() : geometry instanceof CurvePrimitive)) return undefined;
  const curves = isCollection ? geometry.collectCurvePrimitives() : [geometry as CurvePrimitive];
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const curve of curves) {
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes, createStrokeOptions(strokeAngle));
    const { points } = strokes;
    let stroked = 0;
    const middle = Point3d.createZero();
    for (let i = 1; i < points.length; i++) {
      const length = points[i].distance(points[i - 1]);
      stroked += length;
      middle.plusScaled(points[i].interpolate(0.5, points[i - 1]), length, middle);
    }
    const length = curve.curveLength();
    amount += length;
    if (stroked > 0) centroid.plusScaled(middle, length / stroked, centroid);
  }
  if (amount > 0) centroid.scaleInPlace(1 / amount);
  return { amount, centroid };
}

function measureArea(geometry: GeometryQuery): Mass | undefined {
  if (geometry instanceof CurvePrimitive) return undefined;
  if (geometry instanceof CurveCollection && !geometry.isAnyRegion()) return undefined;
  const outlines = geometry instanceof CurveCollection && SweepContour.createForLinearSweep(geometry)?.outlines;
  return (outlines && measureCurvedRegion(outlines)) || measureFacets(geometry, sumAreas);
}

/**
 * Returns the exact area of a region with curved edges. `undefined` for one that crosses itself: only its facets count all that
 * it fills.
 */
function measureCurvedRegion(region: CurveCollection): Mass | undefined {
  const exact = isFlat(region) ? undefined : measureRegion(region);
  if (!exact) return undefined;
  const length = region.collectCurvePrimitives().reduce((sum, curve) => sum + curve.quickLength(), 0);
  const tolerance = 0.01 * exact.amount;
  const facets = facetGeometry(region, facetAngle, tolerance / length);
  const filled = facets && sumAreas(facets);
  return filled && Math.abs(exact.amount - filled.amount) < tolerance ? exact : undefined;
}

function measureVolume(geometry: GeometryQuery): Mass | undefined {
  if (geometry instanceof IndexedPolyface) {
    if (isClosed(geometry)) return sumBodies(geometry);
    return hasNoGaps(geometry) ? sumVolumes(geometry) : undefined;
  }
  if (!(geometry instanceof SolidPrimitive && geometry.isClosedVolume)) return undefined;
  if (geometry instanceof RuledSweep) return measureTwistedVolume(geometry);
  return (
    measureRoundVolume(geometry) ??
    measureSweptVolume(geometry) ??
    measureTurnedVolume(geometry) ??
    measureFacets(geometry, sumVolumes)
  );
}

/** Returns the volume of an extruded region whose outline has curves. */
function measureSweptVolume(solid: GeometryQuery): Mass | undefined {
  if (!(solid instanceof LinearSweep) || isFlat(solid)) return undefined;
  const region = solid.getSweepContourRef().outlines;
  const along = solid.cloneSweepVector();
  const base = measureArea(region);
  const normal = findAreaPlane(region)?.matrix.columnZ();
  if (!base || !normal) return undefined;
  return { amount: base.amount * Math.abs(normal.dotProduct(along)), centroid: base.centroid.plusScaled(along, 0.5) };
}

/** Returns the volume of a region with curved edges that turns about an axis: its area times the way of its middle. */
function measureTurnedVolume(solid: GeometryQuery): Mass | undefined {
  if (!(solid instanceof RotationalSweep)) return undefined;
  const facets = measureFacets(solid, sumVolumes);
  const region = solid.getSweepContourRef().outlines;
  const base = facets && measureCurvedRegion(region);
  if (!base) return facets;
  const { origin, direction } = solid.cloneAxisRay();
  const radius = origin.vectorTo(base.centroid).crossProduct(direction).magnitude() / direction.magnitude();
  return { amount: base.amount * radius * Math.abs(solid.getSweep().radians), centroid: facets.centroid };
}

const mirror = Transform.createRowValues(-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0);

/**
 * Twisted sides are divided into triangles along one diagonal, in the mirror image along the other one. What the body has too
 * much, its image lacks.
 */
function measureTwistedVolume(sweep: RuledSweep): Mass | undefined {
  const image = sweep.cloneTransformed(mirror);
  const own = measureFacets(sweep, sumVolumes);
  const other = image && measureFacets(image, sumVolumes);
  if (!own || !other) return own;
  const amount = (own.amount + other.amount) / 2;
  const centroid = own.centroid.interpolate(other.amount / (2 * amount), mirror.multiplyPoint3d(other.centroid));
  return { amount, centroid };
}

/**
 * Whether the edges of all facets meet. May merge the points of the mesh, since many files give each facet its own, and turn
 * over facets that face the other way than most of their neighbours.
 */
function isClosed(mesh: IndexedPolyface): boolean {
  if (PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh)) return true;
  compressPolyface(mesh);
  if (PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh)) return true;
  return PolyfaceQuery.fixFacetOrientation(mesh) > 0 && PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh);
}

/** The area of gaps that don't matter, in parts of the square of a mesh's size. */
const largestGap = 1e-6;

/**
 * Whether facets close a body although their edges don't pair, as where a corner of one lies within an edge of another. By
 * Stokes' theorem, the integral of a vector field around all facets is the flow of its curl through the gaps: fields that wave
 * in different directions find all of them.
 */
function hasNoGaps(mesh: IndexedPolyface): boolean {
  const { point, pointIndexToRead: corners } = mesh.data;
  const xyz = point.float64Data;
  const size = mesh.range().diagonal().magnitude();
  return wavingFields.every(([u, v, w, a, b, c]) => {
    // The phase of the wave at each corner.
    const phaseOf = (at: number) =>
      ((xyz[at] - xyz[0]) * u + (xyz[at + 1] - xyz[1]) * v + (xyz[at + 2] - xyz[2]) * w) / size;
    let sum = 0;
    for (let facet = 0; facet < mesh.facetCount; facet++) {
      const end = mesh.facetIndex1(facet);
      let from = 3 * corners[end - 1];
      for (let i = mesh.facetIndex0(facet); i < end; i++) {
        const to = 3 * corners[i];
        const along = (xyz[to] - xyz[from]) * a + (xyz[to + 1] - xyz[from + 1]) * b + (xyz[to + 2] - xyz[from + 2]) * c;
        const [start, turn] = [phaseOf(from), phaseOf(to) - phaseOf(from)];
        // The mean of the sine on the way.
        sum += along * Math.sin(start + turn / 2) * (Math.abs(turn) > 1e-9 ? Math.sin(turn / 2) / (turn / 2) : 1);
        from = to;
      }
    }
    return Math.abs(sum) <= largestGap * size;
  });
}

/** The direction in which each field waves, as long as its phase turns over the size of a mesh, and where it points. */
const wavingFields = [
  [2.1, 0.7, -0.4, 0.1, 0.9, 0.5],
  [-0.5, 1.9, 0.8, 0.8, -0.1, 0.6],
  [0.6, -0.9, 2.3, 0.7, 0.6, -0.2],
];

/** Into how many edges the size of what may be twisted is divided at first. */
const twistedEdges = 16;

/**
 * Measures the facets of something. What they miss of curved things shrinks with the square of their size: from two sizes
 * follows what infinitely small ones would give.
 */
function measureFacets(geometry: GeometryQuery, sum: (mesh: IndexedPolyface) => Mass | undefined): Mass | undefined {
  // The slope of a twisted surface changes also along its straight edges.
  const mayTwist = geometry instanceof RuledSweep || geometry.geometryCategory === "bsurf";
  const edge = mayTwist && sum === sumAreas ? geometry.range().diagonal().magnitude() / twistedEdges : 0;
  const measure = (angle: number) => {
    const facets = facetGeometry(geometry, angle, undefined, (edge * angle) / facetAngle);
    return facets && sum(facets);
  };
  const coarse = measure(facetAngle);
  if (!coarse || isFlat(geometry)) return coarse;
  const fine = measure(facetAngle / 2) ?? coarse;
  return {
    amount: fine.amount + (fine.amount - coarse.amount) / 3,
    centroid: coarse.centroid.interpolate(4 / 3, fine.centroid),
  };
}

/** Whether facets show something exactly. */
function isFlat(geometry: GeometryQuery): boolean {
  if (geometry instanceof IndexedPolyface || geometry instanceof Box) return true;
  const curves = geometry instanceof LinearSweep ? geometry.getCurvesRef() : geometry;
  return (
    curves instanceof CurveCollection &&
    curves.collectCurvePrimitives().every((curve) => curve instanceof LineSegment3d || curve instanceof LineString3d)
  );
}

/** Returns the volume of a sphere or a part of it, a cylinder, a cone or a bent pipe by its formula. */
function measureRoundVolume(solid: GeometryQuery): Mass | undefined {
  if (!(solid instanceof Cone || solid instanceof Sphere || solid instanceof TorusPipe)) return undefined;
  const { amount, centroid } =
    solid instanceof Cone
      ? measureCone(solid)
      : solid instanceof Sphere
        ? measureSphere(solid)
        : measureBentPipe(solid);
  const localToWorld = solid.cloneLocalToWorld();
  return {
    amount: amount * Math.abs(localToWorld.matrix.determinant()),
    centroid: localToWorld.multiplyPoint3d(centroid),
  };
}

// Each of these is in the solid's own frame.

function measureCone(cone: Cone): Mass {
  const [a, b] = [cone.getRadiusA(), cone.getRadiusB()];
  const sum = a * a + a * b + b * b;
  return { amount: (Math.PI / 3) * sum, centroid: Point3d.create(0, 0, (a * a + 2 * a * b + 3 * b * b) / (4 * sum)) };
}

function measureSphere(sphere: Sphere): Mass {
  const { startRadians, endRadians } = sphere.cloneLatitudeSweep();
  const [low, high] = [Math.sin(startRadians), Math.sin(endRadians)];
  const height = high - low;
  const squares = high * high + low * low;
  // The mean area of the sections, which are circles, and their first moment, both divided by pi.
  const section = 1 - (squares + high * low) / 3;
  const moment = ((high + low) * (2 - squares)) / 4;
  return { amount: Math.PI * Math.abs(height) * section, centroid: Point3d.create(0, 0, moment / section) };
}

function measureBentPipe(pipe: TorusPipe): Mass {
  const [bend, radius, angle] = [pipe.getMajorRadius(), pipe.getMinorRadius(), pipe.getSweepAngle().radians];
  // The outer side of the bend has more volume than the inner one.
  const distance = (bend + (radius * radius) / (4 * bend)) / angle;
  return {
    amount: Math.PI * radius * radius * bend * angle,
    centroid: Point3d.create(distance * Math.sin(angle), distance * (1 - Math.cos(angle)), 0),
  };
}
