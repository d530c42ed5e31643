import type { Frustum } from "#common/frustum/Frustum.ts";
import { Npc } from "#common/frustum/Npc.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { writeTransform } from "./matrices.ts";

/**
 * Takes the world to the screen. Eye coordinates have x to the right, y up and z towards the viewer, and an origin in or
 * near the view's volume, so that 32-bit numbers are fine enough however far away from the world's origin it lies.
 */
export class Camera {
  /** The volume that is seen. */
  readonly frustum: Frustum;
  readonly worldToEye: Transform;
  /** From eye to clip coordinates, column after column. */
  readonly projection = new Float32Array(16);
  readonly isPerspective: boolean;
  /** Distances from the eye to the front and the rear. In parallel views from the middle of the volume. */
  readonly near: number;
  readonly far: number;
  /** The size in world units, at distance 1 in perspective views, of what a pixel shows. */
  readonly pixelSize: number;

  /** `isZeroToOne`: whether depths in clip space go from 0 to 1. */
  constructor(frustum: Frustum, widthInPixels: number, isZeroToOne: boolean) {
    this.frustum = frustum.clone();
    const rotation = frustum.getRotation() ?? Matrix3d.createIdentity();
    const eye = frustum.getEyePoint();
    this.isPerspective = eye !== undefined;
    const origin = eye ?? frustum.getCenter();
    this.worldToEye = Transform.createRefs(
      Point3d.createFrom(rotation.multiplyXYZ(-origin.x, -origin.y, -origin.z)),
      rotation,
    );
    const low = this.worldToEye.multiplyPoint3d(frustum.getCorner(Npc.LeftBottomFront));
    const high = this.worldToEye.multiplyPoint3d(frustum.getCorner(Npc.RightTopFront));
    const rear = this.worldToEye.multiplyPoint3d(frustum.getCorner(Npc.LeftBottomRear));
    this.near = -low.z;
    this.far = -rear.z;
    const { near, far, projection: p } = this;
    const width = high.x - low.x || 1;
    const height = high.y - low.y || 1;
    const depth = far - near || 1;
    p.fill(0);
    if (eye) {
      p[0] = (2 * near) / width;
      p[5] = (2 * near) / height;
      p[8] = (high.x + low.x) / width;
      p[9] = (high.y + low.y) / height;
      p[10] = near / depth;
      p[11] = -1;
      p[14] = (near * far) / depth;
    } else {
      p[0] = 2 / width;
      p[5] = 2 / height;
      p[12] = -(high.x + low.x) / width;
      p[13] = -(high.y + low.y) / height;
      p[10] = 1 / depth;
      p[14] = far / depth;
      p[15] = 1;
    }
    if (!isZeroToOne) spreadDepth(p);
    this.pixelSize = width / Math.max(1, widthInPixels) / (eye ? near : 1);
  }
}

/**
 * Writes the matrix from the eye coordinates of a view to what another, parallel one shows: x, y and depth from 0 to 1.
 * `isZeroToOne`: whether depths in clip space do so.
 */
export function writeEyeToMap(from: Camera, map: Camera, isZeroToOne: boolean, result: Float32Array): void {
  const toWorld = from.worldToEye.inverse();
  if (!toWorld) return;
  writeTransform(map.worldToEye.multiplyTransformTransform(toWorld), result);
  const { projection: p } = map;
  // Parallel projections only scale and move.
  const rows = [
    [p[0] * 0.5, p[12] * 0.5 + 0.5],
    [p[5] * 0.5, p[13] * 0.5 + 0.5],
    isZeroToOne ? [p[10], p[14]] : [p[10] * 0.5, p[14] * 0.5 + 0.5],
  ];
  for (let column = 0; column < 4; column++) {
    rows.forEach(([scale, offset], row) => {
      const at = column * 4 + row;
      result[at] = result[at] * scale + (column === 3 ? offset : 0);
    });
  }
}

/** Takes view coordinates (pixels, y downwards) to the screen. */
export function writeViewProjection(width: number, height: number, isZeroToOne: boolean, p: Float32Array): void {
  const maxDepth = 32768;
  p.fill(0);
  p[0] = 2 / Math.max(1, width);
  p[5] = -2 / Math.max(1, height);
  p[10] = 0.5 / maxDepth;
  p[12] = -1;
  p[13] = 1;
  p[14] = 0.5;
  p[15] = 1;
  if (!isZeroToOne) spreadDepth(p);
}

/** Makes depths go from -1 to 1 in place of 0 to 1. */
function spreadDepth(p: Float32Array): void {
  for (const column of [0, 4, 8, 12]) p[column + 2] = 2 * p[column + 2] - p[column + 3];
}
