import { findBezierRoots } from "#geometry/bspline/bezierRoots.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { PascalCoefficients } from "#geometry/numerics/bezier/PascalCoefficients.ts";
import { Newton2dUnboundedWithDerivative } from "#geometry/numerics/newton/Newton2dUnboundedWithDerivative.ts";
import { TrigPolynomial } from "#geometry/numerics/roots/TrigPolynomial.ts";
import { ArcPiece } from "./ArcPiece.ts";
import { BezierPiece } from "./BezierPiece.ts";
import { CurveCurveCloseApproachXYRRtoRRD } from "./CurveCurveCloseApproachXYRRtoRRD.ts";
import { CurveCurveIntersectionXYRRToRRD } from "./CurveCurveIntersectionXYRRToRRD.ts";
import { type CurvePiece, createPlaceXY, type FootXY } from "./CurvePiece.ts";
import { crossExtension, isExtended } from "./crossExtension.ts";
import { SegmentPiece } from "./SegmentPiece.ts";

/** Parameters at which two pieces meet, or between which they run along each other. */
export interface Meeting {
  readonly a: number;
  readonly b: number;
  readonly a1?: number;
  readonly b1?: number;
}

/**
 * All places where two pieces meet within the tolerance. A place beyond an end that isn't extended counts as that end when
 * it is no farther from it than the tolerance. Curves that touch have one place there.
 */
export function meetPieces(a: CurvePiece, b: CurvePiece, tolerance: number): Meeting[] {
  const meetings: Meeting[] = [];
  if (a instanceof SegmentPiece && b instanceof SegmentPiece) {
    meetSegments(a, b, tolerance, meetings);
    return meetings;
  }
  if (a instanceof ArcPiece && b instanceof ArcPiece && meetOnSameEllipse(a, b, tolerance, meetings)) return meetings;
  const add = (parameterA: number, parameterB: number) => {
    const fittedA = a.fitParameter(parameterA, tolerance);
    const fittedB = b.fitParameter(parameterB, tolerance);
    if (!Number.isNaN(fittedA) && !Number.isNaN(fittedB)) meetings.push({ a: fittedA, b: fittedB });
  };
  const addSwapped = (parameterB: number, parameterA: number) => add(parameterA, parameterB);
  if (a instanceof SegmentPiece && b instanceof ArcPiece) crossSegmentArc(a, b, tolerance, add);
  else if (a instanceof ArcPiece && b instanceof SegmentPiece) crossSegmentArc(b, a, tolerance, addSwapped);
  else if (a instanceof ArcPiece && b instanceof ArcPiece) crossArcs(a, b, tolerance, add);
  else if (a instanceof SegmentPiece && b instanceof BezierPiece) crossSegmentBezier(a, b, tolerance, add);
  else if (a instanceof BezierPiece && b instanceof SegmentPiece) crossSegmentBezier(b, a, tolerance, addSwapped);
  else if (a instanceof ArcPiece && b instanceof BezierPiece) crossArcBezier(a, b, tolerance, add);
  else if (a instanceof BezierPiece && b instanceof ArcPiece) crossArcBezier(b, a, tolerance, addSwapped);
  else {
    if (isExtended(a)) crossExtension(a, b, tolerance, add);
    if (isExtended(b)) crossExtension(b, a, tolerance, addSwapped);
    crossByStrokes(a, b, tolerance, add);
  }
  return settleContacts(a, b, tolerance, meetings);
}

// Straight pieces

