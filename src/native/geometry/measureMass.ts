import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { walkElement } from "./walkElement.ts";

/** A length, an area or a volume, with its middle. */
interface Mass {
  readonly amount: number;
  readonly centroid: Point3d;
}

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
  if (amount === 0) return { status: CorvaneStatus.ERROR };
  centroid.scaleInPlace(1 / amount);
  const name = names[operation];
  return { status: CorvaneStatus.SUCCESS, [name]: amount, centroid: centroid.toJSON() };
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

/** Facets of curved surfaces turn by one degree: their volume is 0.005 % off. */
function createOptions(): StrokeOptions {
  const options = StrokeOptions.createForFacets();
  options.angleTol = Angle.createDegrees(1);
  return options;
}

function measureLength(geometry: GeometryQuery): Mass | undefined {
  const isCollection = geometry instanceof CurveCollection;
  if (!(isCollection ? !geometry.isAnyRegion() : geometry instanceof CurvePrimitive)) return undefined;
  const curves = isCollection ? geometry.collectCurvePrimitives() : [geometry as CurvePrimitive];
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const curve of curves) {
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes, createOptions());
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
  const facets = facet(geometry);
  const moments = facets && PolyfaceQuery.computePrincipalAreaMoments(facets);
  if (!moments) return undefined;
  return { amount: PolyfaceQuery.sumFacetAreas(facets), centroid: moments.localToWorldMap.getOrigin() };
}

function measureVolume(geometry: GeometryQuery): Mass | undefined {
  const isSolid = geometry instanceof SolidPrimitive && geometry.isClosedVolume;
  const isClosedMesh = geometry instanceof IndexedPolyface && PolyfaceQuery.isPolyfaceClosedByEdgePairing(geometry);
  if (!isSolid && !isClosedMesh) return undefined;
  const facets = facet(geometry);
  const moments = facets && PolyfaceQuery.computePrincipalVolumeMoments(facets);
  if (!moments) return undefined;
  // About a point of the body itself: far from the origin, products of large numbers would drown the result.
  const volume = PolyfaceQuery.sumTetrahedralVolumes(facets, facets.data.getPoint(0));
  return { amount: exactVolumeOf(geometry) ?? Math.abs(volume), centroid: moments.localToWorldMap.getOrigin() };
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

function facet(geometry: GeometryQuery): IndexedPolyface | undefined {
  if (geometry instanceof IndexedPolyface) return geometry;
  const builder = PolyfaceBuilder.create(createOptions());
  return builder.addGeometryQuery(geometry) ? builder.claimPolyface() : undefined;
}
