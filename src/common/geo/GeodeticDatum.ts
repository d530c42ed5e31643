/*
 * Holds the records that describe a datum, its ellipsoid and the ways to convert it to other
 * datums, and compares and writes them back; no coordinates are converted here. A datum builds its
 * ellipsoid, transforms and transform paths from nested records, and its `equals` and `toJSON` go
 * down the same tree. Ellipsoids and single transforms hold a record and return it, while the
 * other classes rebuild theirs from their fields. Lengths and angles are compared within
 * tolerances, identifiers exactly.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { areClose, areListsEqual, withoutAbsent } from "./compareRecords.ts";

export interface XyzRotationProps {
  readonly x?: number | undefined;
  readonly y?: number | undefined;
  readonly z?: number | undefined;
}

/** Turns from one datum to another, in seconds of arc. */
export class XyzRotation {
  readonly x: number | undefined;
  readonly y: number | undefined;
  readonly z: number | undefined;

  /**
   * A component that was not given stays undefined instead of turning into 0, so the record is
   * written back without an invented value.
   */
  constructor(props?: XyzRotationProps) {
    this.x = props?.x;
    this.y = props?.y;
    this.z = props?.z;
  }

  static fromJSON(props: XyzRotationProps): XyzRotation {
    return new XyzRotation(props);
  }

  equals({ x, y, z }: XyzRotation): boolean {
    const tolerance = Geometry.smallAngleSeconds;
    return areClose(this.x, x, tolerance) && areClose(this.y, y, tolerance) && areClose(this.z, z, tolerance);
  }

  toJSON(): XyzRotationProps {
    return { x: this.x, y: this.y, z: this.z };
  }
}

export interface GeocentricTransformProps {
  readonly delta: XYZProps;
}

/** Moves the centre of the earth, in metres. */
export class GeocentricTransform {
  readonly delta: Vector3d;

  constructor(props?: GeocentricTransformProps) {
    this.delta = Vector3d.fromJSON(props?.delta);
  }

  static fromJSON(props: GeocentricTransformProps): GeocentricTransform {
    return new GeocentricTransform(props);
  }

  equals({ delta }: GeocentricTransform): boolean {
    return isSameDelta(this.delta, delta);
  }

  toJSON(): GeocentricTransformProps {
    return { delta: deltaToJSON(this.delta) };
  }
}

export interface PositionalVectorTransformProps extends GeocentricTransformProps {
  readonly rotation: XyzRotationProps;
  readonly scalePPM: number;
}

/** Moves, turns and scales, by seven numbers. */
export class PositionalVectorTransform {
  readonly delta: Vector3d;
  readonly rotation: XyzRotation;
  /** In millionths. */
  readonly scalePPM: number;

  constructor({ delta, rotation, scalePPM }: PositionalVectorTransformProps) {
    this.delta = Vector3d.fromJSON(delta);
    this.rotation = XyzRotation.fromJSON(rotation);
    this.scalePPM = scalePPM;
  }

  equals({ delta, rotation, scalePPM }: PositionalVectorTransform): boolean {
    // Shift and rotation may differ by a tolerance, but the scale must match exactly: 6.7 and
    // 6.7000001 are different.
    return isSameDelta(this.delta, delta) && this.rotation.equals(rotation) && this.scalePPM === scalePPM;
  }

  toJSON(): PositionalVectorTransformProps {
    return { delta: deltaToJSON(this.delta), rotation: this.rotation.toJSON(), scalePPM: this.scalePPM };
  }
}

export interface GeodeticEllipsoidProps {
  readonly id?: string | undefined;
  readonly description?: string | undefined;
  readonly source?: string | undefined;
  readonly epsg?: number | undefined;
  readonly deprecated?: boolean | undefined;
  readonly equatorialRadius?: number | undefined;
  readonly polarRadius?: number | undefined;
}

/** The shape of the earth. Radii are in metres. */
export class GeodeticEllipsoid {
  private readonly props: GeodeticEllipsoidProps;

  constructor(props: GeodeticEllipsoidProps = {}) {
    // A `deprecated` of false is made undefined, so a record that says false and one that says
    // nothing are treated alike. The spread makes a new object and leaves the caller's record
    // alone.
    this.props = withoutAbsent({ ...props, deprecated: props.deprecated || undefined });
  }