function meetSegments(a: SegmentPiece, b: SegmentPiece, tolerance: number, meetings: Meeting[]): void {
  const ux = a.x1 - a.x0;
  const uy = a.y1 - a.y0;
  const vx = b.x1 - b.x0;
  const vy = b.y1 - b.y0;
  const cx = b.x0 - a.x0;
  const cy = b.y0 - a.y0;
  const cross = ux * vy - uy * vx;
  const longest = Math.max(a.speed, b.speed);
  if (Math.abs(cross) <= 2 * tolerance * longest) {
    if (overlapSegments(a, b, tolerance, meetings)) return;
    // Lines that are nearly the same cross just anywhere.
    collectTouchingEnds(a, b, tolerance, meetings);
    if (meetings.length > 0) return;
  }
  if (Math.abs(cross) > 1e-14 * a.speed * b.speed) {
    const onA = a.fitParameter((cx * vy - cy * vx) / cross, tolerance);
    const onB = b.fitParameter((cx * uy - cy * ux) / cross, tolerance);
    if (!Number.isNaN(onA) && !Number.isNaN(onB)) {
      meetings.push({ a: onA, b: onB });
      return;
    }
  }
  // Lines may cross far from an end that still is as good as on the other segment.
  collectTouchingEnds(a, b, tolerance, meetings);
}

/** Whether the segments run along each other; then adds what they share. */
function overlapSegments(a: SegmentPiece, b: SegmentPiece, tolerance: number, meetings: Meeting[]): boolean {
  const [long, short] = a.speed >= b.speed ? [a, b] : [b, a];
  if (!(short.speed > tolerance)) return false;
  const ux = long.x1 - long.x0;
  const uy = long.y1 - long.y0;
  const square = long.speed * long.speed;
  const start = short.x0 - long.x0;
  const startY = short.y0 - long.y0;
  const end = short.x1 - long.x0;
  const endY = short.y1 - long.y0;
  const limit = tolerance * long.speed;
  if (Math.abs(ux * startY - uy * start) > limit || Math.abs(ux * endY - uy * end) > limit) return false;
  const from = (ux * start + uy * startY) / square;
  const to = (ux * end + uy * endY) / square;
  const low = Math.max(0, Math.min(from, to));
  const high = Math.min(1, Math.max(from, to));
  if (!((high - low) * long.speed > tolerance)) return false;
  // From the start to the end of A
  const onShort = (parameter: number) => Geometry.clamp((parameter - from) / (to - from), 0, 1);
  const isSameWay = to > from;
  const [l0, l1] = long === a || isSameWay ? [low, high] : [high, low];
  const [s0, s1] = [onShort(l0), onShort(l1)];
  meetings.push(long === a ? { a: l0, b: s0, a1: l1, b1: s1 } : { a: s0, b: l0, a1: s1, b1: l1 });
  return true;
}

// Curved pieces. Each function finds where whole curves meet; `add` drops what is beyond the ends.

type AddMeeting = (a: number, b: number) => void;

function crossSegmentArc(segment: SegmentPiece, arc: ArcPiece, tolerance: number, add: AddMeeting): void {
  const { columns } = arc;
  const { x0, y0, speed } = segment;
  if (!(speed > 0)) return;
  const nx = -(segment.y1 - y0) / speed;
  const ny = (segment.x1 - x0) / speed;
  // The distance from the line, times the weight
  const altitude = (index: number) =>
    nx * (columns[index] - x0 * columns[index + 2]) + ny * (columns[index + 1] - y0 * columns[index + 2]);
  const u = altitude(0);
  const v = altitude(3);
  const center = altitude(6);
  const reach = Geometry.hypotenuseXY(u, v);
  const gap = Math.abs(center) - reach;
  if (!(reach > 0) || gap > tolerance * Math.abs(columns[8])) return;
  const nearest = Math.atan2(v, u);
  // A line that cuts off less than the tolerance touches the arc, in the middle of what it cuts off.
  const isTouching = gap >= -tolerance * Math.abs(columns[8]);
  const half = isTouching ? (center > 0 ? Math.PI : 0) : Math.acos(-center / reach);
  for (const radians of half === 0 || half === Math.PI ? [nearest + half] : [nearest - half, nearest + half]) {
    const parameter = arc.radiansToParameter(radians);
    const { x, y } = arc.evaluate(parameter, placeA);
    add(((x - x0) * ny - (y - y0) * nx) / speed, parameter);
  }
}

