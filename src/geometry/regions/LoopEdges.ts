type Pair = readonly [x: number, y: number];

/** The edges of loops in the xy plane, to find out whether any run along each other or cross. */
export class LoopEdges {
  /** x and y of the start and of the end of each straight edge, and of chords of arcs. */
  private readonly segments: number[] = [];
  /** The number of the loop of each of them. */
  private readonly loops: number[] = [];
  /** For each arc the number of its loop, center, vectorX, vectorY, start and end. */
  private readonly arcs: number[] = [];
  private loopCount = 0;
  private isBegun = false;
  private firstX = 0;
  private firstY = 0;
  private lastX = 0;
  private lastY = 0;

  /** Goes straight to a point. The first one of a loop is its start. */
  lineTo(x: number, y: number): void {
    if (this.isBegun && (x !== this.lastX || y !== this.lastY)) {
      this.segments.push(this.lastX, this.lastY, x, y);
      this.loops.push(this.loopCount);
    }
    if (!this.isBegun) [this.firstX, this.firstY, this.isBegun] = [x, y, true];
    this.lastX = x;
    this.lastY = y;
  }

  /** Goes along the points center + vectorX cos a + vectorY sin a, for a from `start` to `end`. */
  arcAlong(center: Pair, vectorX: Pair, vectorY: Pair, start: number, end: number): void {
    const first = findOnArc(center, vectorX, vectorY, start);
    const last = findOnArc(center, vectorX, vectorY, end);
    this.arcs.push(this.loopCount, ...center, ...vectorX, ...vectorY, ...first, ...last);
    this.lineTo(...first);
    const count = Math.ceil(Math.abs(end - start) / chordAngle);
    for (let i = 1; i < count; i++)
      this.lineTo(...findOnArc(center, vectorX, vectorY, start + ((end - start) * i) / count));
    this.lineTo(...last);
  }

  /** Goes back to the start of the loop. */
  closeLoop(): void {
    this.lineTo(this.firstX, this.firstY);
    this.isBegun = false;
    this.loopCount++;
  }

  /**
   * Whether any two edges cross, or lie on each other for longer than a tolerance. Loops that only touch count too, and so may
   * arcs that come close to others.
   */
  doAnyMeet(tolerance: number): boolean {
    return this.doAnySegmentsMeet(tolerance) || this.doAnyArcsMeet(tolerance);
  }

  private doAnySegmentsMeet(tolerance: number): boolean {
    const { segments, loops } = this;
    const boxes = new Float64Array(segments.length);
    for (let i = 0; i < segments.length; i += 4) {
      boxes[i] = Math.min(segments[i], segments[i + 2]);
      boxes[i + 1] = Math.min(segments[i + 1], segments[i + 3]);
      boxes[i + 2] = Math.max(segments[i], segments[i + 2]);
      boxes[i + 3] = Math.max(segments[i + 1], segments[i + 3]);
    }
    return someOverlapping(boxes, tolerance, (a, b) =>
      doSegmentsMeet(segments, 4 * a, 4 * b, loops[a] === loops[b], tolerance),
    );
  }

  private doAnyArcsMeet(tolerance: number): boolean {
    const { arcs } = this;
    /** Around the whole ellipses. */
    const boxes = new Float64Array((arcs.length / arcSize) * 4);
    for (let at = 0, box = 0; at < arcs.length; at += arcSize, box += 4) {
      const halfX = Math.hypot(arcs[at + 3], arcs[at + 5]);
      const halfY = Math.hypot(arcs[at + 4], arcs[at + 6]);
      boxes[box] = arcs[at + 1] - halfX;
      boxes[box + 1] = arcs[at + 2] - halfY;
      boxes[box + 2] = arcs[at + 1] + halfX;
      boxes[box + 3] = arcs[at + 2] + halfY;
    }
    // Where two arcs begin to run along each other, one of them has an end.
    const endsOn = (a: number, b: number) =>
      isOnEllipse(arcs, b + 1, arcs[a + 7], arcs[a + 8], tolerance) ||
      isOnEllipse(arcs, b + 1, arcs[a + 9], arcs[a + 10], tolerance);
    return someOverlapping(boxes, tolerance, (i, k) => {
      const [a, b] = [arcSize * i, arcSize * k];
      return arcs[a] !== arcs[b] && (endsOn(a, b) || endsOn(b, a));
    });
  }
}

/**
 * Whether a test holds for any two boxes that overlap, or nearly so.
 * @param boxes the low x and y and the high x and y of each
 */
