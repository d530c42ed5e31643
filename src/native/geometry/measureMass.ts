import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { createStrokeOptions, facetGeometry } from "./facetGeometry.ts";
import { type Mass, sumAreas, sumVolumes } from "./sumFacets.ts";
import { walkElement } from "./walkElement.ts";

/** Adds up the lengths, areas or volumes of elements. What has none is skipped; `ERROR` when nothing is left. */
export function measureMass(
  connection: SqliteConnection,
  { operation, candidates }: MassPropertiesRequestProps,
): MassPropertiesResponseProps {
  const measure = measures[operation];
  if (!measure) return { status: CorvaneStatus.ERROR };
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const id of new Set(candidates))
    for (const { primitive, toWorld } of walkElement(connection, id)) {
      const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(toWorld) : undefined;
      const mass = geometry && measure(geometry);
      if (!mass || !(mass.amount > 0)) continue;
      amount += mass.amount;
      centroid.plusScaled(mass.centroid, mass.amount, centroid);
    }
  return respond(operation, amount, centroid);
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

/** In degrees. With facets this fine a volume is 0.005 % off. */
const facetAngle = 1;

function measureLength(geometry: GeometryQuery): Mass | undefined {
  const isCollection = geometry instanceof CurveCollection;
  if (!(isCollection ? !geometry.isAnyRegion() : geometry instanceof CurvePrimitive)) return undefined;
  const curves = isCollection ? geometry.collectCurvePrimitives() : [geometry as CurvePrimitive];
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const curve of curves) {
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes, createStrokeOptions(facetAngle));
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
  const facets = facetGeometry(geometry, facetAngle);
  return facets && sumAreas(facets);
}

function measureVolume(geometry: GeometryQuery): Mass | undefined {
  const isSolid = geometry instanceof SolidPrimitive && geometry.isClosedVolume;
  const isClosedMesh = geometry instanceof IndexedPolyface && PolyfaceQuery.isPolyfaceClosedByEdgePairing(geometry);
  if (!isSolid && !isClosedMesh) return undefined;
  const facets = facetGeometry(geometry, facetAngle);
  const mass = facets && sumVolumes(facets);
  return mass && { amount: exactVolumeOf(geometry) ?? mass.amount, centroid: mass.centroid };
}

/** Of bodies with a closed formula. */
function exactVolumeOf(solid: GeometryQuery): number | undefined {
  if (solid instanceof Sphere && solid.latitudeSweepFraction === 1)
    return (4 / 3) * Math.PI * Math.abs(solid.cloneLocalToWorld().matrix.determinant());
  if (!(solid instanceof Cone)) return undefined;
  const [a, b] = [solid.getRadiusA(), solid.getRadiusB()];
  const frame = Math.abs(solid.cloneLocalToWorld().matrix.determinant());
  return (Math.PI / 3) * (a * a + a * b + b * b) * frame;
}