/** False when the arcs are not on one ellipse. Adds the stretches or ends that they share. */
function meetOnSameEllipse(a: ArcPiece, b: ArcPiece, tolerance: number, meetings: Meeting[]): boolean {
  if (!a.hasEvenWeight || !b.hasEvenWeight) return false;
  for (let i = 0; i < 9; i += 3) {
    const { columns } = b;
    if (!a.toCircleFrame(columns[i], columns[i + 1], columns[i + 2], frame, i)) return false;
  }
  const [ux, uy, , vx, vy, , cx, cy, cw] = frame;
  const limit = tolerance / a.size;
  const weight = Math.abs(cw);
  if (Math.hypot(cx, cy) > limit * weight) return false;
  const u = Math.hypot(ux, uy) / weight;
  const v = Math.hypot(vx, vy) / weight;
  if (Math.abs(u - 1) > limit || Math.abs(v - 1) > limit || Math.abs(ux * vx + uy * vy) > limit * weight) return false;
  // Both are as good as a point.
  if (a.size <= tolerance) {
    meetings.push({ a: 0, b: 0 });
    return true;
  }
  // The angle of a point of B on A
  const shift = Math.atan2(uy / cw, ux / cw);
  const direction = ux * vy - uy * vx > 0 ? 1 : -1;
  const toA = (parameter: number) => shift + direction * b.parameterToRadians(parameter);
  const turnA = a.parameterToRadians(1) - a.parameterToRadians(0);
  const turnB = toA(1) - toA(0);
  // Where B starts and ends, as parameters of A: one turn more or less is the same place.
  const start = (toA(0) - a.parameterToRadians(0)) / turnA;
  const end = start + turnB / turnA;
  const period = (2 * Math.PI) / Math.abs(turnA);
  const smallest = tolerance / a.speed;
  const firstTurn = Math.ceil((0 - smallest - Math.max(start, end)) / period);
  for (let turn = firstTurn; Math.min(start, end) + turn * period <= 1 + smallest; turn++) {
    const low = Math.max(0, Math.min(start, end) + turn * period);
    const high = Math.min(1, Math.max(start, end) + turn * period);
    const toB = (parameter: number) => Geometry.clamp((parameter - turn * period - start) / (end - start), 0, 1);
    if (high - low > smallest) meetings.push({ a: low, b: toB(low), a1: high, b1: toB(high) });
    else meetings.push({ a: Geometry.clamp(low, 0, 1), b: toB(0.5 * (low + high)) });
  }
  return true;
}

function crossArcs(a: ArcPiece, b: ArcPiece, tolerance: number, add: AddMeeting): void {
  const radiusA = a.circleRadius;
  const radiusB = b.circleRadius;
  if (radiusA !== undefined && radiusB !== undefined) {
    crossCircles(a, radiusA, b, radiusB, tolerance, add);
    return;
  }
  for (let i = 0; i < 9; i += 3) {
    const { columns } = b;
    // An arc seen from the side
    if (!a.toCircleFrame(columns[i], columns[i + 1], columns[i + 2], frame, i)) {
      crossByStrokes(a, b, tolerance, add);
      return;
    }
  }
  const radiansA: number[] = [];
  const radiansB: number[] = [];
  const [ux, uy, uw, vx, vy, vw, cx, cy, cw] = frame;
  TrigPolynomial.solveUnitCircleHomogeneousEllipseIntersection(cx, cy, cw, ux, uy, uw, vx, vy, vw, radiansB, radiansA);
  findParallels(a, b, tolerance, add);
  radiansA.forEach((radians, i) => {
    refineCrossing(a, a.radiansToParameter(radians), b, b.radiansToParameter(radiansB[i]), tolerance, add);
  });
}

