import { ASystem } from "#pointcloud/base/ASystem.ts";
import { Registry } from "./Registry.ts";

/** A unit of length or angle. A value times B divided by C is in the target unit; chains of targets end at metre and radian. */
export class TarsiUnit {
  static readonly METER = 9001;
  static readonly RADIAN = 9101;
  static readonly DEGREE = 9102;
  /** Degrees, minutes and seconds as D.MMSSsss. */
  static readonly DMS = 9110;
  /** Degrees and minutes as D.MMmmm. */
  static readonly DM = 9111;

  readonly code: number;
  readonly name: string;
  readonly abbreviation: string;
  readonly type: "length" | "angle";
  private readonly targetCode: number;
  private readonly b: number;
  private readonly c: number;
  private target: TarsiUnit | undefined;

  constructor(
    code: number,
    name: string,
    abbreviation: string,
    type: "length" | "angle",
    targetCode: number,
    b: number,
    c: number,
  ) {
    this.code = code;
    this.name = name;
    this.abbreviation = abbreviation;
    this.type = type;
    this.targetCode = targetCode;
    this.b = b;
    this.c = c;
  }

  /** Converts to metres or radians. */
  toStandard(value: number): number {
    if (this.code === this.targetCode) return value;
    const target = this.getTarget();
    if (this.code === TarsiUnit.DMS) return target.toStandard(TarsiUnit.dmsToDeg(value));
    if (this.code === TarsiUnit.DM) return target.toStandard(TarsiUnit.dmToDeg(value));
    return target.toStandard((value * this.b) / this.c);
  }

  /** Converts from metres or radians. */
  fromStandard(value: number): number {
    if (this.code === this.targetCode) return value;
    const inTarget = this.getTarget().fromStandard(value);
    if (this.code === TarsiUnit.DMS) return TarsiUnit.degToDms(inTarget);
    if (this.code === TarsiUnit.DM) return TarsiUnit.degToDm(inTarget);
    return (inTarget * this.c) / this.b;
  }

  private getTarget(): TarsiUnit {
    this.target ??= Registry.getUnit(this.targetCode);
    return this.target;
  }

  static dmsToDeg(dms: number): number {
    const value = Math.abs(dms);
    const [whole, fraction] = splitPacked(value * 10_000);
    const [deg, min, sec] = [Math.floor(whole / 10_000), Math.floor(whole / 100) % 100, whole % 100];
    ASystem.assert0(deg <= 360, `Invalid deg (${deg}) in DMS ${value}`);
    ASystem.assert0(min < 60, `Invalid min (${min}) in DMS ${value}`);
    ASystem.assert0(sec < 60, `Invalid sec (${sec}) in DMS ${value}`);
    ASystem.assert0(fraction >= 0 && fraction <= 1, `Invalid fraction (${fraction}) in DMS ${value}`);
    return Math.sign(dms) * (deg + min / 60 + (sec + fraction) / 3600);
  }

  static dmToDeg(dm: number): number {
    const value = Math.abs(dm);
    const [whole, fraction] = splitPacked(value * 100);
    const [deg, min] = [Math.floor(whole / 100), whole % 100];
    ASystem.assert0(deg <= 180, `Invalid deg (${deg}) in DM ${value}`);
    ASystem.assert0(min < 60, `Invalid min (${min}) in DM ${value}`);
    ASystem.assert0(fraction >= 0 && fraction <= 1, `Invalid fraction (${fraction}) in DM ${value}`);
    return Math.sign(dm) * (deg + (min + fraction) / 60);
  }

  static degToDms(deg: number): number {
    const seconds = roundOff(Math.abs(deg) * 3600);
    const minutes = Math.floor(seconds / 60);
    const packed = Math.floor(minutes / 60) + (minutes % 60) / 100 + (seconds - 60 * minutes) / 10_000;
    return Math.sign(deg) * packed;
  }

  static degToDm(deg: number): number {
    const minutes = roundOff(Math.abs(deg) * 60);
    const whole = Math.floor(minutes / 60);
    return Math.sign(deg) * (whole + (minutes - 60 * whole) / 100);
  }
}

/**
 * Returns the whole part and the fraction. Just below a whole number, the fraction is 1: so a full minute is carried over,
 * rather than taken for 60 seconds.
 */
function splitPacked(value: number): [whole: number, fraction: number] {
  const whole = Math.floor(value);
  const fraction = value - whole;
  // The least significant place is that of the smallest unit: 59.99999 seconds have the whole part 59.
  return [whole, fraction > 1 - 1e-4 ? 1 : fraction];
}

/** Takes away what rounding leaves below a full minute or degree. */
function roundOff(value: number): number {
  const nearest = Math.round(value);
  return Math.abs(value - nearest) < 1e-8 ? nearest : value;
}

const { METER, RADIAN, DEGREE, DMS, DM } = TarsiUnit;
for (const unit of [
  new TarsiUnit(METER, "metre", "m", "length", METER, 1, 1),
  new TarsiUnit(9002, "foot", "ft", "length", METER, 0.3048, 1),
  new TarsiUnit(9003, "US survey foot", "ftUS", "length", METER, 12, 39.37),
  new TarsiUnit(RADIAN, "radian", "rad", "angle", RADIAN, 1, 1),
  new TarsiUnit(DEGREE, "degree", "°", "angle", RADIAN, Math.PI, 180),
  new TarsiUnit(9105, "grad", "gr", "angle", RADIAN, Math.PI, 200),
  new TarsiUnit(DMS, "sexagesimal DMS", "DMS", "angle", DEGREE, 1, 1),
  new TarsiUnit(DM, "sexagesimal DM", "DM", "angle", DEGREE, 1, 1),
])
  Registry.addUnit(unit);
