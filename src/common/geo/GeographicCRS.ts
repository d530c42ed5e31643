/*
 * Turns the plain record of a coordinate system into objects that can be compared and written
 * back. A system has a horizontal part with datum and projection, a vertical part known by its id,
 * and a Helmert step on top, and each of them may be missing. A part missing on one side only
 * makes two systems unequal. The horizontal part returns the record it was given, while the
 * Helmert step writes itself from its fields.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { areClose, withoutAbsent } from "./compareRecords.ts";
import { GeodeticDatum, type GeodeticDatumProps } from "./GeodeticDatum.ts";
import type { GeographicCRSProps } from "./GeographicCRSProps.ts";
import { Projection, type ProjectionProps } from "./Projection.ts";

export interface Carto2DDegreesProps {
  readonly latitude: number;
  readonly longitude: number;
}

/** A place on the earth in degrees. */
export class Carto2DDegrees {
  private _latitude = 0;
  longitude: number;

  constructor(props?: Carto2DDegreesProps) {
    // Goes through the setter, so a latitude outside the range is dropped and the initial 0
    // remains: { latitude: 95, longitude: 10 } gives latitude 0 and longitude 10.
    if (props) this.latitude = props.latitude;
    this.longitude = props?.longitude ?? 0;
  }

  static fromJSON(props: Carto2DDegreesProps): Carto2DDegrees {
    return new Carto2DDegrees(props);
  }

  get latitude(): number {
    return this._latitude;
  }

  /** Beyond the poles it stays as it was. */
  set latitude(latitude: number) {
    // Both poles are allowed. NaN fails the comparisons and is ignored as well. Nothing is thrown,
    // so a caller learns of a refusal only by reading the value back.
    if (latitude >= -90 && latitude <= 90) this._latitude = latitude;
  }

  equals({ latitude, longitude }: Carto2DDegrees): boolean {
    const tolerance = Geometry.smallAngleDegrees;
    return areClose(this.latitude, latitude, tolerance) && areClose(this.longitude, longitude, tolerance);
  }

  toJSON(): Carto2DDegreesProps {
    return { latitude: this.latitude, longitude: this.longitude };
  }
}

/**
 * One list feeds both the props type and `equals`; a new parameter added here also needs a field
 * and a default in the class.
 */
const helmertNames = ["translationX", "translationY", "translationZ", "rotDeg", "scale"] as const;
export type Helmert2DWithZOffsetProps = { readonly [Name in (typeof helmertNames)[number]]?: number };

/** Moves, turns and scales in the plane, and moves heights. Lengths are in metres. */
export class Helmert2DWithZOffset implements Required<Helmert2DWithZOffsetProps> {
  readonly translationX: number;
  readonly translationY: number;
  readonly translationZ: number;
  /** In degrees, counterclockwise. */
  readonly rotDeg: number;
  readonly scale: number;

  constructor(props: Helmert2DWithZOffsetProps = {}) {
    this.translationX = props.translationX ?? 0;
    this.translationY = props.translationY ?? 0;
    this.translationZ = props.translationZ ?? 0;
    this.rotDeg = props.rotDeg ?? 0;
    // The defaults describe a transform that changes nothing, hence a scale of 1 and not 0.
    this.scale = props.scale ?? 1;
  }

  static fromJSON(props: Helmert2DWithZOffsetProps): Helmert2DWithZOffset {
    return new Helmert2DWithZOffset(props);
  }

  equals(other: Helmert2DWithZOffset): boolean {
    // One tolerance serves metres, degrees and the scale alike. Defaults are already filled in, so
    // a missing `rotDeg` equals a stated 0.
    return helmertNames.every((name) => areClose(this[name], other[name], 1e-9));
  }

  toJSON(): Required<Helmert2DWithZOffsetProps> {
    // Spreads the instance's own fields, so a field added to the class gets into the record.
    // Defaults are written too: { rotDeg: 3 } comes back with all five members.
    return { ...this };
  }
}

export interface AdditionalTransformProps {
  readonly helmert2DWithZOffset?: Helmert2DWithZOffsetProps;
}

/** What is done to projected coordinates on top. */
export class AdditionalTransform {
  readonly helmert2DWithZOffset?: Helmert2DWithZOffset;