function crossCircles(
  a: ArcPiece,
  radiusA: number,
  b: ArcPiece,
  radiusB: number,
  tolerance: number,
  add: AddMeeting,
): void {
  const x0 = a.columns[6] / a.columns[8];
  const y0 = a.columns[7] / a.columns[8];
  const x = b.columns[6] / b.columns[8] - x0;
  const y = b.columns[7] / b.columns[8] - y0;
  const distance = Geometry.hypotenuseXY(x, y);
  if (distance > radiusA + radiusB + tolerance || distance < Math.abs(radiusA - radiusB) - tolerance) return;
  if (!(distance > 0)) return;
  // How far along the line of centers the common chord is
  let along = ((radiusA - radiusB) * (radiusA + radiusB)) / (2 * distance) + 0.5 * distance;
  // Circles that overlap by less than the tolerance touch on that line.
  const isTouching = distance > radiusA + radiusB - tolerance || distance < Math.abs(radiusA - radiusB) + tolerance;
  if (isTouching) along = along < 0 ? -radiusA : radiusA;
  const half = Math.sqrt(Math.max(0, (radiusA - along) * (radiusA + along)));
  for (const side of half > 0 ? [half, -half] : [0]) {
    const px = x0 + (along * x - side * y) / distance;
    const py = y0 + (along * y + side * x) / distance;
    add(a.toParameter(px, py), b.toParameter(px, py));
  }
}

function crossSegmentBezier(segment: SegmentPiece, bezier: BezierPiece, tolerance: number, add: AddMeeting): void {
  const { x0, y0, speed } = segment;
  if (!(speed > 0)) return;
  const nx = -(segment.y1 - y0) / speed;
  const ny = (segment.x1 - x0) / speed;
  const { poles, order } = bezier;
  const altitudes = new Float64Array(order);
  for (let i = 0; i < order; i++) {
    altitudes[i] = nx * (poles[3 * i] - x0 * poles[3 * i + 2]) + ny * (poles[3 * i + 1] - y0 * poles[3 * i + 2]);
  }
  for (const parameter of findRootsAndTouches(altitudes)) {
    const { x, y } = bezier.evaluate(parameter, placeB);
    if (Math.abs((x - x0) * nx + (y - y0) * ny) > tolerance) continue;
    add(((x - x0) * ny - (y - y0) * nx) / speed, parameter);
  }
}

function crossArcBezier(arc: ArcPiece, bezier: BezierPiece, tolerance: number, add: AddMeeting): void {
  const { poles, order } = bezier;
  const local = new Float64Array(3 * order);
  for (let i = 0; i < local.length; i += 3) {
    if (!arc.toCircleFrame(poles[i], poles[i + 1], poles[i + 2], local, i)) {
      crossByStrokes(arc, bezier, tolerance, add);
      return;
    }
  }
  // x² + y² - w² along the curve, which is 0 on the circle
  const degree = order - 1;
  const row = PascalCoefficients.getRow(degree);
  const productRow = PascalCoefficients.getRow(2 * degree);
  const altitudes = new Float64Array(2 * degree + 1);
  for (let i = 0; i <= degree; i++) {
    for (let k = 0; k <= degree; k++) {
      const [x0, y0, w0] = [local[3 * i], local[3 * i + 1], local[3 * i + 2]];
      const [x1, y1, w1] = [local[3 * k], local[3 * k + 1], local[3 * k + 2]];
      altitudes[i + k] += ((row[i] * row[k]) / productRow[i + k]) * (x0 * x1 + y0 * y1 - w0 * w1);
    }
  }
  for (const parameter of findRootsAndTouches(altitudes)) {
    const { x, y } = bezier.evaluate(parameter, placeB);
    refineCrossing(arc, arc.toParameter(x, y), bezier, parameter, tolerance, add);
  }
}

/** Where a polynomial in Bezier form is zero, and where it turns back, maybe just before zero. */
function findRootsAndTouches(coefficients: Float64Array): number[] {
  const roots = findBezierRoots(coefficients);
  // First where it turns back: when that is within the tolerance, the roots to both sides of it are the same place.
  const slopes = new Float64Array(coefficients.length - 1);
  for (let i = 0; i < slopes.length; i++) slopes[i] = coefficients[i + 1] - coefficients[i];
  return slopes.length > 1 ? findBezierRoots(slopes).concat(roots) : roots;
}

