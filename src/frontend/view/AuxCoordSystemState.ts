/*
 * Holds the origin and rotation of a coordinate system in memory, with one state class for each
 * kind of view. Callers start from fromProps, which picks the class by the element's class name,
 * then read or change the place through getters and setters, and toJSON turns it back into record
 * form. The 2d state stores a single angle, while the 3d state stores a full rotation, which the
 * spatial one inherits. isValidForView tells callers whether a system fits the view at hand.
 */
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { ElementState } from "#frontend/connection/EntityState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { ACSDisplayOptions, drawCoordSystem } from "#frontend/decorations/drawCoordSystem.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { AngleProps, XYAndZ, XYProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";

/** A coordinate system of people's own, in which they enter and read coordinates. */
export abstract class AuxCoordSystemState extends ElementState {
  /**
   * The type is widened to `string` because a readonly literal would otherwise be its own type,
   * and subclasses couldn't override it with another name.
   */
  static override readonly className: string = "AuxCoordSystem";

  type?: number;
  description?: string;

  constructor(
    props: ElementProps & { readonly type?: number; readonly description?: string },
    varnix: VarnixConnection,
  ) {
    super(props, varnix);
    this.type = props.type;
    this.description = props.description;
  }

  /** Makes the state that suits the class of the element. */
  static fromProps(props: ElementProps, varnix: VarnixConnection): AuxCoordSystemState {
    const className = props.classFullName.toLowerCase();
    // Only the end of the name is compared, so the schema in front plays no part:
    // "FundoCore:AuxCoordSystem2d" becomes "fundocore:auxcoordsystem2d" and matches.
    if (className.endsWith("system2d")) return new AuxCoordSystem2dState(props, varnix);
    if (className.endsWith("system3d")) return new AuxCoordSystem3dState(props, varnix);
    // Any other class, also one from another schema, is taken as spatial.
    return new AuxCoordSystemSpatialState(props, varnix);
  }

  abstract getOrigin(result?: Point3d): Point3d;
  abstract setOrigin(origin: XYAndZ): void;
  /** From the world to the system: its rows are the system's axes. */
  abstract getRotation(result?: Matrix3d): Matrix3d;
  abstract setRotation(rotation: Matrix3d): void;
  /** Draws the axes. */
  display(context: DecorateContext, background: ColorDef, options: ACSDisplayOptions = ACSDisplayOptions.Active): void {
    drawCoordSystem(context, this, background, options);
  }

  /** Whether the system has its place in a kind of view. */
  abstract isValidForView(view: { isSpatialView(): boolean; is3d(): boolean }): boolean;
}

export class AuxCoordSystem2dState extends AuxCoordSystemState {
  static override readonly className = "AuxCoordSystem2d";

  private readonly origin: Point3d;
  /** In degrees. */
  private angle: number;
  /**
   * Holds the same turn as `angle`, ready for use. The two must change together, since getRotation
   * reads this one and toJSON the other.
   */
  private readonly rotation: Matrix3d;

  constructor(
    props: ElementProps & { readonly origin?: XYProps; readonly angle?: AngleProps },
    varnix: VarnixConnection,
  ) {
    super(props, varnix);
    this.origin = Point3d.fromJSON(props.origin);
    // The system lies in the plane of the drawing, whatever height the record gives.
    this.origin.z = 0;
    this.angle = Angle.fromJSON(props.angle).degrees;
    this.rotation = YawPitchRollAngles.createDegrees(this.angle, 0, 0).toMatrix3d();
  }

  override toJSON(): ElementProps & { origin: XYProps; angle: number } {
    // The origin is written as a pair, so (1, 2, 0) becomes [1, 2]; the constructor puts the zero
    // back.
    return { ...super.toJSON(), origin: [this.origin.x, this.origin.y], angle: this.angle };
  }

  override getOrigin(result?: Point3d): Point3d {
    // Callers get a copy, written into `result` if they pass one, so changing it doesn't move the
    // system.
    return this.origin.clone(result);
  }

  override setOrigin({ x, y }: XYAndZ): void {
    this.origin.set(x, y, 0);
  }

  override getRotation(result?: Matrix3d): Matrix3d {
    return this.rotation.clone(result);
  }

  override setRotation(rotation: Matrix3d): void {
    this.rotation.setFrom(rotation);
    // Only the yaw reaches the record. A matrix that can't be expressed as angles is recorded as
    // 0.
    this.angle = YawPitchRollAngles.createFromMatrix3d(rotation)?.yaw.degrees ?? 0;
  }

  override isValidForView(view: { is3d(): boolean }): boolean {
    return !view.is3d();
  }
}

type AuxCoordSystem3dProps = ElementProps & {
  readonly origin?: XYZProps;
  readonly yaw?: AngleProps;
  readonly pitch?: AngleProps;
  readonly roll?: AngleProps;
};

export class AuxCoordSystem3dState extends AuxCoordSystemState {
  static override readonly className: string = "AuxCoordSystem3d";

  private readonly origin: Point3d;
  private readonly rotation: Matrix3d;

  /**
   * Angles that the record leaves out count as zero, which gives a system parallel to the world.
   */
  constructor(props: AuxCoordSystem3dProps, varnix: VarnixConnection) {
    super(props, varnix);
    this.origin = Point3d.fromJSON(props.origin);
    const { yaw, pitch, roll } = props;
    this.rotation = YawPitchRollAngles.fromJSON({ yaw, pitch, roll }).toMatrix3d();
  }

  override toJSON(): AuxCoordSystem3dProps {
    // Angles are worked out only on writing, since the matrix is what the state keeps. If it
    // yields none, zero angles are written.
    const angles = YawPitchRollAngles.createFromMatrix3d(this.rotation) ?? new YawPitchRollAngles();
    return { ...super.toJSON(), origin: this.origin.toJSON(), ...angles.toJSON() };
  }

  override getOrigin(result?: Point3d): Point3d {
    return this.origin.clone(result);
  }

  override setOrigin(origin: XYAndZ): void {
    this.origin.setFromPoint3d(origin);
  }

  override getRotation(result?: Matrix3d): Matrix3d {
    return this.rotation.clone(result);
  }

  override setRotation(rotation: Matrix3d): void {
    // The values are copied into the matrix that the state owns, so the caller may go on using its
    // own.
    this.rotation.setFrom(rotation);
  }

  override isValidForView(view: { isSpatialView(): boolean; is3d(): boolean }): boolean {
    // Spatial views are 3d as well, so they have to be ruled out by name.
    return view.is3d() && !view.isSpatialView();
  }
}

export class AuxCoordSystemSpatialState extends AuxCoordSystem3dState {
  static override readonly className = "AuxCoordSystemSpatial";

  /**
   * Replaces the inherited test, which turns spatial views down.
   */
  override isValidForView(view: { isSpatialView(): boolean }): boolean {
    return view.isSpatialView();
  }
}
