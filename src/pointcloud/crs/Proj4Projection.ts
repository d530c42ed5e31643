import proj4, { type Converter } from "proj4";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import { getEllipsoid, type MethodUser, OperationMethod } from "./OperationMethod.ts";

/** A projection that `proj4` computes. Its axes are those that the definition has. */
export class Proj4Projection extends OperationMethod {
  private readonly definition: string;
  private readonly geographic: string | undefined;
  private converter: Converter | undefined;

  /**
   * @param definition in the notation of `proj4`; the ellipsoid is that of the systems unless `geographic` is given
   * @param geographic is what longitudes and latitudes refer to, in the same notation
   */
  constructor(name: string, definition: string, geographic?: string) {
    super(0, name);
    this.definition = definition;
    this.geographic = geographic;
  }

  override initialise(operation: MethodUser): void {
    if (this.geographic) {
      this.converter = proj4(this.geographic, this.definition);
      return;
    }
    const { a, b } = getEllipsoid(operation);
    const shape = `+a=${a} +b=${b} +no_defs`;
    this.converter = proj4(`+proj=longlat ${shape}`, `${this.definition} ${shape}`);
  }

  override forward(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const degrees = [source.x * Angle.degreesPerRadian, source.y * Angle.degreesPerRadian];
    const [x, y] = this.getConverter().forward(degrees, true);
    target.setXYZ(x, y, source.z);
  }

  override reverse(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const [longitude, latitude] = this.getConverter().inverse([target.x, target.y], true);
    source.setXYZ(longitude / Angle.degreesPerRadian, latitude / Angle.degreesPerRadian, target.z);
  }

  override isCompatible(other: OperationMethod): boolean {
    return other instanceof Proj4Projection && other.definition === this.definition;
  }

  private getConverter(): Converter {
    if (!this.converter) throw new Error(`The projection "${this.name}" isn't initialised`);
    return this.converter;
  }
}
