import { Camera } from "#common/frustum/Camera.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { Npc } from "#common/frustum/Npc.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/**
 * What a view shows: a box along the view's axes or, for a camera, the pyramid that has the box's width and height in
 * the plane of the focus.
 */
export interface ViewVolume {
  /** The lower left rear corner of the box, in the world. */
  readonly origin: Point3d;
  /** The lengths of the box along the view's axes. */
  readonly extents: Vector3d;
  /** From the world to the view: its rows are the view's axes, the third towards the eye. */
  readonly rotation: Matrix3d;
  readonly camera?: Camera;
}

/** Fractions of a view's width and height that stay free at its sides. */
export interface ViewMargin {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** A camera sees nothing nearer than this, in metres. */
export const minimumFrontDistance = 1e-3;

/** Returns the corners of what a view shows: of a camera's volume the part before it. `undefined` when that is flat. */
export function computeFrustum({ origin, extents, rotation, camera }: ViewVolume): Frustum | undefined {
  const frustum = new Frustum();
  const corner = rotation.multiplyPoint(origin);
  const eye = camera && rotation.multiplyPoint(camera.eye);
  const focus = camera?.focusDist ?? 1;
  const isCut = eye !== undefined && eye.z <= corner.z + extents.z;
  const depth = isCut ? eye.z - corner.z - minimumFrontDistance : extents.z;
  if (!(extents.x > 0 && extents.y > 0 && depth > 0 && focus > 0)) return undefined;
  for (let i = 0; i < Npc.CORNER_COUNT; i++) {
    const x = corner.x + (i & 1 ? extents.x : 0);
    const y = corner.y + (i & 2 ? extents.y : 0);
    const z = corner.z + (i & 4 ? depth : 0);
    const scale = eye ? (eye.z - z) / focus : 1;
    if (eye) frustum.points[i].set(eye.x + (x - eye.x) * scale, eye.y + (y - eye.y) * scale, z);
    else frustum.points[i].set(x, y, z);
    rotation.multiplyTransposeVectorInPlace(frustum.points[i]);
  }
  return frustum;
}

/**
 * Finds the volume whose corners a frustum has. The plane of the focus stays at the distance given if it can.
 * `undefined` for a frustum that is flat or not of the form that views have.
 */
export function computeVolume(frustum: Frustum, focusDistance?: number): ViewVolume | undefined {
  const rotation = frustum.getRotation();
  if (!rotation) return undefined;
  const rear = rotation.multiplyPoint(frustum.getCorner(Npc.LeftBottomRear));
  const opposite = rotation.multiplyPoint(frustum.getCorner(Npc.RightTopRear));
  const front = rotation.multiplyPoint(frustum.getCorner(Npc.LeftBottomFront));
  const extents = Vector3d.create(opposite.x - rear.x, opposite.y - rear.y, front.z - rear.z);
  if (!(extents.x > 0 && extents.y > 0 && extents.z > 0)) return undefined;
  const eyePoint = frustum.getEyePoint();
  if (!eyePoint) return { origin: toWorld(rotation, rear.x, rear.y, rear.z), extents, rotation };

  const eye = rotation.multiplyPoint(eyePoint);
  const back = eye.z - rear.z;
  const nearest = back - extents.z;
  if (!(nearest > 0)) return undefined;
  const isInside = focusDistance !== undefined && focusDistance > nearest && focusDistance < back;
  const focus = isInside ? focusDistance : 0.5 * (nearest + back);
  const lens = Angle.createRadians(2 * Math.atan2(0.5 * extents.x, back));
  const scale = focus / back;
  const origin = toWorld(rotation, eye.x + (rear.x - eye.x) * scale, eye.y + (rear.y - eye.y) * scale, rear.z);
  return {
    origin,
    extents: Vector3d.create(extents.x * scale, extents.y * scale, extents.z),
    rotation,
    camera: new Camera({ lens: lens.toJSON(), focusDist: focus, eye: eyePoint.toJSON() }),
  };
}

/** Returns the smallest box along the view's axes that holds the points, and leaves the margin free. */
export function fitBox(
  points: readonly XYAndZ[],
  rotation: Matrix3d,
  aspect: number,
  margin: ViewMargin,
): ViewVolume | undefined {
  const { low, high } = measure(points, rotation);
  if (!(low.x <= high.x)) return undefined;
  const usableX = 1 - margin.left - margin.right;
  const usableY = 1 - margin.top - margin.bottom;
  // A flat thing is wide enough to be seen.
  const smallest = 1e-3 * Math.max(high.x - low.x, high.y - low.y, high.z - low.z, 1e-3);
  let width = Math.max(high.x - low.x, smallest) / usableX;
  let height = Math.max(high.y - low.y, smallest) / usableY;
  if (width > height * aspect) height = width / aspect;
  else width = height * aspect;
  const depth = Math.max(high.z - low.z, smallest);
  // The middle of what is shown lies in the middle of what isn't margin.
  const x = 0.5 * (low.x + high.x) - width * (margin.left + 0.5 * usableX);
  const y = 0.5 * (low.y + high.y) - height * (margin.bottom + 0.5 * usableY);
  const z = 0.5 * (low.z + high.z - depth);
  return { origin: toWorld(rotation, x, y, z), extents: Vector3d.create(width, height, depth), rotation };
}

/** Moves a camera without turning it, as near as it can see all points and leave the margin free. */
export function fitCamera(
  points: readonly XYAndZ[],
  rotation: Matrix3d,
  aspect: number,
  margin: ViewMargin,
  lens: Angle,
): ViewVolume | undefined {
  const { low, high } = measure(points, rotation);
  if (!(low.x <= high.x)) return undefined;
  const halfWidth = Math.tan(0.5 * lens.radians);
  const halfHeight = halfWidth / aspect;
  // How far the camera may see to each side at distance 1.
  const left = halfWidth * (1 - 2 * margin.left);
  const right = halfWidth * (1 - 2 * margin.right);
  const bottom = halfHeight * (1 - 2 * margin.bottom);
  const top = halfHeight * (1 - 2 * margin.top);
  // A point is seen when it lies within the side planes: eyeX + right × eyeZ ≥ x + right × z, and so on.
  let [toRight, toLeft, toTop, toBottom] = [-Infinity, -Infinity, -Infinity, -Infinity];
  for (const point of points) {
    const { x, y, z } = rotation.multiplyPoint(point, scratch);
    toRight = Math.max(toRight, x + right * z);
    toLeft = Math.max(toLeft, -x + left * z);
    toTop = Math.max(toTop, y + top * z);
    toBottom = Math.max(toBottom, -y + bottom * z);
  }
  const size = Math.max(low.distance(high), 1e-3);
  const eyeZ = Math.max(
    (toRight + toLeft) / (right + left),
    (toTop + toBottom) / (top + bottom),
    // Never in the thing itself.
    high.z + 1e-2 * size,
  );
  // Between the nearest places from which the one and the other side is seen.
  const eyeX = 0.5 * (toRight - right * eyeZ + left * eyeZ - toLeft);
  const eyeY = 0.5 * (toTop - top * eyeZ + bottom * eyeZ - toBottom);
  const back = eyeZ - low.z + 1e-3 * size;
  const front = 0.5 * (eyeZ - high.z);
  const focusDist = eyeZ - 0.5 * (low.z + high.z);
  const width = 2 * halfWidth * focusDist;
  const height = width / aspect;
  const origin = toWorld(rotation, eyeX - 0.5 * width, eyeY - 0.5 * height, eyeZ - back);
  const eye = toWorld(rotation, eyeX, eyeY, eyeZ);
  const camera = new Camera({ lens: lens.toJSON(), focusDist, eye: eye.toJSON() });
  return { origin, extents: Vector3d.create(width, height, back - front), rotation, camera };
}

function toWorld(rotation: Matrix3d, x: number, y: number, z: number): Point3d {
  const point = Point3d.create(x, y, z);
  rotation.multiplyTransposeVectorInPlace(point);
  return point;
}

/** The box around the points along the view's axes. */
function measure(points: readonly XYAndZ[], rotation: Matrix3d): { readonly low: Point3d; readonly high: Point3d } {
  const low = Point3d.create(Infinity, Infinity, Infinity);
  const high = Point3d.create(-Infinity, -Infinity, -Infinity);
  for (const point of points) {
    const { x, y, z } = rotation.multiplyPoint(point, scratch);
    low.set(Math.min(low.x, x), Math.min(low.y, y), Math.min(low.z, z));
    high.set(Math.max(high.x, x), Math.max(high.y, y), Math.max(high.z, z));
  }
  return { low, high };
}

/** Scratch space: each call overwrites it. */
const scratch = new Point3d();
