import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { SolidPrimitive } from "./SolidPrimitive.ts";

/** A solid that is simple in local coordinates, with a frame that may also stretch and shear it. */
export abstract class FrameSolid extends SolidPrimitive {
  protected readonly _localToWorld: Transform;

  /** Keeps the frame itself. */
  protected constructor(localToWorld: Transform, capped: boolean) {
    super(capped);
    this._localToWorld = localToWorld;
  }

  cloneLocalToWorld(): Transform {
    return this._localToWorld.clone();
  }

  cloneCenter(): Point3d {
    return this._localToWorld.getOrigin();
  }
  cloneVectorX(): Vector3d {
    return this._localToWorld.matrix.columnX();
  }
  cloneVectorY(): Vector3d {
    return this._localToWorld.matrix.columnY();
  }
  cloneVectorZ(): Vector3d {
    return this._localToWorld.matrix.columnZ();
  }

  /** Whether the z axis of the frame points against the cross product of the others. */
  get isLeftHanded(): boolean {
    return this._localToWorld.matrix.determinant() < 0;
  }

  override get isSkew(): boolean {
    const { matrix } = this._localToWorld;
    const x = matrix.columnX();
    const y = matrix.columnY();
    const z = matrix.columnZ();
    return !(isPerpendicular(x, y) && isPerpendicular(y, z) && isPerpendicular(z, x));
  }

  getConstructiveFrame(): Transform | undefined {
    const axes = Matrix3d.createRigidFromMatrix3d(this._localToWorld.matrix);
    return axes && Transform.createOriginAndMatrix(this._localToWorld.origin, axes);
  }

  /** False, with nothing changed, when the transform flattens space. */
  tryTransformInPlace(transform: Transform): boolean {
    if (transform.matrix.isSingular()) return false;
    transform.multiplyTransformTransform(this._localToWorld, this._localToWorld);
    if (transform.matrix.determinant() < 0) this.reverseZ();
    return true;
  }

  /** Describes the same surface with the z axis of the frame turned round, which makes up for a mirror. */
  protected abstract reverseZ(): void;

  protected negateZColumn(): void {
    this._localToWorld.matrix.scaleColumnsInPlace(1, 1, -1);
  }

  /** Moves the origin to the tip of the z axis, and turns the axis round. */
  protected startFromTop(): void {
    const { origin, matrix } = this._localToWorld;
    origin.addInPlace(matrix.columnZ());
    this.negateZColumn();
  }

  protected localPoint(x: number, y: number, z: number, result?: Point3d): Point3d {
    return this._localToWorld.multiplyXYZ(x, y, z, result);
  }

  protected localVector(x: number, y: number, z: number, result?: Vector3d): Vector3d {
    return this._localToWorld.multiplyVectorXYZ(x, y, z, result);
  }
}

function isPerpendicular(a: Vector3d, b: Vector3d): boolean {
  return Math.abs(a.dotProduct(b)) <= Geometry.smallAngleRadians * a.magnitude() * b.magnitude();
}
