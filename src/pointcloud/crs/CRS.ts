/*
 * Describes coordinate reference systems, tells whether two of them agree, and converts between
 * degrees and projected coordinates. On the way to projected coordinates, degrees become radians,
 * the projection turns them into standard coordinates, and the coordinate system, if there is one,
 * puts these into local order and units; the way back undoes the steps in reverse. Systems refer
 * to one another: a projected one to its base, a compound one to its two components. Loading the
 * module also registers WGS 84 in `Registry`.
 */
import { Angle } from "#geometry/foundation/Angle.ts";
import type { AList } from "#pointcloud/base/AList.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CoordinateSystem } from "./CoordinateSystem.ts";
import { Datum, PrimeMeridian } from "./Datum.ts";
import { Operation } from "./Operation.ts";
import { PositionVector } from "./PositionVector.ts";
import { Registry } from "./Registry.ts";
import { TarsiEllipsoid } from "./TarsiEllipsoid.ts";
import { TarsiUnit } from "./TarsiUnit.ts";

const CRSType = {
  COMPOUND: 1,
  ENGINEERING: 2,
  GEOCENTRIC: 3,
  GEOGRAPHIC_2D: 4,
  GEOGRAPHIC_3D: 5,
  PROJECTED: 6,
  VERTICAL: 7,
} as const;
export type CRSType = (typeof CRSType)[keyof typeof CRSType];

/**
 * Serves both directions, `parseCRSType` and `labelCRSType`, so a new kind needs an entry here or
 * both will throw for it.
 */
const labels = new Map<CRSType, string>([
  [CRSType.COMPOUND, "compound"],
  [CRSType.ENGINEERING, "engineering"],
  [CRSType.GEOCENTRIC, "geocentric"],
  [CRSType.GEOGRAPHIC_2D, "geographic 2D"],
  [CRSType.GEOGRAPHIC_3D, "geographic 3D"],
  [CRSType.PROJECTED, "projected"],
  [CRSType.VERTICAL, "vertical"],
]);

/** A system in which places on the earth have coordinates. */
export class CRS {
  /**
   * Other modules reach the numbers through these constants, since of `CRSType` just the type is
   * exported.
   */
  static readonly COMPOUND = CRSType.COMPOUND;
  static readonly ENGINEERING = CRSType.ENGINEERING;
  static readonly GEOCENTRIC = CRSType.GEOCENTRIC;
  static readonly GEOGRAPHIC_2D = CRSType.GEOGRAPHIC_2D;
  static readonly GEOGRAPHIC_3D = CRSType.GEOGRAPHIC_3D;
  static readonly PROJECTED = CRSType.PROJECTED;
  static readonly VERTICAL = CRSType.VERTICAL;
  static readonly WGS84_2D_CRS_CODE = 4326;

  readonly name: string;
  readonly area: number;
  readonly type: CRSType;
  readonly csCode: number;
  /** Absent for the standard order and units: metres, and degrees in geographic systems. */
  coordinateSystem: CoordinateSystem | undefined;
  readonly projection: Operation | undefined;
  readonly transformationsToWGS: AList<Operation> | undefined;
  readonly transformationToWGS: Operation | undefined;
  horizontalComponent: CRS | undefined;
  verticalComponent: CRS | undefined;
  textForm: string | undefined;
  accessTime = 0;
  private readonly code: number;
  private readonly datum: Datum | undefined;
  private readonly baseCRS: CRS | undefined;

  /**
   * Leaves the coordinate system, the components and the text form unset; they are assigned
   * afterwards.
   */
  constructor(
    code: number,
    name: string,
    area: number,
    type: CRSType,
    csCode: number,
    datum?: Datum,
    baseCRS?: CRS,
    projection?: Operation,
    transformationsToWGS?: AList<Operation>,
  ) {
    this.code = code;
    this.name = name;
    this.area = area;
    this.type = type;
    this.csCode = csCode;
    this.datum = datum;
    this.baseCRS = baseCRS;
    this.projection = projection;
    this.transformationsToWGS = transformationsToWGS;
    // Chosen once, so a transformation added to the list later doesn't change it.
    this.transformationToWGS = Operation.getLatestTransformation(transformationsToWGS);
  }

  /** Joins a system of places with one of heights. */
  static createCompound(
    code: number,
    name: string,
    area: number,
    horizontalCRS: CRS | undefined,
    verticalCRS: CRS | undefined,
  ): CRS {
    // Presence is checked first because the checks of the kind call methods on both systems.
    ASystem.assert0(horizontalCRS !== undefined, "No horizontal CRS");
    ASystem.assert0(verticalCRS !== undefined, "No vertical CRS");
    // Refuses just vertical systems; any other kind passes as the horizontal part.
    ASystem.assert0(!horizontalCRS.isVertical(), `CRS is not horizontal: ${horizontalCRS}`);
    ASystem.assert0(verticalCRS.isVertical(), `CRS is not vertical: ${verticalCRS}`);
    // The compound gets no datum or base of its own, so its `getDatum` returns `undefined`;
    // callers ask the components.
    const compound = new CRS(code, name, area, CRSType.COMPOUND, 0);
    compound.horizontalComponent = horizontalCRS;
    compound.verticalComponent = verticalCRS;
    return compound;
  }

  getCode(): number {
    return this.code;
  }

  /** The datum of a projected system is that of the system it is projected from. */
  getDatum(): Datum | undefined {
    return this.datum ?? this.baseCRS?.getDatum();
  }