function someOverlapping(boxes: Float64Array, margin: number, test: (a: number, b: number) => boolean): boolean {
  const count = boxes.length / 4;
  // Along a road from south to north, all lie side by side in x.
  const along = measureExtent(boxes, 0) < measureExtent(boxes, 1) ? 1 : 0;
  const across = 1 - along;
  const order = Uint32Array.from({ length: count }, (_, i) => i).sort(
    (a, b) => boxes[4 * a + along] - boxes[4 * b + along],
  );
  for (let i = 0; i < count; i++) {
    const a = 4 * order[i];
    const end = boxes[a + 2 + along] + margin;
    const low = boxes[a + across] - margin;
    const high = boxes[a + 2 + across] + margin;
    for (let k = i + 1; k < count; k++) {
      const b = 4 * order[k];
      if (boxes[b + along] > end) break;
      if (boxes[b + 2 + across] >= low && boxes[b + across] <= high && test(order[i], order[k])) return true;
    }
  }
  return false;
}

/** @param axis 0 for x, 1 for y */
function measureExtent(boxes: Float64Array, axis: number): number {
  let [low, high] = [Infinity, -Infinity];
  for (let i = axis; i < boxes.length; i += 4) {
    low = Math.min(low, boxes[i]);
    high = Math.max(high, boxes[i + 2]);
  }
  return high - low;
}

/** Numbers for each arc, see `arcs`. */
const arcSize = 11;
/** Chords of that angle tell whether arcs cross other edges. */
const chordAngle = Math.PI / 6;

function findOnArc(center: Pair, vectorX: Pair, vectorY: Pair, angle: number): Pair {
  const [c, s] = [Math.cos(angle), Math.sin(angle)];
  return [center[0] + c * vectorX[0] + s * vectorY[0], center[1] + c * vectorX[1] + s * vectorY[1]];
}

function doSegmentsMeet(
  segments: readonly number[],
  a: number,
  b: number,
  isSameLoop: boolean,
  tolerance: number,
): boolean {
  const side = findSide(segments, a, b, tolerance);
  const otherSide = side === beside ? beside : findSide(segments, b, a, tolerance);
  if (otherSide === beside) return false;
  if (side === along || otherSide === along) return measureSharedLength(segments, a, b) > tolerance;
  // Neighbours in a loop touch. Two loops may cross there.
  return !isSameLoop || (side === across && otherSide === across);
}

const [beside, across, along, touching] = [0, 1, 2, 3];

/** Returns where a segment lies, seen from the line through another one. It touches that line with one end, or lies along it. */
function findSide(segments: readonly number[], line: number, other: number, tolerance: number): number {
  const x0 = segments[line];
  const y0 = segments[line + 1];
  const x = segments[line + 2] - x0;
  const y = segments[line + 3] - y0;
  // The distances of both ends from the line, times its length.
  const start = x * (segments[other + 1] - y0) - y * (segments[other] - x0);
  const end = x * (segments[other + 3] - y0) - y * (segments[other + 2] - x0);
  const limit = tolerance * tolerance * (x * x + y * y);
  const isStartOn = start * start <= limit;
  const isEndOn = end * end <= limit;
  if (isStartOn || isEndOn) return isStartOn && isEndOn ? along : touching;
  return start * end > 0 ? beside : across;
}

/** Returns for how long two segments on one line run beside each other. */
function measureSharedLength(segments: readonly number[], a: number, b: number): number {
  const x = segments[a + 2] - segments[a];
  const y = segments[a + 3] - segments[a + 1];
  const length = Math.sqrt(x * x + y * y);
  const placeOf = (at: number) =>
    ((segments[at] - segments[a]) * x + (segments[at + 1] - segments[a + 1]) * y) / length;
  const [start, end] = [placeOf(b), placeOf(b + 2)];
  return Math.min(Math.max(start, end), length) - Math.max(Math.min(start, end), 0);
}

/** @param at where the center and the two vectors of the ellipse are */
function isOnEllipse(arcs: readonly number[], at: number, x: number, y: number, tolerance: number): boolean {
  const dx = x - arcs[at];
  const dy = y - arcs[at + 1];
  const ux = arcs[at + 2];
  const uy = arcs[at + 3];
  const vx = arcs[at + 4];
  const vy = arcs[at + 5];
  const area = ux * vy - uy * vx;
  const distance = Math.hypot((dx * vy - dy * vx) / area, (ux * dy - uy * dx) / area);
  return Math.abs(distance - 1) * Math.min(Math.hypot(ux, uy), Math.hypot(vx, vy)) <= tolerance;
}
