/*
 * Projects in two stages, from the ellipsoid to a sphere that fits it at the origin, and from the
 * sphere to the plane. `initialise` sets the constants of the sphere, on which both directions
 * depend, so it must run first. `forward` goes through `getConformal` to the latitude chi on the
 * sphere; `reverse` finds chi from the plane and then approaches the latitude on the ellipsoid by
 * iteration. Angles are in radians.
 */
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import { getDifference } from "./ObliqueMercator.ts";
import { getEllipsoid, type MethodUser, OperationMethod } from "./OperationMethod.ts";

/** The double stereographic projection. The letters are those of EPSG Guidance Note 7-2. */
export class ObliqueStereographic extends OperationMethod {
  static readonly CODE = 9809;

  private e = 0;
  private n = 1;
  private c = 1;
  private chi0 = 0;
  /** Twice the radius of the sphere times the scale. */
  private diameter = 0;
  private readonly lambda0 = this.getParameter(8802);
  private readonly easting = this.getParameter(8806);
  private readonly northing = this.getParameter(8807);

  override initialise(operation: MethodUser): void {
    const { a, e, e2 } = getEllipsoid(operation);
    const phi0 = this.getParameter(8801);
    const sin = Math.sin(phi0);
    // The geometric mean of the two radii of curvature at the origin.
    const radius = (a * Math.sqrt(1 - e2)) / (1 - e2 * sin ** 2);
    this.e = e;
    this.diameter = 2 * radius * this.getParameter(8805);
    this.n = Math.sqrt(1 + (e2 * Math.cos(phi0) ** 4) / (1 - e2));
    // `getConformal` multiplies by `c`, so it must be 1 for the first pass, also when `initialise`
    // runs again. `e` and `n` have to be set by now too.
    this.c = 1;
    const w1 = this.getConformal(sin);
    const sinChi00 = (w1 - 1) / (w1 + 1);
    this.c = ((this.n + sin) * (1 - sinChi00)) / ((this.n - sin) * (1 + sinChi00));
    // With this `c`, w2 comes to (n + sin) / (n - sin), so the sine of `chi0` is that of `phi0`
    // divided by n.
    const w2 = this.c * w1;
    this.chi0 = Math.asin((w2 - 1) / (w2 + 1));
  }

  /**
   * Returns (1 + sin chi) / (1 - sin chi), which callers undo with (w - 1) / (w + 1). On a sphere
   * with n and c of 1, a sine of 0.5 gives w = 3, and 2 / 4 leads back to 0.5.
   */
  private getConformal(sin: number): number {
    const a = (1 + sin) / (1 - sin);
    const b = (1 - this.e * sin) / (1 + this.e * sin);
    return this.c * (a * b ** this.e) ** this.n;
  }

  override forward(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const { chi0 } = this;
    const difference = this.n * getDifference(source.x, this.lambda0);
    const w = this.getConformal(Math.sin(source.y));
    const chi = Math.asin((w - 1) / (w + 1));
    const across = Math.cos(chi) * Math.cos(difference);
    // One plus the cosine of the angle from the origin: 2 at the origin itself, and 0 at the
    // opposite point, which has no image.
    const B = 1 + Math.sin(chi) * Math.sin(chi0) + across * Math.cos(chi0);
    const x = this.easting + (this.diameter * Math.cos(chi) * Math.sin(difference)) / B;
    const y = this.northing + (this.diameter * (Math.sin(chi) * Math.cos(chi0) - across * Math.sin(chi0))) / B;
    target.setXYZ(x, y, source.z);
  }

  override reverse(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const { chi0, diameter, e } = this;
    const x = target.x - this.easting;
    const y = target.y - this.northing;
    const g = diameter * Math.tan(Math.PI / 4 - chi0 / 2);
    const h = 2 * diameter * Math.tan(chi0) + g;
    const i = Math.atan2(x, h + y);
    const j = Math.atan2(x, g - y) - i;
    // At the origin x, y and j are 0, so chi is `chi0`.
    const chi = chi0 + 2 * Math.atan((y - x * Math.tan(j / 2)) / diameter);
    const longitude = (j + 2 * i) / this.n + this.lambda0;
    // The isometric latitude, from which the latitude follows step by step.
    const psi = Math.log((1 + Math.sin(chi)) / (this.c * (1 - Math.sin(chi)))) / (2 * this.n);
    // Starts with the latitude that a sphere would have for psi.
    let latitude = 2 * Math.atan(Math.exp(psi)) - Math.PI / 2;
    for (let step = 0; step < 8; step++) {
      const sin = e * Math.sin(latitude);
      const found = Math.log(Math.tan(latitude / 2 + Math.PI / 4) * ((1 - sin) / (1 + sin)) ** (e / 2));
      // A Newton step: the error in psi divided by the slope of psi at this latitude. With e of 0
      // the start is already exact and the steps change nothing beyond rounding.
      latitude -= ((found - psi) * Math.cos(latitude) * (1 - sin ** 2)) / (1 - e ** 2);
    }
    source.setXYZ(longitude, latitude, target.z);
  }
}