  getBaseCRS(): CRS | undefined {
    return this.baseCRS;
  }

  isProjected(): boolean {
    return this.type === CRSType.PROJECTED;
  }

  isGeographic(): boolean {
    return this.type === CRSType.GEOGRAPHIC_2D || this.type === CRSType.GEOGRAPHIC_3D;
  }

  isVertical(): boolean {
    return this.type === CRSType.VERTICAL;
  }

  hasVerticalComponent(): boolean {
    return this.isVertical() || this.verticalComponent !== undefined;
  }

  /** Whether the same coordinates mean the same place. */
  isCompatible(other: CRS): boolean {
    // Equal codes settle the matter, without a look at datum, axes or projection.
    if (this.code === other.code) return true;
    // Geographic systems in 2D and 3D count as one kind here.
    if (this.type !== other.type && !(this.isGeographic() && other.isGeographic())) return false;
    // These two kinds agree by equal code alone; the components of compounds aren't compared.
    if (this.type === CRSType.COMPOUND || this.type === CRSType.ENGINEERING) return false;
    const [datum, otherDatum] = [this.getDatum(), other.getDatum()];
    // A missing datum on either side means no, since nothing then shows that the places agree.
    if (!datum || !otherDatum?.isCompatible(datum) || !this.hasSameAxes(other)) return false;
    if (!this.isProjected()) return true;
    const [method, otherMethod] = [this.projection?.method, other.projection?.method];
    // The same datum and axes aren't enough for projected systems, as their projections may still
    // differ. A missing method on either side counts as a difference.
    return method !== undefined && otherMethod !== undefined && method.isCompatible(otherMethod);
  }

  private hasSameAxes({ coordinateSystem: other }: CRS): boolean {
    const own = this.coordinateSystem;
    // An absent coordinate system stands for the standard one, so the present one must be an
    // identity. With both absent the chain yields `undefined`, which differs from `false` and so
    // counts as the same.
    if (!own || !other) return (own ?? other)?.isIdentity() !== false;
    return own.isCompatible(other);
  }

  /** Whether this system is projected from a geographic one. */
  isProjectionOf(geographic: CRS): boolean {
    if (!this.isProjected() || !this.projection || !this.baseCRS) return false;
    return geographic.isGeographic() && this.baseCRS.isCompatible(geographic);
  }

  /** Projects a longitude and latitude in degrees. Returns `projected`, or a new point without it. */
  toProjected({ x, y, z }: Coordinate, projected = new Coordinate()): Coordinate {
    // Projections work in radians: a longitude of 9 degrees becomes about 0.157. The new point
    // also keeps the caller's one unchanged.
    const point = new Coordinate(x / Angle.degreesPerRadian, y / Angle.degreesPerRadian, z);
    // Source and target are one object, so a projection must read its input before it writes the
    // result.
    this.getProjection().forward(point, point);
    // Needed even when local coordinates follow, because a system of two axes leaves the local z
    // as it finds it, and that would be the old z of `projected`.
    projected.set(point);
    this.coordinateSystem?.standardToLocal(point, projected);
    return projected;
  }

  /** Returns the longitude and latitude in degrees. */
  fromProjected(projected: Coordinate, geographic = new Coordinate()): Coordinate {
    // Works on a copy, as `localToStandard` overwrites its second argument.
    const point = projected.copy();
    this.coordinateSystem?.localToStandard(point, point);
    // The geographic point comes first in both directions: here it receives the result, in
    // `forward` it is the input.
    this.getProjection().reverse(geographic, point);
    geographic.setXYZ(geographic.x * Angle.degreesPerRadian, geographic.y * Angle.degreesPerRadian, geographic.z);
    return geographic;
  }

  private getProjection(): Operation {
    // Turns a call on a system without a projection into a clear error, and narrows the type for
    // the return.
    ASystem.assert0(this.projection !== undefined, `CRS is not projected: ${this}`);
    return this.projection;
  }

  /** Letter case doesn't count. */
  static parseCRSType(text: string): CRSType {
    for (const [type, label] of labels) if (label.toLowerCase() === text.toLowerCase()) return type;
    throw new Error(`Assert failed: CRS kind '${text}' not found`);
  }

  static labelCRSType(type: number): string {
    const label = labels.get(type as CRSType);
    // The argument is a plain number, so one outside the known kinds has to be caught here.
    ASystem.assert0(label !== undefined, `CRS type '${type}' not found`);
    return label;
  }

  toString(): string {
    // Codes of 0 or less are left out: 4326 gives "WGS 84 (EPSG:4326)", code 0 just the name.
    return this.code > 0 ? `${this.name} (EPSG:${this.code})` : this.name;
  }
}

const wgs84Ellipsoid = new TarsiEllipsoid(7030, "WGS 84", TarsiUnit.METER, 6378137, 298.257223563, 0);
const greenwich = new PrimeMeridian(8901, "Greenwich", 0);
/**
 * All zero, because WGS 84 is itself the datum to which such shifts lead.
 */
const noShift = new PositionVector(0, 0, 0, 0, 0, 0, 0);
const wgs84Datum = new Datum(6326, "World Geodetic System 1984", wgs84Ellipsoid, greenwich, noShift);
// Runs on loading, so importing this module is enough to have the system in the registry.
Registry.addCRS(new CRS(CRS.WGS84_2D_CRS_CODE, "WGS 84", 1262, CRSType.GEOGRAPHIC_2D, 6422, wgs84Datum));
