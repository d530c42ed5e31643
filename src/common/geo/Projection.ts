/*
 * Holds the parameters of a map projection, with an optional affine step, as read-only values that
 * can be compared and written as JSON. Nothing here projects a point. Props enter through the
 * constructors, which `fromJSON` also calls, and `toJSON` gives plain props back. A projection
 * parameter that isn't given stays `undefined`, whereas a missing affine coefficient gets a
 * number, so the two classes compare and write themselves differently.
 */
import { areClose, withoutAbsent } from "./compareRecords.ts";

/**
 * Coefficients left out take those of the identity: `{ translationX: 5 }` moves x by 5 and leaves
 * y alone.
 */
export interface AffineTransformProps {
  readonly translationX?: number;
  readonly a1?: number;
  readonly a2?: number;
  readonly translationY?: number;
  readonly b1?: number;
  readonly b2?: number;
}

/**
 * `equals` compares just these names, so a coefficient added to the class has to be added here
 * too.
 */
const affineNames = ["translationX", "a1", "a2", "translationY", "b1", "b2"] as const;

/** x' = translationX + a1 x + a2 y, y' = translationY + b1 x + b2 y. */
export class AffineTransform implements Required<AffineTransformProps> {
  readonly translationX: number;
  readonly a1: number;
  readonly a2: number;
  readonly translationY: number;
  readonly b1: number;
  readonly b2: number;

  constructor(props: AffineTransformProps = {}) {
    // `??` replaces only null and `undefined`, so a given 0 is kept, even for `a1` and `b2`, whose
    // default is 1.
    this.translationX = props.translationX ?? 0;
    this.a1 = props.a1 ?? 1;
    this.a2 = props.a2 ?? 0;
    this.translationY = props.translationY ?? 0;
    this.b1 = props.b1 ?? 0;
    this.b2 = props.b2 ?? 1;
  }

  static fromJSON(props: AffineTransformProps): AffineTransform {
    return new AffineTransform(props);
  }

  equals(other: AffineTransform): boolean {
    // The tolerance is absolute, and the same for translations and factors: an `a1` of 1 equals
    // one of 1.0000000005, but not one of 1.00000001.
    return affineNames.every((name) => areClose(this[name], other[name], 1e-9));
  }

  toJSON(): Required<AffineTransformProps> {
    // The spread takes the six fields and no methods, as those are on the prototype. Defaults are
    // written out as well.
    return { ...this };
  }
}

export interface ProjectionProps {
  /** Such as "TransverseMercator". */
  readonly method?: string | undefined;
  readonly falseEasting?: number | undefined;
  readonly falseNorthing?: number | undefined;
  readonly centralMeridian?: number | undefined;
  readonly latitudeOfOrigin?: number | undefined;
  readonly longitudeOfOrigin?: number | undefined;
  readonly scaleFactor?: number | undefined;
  readonly elevationAboveGeoid?: number | undefined;
  readonly geoidSeparation?: number | undefined;
  readonly affine?: AffineTransformProps | undefined;
  readonly standardParallel?: number | undefined;
  readonly standardParallel1?: number | undefined;
  readonly standardParallel2?: number | undefined;
  readonly zoneNumber?: number | undefined;
  readonly hemisphere?: string | undefined;
  readonly centralPointLongitude?: number | undefined;
  readonly centralPointLatitude?: number | undefined;
  readonly point1Longitude?: number | undefined;
  readonly point1Latitude?: number | undefined;
  readonly point2Longitude?: number | undefined;
  readonly point2Latitude?: number | undefined;
  readonly danishSystem34Region?: string | undefined;
  readonly azimuth?: number | undefined;
}

/** How the earth is laid out flat. Lengths are in metres, angles in degrees. */
export class Projection implements ProjectionProps {
  readonly method: string | undefined;
  readonly falseEasting: number | undefined;
  readonly falseNorthing: number | undefined;
  readonly centralMeridian: number | undefined;
  readonly latitudeOfOrigin: number | undefined;
  readonly longitudeOfOrigin: number | undefined;
  readonly scaleFactor: number | undefined;
  readonly elevationAboveGeoid: number | undefined;
  readonly geoidSeparation: number | undefined;
  readonly affine: AffineTransform | undefined;
  readonly standardParallel: number | undefined;
  readonly standardParallel1: number | undefined;
  readonly standardParallel2: number | undefined;
  readonly zoneNumber: number | undefined;
  readonly hemisphere: string | undefined;
  readonly centralPointLongitude: number | undefined;
  readonly centralPointLatitude: number | undefined;
  readonly point1Longitude: number | undefined;
  readonly point1Latitude: number | undefined;
  readonly point2Longitude: number | undefined;
  readonly point2Latitude: number | undefined;
  readonly danishSystem34Region: string | undefined;
  readonly azimuth: number | undefined;

  /**
   * Each field is assigned even when its value is `undefined`. `equals` relies on this, since it
   * goes through the fields that the object itself has.
   */
  constructor(props: ProjectionProps = {}) {
    this.method = props.method;
    this.falseEasting = props.falseEasting;
    this.falseNorthing = props.falseNorthing;
    this.centralMeridian = props.centralMeridian;
    this.latitudeOfOrigin = props.latitudeOfOrigin;
    this.longitudeOfOrigin = props.longitudeOfOrigin;
    this.scaleFactor = props.scaleFactor;
    this.elevationAboveGeoid = props.elevationAboveGeoid;
    this.geoidSeparation = props.geoidSeparation;
    // Without props there is no transform, while `{}` makes an identity. `equals` tells these two
    // apart, though both leave points where they are.
    this.affine = props.affine && AffineTransform.fromJSON(props.affine);
    this.standardParallel = props.standardParallel;
    this.standardParallel1 = props.standardParallel1;
    this.standardParallel2 = props.standardParallel2;
    this.zoneNumber = props.zoneNumber;
    this.hemisphere = props.hemisphere;
    this.centralPointLongitude = props.centralPointLongitude;
    this.centralPointLatitude = props.centralPointLatitude;
    this.point1Longitude = props.point1Longitude;
    this.point1Latitude = props.point1Latitude;
    this.point2Longitude = props.point2Longitude;
    this.point2Latitude = props.point2Latitude;
    this.danishSystem34Region = props.danishSystem34Region;
    this.azimuth = props.azimuth;
  }

  static fromJSON(props: ProjectionProps): Projection {
    return new Projection(props);
  }

  equals(other: Projection): boolean {
    // Going through the fields of one side is enough, as both have the same ones: if only the
    // other has a `zoneNumber` of 32, `undefined` is compared with 32 here, and the result is
    // false.
    return Object.entries(this).every(([name, value]) => {
      const otherValue: unknown = Reflect.get(other, name);
      if (value instanceof AffineTransform) return otherValue instanceof AffineTransform && value.equals(otherValue);
      // A number never equals an absent value, so a `falseEasting` of 0 differs from none.
      if (typeof value === "number") return typeof otherValue === "number" && areClose(value, otherValue, 1e-9);
      // Left for this are texts, which must match exactly, including their case, and `undefined`,
      // which equals only itself.
      return value === otherValue;
    });
  }

  toJSON(): ProjectionProps {
    // `affine` comes after the spread to replace the class instance with a plain object. Members
    // that are `undefined` are dropped, but zeros stay.
    return withoutAbsent({ ...this, affine: this.affine?.toJSON() });
  }
}