/** Adds a place that is nearly right: exactly where the pieces cross, or as it is when they only touch. */
function refineCrossing(
  a: CurvePiece,
  parameterA: number,
  b: CurvePiece,
  parameterB: number,
  tolerance: number,
  add: AddMeeting,
): void {
  const newton = new Newton2dUnboundedWithDerivative(new CurveCurveIntersectionXYRRToRRD(a, b), 10);
  newton.setUV(parameterA, parameterB);
  const isRefined =
    newton.runIterations() &&
    Math.abs(newton.getU() - parameterA) < 1e-3 &&
    Math.abs(newton.getV() - parameterB) < 1e-3;
  const u = isRefined ? newton.getU() : parameterA;
  const v = isRefined ? newton.getV() : parameterB;
  if (distanceBetween(a, u, b, v) <= tolerance) add(u, v);
}

function distanceBetween(a: CurvePiece, parameterA: number, b: CurvePiece, parameterB: number): number {
  const { x, y } = a.evaluate(parameterA, placeA);
  const place = b.evaluate(parameterB, placeB);
  return Geometry.hypotenuseXY(x - place.x, y - place.y);
}

/** Finds crossings of pieces without a common formula: starts Newton's method wherever their strokes come close. */
function crossByStrokes(a: CurvePiece, b: CurvePiece, tolerance: number, add: AddMeeting): void {
  // Where curves touch, that is more exact than the crossings to both sides of it.
  findParallels(a, b, tolerance, add);
  const newton = new Newton2dUnboundedWithDerivative(new CurveCurveIntersectionXYRRToRRD(a, b), 20);
  const tryFrom = (u: number, v: number): boolean => {
    newton.setUV(u, v);
    const hasSettled = newton.runIterations();
    const found = [newton.getU(), newton.getV()] as const;
    // Far from where it began, it has found what another start finds too.
    if (!(Math.abs(found[0] - u) <= 0.5 && Math.abs(found[1] - v) <= 0.5)) return false;
    // Along a short piece, rounding alone can be a large step.
    if (!(distanceBetween(a, found[0], b, found[1]) <= (hasSettled ? tolerance : 1e-3 * tolerance))) return false;
    add(found[0], found[1]);
    return true;
  };
  if (a.speed < 4 * b.getStrokes().error) findSideChanges(a, b, tryFrom);
  if (b.speed < 4 * a.getStrokes().error) findSideChanges(b, a, (v, u) => tryFrom(u, v));
  forCloseStrokes(a, b, tolerance, (u0, u1, v0, v1, s, t, isNearlyParallel) => {
    tryFrom(Geometry.interpolate(u0, s, u1), Geometry.interpolate(v0, t, v1));
    // Two crossings may be behind nearly parallel strokes.
    if (!isNearlyParallel) return;
    tryFrom(u0, t < 0.5 ? v0 : v1);
    tryFrom(u1, t < 0.5 ? v1 : v0);
  });
}

/**
 * Announces about where a short piece changes the side of a long one. The strokes of that are too far from it to tell, so
 * each end of a stroke is compared with the long piece itself.
 */
function findSideChanges(
  short: CurvePiece,
  long: CurvePiece,
  announce: (onShort: number, onLong: number) => void,
): void {
  const { points, count } = short.getStrokes();
  let sideBefore = 0;
  for (let i = 0; i < 3 * count; i += 3) {
    const [parameter, x, y] = [points[i], points[i + 1], points[i + 2]];
    long.project(x, y, foot);
    const { x: footX, y: footY, dx, dy } = long.evaluate(foot.parameter, placeB);
    const side = dx * (y - footY) - dy * (x - footX);
    if (side * sideBefore < 0) announce(0.5 * (points[i - 3] + parameter), foot.parameter);
    sideBefore = side;
  }
}

/**
 * Adds the places where two pieces are parallel, no farther apart than the limit, with the shortest way between them
 * perpendicular to both.
 */
export function findParallels(a: CurvePiece, b: CurvePiece, limit: number, add: AddMeeting): void {
  const newton = new Newton2dUnboundedWithDerivative(new CurveCurveCloseApproachXYRRtoRRD(a, b), 20);
  forCloseStrokes(a, b, limit, (u0, u1, v0, v1, s, t, isNearlyParallel) => {
    if (!isNearlyParallel) return;
    newton.setUV(Geometry.interpolate(u0, s, u1), Geometry.interpolate(v0, t, v1));
    if (!newton.runIterations()) return;
    const [u, v] = [newton.getU(), newton.getV()];
    if (u < -1e-9 || u > 1 + 1e-9 || v < -1e-9 || v > 1 + 1e-9) return;
    if (distanceBetween(a, u, b, v) <= limit) add(u, v);
  });
}

