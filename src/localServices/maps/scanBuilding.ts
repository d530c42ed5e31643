/*
 * Turns the sample building into a coloured point cloud and carries such points over to another
 * coordinate system. The parts of the layout are walked with their children, their geometry is cut
 * into facets, and samplePoints hands points back through a callback, which places them in the
 * building. Positions stay in metres from the building's corner until toCoordinateSystem takes
 * them by way of the earth's coordinates to those of a CRS.
 */
import type { BuildingPart } from "#backend/sample/building/BuildingPart.ts";
import { layOutBuilding } from "#backend/sample/building/layOutBuilding.ts";
import { Placement3d } from "#common/element/Placement3d.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import type { CRS } from "#pointcloud/crs/CRS.ts";
import { Registry } from "#pointcloud/crs/Registry.ts";
import { TarsiCrsTransform } from "#pointcloud/crs/TarsiCrsTransform.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { buildingPlace } from "./madeUpPlace.ts";

/** How far apart the points are, in metres. */
export const scanSpacing = 0.15;

/**
 * A class without a colour gives no points itself, though its children are still scanned.
 */
const colors: Partial<Record<BuildingPart["className"], readonly [number, number, number]>> = {
  Wall: [196, 148, 120],
  Slab: [190, 190, 186],
  Column: [186, 186, 182],
  Window: [120, 150, 170],
  CurtainWall: [110, 146, 168],
  Door: [120, 100, 84],
  Canopy: [150, 150, 150],
};

export interface Scan {
  /** Three for each point, in metres from the corner of the building. */
  readonly positions: Float64Array;
  /**
   * Red, green and blue for each point, from 0 to 255, at the same indices as its position.
   */
  readonly colors: Uint8Array;
}

/** Measures the surfaces of the building, as a scanner does that sees everything. */
export function scanBuilding(): Scan {
  const positions: number[] = [];
  const rgb: number[] = [];
  const { Structure, Envelope } = layOutBuilding();
  // Each part's own placement is applied alone, not on top of its parent's, so children too must
  // be placed relative to the building.
  const scan = ({ className, placement, geom, children }: BuildingPart) => {
    const color = colors[className];
    const { transform } = Placement3d.fromJSON(placement);
    for (const entry of color ? geom : []) {
      const geometry = VarnixJson.Reader.parse(entry as GeometryProps) as GeometryQuery | undefined;
      // The colours are added after the points of an entry, from here on, which keeps both lists
      // equally long.
      const before = positions.length;
      if (geometry)
        samplePoints(geometry, (point) => {
          const { x, y, z } = transform.multiplyPoint3d(point);
          positions.push(x, y, z);
        });
      // Walls aren't quite clean.
      for (let i = before; i < positions.length; i++)
        rgb.push((color?.[i % 3] ?? 0) * (0.92 + 0.08 * Math.sin(Math.floor(i / 3) ** 2)));
    }
    children?.forEach(scan);
  };
  [...Structure, ...Envelope].forEach(scan);
  // The shade lies between 0.84 and 1, so no colour leaves the range of a byte; fractions are cut
  // off. The first point of a wall has 196 * 0.92 = 180.32 as red, which becomes 180.
  return { positions: Float64Array.from(positions), colors: Uint8Array.from(rgb) };
}

function samplePoints(geometry: GeometryQuery, add: (point: Point3d) => void): void {
  const builder = PolyfaceBuilder.create();
  builder.addGeometryQuery(geometry);
  const visitor = builder.claimPolyface().createVisitor(0);
  // Small triangles have a point now and then.
  let [due, index] = [0, 0];
  while (visitor.moveToNextFacet()) {
    const corners = Array.from({ length: visitor.pointCount }, (_, i) => visitor.getPoint(i)).filter(
      (point) => point !== undefined,
    );
    // Fans out from the first corner, which suits convex facets: four corners give the triangles
    // 0-1-2 and 0-2-3.
    for (let i = 2; i < corners.length; i++) {
      const [u, v] = [corners[0].vectorTo(corners[i - 1]), corners[0].vectorTo(corners[i])];
      // What is left over carries on to the next triangle. One of half a square metre is due 0.5 /
      // 0.0225 = 22.2 points: it gets 22, and 0.2 stay due. Without this, surfaces made of small
      // triangles would stay empty.
      due += u.crossProduct(v).magnitude() / 2 / scanSpacing ** 2;
      // Spreads evenly over a parallelogram, half of which is the triangle.
      for (; due >= 1; due--) {
        // The index runs on across triangles, so that small ones don't all get their point in the
        // same spot.
        const [s, t] = [(index * 0.7548776662) % 1, (index++ * 0.5698402909) % 1];
        const isInside = s + t <= 1;
        // A point in the other half is mirrored into the triangle: 0.75 and 0.57 add up to more
        // than 1 and become 0.25 and 0.43.
        add(Point3d.createFrom(corners[0].plus2Scaled(u, isInside ? s : 1 - s, v, isInside ? t : 1 - t)));
      }
    }
  }
}

/** From the coordinates of the building to those of the earth. */
export const buildingToEcef = EcefLocation.createFromCartographicOrigin(
  Cartographic.fromDegrees(buildingPlace),
).getTransform();

/** Writes points of the building in another coordinate system. */
export function toCoordinateSystem(positions: Float64Array, crs: CRS): Float64Array {
  const convert = (x: number, y: number, z: number) => {
    const place = Cartographic.fromEcef(buildingToEcef.multiplyXYZ(x, y, z));
    if (!place) throw new Error("The building lies in the middle of the earth");
    const point = new Coordinate(place.longitudeDegrees, place.latitudeDegrees, place.height);
    // The point is both source and target. Longitude comes first in it, then latitude.
    TarsiCrsTransform.transformCRS(Registry.getCRS(4326), point, crs, point);
    return point;
  };
  // Over a few metres, every projection is as good as straight.
  const size = 20;
  const origin = convert(0, 0, 0);
  // What 20 metres along each axis of the building amount to in the other system. Only these four
  // places are really transformed, however many points there are.
  const [x, y, z] = [convert(size, 0, 0), convert(0, size, 0), convert(0, 0, size)].map((end) => end.subtract(origin));
  const converted = new Float64Array(positions.length);
  for (let i = 0; i < positions.length; i += 3) {
    // As shares of those 20 metres: 5 metres along x are a quarter of the first vector.
    const [a, b, c] = [positions[i] / size, positions[i + 1] / size, positions[i + 2] / size];
    converted[i] = origin.x + a * x.x + b * y.x + c * z.x;
    converted[i + 1] = origin.y + a * x.y + b * y.y + c * z.y;
    converted[i + 2] = origin.z + a * x.z + b * y.z + c * z.z;
  }
  return converted;
}
