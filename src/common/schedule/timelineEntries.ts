/*
 * Turns the props of single timeline entries into immutable objects with the defaults filled in,
 * and back into props that leave most defaults out. The base class deals with time and
 * interpolation; the subclasses add a value and extend comparison and JSON, calling the base
 * first. Transforms are the involved case: an entry may have a matrix, components or both,
 * complete components win, and blending chooses its method by what both neighbours have. The
 * helpers at the end serve the comparisons and the blending of rotations.
 */
import { RgbColor } from "#common/symbology/RgbColor.ts";
import { compareBooleans, compareNumbers, comparePossiblyUndefined } from "#core/collections/compare.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import {
  type ColorEntryProps,
  type CuttingPlaneEntryProps,
  type CuttingPlaneProps,
  Interpolation,
  type TimelineEntryProps,
  type TransformComponentsProps,
  type TransformEntryProps,
  type VisibilityEntryProps,
} from "./RenderScheduleProps.ts";

/** What a timeline has at a time. Immutable, as are all entries. */
export class TimelineEntry {
  /** Seconds since 1970 (UTC). */
  readonly time: number;
  /**
   * Applies from this entry up to the next one, so the upper entry's own setting has no say in
   * between.
   */
  readonly interpolation: Interpolation;

  constructor(props: TimelineEntryProps) {
    this.time = props.time;
    // Anything but `Linear` becomes `Step`, be it left out or an unknown number such as 9.
    this.interpolation = props.interpolation === Interpolation.Linear ? Interpolation.Linear : Interpolation.Step;
  }

  /** Only entries of one kind can be compared. */
  compareTo(other: TimelineEntry): number {
    // Interpolation decides before time, so this order is good for telling entries apart but isn't
    // the order of a timeline.
    return compareNumbers(this.interpolation, other.interpolation) || compareNumbers(this.time, other.time);
  }

  /**
   * Runs the `compareTo` of the subclass, so values count too.
   */
  equals(other: TimelineEntry): boolean {
    return this.compareTo(other) === 0;
  }

  toJSON(): TimelineEntryProps {
    const isLinear = this.interpolation === Interpolation.Linear;
    return { time: this.time, ...(isLinear && { interpolation: this.interpolation }) };
  }
}

export class VisibilityEntry extends TimelineEntry {
  /** From 0, invisible, to 100. */
  readonly value: number;

  constructor(props: VisibilityEntryProps) {
    super(props);
    // 150 becomes 100 and -5 becomes 0. The type is tested, not truthiness, since 0 is a real
    // value that must not turn into the default.
    this.value = typeof props.value === "number" ? Math.min(Math.max(props.value, 0), 100) : 100;
  }

  override compareTo(other: VisibilityEntry): number {
    return super.compareTo(other) || compareNumbers(this.value, other.value);
  }

  override toJSON(): VisibilityEntryProps {
    // Compares with 100 for the same reason: 0 has to be written.
    return { ...super.toJSON(), ...(this.value !== 100 && { value: this.value }) };
  }
}

export class ColorEntry extends TimelineEntry {
  /** `undefined` for the geometry's own colour. */
  readonly value: RgbColor | undefined;

  constructor(props: ColorEntryProps) {
    super(props);
    this.value = props.value ? new RgbColor(props.value.red, props.value.green, props.value.blue) : undefined;
  }

  override compareTo(other: ColorEntry): number {
    return super.compareTo(other) || comparePossiblyUndefined((a, b) => a.compareTo(b), this.value, other.value);
  }

  override toJSON(): ColorEntryProps {
    const { value } = this;
    return { ...super.toJSON(), ...(value && { value: { red: value.r, green: value.g, blue: value.b } }) };
  }
}

/** A translation by `pivot`, then a rotation, then a translation by `position`. Immutable. */
export class TransformComponents {
  readonly position: Readonly<Vector3d>;
  readonly pivot: Readonly<Vector3d>;
  /** A quaternion. */
  readonly orientation: Readonly<Point4d>;

  /**
   * Keeps the given objects without copying them, so the caller must not change them afterwards.
   */
  constructor(position: Vector3d, pivot: Vector3d, orientation: Point4d) {
    this.position = position;
    this.pivot = pivot;
    this.orientation = orientation;
  }

  /** `undefined` unless all three parts are there. */
  static fromJSON(json: TransformComponentsProps): TransformComponents | undefined {
    const { position, pivot, orientation } = json;
    // The caller then falls back to the matrix, so a position without an orientation has no
    // effect.
    if (!position || !pivot || !Array.isArray(orientation)) return undefined;
    const [x, y, z, w] = orientation;
    return new TransformComponents(Vector3d.fromJSON(position), Vector3d.fromJSON(pivot), Point4d.create(x, y, z, w));
  }