  static fromJSON(props: GeodeticEllipsoidProps): GeodeticEllipsoid {
    return new GeodeticEllipsoid(props);
  }

  get id(): string | undefined {
    return this.props.id;
  }
  get equatorialRadius(): number | undefined {
    return this.props.equatorialRadius;
  }
  get polarRadius(): number | undefined {
    return this.props.polarRadius;
  }

  /**
   * Description, source and the deprecated flag play no part here, so two ellipsoids that differ
   * just in these are equal.
   */
  equals(other: GeodeticEllipsoid): boolean {
    const tolerance = Geometry.smallMetricDistance;
    return (
      this.id === other.id &&
      this.props.epsg === other.props.epsg &&
      areClose(this.equatorialRadius, other.equatorialRadius, tolerance) &&
      areClose(this.polarRadius, other.polarRadius, tolerance)
    );
  }

  toJSON(): GeodeticEllipsoidProps {
    return this.props;
  }
}

export interface GeodeticTransformProps {
  /** Such as "Geocentric", "PositionalVector", "GridFiles" or "None". */
  readonly method: string;
  readonly sourceEllipsoid?: GeodeticEllipsoidProps;
  readonly targetEllipsoid?: GeodeticEllipsoidProps;
  readonly geocentric?: GeocentricTransformProps;
  readonly positionalVector?: PositionalVectorTransformProps;
  /** The names of the files and how they are read, for grids. */
  readonly gridFile?: object;
}

/** One way from a datum to another. */
export class GeodeticTransform {
  readonly method: string;
  readonly geocentric?: GeocentricTransform;
  readonly positionalVector?: PositionalVectorTransform;
  /**
   * The whole record is kept because the ellipsoids and the grid files have no field of their own;
   * `toJSON` returns it, so they survive a round trip.
   */
  private readonly props: GeodeticTransformProps;

  constructor(props: GeodeticTransformProps) {
    this.props = props;
    this.method = props.method;
    if (props.geocentric) this.geocentric = new GeocentricTransform(props.geocentric);
    if (props.positionalVector) this.positionalVector = new PositionalVectorTransform(props.positionalVector);
  }

  static fromJSON(props: GeodeticTransformProps): GeodeticTransform {
    return new GeodeticTransform(props);
  }

  equals(other: GeodeticTransform): boolean {
    const { geocentric, positionalVector } = this;
    if (this.method !== other.method) return false;
    // With the same method and a shift on both sides, only the shift is compared; the ellipsoids
    // in the two records are not looked at.
    if (geocentric && other.geocentric) return geocentric.equals(other.geocentric);
    if (positionalVector && other.positionalVector) return positionalVector.equals(other.positionalVector);
    // Methods without parsed parameters, such as grids, and pairs where just one side has
    // parameters end here. The text depends on the order of members: { a: 1, b: 2 } and { b: 2, a:
    // 1 } are not equal.
    return JSON.stringify(this.props) === JSON.stringify(other.props);
  }

  toJSON(): GeodeticTransformProps {
    return this.props;
  }
}

export interface GeodeticTransformPathProps {
  readonly sourceDatumId?: string;
  readonly targetDatumId?: string;
  readonly transforms?: readonly GeodeticTransformProps[];
}

/** Transforms that are done one after the other. */
export class GeodeticTransformPath {
  readonly sourceDatumId: string | undefined;
  readonly targetDatumId: string | undefined;
  readonly transforms: readonly GeodeticTransform[] | undefined;

  constructor({ sourceDatumId, targetDatumId, transforms }: GeodeticTransformPathProps = {}) {
    this.sourceDatumId = sourceDatumId;
    this.targetDatumId = targetDatumId;
    // A missing list stays undefined, which is not the same as an empty one: [] stays [].
    // `fromJSON` can be passed bare since it names its class instead of using `this`, and it
    // ignores the index that `map` adds.
    if (Array.isArray(transforms)) this.transforms = transforms.map(GeodeticTransform.fromJSON);
  }

  static fromJSON(props: GeodeticTransformPathProps): GeodeticTransformPath {
    return new GeodeticTransformPath(props);
  }

  equals(other: GeodeticTransformPath): boolean {
    return (
      this.sourceDatumId === other.sourceDatumId &&
      this.targetDatumId === other.targetDatumId &&
      areListsEqual(this.transforms, other.transforms)
    );
  }