  constructor({ helmert2DWithZOffset }: AdditionalTransformProps = {}) {
    if (helmert2DWithZOffset) this.helmert2DWithZOffset = Helmert2DWithZOffset.fromJSON(helmert2DWithZOffset);
  }

  static fromJSON(props: AdditionalTransformProps): AdditionalTransform {
    return new AdditionalTransform(props);
  }

  equals({ helmert2DWithZOffset: other }: AdditionalTransform): boolean {
    const { helmert2DWithZOffset: own } = this;
    return own && other ? own.equals(other) : own === other;
  }

  toJSON(): AdditionalTransformProps {
    return withoutAbsent({ helmert2DWithZOffset: this.helmert2DWithZOffset?.toJSON() });
  }
}

type HorizontalCRSProps = NonNullable<GeographicCRSProps["horizontalCRS"]>;

/** Eastings and northings: a projection of places that are tied to the earth by a datum. */
export class HorizontalCRS {
  readonly id: string | undefined;
  readonly description: string | undefined;
  readonly epsg: number | undefined;
  readonly datumId: string | undefined;
  readonly datum: GeodeticDatum | undefined;
  readonly projection: Projection | undefined;
  private readonly props: HorizontalCRSProps;

  constructor(props: HorizontalCRSProps = {}) {
    // Kept as it came for `toJSON`; the parsed datum and projection below serve reading and
    // comparing, not writing.
    this.props = props;
    this.id = props.id;
    this.description = props.description;
    this.epsg = props.epsg;
    // The record's type leaves `datumId` and `datum` as unknown, so the casts tell the compiler
    // their shape without a check at run time.
    this.datumId = props.datumId as string | undefined;
    this.datum = props.datum ? GeodeticDatum.fromJSON(props.datum as GeodeticDatumProps) : undefined;
    this.projection = props.projection && Projection.fromJSON(props.projection as ProjectionProps);
  }

  equals(other: HorizontalCRS): boolean {
    const { datum, projection } = this;
    // Members of the record that have no field here do not count: two records that differ just in
    // such a member are equal, though `toJSON` gives them back different.
    return (
      this.id === other.id &&
      this.description === other.description &&
      this.epsg === other.epsg &&
      this.datumId === other.datumId &&
      (datum && other.datum ? datum.equals(other.datum) : datum === other.datum) &&
      (projection && other.projection ? projection.equals(other.projection) : projection === other.projection)
    );
  }

  /** The record itself, with what only other versions know. */
  toJSON(): HorizontalCRSProps {
    return this.props;
  }
}

/** The coordinates of a model as a surveyor knows them. */
export class GeographicCRS {
  readonly horizontalCRS: HorizontalCRS | undefined;
  /** "ELLIPSOID" names heights above the ellipsoid. */
  readonly verticalCRS: { readonly id: string } | undefined;
  readonly additionalTransform: AdditionalTransform | undefined;

  constructor({ horizontalCRS, verticalCRS, additionalTransform }: GeographicCRSProps = {}) {
    this.horizontalCRS = horizontalCRS && new HorizontalCRS(horizontalCRS);
    this.verticalCRS = verticalCRS;
    this.additionalTransform = additionalTransform && AdditionalTransform.fromJSON(additionalTransform);
  }

  static fromJSON(props: GeographicCRSProps): GeographicCRS {
    return new GeographicCRS(props);
  }

  equals(other: GeographicCRS): boolean {
    const { horizontalCRS, additionalTransform } = this;
    // Vertical systems are compared by id alone, and a missing one equals only another missing
    // one.
    return (
      this.verticalCRS?.id === other.verticalCRS?.id &&
      (horizontalCRS && other.horizontalCRS
        ? horizontalCRS.equals(other.horizontalCRS)
        : horizontalCRS === other.horizontalCRS) &&
      (additionalTransform && other.additionalTransform
        ? additionalTransform.equals(other.additionalTransform)
        : additionalTransform === other.additionalTransform)
    );
  }

  toJSON(): GeographicCRSProps {
    return withoutAbsent({
      horizontalCRS: this.horizontalCRS?.toJSON(),
      verticalCRS: this.verticalCRS,
      additionalTransform: this.additionalTransform?.toJSON(),
    });
  }
}
