import { ASystem } from "#pointcloud/base/ASystem.ts";
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import type { TarsiEllipsoid } from "./TarsiEllipsoid.ts";

/** A parameter of a method, by its code in the EPSG registry. Angles are in radians, lengths in metres. */
export interface OperationParameter {
  readonly code: number;
  readonly value: number;
}

/** What a method reads of the operation that uses it. */
export interface MethodUser {
  getSourceCRS(): CRS;
  getTargetCRS(): CRS;
}

/**
 * How an operation computes. Projections lead from longitude (x) and latitude (y) in radians to easting and northing in
 * metres, whichever of the two systems is called the source.
 */
export abstract class OperationMethod {
  readonly code: number;
  readonly name: string;
  readonly parameters: readonly OperationParameter[];

  constructor(code: number, name: string, parameters: readonly OperationParameter[] = []) {
    this.code = code;
    this.name = name;
    this.parameters = parameters;
  }

  /** Derives what depends on the systems of the operation. */
  abstract initialise(operation: MethodUser): void;
  abstract forward(sourceCRS: CRS, source: Coordinate, targetCRS: CRS, target: Coordinate): void;
  /** Computes the source from the target. */
  abstract reverse(sourceCRS: CRS, source: Coordinate, targetCRS: CRS, target: Coordinate): void;

  isCompatible(other: OperationMethod): boolean {
    if (this.code !== other.code || this.name !== other.name) return false;
    if (this.parameters.length !== other.parameters.length) return false;
    return this.parameters.every(({ code, value }) => other.getParameter(code) === value);
  }

  /** 0 for one that isn't given. */
  protected getParameter(code: number): number {
    return this.parameters.find((parameter) => parameter.code === code)?.value ?? 0;
  }
}

/** Returns the ellipsoid of the systems that an operation joins. */
export function getEllipsoid(operation: MethodUser): TarsiEllipsoid {
  const ellipsoid = (operation.getSourceCRS().getDatum() ?? operation.getTargetCRS().getDatum())?.ellipsoid;
  ASystem.assert0(ellipsoid !== undefined, "A projection needs a system with an ellipsoid");
  return ellipsoid;
}