  toJSON(): GeodeticTransformPathProps {
    const { sourceDatumId, targetDatumId, transforms } = this;
    return withoutAbsent({
      sourceDatumId,
      targetDatumId,
      transforms: transforms?.map((transform) => transform.toJSON()),
    });
  }
}

export interface GeodeticDatumProps {
  readonly id?: string;
  readonly description?: string;
  readonly deprecated?: boolean;
  readonly source?: string;
  readonly epsg?: number;
  readonly ellipsoidId?: string;
  readonly ellipsoid?: GeodeticEllipsoidProps;
  /** To WGS84. */
  readonly transforms?: readonly GeodeticTransformProps[];
  readonly additionalTransformPaths?: readonly GeodeticTransformPathProps[];
}

/** How latitudes and longitudes are tied to the earth. */
export class GeodeticDatum {
  readonly id: string | undefined;
  readonly description: string | undefined;
  readonly deprecated: boolean;
  readonly source: string | undefined;
  readonly epsg: number | undefined;
  readonly ellipsoidId: string | undefined;
  readonly ellipsoid: GeodeticEllipsoid | undefined;
  readonly transforms: readonly GeodeticTransform[] | undefined;
  readonly additionalTransformPaths: readonly GeodeticTransformPath[] | undefined;

  constructor(props: GeodeticDatumProps = {}) {
    const { ellipsoid, transforms, additionalTransformPaths: paths } = props;
    this.id = props.id;
    this.description = props.description;
    // A missing flag becomes false, so that it compares equal to a stated false.
    this.deprecated = props.deprecated ?? false;
    this.source = props.source;
    this.epsg = props.epsg;
    this.ellipsoidId = props.ellipsoidId;
    this.ellipsoid = ellipsoid && GeodeticEllipsoid.fromJSON(ellipsoid);
    // The type promises an array, but a parsed record may hold something else: a string such as
    // "none" gives no transforms instead of failing on `map`.
    if (Array.isArray(transforms)) this.transforms = transforms.map(GeodeticTransform.fromJSON);
    if (Array.isArray(paths)) this.additionalTransformPaths = paths.map(GeodeticTransformPath.fromJSON);
  }

  static fromJSON(props: GeodeticDatumProps): GeodeticDatum {
    return new GeodeticDatum(props);
  }

  /**
   * Unlike the ellipsoid's own comparison, this one includes description, source and the
   * deprecated flag. When just one side has an ellipsoid, the identity test gives false; when
   * neither has, undefined equals undefined.
   */
  equals(other: GeodeticDatum): boolean {
    const { ellipsoid } = this;
    return (
      this.id === other.id &&
      this.description === other.description &&
      this.deprecated === other.deprecated &&
      this.source === other.source &&
      this.epsg === other.epsg &&
      this.ellipsoidId === other.ellipsoidId &&
      (ellipsoid && other.ellipsoid ? ellipsoid.equals(other.ellipsoid) : ellipsoid === other.ellipsoid) &&
      areListsEqual(this.transforms, other.transforms) &&
      areListsEqual(this.additionalTransformPaths, other.additionalTransformPaths)
    );
  }

  toJSON(): GeodeticDatumProps {
    // Reverses the constructor: the children write themselves, and a `deprecated` of false turns
    // back into undefined, so that it counts as absent like a member that was not given. An empty
    // list is still written.
    return withoutAbsent({
      id: this.id,
      description: this.description,
      deprecated: this.deprecated || undefined,
      source: this.source,
      epsg: this.epsg,
      ellipsoidId: this.ellipsoidId,
      ellipsoid: this.ellipsoid?.toJSON(),
      transforms: this.transforms?.map((transform) => transform.toJSON()),
      additionalTransformPaths: this.additionalTransformPaths?.map((path) => path.toJSON()),
    });
  }
}

/**
 * Compares each axis by itself, so the tolerance bounds the differences in x, y and z and not the
 * distance between the two ends.
 */
function isSameDelta(a: Vector3d, b: Vector3d): boolean {
  const tolerance = Geometry.smallMetricDistance;
  return areClose(a.x, b.x, tolerance) && areClose(a.y, b.y, tolerance) && areClose(a.z, b.z, tolerance);
}

/**
 * Gives an object with x, y and z, whatever form of `XYZProps` the vector was read from.
 */
function deltaToJSON({ x, y, z }: Vector3d) {
  return { x, y, z };
}
