import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Cartographic } from "./Cartographic.ts";
import { MapCartoRectangle } from "./MapCartoRectangle.ts";
import { WebMercatorProjection } from "./WebMercatorProjection.ts";

/**
 * How the earth is divided into the tiles of a map. Each level has twice as many columns and rows as the one before.
 * Places are also given as fractions of the whole map: x from 0 in the west to 1 in the east, y from 0 where row 0 is.
 */
export abstract class MapTilingScheme {
  readonly numberOfLevelZeroTilesX: number;
  readonly numberOfLevelZeroTilesY: number;
  readonly rowZeroAtNorthPole: boolean;

  protected constructor(numberOfLevelZeroTilesX: number, numberOfLevelZeroTilesY: number, rowZeroAtNorthPole: boolean) {
    this.numberOfLevelZeroTilesX = numberOfLevelZeroTilesX;
    this.numberOfLevelZeroTilesY = numberOfLevelZeroTilesY;
    this.rowZeroAtNorthPole = rowZeroAtNorthPole;
  }

  abstract yFractionToLatitude(y: number): number;
  abstract latitudeToYFraction(latitude: number): number;

  /** Turns a fraction that goes up from the south pole into one that goes as the rows do, and back. */
  yFractionFlip(y: number): number {
    return this.rowZeroAtNorthPole ? 1 - y : y;
  }

  getNumberOfXTilesAtLevel(level: number): number {
    return level < 0 ? 1 : this.numberOfLevelZeroTilesX * 2 ** level;
  }

  getNumberOfYTilesAtLevel(level: number): number {
    return level < 0 ? 1 : this.numberOfLevelZeroTilesY * 2 ** level;
  }

  /** Returns where a column begins. It may have a fraction, for what lies within a tile. */
  tileXToFraction(column: number, level: number): number {
    return column / this.getNumberOfXTilesAtLevel(level);
  }

  tileYToFraction(row: number, level: number): number {
    return row / this.getNumberOfYTilesAtLevel(level);
  }

  tileXToLongitude(column: number, level: number): number {
    return this.xFractionToLongitude(this.tileXToFraction(column, level));
  }

  tileYToLatitude(row: number, level: number): number {
    return this.yFractionToLatitude(this.tileYToFraction(row, level));
  }

  xFractionToLongitude(x: number): number {
    return 2 * Math.PI * (x - 0.5);
  }

  longitudeToXFraction(longitude: number): number {
    return longitude / (2 * Math.PI) + 0.5;
  }

  fractionToCartographic(x: number, y: number, result?: Cartographic, height: number = 0): Cartographic {
    const place = result ?? new Cartographic();
    place.longitude = this.xFractionToLongitude(x);
    place.latitude = this.yFractionToLatitude(y);
    place.height = height;
    return place;
  }

  cartographicToFraction(latitude: number, longitude: number, result?: Point2d): Point2d {
    return Point2d.create(this.longitudeToXFraction(longitude), this.latitudeToYFraction(latitude), result);
  }

  /**
   * Returns the fractions of a point that is in metres from the earth's centre, and as z its height above the ellipsoid,
   * or 0 without terrain. `undefined` at the centre.
   */
  ecefToPixelFraction(point: XYAndZ, applyTerrain: boolean, result?: Point3d): Point3d | undefined {
    const place = Cartographic.fromEcef(point);
    if (!place) return undefined;
    const { x, y } = this.cartographicToFraction(place.latitude, place.longitude);
    return Point3d.create(x, y, applyTerrain ? place.height : 0, result);
  }

  /** Returns the part of the earth that a tile covers. A negative level has it all. */
  tileXYToRectangle(column: number, row: number, level: number, result?: MapCartoRectangle): MapCartoRectangle {
    const rectangle = result ?? new MapCartoRectangle();
    if (level < 0) {
      rectangle.setFrom(MapCartoRectangle.createMaximum());
      return rectangle;
    }
    const [southRow, northRow] = this.rowZeroAtNorthPole ? [row + 1, row] : [row, row + 1];
    rectangle.low.set(this.tileXToLongitude(column, level), this.tileYToLatitude(southRow, level));
    rectangle.high.set(this.tileXToLongitude(column + 1, level), this.tileYToLatitude(northRow, level));
    return rectangle;
  }

  /**
   * Returns what takes fractions of this map, with heights as z, to a model. It lays the earth flat as the map does, and
   * fits it to the model's scale and directions at the centre of its extents: the identity where that can't be done.
   * @param elevationOffset What height 0 has as z in the model.
   */
  computeMercatorFractionToDb(
    ecefToDb: Transform,
    elevationOffset: number,
    projectExtents: Range3d,
    applyTerrain: boolean,
  ): Transform {
    const dbToEcef = ecefToDb.inverse();
    if (!dbToEcef) return Transform.createIdentity();
    const { x, y } = projectExtents.center;
    const center = Point3d.create(x, y, elevationOffset);
    const [origin, east, north] = [center, center.plusXYZ(1, 0, 0), center.plusXYZ(0, 1, 0)].map((point) =>
      this.ecefToPixelFraction(dbToEcef.multiplyPoint3d(point), applyTerrain),
    );
    if (!origin || !east || !north) return Transform.createIdentity();
    const matrix = Matrix3d.createColumns(origin.vectorTo(east), origin.vectorTo(north), Vector3d.unitZ());
    const dbToFraction = Transform.createOriginAndMatrix(origin.minus(matrix.multiplyVector(center)), matrix);
    return dbToFraction.inverse() ?? Transform.createIdentity();
  }
}

/** Tiles of equal angles: y goes up with the latitude. */
export class GeographicTilingScheme extends MapTilingScheme {
  constructor(numberOfLevelZeroTilesX = 2, numberOfLevelZeroTilesY = 1, rowZeroAtNorthPole = false) {
    super(numberOfLevelZeroTilesX, numberOfLevelZeroTilesY, rowZeroAtNorthPole);
  }

  yFractionToLatitude(y: number): number {
    return Math.PI * (this.yFractionFlip(y) - 0.5);
  }

  latitudeToYFraction(latitude: number): number {
    return this.yFractionFlip(0.5 + latitude / Math.PI);
  }
}

/** Square tiles of the map that most services have. It ends at ±85°: latitudes beyond count as its edge. */
export class WebMercatorTilingScheme extends MapTilingScheme {
  constructor(numberOfLevelZeroTilesX = 1, numberOfLevelZeroTilesY = 1, rowZeroAtNorthPole = true) {
    super(numberOfLevelZeroTilesX, numberOfLevelZeroTilesY, rowZeroAtNorthPole);
  }

  yFractionToLatitude(y: number): number {
    return WebMercatorProjection.mercatorAngleToGeodeticLatitude(2 * Math.PI * (this.yFractionFlip(y) - 0.5));
  }

  latitudeToYFraction(latitude: number): number {
    return this.yFractionFlip(0.5 + WebMercatorProjection.geodeticLatitudeToMercatorAngle(latitude) / (2 * Math.PI));
  }
}
