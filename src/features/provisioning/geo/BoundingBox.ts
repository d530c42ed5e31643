import type { BoundingBoxDto, CoordinateDto } from "#clients/site/siteRecords.ts";
import { Coordinate } from "./Coordinate.ts";
import { getEastwardDistance, getLongitudeRange } from "./longitudes.ts";

/** Degrees. Gives a single position a box. */
const approx150m = 0.00135;

/**
 * A box on the earth, from its south-western to its north-eastern corner. The western longitude is the larger one if the box
 * lies across 180°.
 */
export class BoundingBox {
  readonly low: Coordinate;
  readonly high: Coordinate;

  constructor(low: Coordinate, high: Coordinate) {
    this.low = low;
    this.high = high;
  }

  GetCenter(): Coordinate {
    return BoundingBox.GetBoundingBoxCenter(this);
  }

  toString(): string {
    return `[${this.low},${this.high}]`;
  }

  static GetBoundingBoxCenter({ low, high }: BoundingBoxDto): Coordinate {
    const longitude = low.longitude + getEastwardDistance(low.longitude, high.longitude) / 2;
    return new Coordinate(longitude > 180 ? longitude - 360 : longitude, (low.latitude + high.latitude) / 2);
  }

  static AreEqual(first: BoundingBoxDto | undefined, second: BoundingBoxDto | undefined): boolean {
    if (!first || !second) return first === second;
    return Coordinate.AreEqual(first.low, second.low) && Coordinate.AreEqual(first.high, second.high);
  }

  static FromDto({ low, high }: BoundingBoxDto): BoundingBox {
    return new BoundingBox(Coordinate.FromDto(low), Coordinate.FromDto(high));
  }

  static ToDto({ low, high }: BoundingBoxDto): BoundingBoxDto {
    return { low: Coordinate.ToDto(low), high: Coordinate.ToDto(high) };
  }
}

/**
 * Returns the smallest box around the positions, which may lie across 180°. A single position gets a box of about 300 m unless
 * `shouldNotExpandSinglePoint` is set.
 */
export function calculateCoordinateBoundingBox(
  coordinates: readonly CoordinateDto[],
  shouldNotExpandSinglePoint = false,
): BoundingBox {
  const [first] = coordinates;
  if (!first) return new BoundingBox(new Coordinate(), new Coordinate());
  const { lowLong, highLong } = getLongitudeRange(coordinates.map(({ longitude }) => longitude));
  let [south, north] = [first.latitude, first.latitude];
  for (const { latitude } of coordinates) {
    south = Math.min(south, latitude);
    north = Math.max(north, latitude);
  }
  const margin = !shouldNotExpandSinglePoint && lowLong === highLong && south === north ? approx150m : 0;
  return new BoundingBox(
    new Coordinate(lowLong - margin, south - margin),
    new Coordinate(highLong + margin, north + margin),
  );
}

/** Returns the middle of the smallest box around the positions; (0, 0) without any. */
export function getCoordinateCenter(coordinates: readonly CoordinateDto[]): Coordinate {
  return calculateCoordinateBoundingBox(coordinates, true).GetCenter();
}

/** A position, or lists of them as deep as the type of a shape has them. */
type Positions = readonly unknown[];

/** Returns the middle of a point, a line or an area in GeoJSON. */
export function getShapeCenterCoordinate({ coordinates }: { readonly coordinates: Positions }): Coordinate {
  return getCoordinateCenter(listPlaces(coordinates));
}

function listPlaces(positions: Positions): Coordinate[] {
  if (positions.every((value) => typeof value === "number"))
    return positions.length > 0 ? [new Coordinate(positions)] : [];
  return positions.flatMap((inner) => (Array.isArray(inner) ? listPlaces(inner) : []));
}