/** Announces the parameters of strokes that may be closer than the limit, with fractions of both where they are closest. */
function forCloseStrokes(
  a: CurvePiece,
  b: CurvePiece,
  limit: number,
  announce: (u0: number, u1: number, v0: number, v1: number, s: number, t: number, isNearlyParallel: boolean) => void,
): void {
  const strokesA = a.getStrokes();
  const strokesB = b.getStrokes();
  const error = strokesA.error + strokesB.error;
  const margin = limit + error;
  const p = strokesA.points;
  const q = strokesB.points;
  for (let i = 0; i < 3 * (strokesA.count - 1); i += 3) {
    const lowX = Math.min(p[i + 1], p[i + 4]) - margin;
    const highX = Math.max(p[i + 1], p[i + 4]) + margin;
    const lowY = Math.min(p[i + 2], p[i + 5]) - margin;
    const highY = Math.max(p[i + 2], p[i + 5]) + margin;
    const ux = p[i + 4] - p[i + 1];
    const uy = p[i + 5] - p[i + 2];
    const uu = ux * ux + uy * uy;
    for (let k = 0; k < 3 * (strokesB.count - 1); k += 3) {
      if (Math.max(q[k + 1], q[k + 4]) < lowX || Math.min(q[k + 1], q[k + 4]) > highX) continue;
      if (Math.max(q[k + 2], q[k + 5]) < lowY || Math.min(q[k + 2], q[k + 5]) > highY) continue;
      const vx = q[k + 4] - q[k + 1];
      const vy = q[k + 5] - q[k + 2];
      const vv = vx * vx + vy * vy;
      if (!(uu > 0 && vv > 0)) continue;
      const cx = q[k + 1] - p[i + 1];
      const cy = q[k + 2] - p[i + 2];
      const cross = ux * vy - uy * vx;
      const isNearlyParallel = cross * cross < 0.25 * uu * vv;
      let s = (cx * vy - cy * vx) / cross;
      let t = (cx * uy - cy * ux) / cross;
      if (!isNearlyParallel) {
        // A curve can cross that far from where its stroke does. Beside a long stroke, a short one has long ended there.
        const slackS = 0.5 + (2 * error) / Math.sqrt(uu);
        const slackT = 0.5 + (2 * error) / Math.sqrt(vv);
        if (!(s > -slackS && s < 1 + slackS && t > -slackT && t < 1 + slackT)) continue;
        s = Geometry.clamp(s, -0.5, 1.5);
        t = Geometry.clamp(t, -0.5, 1.5);
      } else if (!(s > -0.5 && s < 1.5 && t > -0.5 && t < 1.5)) {
        // The middle of what lies side by side. The perpendicular turns with the curve, the more so the longer it is.
        const from = (cx * ux + cy * uy) / uu;
        const to = from + (vx * ux + vy * uy) / uu;
        const middle = 0.5 * (Math.max(0, Math.min(from, to)) + Math.min(1, Math.max(from, to)));
        const slack = 0.5 + 0.2 * Math.sqrt((cx * cx + cy * cy) / uu);
        if (!(middle > -slack && middle < 1 + slack)) continue;
        s = Geometry.clamp(middle, 0, 1);
        t = Geometry.clamp((s - from) / (to - from), 0, 1);
      }
      announce(p[i], p[i + 3], q[k], q[k + 3], s, t, isNearlyParallel);
    }
  }
}

// Contacts

