import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Body, BodyOverlay, Look } from "#native/tiles/bodies/Body.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import type { Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import type { Surface } from "#native/tiles/shapes/Surface.ts";

/** A body of an element, with the matrix that takes it to the tree. */
export interface PlacedBody {
  readonly body: Body;
  readonly toTree: Matrix3x4;
}

/** How many times the tolerance the pieces of a body measure at most that give their colour to what they lie on. */
const maxPieceSize = 1.5;
/** Up to this many times the tolerance, pieces would sink into what they lie on if they were simplified like all others. */
const maxSinkingSize = 3;
/** What covers more of a side, such as a roof, is seen instead of it. */
const roofShare = 0.8;

/**
 * Leaves out bodies that are too fine to be seen on the largest one of their element, such as the windows of a house: that one
 * gets a share of their colours. Those that are hardly larger keep their shape. Returns the same list where there are none.
 * @param tolerance in metres
 */
export function mergeOverlays(bodies: readonly PlacedBody[], tolerance: number): readonly PlacedBody[] {
  const base = findLargest(bodies);
  const { surface, look } = base.body;
  if (!surface || look.transparency > 0) return bodies;
  let sides = findUpperSides(base.toTree);
  const fine = new Map<PlacedBody, Overlay>();
  const sinking = new Set<PlacedBody>();
  for (const other of bodies) {
    if (other === base || !other.body.surface || !isSameMatrix(other.toTree, base.toTree)) continue;
    const overlay = getOverlay(surface, other.body.surface);
    const openSides = sides.filter((side) => overlay.shares[side] < roofShare);
    if (openSides.length < sides.length) sides = openSides;
    else if (overlay.reach >= tolerance || overlay.pieceSize >= maxSinkingSize * tolerance) continue;
    else if (overlay.pieceSize < maxPieceSize * tolerance && isAlike(other.body.look, look)) fine.set(other, overlay);
    else sinking.add(other);
  }
  const overlays: BodyOverlay[] = [];
  const rest = bodies.filter((body) => {
    const overlay = fine.get(body);
    const share = overlay ? measureShare(overlay, sides) : 0;
    if (share > 0) overlays.push({ look: body.body.look, share });
    // What isn't seen from outside may be seen through an opening.
    return share === 0;
  });
  if (overlays.length + sinking.size === 0) return bodies;
  return rest.map((placed) => {
    if (placed === base && overlays.length > 0) return { ...base, body: { ...base.body, overlays } };
    return sinking.has(placed) ? { ...placed, body: keepShape(placed.body) } : placed;
  });
}

/**
 * Returns the bodies with less breadth where `mergeOverlays` will leave them out before they look little, so that their edges
 * fade until then.
 * @param minPixels how broad bodies with edges are at least, in parts of the tolerance
 */
export function narrowOverlays(bodies: readonly PlacedBody[], minPixels: number): readonly PlacedBody[] {
  const base = findLargest(bodies);
  const { surface, look } = base.body;
  if (!surface) return bodies;
  const sides = findUpperSides(base.toTree);
  return bodies.map((placed) => {
    const { body, toTree } = placed;
    if (placed === base || !body.surface || !isAlike(body.look, look) || !isSameMatrix(toTree, base.toTree))
      return placed;
    const { shares, reach, pieceSize } = getOverlay(surface, body.surface);
    const breadth = minPixels * Math.max(reach, pieceSize / maxPieceSize);
    if (breadth >= body.breadth || sides.some((side) => shares[side] >= roofShare)) return placed;
    return { ...placed, body: { ...body, breadth } };
  });
}

/** The same body, simplified only by what is half as coarse. */
function keepShape(body: Body): Body {
  return { ...body, getShape: (tolerance) => body.getShape(tolerance / 2) };
}

/** The body with the largest box: a roof may be broader than its house. */
function findLargest(bodies: readonly PlacedBody[]): PlacedBody {
  let [largest, most] = [bodies[0], 0];
  for (const body of bodies) {
    const area = body.body.surface ? getBox(body.body.surface).area : 0;
    if (area > most) [largest, most] = [body, area];
  }
  return largest;
}

/** Whether both are shown and hidden together. */
function isAlike(a: Look, b: Look): boolean {
  return a.subCategory === b.subCategory && a.geometryClass === b.geometryClass && a.transparency === b.transparency;
}

