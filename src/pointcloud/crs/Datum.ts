import type { PositionVector } from "./PositionVector.ts";
import type { TarsiEllipsoid } from "./TarsiEllipsoid.ts";

/** Where longitudes count from. */
export class PrimeMeridian {
  readonly code: number;
  readonly name: string;
  /** In degrees east of Greenwich. */
  readonly longitude: number;

  constructor(code: number, name: string, longitude: number) {
    this.code = code;
    this.name = name;
    this.longitude = longitude;
  }
}

/** What coordinates refer to: an ellipsoid that lies somewhere in the earth or, for heights alone, a level. */
export class Datum {
  readonly code: number;
  readonly name: string;
  readonly ellipsoid: TarsiEllipsoid | undefined;
  readonly primeMeridian: PrimeMeridian | undefined;
  readonly toWGS84: PositionVector | undefined;

  constructor(
    code: number,
    name: string,
    ellipsoid?: TarsiEllipsoid,
    primeMeridian?: PrimeMeridian,
    toWGS84?: PositionVector,
  ) {
    this.code = code;
    this.name = name;
    this.ellipsoid = ellipsoid;
    this.primeMeridian = primeMeridian;
    this.toWGS84 = toWGS84;
  }

  /** Whether the same coordinates mean the same place, to about a millimetre. */
  isCompatible(other: Datum): boolean {
    if (this.code === other.code) return true;
    if (!this.ellipsoid || !other.ellipsoid || !this.toWGS84 || !other.toWGS84) return false;
    const hasSameMeridian = (this.primeMeridian?.longitude ?? 0) === (other.primeMeridian?.longitude ?? 0);
    return hasSameMeridian && this.ellipsoid.isCompatible(other.ellipsoid) && this.toWGS84.isCompatible(other.toWGS84);
  }
}