/** Adds the ends of either piece that are on the other one. */
function collectTouchingEnds(a: CurvePiece, b: CurvePiece, tolerance: number, ends: Meeting[]): void {
  const add = (onA: number, onB: number) => {
    if (!ends.some((end) => isSamePlace(a, end.a, onA, tolerance) && isSamePlace(b, end.b, onB, tolerance))) {
      ends.push({ a: onA, b: onB });
    }
  };
  for (const end of [0, 1]) {
    const { x, y } = a.evaluate(end, placeA);
    if (!b.isInBox(x, y, tolerance)) continue;
    b.project(x, y, foot);
    if (foot.distance <= tolerance) add(end, snapToEnd(b, foot.parameter, tolerance));
  }
  for (const end of [0, 1]) {
    const { x, y } = b.evaluate(end, placeB);
    if (!a.isInBox(x, y, tolerance)) continue;
    a.project(x, y, foot);
    if (foot.distance <= tolerance) add(snapToEnd(a, foot.parameter, tolerance), end);
  }
}

function snapToEnd(piece: CurvePiece, parameter: number, tolerance: number): number {
  if (isSamePlace(piece, parameter, 0, tolerance)) return 0;
  return isSamePlace(piece, parameter, 1, tolerance) ? 1 : parameter;
}

function isSamePlace(piece: CurvePiece, parameter0: number, parameter1: number, tolerance: number): boolean {
  const difference = Math.abs(parameter0 - parameter1);
  // A closed curve ends where it starts.
  return (difference > 0.5 && piece.isClosed ? 1 - difference : difference) * piece.speed <= tolerance;
}

/**
 * Where curves touch, a formula finds up to two places near the right one, or none. So what an end touches comes first,
 * and of several places between which the curves are as good as the same, one stays. Between two ends, that is a stretch
 * that both curves share.
 */
function settleContacts(a: CurvePiece, b: CurvePiece, tolerance: number, found: readonly Meeting[]): Meeting[] {
  const ends: Meeting[] = [];
  collectTouchingEnds(a, b, tolerance, ends);
  if (ends.length === 0 && found.length < 2) return [...found];
  ends.sort((first, second) => first.a - second.a);
  const settled: Meeting[] = [];
  const isInStretch = (a0: number) => settled.some((m) => m.a1 !== undefined && a0 >= m.a && a0 <= m.a1);
  for (let i = 1; i < ends.length; i++) {
    const [start, end] = [ends[i - 1], ends[i]];
    if (isSamePlace(a, start.a, end.a, tolerance)) continue;
    if (isTogether(a, start.a, end.a, b, tolerance, 8)) settled.push({ ...start, a1: end.a, b1: end.b });
  }
  for (const end of ends) if (!isInStretch(end.a)) settled.push(end);
  const isKnown = (meeting: Meeting) =>
    settled.some((other) => {
      if (isSamePlace(a, other.a, meeting.a, 2 * tolerance) && isSamePlace(b, other.b, meeting.b, 2 * tolerance)) {
        return true;
      }
      const onA = findNearestTurn(a, meeting.a, other.a);
      const isNear = Math.abs(onA - other.a) < 0.1 && Math.abs(findNearestTurn(b, meeting.b, other.b) - other.b) < 0.1;
      return isNear && isTogether(a, other.a, onA, b, tolerance, 2);
    });
  for (const meeting of found) if (!isInStretch(meeting.a) && !isKnown(meeting)) settled.push(meeting);
  return settled.sort((first, second) => first.a - second.a);
}

/** The same place on a full ellipse, on the side of its start that is nearer to another place. */
function findNearestTurn(piece: CurvePiece, parameter: number, to: number): number {
  if (!(piece instanceof ArcPiece && piece.isClosed && Math.abs(parameter - to) > 0.5)) return parameter;
  return parameter < to ? parameter + 1 : parameter - 1;
}

/** Whether all of this many places between two parameters of A are on B. */
function isTogether(
  a: CurvePiece,
  parameter0: number,
  parameter1: number,
  b: CurvePiece,
  tolerance: number,
  count: number,
): boolean {
  for (let i = 1; i < count; i++) {
    const { x, y } = a.evaluate(Geometry.interpolate(parameter0, i / count, parameter1), placeA);
    if (b.project(x, y, foot).distance > tolerance) return false;
  }
  return true;
}

// Scratch space: each call overwrites these.
const placeA = createPlaceXY();
const placeB = createPlaceXY();
const foot: FootXY = { parameter: 0, distance: 0 };
const frame = new Float64Array(9);