  /**
   * Exact, unlike `equals`, which allows for small differences: two sets of components may be
   * equal there and still have an order here.
   */
  compareTo(other: TransformComponents): number {
    return (
      compareXYZ(this.pivot, other.pivot) ||
      compareXYZ(this.position, other.position) ||
      compareXYZ(this.orientation, other.orientation) ||
      compareNumbers(this.orientation.w, other.orientation.w)
    );
  }

  equals(other: TransformComponents): boolean {
    return (
      this.pivot.isAlmostEqual(other.pivot) &&
      this.position.isAlmostEqual(other.position) &&
      this.orientation.isAlmostEqual(other.orientation)
    );
  }

  /** The components a fraction of the way to others, turned the shorter way round. */
  interpolate(fraction: number, other: TransformComponents): TransformComponents {
    // Blending the parts keeps the pivot in place: with pivot (-1, 0, 0) and position (1, 0, 0) at
    // both ends, the point (1, 0, 0) stays put at every fraction. Blending finished transforms
    // would move their origins along a straight line and lose that.
    return new TransformComponents(
      this.position.interpolate(fraction, other.position),
      this.pivot.interpolate(fraction, other.pivot),
      interpolateRotation(this.orientation, fraction, other.orientation),
    );
  }

  toTransform(): Transform {
    const rotation = Matrix3d.createFromQuaternion(this.orientation);
    // Rotating p + pivot and adding the position is the same as rotating p and adding this origin.
    // For a quarter turn from x to y with pivot (-1, 0, 0) and position (1, 0, 0), it is (0, -1,
    // 0) + (1, 0, 0) = (1, -1, 0).
    const origin = rotation.multiplyVector(this.pivot).plus(this.position);
    return Transform.createOriginAndMatrix(origin, rotation);
  }

  toJSON(): TransformComponentsProps {
    const { position, pivot, orientation } = this;
    return {
      position: [position.x, position.y, position.z],
      pivot: [pivot.x, pivot.y, pivot.z],
      orientation: [orientation.x, orientation.y, orientation.z, orientation.w],
    };
  }
}

export class TransformEntry extends TimelineEntry {
  /** Counts when there are no components. */
  readonly value: Readonly<Transform>;
  readonly components: TransformComponents | undefined;

  constructor(props: TransformEntryProps) {
    super(props);
    // Read even when there are components, because `toJSON` writes both. Without a matrix it is
    // the identity.
    this.value = Transform.fromJSON(props.value?.transform);
    this.components = props.value ? TransformComponents.fromJSON(props.value) : undefined;
  }

  override compareTo(other: TransformEntry): number {
    const order = super.compareTo(other);
    if (order !== 0) return order;
    // As soon as one side has components the matrices are ignored, in line with what `toTransform`
    // uses.
    if (this.components || other.components) {
      return comparePossiblyUndefined((a, b) => a.compareTo(b), this.components, other.components);
    }
    return (
      compareXYZ(this.value.origin, other.value.origin) ||
      compareLists(this.value.matrix.coffs, other.value.matrix.coffs)
    );
  }

  /** The transform at this entry's time. */
  toTransform(): Transform {
    // The clone keeps callers from changing the entry through the result.
    return this.components?.toTransform() ?? this.value.clone();
  }

  /** The transform a fraction of the way to the next entry. */
  interpolate(fraction: number, next: TransformEntry): Transform {
    // Mixed neighbours, one with components and one without, go on below as plain transforms.
    if (this.components && next.components) return this.components.interpolate(fraction, next.components).toTransform();
    const start = this.toTransform();
    const end = next.toTransform();
    const origin = start.getOrigin().interpolate(fraction, end.getOrigin());
    // Blending the coefficients of rotations would shrink the geometry: halfway through a quarter
    // turn the x axis would be (0.5, 0.5, 0), about 0.71 long. Rigid matrices are therefore
    // turned.
    if (start.matrix.isRigid() && end.matrix.isRigid()) {
      const rotation = interpolateRotation(start.matrix.toQuaternion(), fraction, end.matrix.toQuaternion());
      return Transform.createOriginAndMatrix(origin, Matrix3d.createFromQuaternion(rotation));
    }
    const [a, b] = [start.matrix.coffs, end.matrix.coffs];
    // Matrices that scale or skew have no quaternion to stand for them, so each coefficient is
    // blended: a scale from 1 to 3 is 2 halfway.
    const [xx, xy, xz, yx, yy, yz, zx, zy, zz] = Array.from(a, (value, i) => value + fraction * (b[i] - value));
    return Transform.createOriginAndMatrix(origin, Matrix3d.createRowValues(xx, xy, xz, yx, yy, yz, zx, zy, zz));
  }

