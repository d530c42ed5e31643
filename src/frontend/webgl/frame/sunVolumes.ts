import { Frustum } from "#common/frustum/Frustum.ts";
import { FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
import type { Camera } from "#frontend/webgl/draw/Camera.ts";
import type { DrawCommand } from "#frontend/webgl/graphics/RenderCommands.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** What one shadow map shows, for the part of a view that is so far from the eye. */
export interface SunVolume {
  /** The volume as the sun sees it. */
  readonly frustum: Frustum;
  /** Distances along the view's direction. */
  readonly from: number;
  readonly to: number;
  /** What may cast shadows there. */
  readonly casters: readonly DrawCommand[];
}

/**
 * A view is cut into at most this many parts by distance, with a map for each. In perspective views, each ends at most
 * `growth` times as far away as it begins, if that many parts do.
 */
const finely = { maxParts: 4, growth: 5 };
/** Where software draws, each map takes long. */
const coarsely = { maxParts: 3, growth: 8 };
/** Maps of perspective views become finer towards the eye down to this distance, in metres. */
const minDistance = 1;
/** A model this many times larger than what a view shows gets shadows only where the view is. */
const maxOversize = 6;
/** A distance that nothing has, but that shaders can compute with. */
const endless = 1e30;
/** Texels around what a map has to show, for smoothing. */
const border = 4;

/** Returns one volume for the whole scene: its map holds while the view moves. */
export function createWholeSunVolume(
  casters: readonly DrawCommand[],
  { frustum }: Camera,
  direction: XYAndZ,
): SunVolume | undefined {
  const range = Range3d.createNull();
  for (const { batch, batchBranch } of casters)
    if (batch && !batch.range.isNull) range.extendRange(batchBranch.transform.multiplyRange(batch.range));
  if (range.isNull) return undefined;
  const view = frustum.toRange();
  const isOversize = range.low.distance(range.high) >= maxOversize * view.low.distance(view.high);
  const seen = isOversize ? range.intersect(view) : range;
  if (seen.isNull) return undefined;
  const axes = createSunAxes(direction);
  const box = Range3d.createNull();
  for (const corner of seen.corners()) box.extend(axes.multiplyTransposeXYZ(corner.x, corner.y, corner.z));
  // What touches the sides of the volume would be cut off by rounding.
  box.expandInPlace(0.01 * box.low.distance(box.high));
  return { frustum: createFrustum(box, axes), from: -endless, to: endless, casters };
}

/**
 * Returns volumes that get larger with the distance from the eye, as what a pixel shows does. They keep their size while
 * the view turns, and move by whole texels, so that shadows don't flicker.
 * @param hasGround Whether shadows also fall on what casts none.
 */
export function createSunVolumes(
  casters: readonly DrawCommand[],
  hasGround: boolean,
  camera: Camera,
  direction: XYAndZ,
  mapSize: number,
  isSoftware: boolean,
): SunVolume[] {
  const { maxParts, growth } = isSoftware ? coarsely : finely;
  const axes = createSunAxes(direction);
  const planes = FrustumPlanes.fromFrustum(camera.frustum);
  const bounds = casters
    .map((command) => findBounds(command, camera, planes, axes, hasGround ? direction : undefined))
    .filter((found) => found !== undefined);
  const shaded = bounds.map((bound) => bound.shaded).filter((distances) => distances !== undefined);
  const boundless = casters.filter(({ batch }) => !batch || batch.range.isNull);
  const { isPerspective } = camera;
  const nearest = Math.min(...shaded.map(({ nearest }) => nearest));
  const farthest = Math.max(...shaded.map(({ farthest }) => farthest));
  const near = Math.max(nearest, camera.near);
  const far = Math.min(farthest, camera.far);
  if (!(near < far)) return [];
  const base = Math.max(near, minDistance);
  const spread = isPerspective ? Math.log(far / base) / Math.log(growth) : ((far - near) * camera.projection[0]) / 2;
  const numParts = Geometry.clamp(Math.ceil(spread), 1, maxParts);
  /** Where a part ends, and the next one begins. */
  const getEnd = (part: number) =>
    isPerspective && base < far
      ? base * (far / base) ** ((part + 1) / numParts)
      : near + ((far - near) * (part + 1)) / numParts;

  const volumes: SunVolume[] = [];
  for (let part = 0; part < numParts; part++) {
    const isFirst = part === 0;
    const isLast = part === numParts - 1;
    const seen = findSeenSphere(camera, isFirst ? near : getEnd(part - 1), getEnd(part));
    const radius = roundUp(seen.radius);
    const texel = (2 * radius) / (mapSize - 2 * border);
    const center = axes.multiplyTransposeXYZ(seen.center.x, seen.center.y, seen.center.z);
    const [x, y] = [center.x, center.y].map((value) => Math.round(value / texel) * texel);
    const reach = (texel * mapSize) / 2;
    const isReached = ({ box: { low, high } }: Bounds) =>
      low.x < x + reach && high.x > x - reach && low.y < y + reach && high.y > y - reach;
    const reached = bounds.filter(isReached);
    if (reached.length === 0) continue;
    const low = Math.min(...reached.map(({ box }) => box.low.z));
    const high = Math.max(...reached.map(({ box }) => box.high.z));
    volumes.push({
      frustum: createFrustum(new Range3d(x - reach, y - reach, low, x + reach, y + reach, high), axes),
      from: isFirst ? -endless : getEnd(part - 1),
      to: isLast ? endless : getEnd(part),
      casters: [...boundless, ...reached.map(({ command }) => command)],
    });
  }
  return volumes;
}

interface Bounds {
  readonly command: DrawCommand;
  /** Where the caster lies, as the sun sees it. */
  readonly box: Range3d;
  /** Where the view needs shadows because of it, as distances along the view's direction. */
  readonly shaded: { readonly nearest: number; readonly farthest: number } | undefined;
}

function findBounds(
  command: DrawCommand,
  { worldToEye }: Camera,
  planes: FrustumPlanes,
  axes: Matrix3d,
  directionToGround: XYAndZ | undefined,
): Bounds | undefined {
  const { batch, batchBranch } = command;
  if (!batch || batch.range.isNull) return undefined;
  const box = Range3d.createNull();
  let nearest = Number.POSITIVE_INFINITY;
  let farthest = Number.NEGATIVE_INFINITY;
  const corners = batchBranch.transform.multiplyPoint3dArray(batch.range.corners());
  for (const corner of corners) {
    box.extend(axes.multiplyTransposeXYZ(corner.x, corner.y, corner.z));
    const distance = -worldToEye.multiplyPoint3d(corner).z;
    nearest = Math.min(nearest, distance);
    farthest = Math.max(farthest, distance);
  }
  if (planes.computeContainment(corners) !== FrustumPlanes.Containment.Outside)
    return { command, box, shaded: { nearest, farthest } };
  // Others are seen by their shadows on the ground alone.
  const passage = directionToGround && planes.findPassage(corners, directionToGround);
  if (!passage) return { command, box, shaded: undefined };
  const speed = -worldToEye.multiplyVector(Vector3d.createFrom(directionToGround)).z;
  const [start, end] = [passage.from * speed, passage.to * speed];
  const shaded = { nearest: nearest + Math.min(start, end), farthest: farthest + Math.max(start, end) };
  return { command, box, shaded };
}

/** Returns the smallest ball around what a view shows between two distances. */
function findSeenSphere({ frustum, near, far }: Camera, from: number, to: number): { center: Point3d; radius: number } {
  const getCorners = (distance: number) => {
    const part = (distance - near) / (far - near);
    return [0, 1, 2, 3].map((corner) => frustum.points[corner + 4].interpolate(part, frustum.points[corner]));
  };
  const [front, rear] = [getCorners(from), getCorners(to)];
  const [start, end] = [front, rear].map((corners) => corners[0].interpolate(0.5, corners[3]));
  const widening = end.distanceSquared(rear[0]) - start.distanceSquared(front[0]);
  const part = Math.min(0.5 + widening / (2 * start.distanceSquared(end)), 1);
  const center = start.interpolate(part, end);
  return { center, radius: Math.max(...[...front, ...rear].map((corner) => corner.distance(center))) };
}

/** Returns one of eight sizes between two powers of two. */
function roundUp(size: number): number {
  return 2 ** (Math.ceil(Math.log2(size) * 8 - 1e-6) / 8);
}

function createSunAxes({ x, y, z }: XYAndZ): Matrix3d {
  return Matrix3d.createRigidHeadsUp(Vector3d.create(-x, -y, -z));
}

function createFrustum(box: Range3d, axes: Matrix3d): Frustum {
  const frustum = Frustum.fromRange(box);
  for (const point of frustum.points) axes.multiplyVectorInPlace(point);
  return frustum;
}