/** Which part of some sides is covered. */
function measureShare({ areas, shares }: Overlay, sides: readonly number[]): number {
  let [area, covered] = [0, 0];
  for (const side of sides) {
    area += areas[side];
    covered += shares[side] * areas[side];
  }
  return area > 0 ? covered / area : 0;
}

/** The box around a surface. Its sides are low and high x, low and high y, low and high z. */
interface Box {
  readonly ends: readonly number[];
  /** The area of each side, in square metres. */
  readonly areas: readonly number[];
  /** The area of all sides. */
  readonly area: number;
}

const boxes = new WeakMap<Surface, Box>();

function getBox(surface: Surface): Box {
  let box = boxes.get(surface);
  if (!box) {
    const { low, high } = measurePoints(surface.points);
    const [x, y, z] = [high.x - low.x, high.y - low.y, high.z - low.z];
    const areas = [y * z, y * z, z * x, z * x, x * y, x * y];
    box = { ends: [low.x, high.x, low.y, high.y, low.z, high.z], areas, area: 2 * (x * y + y * z + z * x) };
    boxes.set(surface, box);
  }
  return box;
}

/** One body on another. */
interface Overlay {
  /** The areas of the sides of the box around the lower body, in square metres. */
  readonly areas: readonly number[];
  /** How much of each side of that box the upper body covers. */
  readonly shares: readonly number[];
  /** How high its facets are, in metres, on the average. */
  readonly pieceSize: number;
  /** How far it reaches out of that box, in metres. */
  readonly reach: number;
}

const known = new WeakMap<Surface, WeakMap<Surface, Overlay>>();

/** Elements that look alike share their surfaces. */
function getOverlay(base: Surface, upper: Surface): Overlay {
  let ofBase = known.get(base);
  if (!ofBase) {
    ofBase = new WeakMap();
    known.set(base, ofBase);
  }
  let overlay = ofBase.get(upper);
  if (!overlay) {
    overlay = measureOverlay(base, upper);
    ofBase.set(upper, overlay);
  }
  return overlay;
}

function measureOverlay(base: Surface, upper: Surface): Overlay {
  const { points, triangles } = upper;
  const { ends, areas, area: baseArea } = getBox(base);
  const upperEnds = getBox(upper).ends;
  const reach = Math.max(...ends.map((end, side) => (side % 2 === 0 ? end - upperEnds[side] : upperEnds[side] - end)));
  const shares = [0, 0, 0, 0, 0, 0];
  const slack = 1e-3 * Math.sqrt(baseArea);
  const [a, b, c] = [new Vector3d(), new Vector3d(), new Vector3d()];
  let [area, weightedSize] = [0, 0];
  for (let i = 0; i < triangles.length; i += 3) {
    for (const [corner, point] of [a, b, c].entries()) {
      const at = 3 * triangles[i + corner];
      point.set(points[at], points[at + 1], points[at + 2]);
    }
    const normal = b.minus(a).crossProduct(c.minus(a)).toArray();
    const middle = a
      .plus(b)
      .plus(c)
      .scale(1 / 3)
      .toArray();
    const height = Math.hypot(...normal) / Math.max(a.distance(b), b.distance(c), c.distance(a));
    for (let axis = 0; axis < 3; axis++) {
      const covered = Math.abs(normal[axis]) / 2;
      const side = normal[axis] > 0 ? 2 * axis + 1 : 2 * axis;
      const isOutside = side % 2 === 0 ? middle[axis] < ends[side] + slack : middle[axis] > ends[side] - slack;
      if (covered === 0 || !isOutside) continue;
      shares[side] += covered / areas[side];
      area += covered;
      weightedSize += covered * height;
    }
  }
  return { areas, shares, pieceSize: area > 0 ? weightedSize / area : Number.POSITIVE_INFINITY, reach };
}

/** All sides but the lower one, as nobody looks at houses from below. */
function findUpperSides(toTree: Matrix3x4): number[] {
  const up = [toTree[8], toTree[9], toTree[10]];
  const length = Math.hypot(...up);
  return [0, 1, 2, 3, 4, 5].filter((side) => (side % 2 === 0 ? -1 : 1) * up[side >> 1] > -0.7 * length);
}

function isSameMatrix(a: Matrix3x4, b: Matrix3x4): boolean {
  if (a === b) return true;
  for (let i = 0; i < 12; i++) if (Math.abs(a[i] - b[i]) > 1e-6) return false;
  return true;
}