  override toJSON(): TransformEntryProps {
    return { ...super.toJSON(), value: { ...this.components?.toJSON(), transform: this.value.toRows() } };
  }
}

/** A plane that geometry is cut at. Immutable. */
export class CuttingPlane {
  readonly position: Readonly<Point3d>;
  /** Towards the side that is cut off. */
  readonly direction: Readonly<Point3d>;
  /** Nothing is cut. */
  readonly visible: boolean;
  /** Everything is cut. */
  readonly hidden: boolean;

  constructor(props: CuttingPlaneProps) {
    this.position = Point3d.fromJSON(props.position);
    this.direction = Point3d.fromJSON(props.direction);
    // Only `true` itself sets a flag; a truthy value such as 1 doesn't.
    this.visible = props.visible === true;
    this.hidden = props.hidden === true;
  }

  compareTo(other: CuttingPlane): number {
    return (
      compareXYZ(this.position, other.position) ||
      compareXYZ(this.direction, other.direction) ||
      compareBooleans(this.visible, other.visible) ||
      compareBooleans(this.hidden, other.hidden)
    );
  }

  equals(other: CuttingPlane): boolean {
    return this.compareTo(other) === 0;
  }

  toJSON(): CuttingPlaneProps {
    return {
      position: this.position.toJSON(),
      direction: this.direction.toJSON(),
      ...(this.visible && { visible: true }),
      ...(this.hidden && { hidden: true }),
    };
  }
}

export class CuttingPlaneEntry extends TimelineEntry {
  /** Nothing is cut when it is `undefined`. */
  readonly value: CuttingPlane | undefined;

  constructor(props: CuttingPlaneEntryProps) {
    super(props);
    this.value = props.value ? new CuttingPlane(props.value) : undefined;
  }

  override compareTo(other: CuttingPlaneEntry): number {
    return super.compareTo(other) || comparePossiblyUndefined((a, b) => a.compareTo(b), this.value, other.value);
  }

  override toJSON(): CuttingPlaneEntryProps {
    return { ...super.toJSON(), ...(this.value && { value: this.value.toJSON() }) };
  }
}

/**
 * Also takes quaternions, but leaves out their w, which the caller must compare itself.
 */
function compareXYZ(a: XYAndZ, b: XYAndZ): number {
  return compareNumbers(a.x, b.x) || compareNumbers(a.y, b.y) || compareNumbers(a.z, b.z);
}

/**
 * Goes by the length of `a`, so both lists must be equally long, as the coefficients of two
 * matrices are.
 */
function compareLists(a: ArrayLike<number>, b: ArrayLike<number>): number {
  let order = 0;
  for (let i = 0; order === 0 && i < a.length; i++) order = compareNumbers(a[i], b[i]);
  return order;
}

/** The rotation a fraction of the way from one quaternion to another, at an even speed. */
function interpolateRotation(a: Readonly<Point4d>, fraction: number, b: Readonly<Point4d>): Point4d {
  // Dividing by the lengths keeps quaternions that aren't of unit length from distorting the
  // angle. A length of 0 would make it 0 / 0, hence the 1.
  const lengths = Math.hypot(...a.xyzw) * Math.hypot(...b.xyzw);
  const cos = (a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w) / (lengths || 1);
  // The absolute value selects the shorter way round, and `sign` below flips `b` to match.
  // Rounding can lift the cosine just above 1, where `acos` gives NaN, so it is capped.
  const angle = Math.acos(Math.min(Math.abs(cos), 1));
  // Quaternions of opposite sign are the same rotation.
  const sign = cos < 0 ? -1 : 1;
  // The sine in the divisors goes to 0 with the angle; for nearly equal rotations a straight blend
  // is as good and avoids 0 / 0.
  const isSmall = angle < 1e-6;
  // For a quarter turn the quaternions are 45 degrees apart. A third of the way the scales are sin
  // 30° / sin 45° = 0.707 and sin 15° / sin 45° = 0.366, which gives a turn of exactly 30 degrees.
  const scaleA = isSmall ? 1 - fraction : Math.sin((1 - fraction) * angle) / Math.sin(angle);
  const scaleB = sign * (isSmall ? fraction : Math.sin(fraction * angle) / Math.sin(angle));
  return Point4d.create(
    scaleA * a.x + scaleB * b.x,
    scaleA * a.y + scaleB * b.y,
    scaleA * a.z + scaleB * b.z,
    scaleA * a.w + scaleB * b.w,
  );
}
