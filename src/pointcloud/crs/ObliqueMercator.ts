/*
 * Projects between longitude and latitude in radians and a plane whose main axis follows an
 * oblique line through a centre. `initialise` derives the constants from the ellipsoid and the
 * parameters and must run before `forward` or `reverse`, which just read them. `forward` finds the
 * distances u along and v across the initial line, turns them by `gammaC` and adds the false
 * easting and northing; `reverse` goes the other way and gets the latitude from a series. In both
 * directions `source` is the geographic point and `target` the projected one.
 */
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import { getEllipsoid, type MethodUser, OperationMethod, type OperationParameter } from "./OperationMethod.ts";

/** Hotine Oblique Mercator, variant B. The letters are those of EPSG Guidance Note 7-2. */
export class ObliqueMercator extends OperationMethod {
  static readonly CODE = 9815;

  private e = 0;
  private A = 0;
  private B = 0;
  private H = 0;
  private gamma0 = 0;
  private lambda0 = 0;
  /** How far the centre lies along the initial line, with the sign of its latitude. */
  private uCentre = 0;
  /** Factors of the sines of 2, 4, 6 and 8 times the conformal latitude. */
  private series: readonly number[] = [];
  /**
   * Field initialisers run after `super(...)`, so the parameters are in place when this reads
   * them.
   */
  private readonly lambdaC = this.getParameter(8812);
  private readonly gammaC = this.getParameter(8814);
  private readonly easting = this.getParameter(8816);
  private readonly northing = this.getParameter(8817);

  constructor(code: number, name: string, parameters: readonly OperationParameter[]) {
    super(code, name, parameters);
  }

  override initialise(operation: MethodUser): void {
    const { a, e, e2 } = getEllipsoid(operation);
    const phiC = this.getParameter(8811);
    const alphaC = this.getParameter(8813);
    const scale = this.getParameter(8815);
    const sin = Math.sin(phiC);
    const cos = Math.cos(phiC);
    const sign = phiC < 0 ? -1 : 1;
    this.e = e;
    // On a sphere, where `e2` is 0, B is 1 and A is the radius times the scale.
    this.B = Math.sqrt(1 + (e2 * cos ** 4) / (1 - e2));
    this.A = (a * this.B * scale * Math.sqrt(1 - e2)) / (1 - e2 * sin ** 2);
    // At the equator D is exactly 1, and rounding could bring it slightly below, which would make
    // the root NaN.
    const D = Math.max(1, (this.B * Math.sqrt(1 - e2)) / (cos * Math.sqrt(1 - e2 * sin ** 2)));
    const root = Math.sqrt(D ** 2 - 1);
    const F = D + root * sign;
    this.H = F * getConformalTangent(phiC, e) ** this.B;
    // As F and 1 / F are D plus and minus the root, G is the root with the sign of the latitude. D
    // = 1.25 gives root 0.75, F = 2 in the north and G = (2 - 0.5) / 2 = 0.75.
    const G = (F - 1 / F) / 2;
    this.gamma0 = Math.asin(Math.sin(alphaC) / D);
    // Where the initial line leads due east, as in Switzerland, the sine is 1, and may come out as more.
    const isDueEast = Math.abs(Math.cos(alphaC)) < 1e-12;
    // `Math.asin` gives NaN for anything beyond 1, so the due-east case takes the bare sign.
    const sine = isDueEast ? Math.sign(G * Math.sin(alphaC)) : G * Math.tan(this.gamma0);
    this.lambda0 = this.lambdaC - Math.asin(sine) / this.B;
    const uC = isDueEast
      ? this.A * (this.lambdaC - this.lambda0)
      : (this.A / this.B) * Math.atan2(root, Math.cos(alphaC));
    this.uCentre = Math.abs(uC) * sign;
    this.series = [
      e2 / 2 + (5 * e2 ** 2) / 24 + e2 ** 3 / 12 + (13 * e2 ** 4) / 360,
      (7 * e2 ** 2) / 48 + (29 * e2 ** 3) / 240 + (811 * e2 ** 4) / 11_520,
      (7 * e2 ** 3) / 120 + (81 * e2 ** 4) / 1120,
      (4279 * e2 ** 4) / 161_280,
    ];
  }

  override forward(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const { A, B, gamma0, gammaC } = this;
    const Q = this.H / getConformalTangent(source.y, this.e) ** B;
    const S = (Q - 1 / Q) / 2;
    const T = (Q + 1 / Q) / 2;
    // Taken the short way round: from 170 to -170 degrees is 20, not -340.
    const angle = B * getDifference(source.x, this.lambda0);
    const V = Math.sin(angle);
    const U = (S * Math.sin(gamma0) - V * Math.cos(gamma0)) / T;
    // v is 0 where U is 0, which is on the initial line, and grows without bound as U nears 1 or
    // -1.
    const v = (A * Math.log((1 - U) / (1 + U))) / (2 * B);
    const along = S * Math.cos(gamma0) + V * Math.sin(gamma0);
    // Subtracting `uCentre` makes u 0 at the centre, which therefore lands on the false easting
    // and northing themselves.
    const u = (A / B) * Math.atan2(along, Math.cos(angle)) - this.uCentre;
    const x = v * Math.cos(gammaC) + u * Math.sin(gammaC) + this.easting;
    const y = u * Math.cos(gammaC) - v * Math.sin(gammaC) + this.northing;
    // Written last, since source and target may be the same object. The height passes through
    // unchanged.
    target.setXYZ(x, y, source.z);
  }

  override reverse(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const { A, B, gamma0, gammaC } = this;
    const x = target.x - this.easting;
    const y = target.y - this.northing;
    // Turns back by `gammaC`, the inverse of the rotation in `forward`.
    const v = x * Math.cos(gammaC) - y * Math.sin(gammaC);
    const u = y * Math.cos(gammaC) + x * Math.sin(gammaC) + this.uCentre;
    const Q = Math.exp((-B * v) / A);
    const S = (Q - 1 / Q) / 2;
    const T = (Q + 1 / Q) / 2;
    const V = Math.sin((B * u) / A);
    const U = (V * Math.cos(gamma0) + S * Math.sin(gamma0)) / T;
    // Solves the equation for Q in `forward` for the conformal tangent, from which the conformal
    // latitude chi follows.
    const t = (this.H / Math.sqrt((1 + U) / (1 - U))) ** (1 / B);
    const chi = Math.PI / 2 - 2 * Math.atan(t);
    // Starts from chi and adds the terms with the sines of 2, 4, 6 and 8 chi. On a sphere the
    // factors are 0 and chi is the latitude.
    const latitude = this.series.reduce((sum, factor, i) => sum + factor * Math.sin(2 * (i + 1) * chi), chi);
    const across = S * Math.cos(gamma0) - V * Math.sin(gamma0);
    const longitude = this.lambda0 - Math.atan2(across, Math.cos((B * u) / A)) / B;
    source.setXYZ(longitude, latitude, target.z);
  }
}

function getConformalTangent(latitude: number, e: number): number {
  const sin = e * Math.sin(latitude);
  // 1 at the equator, falling toward 0 at the north pole and growing toward the south pole.
  return Math.tan(Math.PI / 4 - latitude / 2) / ((1 - sin) / (1 + sin)) ** (e / 2);
}

/** Returns how far one longitude is from another, from -π to π. */
export function getDifference(longitude: number, from: number): number {
  const difference = longitude - from;
  // Removes whole turns: a difference of 6 rounds to one turn and becomes about -0.283.
  return difference - 2 * Math.PI * Math.round(difference / (2 * Math.PI));
}
