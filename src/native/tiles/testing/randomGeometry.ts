import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { SeededRandom } from "#geometry/testing/seededRandom.ts";

export type Point = readonly [x: number, y: number, z: number];
type FlatPoint = readonly [x: number, y: number];

/** Geometry of about the size 1 around the origin, with points that it must show. They come from plain formulas. */
export interface RandomGeometry {
  readonly geometry: GeometryStreamProps[number];
  readonly points: readonly Point[];
}

/** So many steps lead along a side, an edge or a curve to the points that are checked. */
const steps = 6;
const fractions = Array.from({ length: steps }, (_, i) => (i + 0.5) / steps);
const grid = fractions.flatMap((u) => fractions.map((v) => [u, v] as const));

const mix = (a: Point, b: Point, t: number): Point => [
  a[0] + t * (b[0] - a[0]),
  a[1] + t * (b[1] - a[1]),
  a[2] + t * (b[2] - a[2]),
];
const lift = ([x, y]: FlatPoint, z: number): Point => [x, y, z];
const pick = <T>(random: SeededRandom, choices: readonly T[]): T => choices[random.integer(0, choices.length - 1)];
const closed = <T>(points: readonly T[]): T[] => [...points, points[0]];
const randomPoint = ({ between }: SeededRandom): Point => [between(-1, 1), between(-1, 1), between(-1, 1)];

/** Corners around a middle, at one to two times the smaller radius. */
function createStar(random: SeededRandom, count: number, radius: number, [x, y]: FlatPoint = [0, 0]): FlatPoint[] {
  return Array.from({ length: count }, (_, i) => {
    const angle = (2 * Math.PI * (i + random.between(0, 0.6))) / count;
    const distance = radius * random.between(0.5, 1);
    return [x + distance * Math.cos(angle), y + distance * Math.sin(angle)];
  });
}

interface Area {
  readonly props: RandomGeometry["geometry"];
  readonly loops: readonly (readonly FlatPoint[])[];
}

/** An area with holes in it, across its edge or along it, in any order and orientation. */
function createArea(random: SeededRandom): Area {
  const { between } = random;
  const isWall = between(0, 1) < 0.5;
  const loops: FlatPoint[][] = [];
  if (isWall) {
    const [sill, head] = [pick(random, [-0.6, -0.601, -0.6 + 1e-7, -0.3]), 0.3];
    loops.push([
      [-1, -0.6],
      [1, -0.6],
      [1, 0.6],
      [-1, 0.6],
    ]);
    for (let x = -0.8; x < 0.7; x += between(0.3, 0.8))
      loops.push([
        [x, sill],
        [x + 0.2, sill],
        [x + 0.2, head],
        [x, head],
      ]);
  } else {
    loops.push(createStar(random, random.integer(3, 9), 1));
    for (let i = random.integer(0, 2); i > 0; i--) {
      const middle = [between(-0.5, 0.5), between(-0.5, 0.5)] as const;
      loops.push(createStar(random, random.integer(3, 6), 0.3, middle));
    }
  }
  const written = loops.map((loop) => (between(0, 1) < 0.5 ? loop : loop.toReversed()));
  if (between(0, 1) < 0.3) written.reverse();
  const members = written.map((loop) => ({ loop: [{ lineString: closed(loop).map((point) => lift(point, 0)) }] }));
  return { props: members.length === 1 ? members[0] : { parityRegion: members }, loops };
}

function isInArea(loops: Area["loops"], x: number, y: number): boolean {
  let isInside = false;
  for (const loop of loops)
    for (const [i, [x0, y0]] of loop.entries()) {
      const [x1, y1] = loop[(i + 1) % loop.length];
      if (y0 > y !== y1 > y && x < x0 + ((y - y0) / (y1 - y0)) * (x1 - x0)) isInside = !isInside;
    }
  return isInside;
}

/** Leaves out what lies nearer to an edge. */
const clearance = 0.02;

/** Returns points well inside an area. */
function fillArea({ loops }: Area): FlatPoint[] {
  const points: FlatPoint[] = [];
  for (let x = -1; x < 1; x += 0.13)
    for (let y = -1; y < 1; y += 0.13) {
      const around = [-clearance, 0, clearance].flatMap((dx) =>
        [-clearance, 0, clearance].map((dy) => isInArea(loops, x + dx, y + dy)),
      );
      if (around.every((isInside) => isInside)) points.push([x, y]);
    }
  return points;
}

/** Returns points on the edges of an area, of which one side is inside and the other isn't. */
function edgeArea({ loops }: Area): FlatPoint[] {
  return loops.flatMap((loop) =>
    loop.flatMap(([x0, y0], i) => {
      const [x1, y1] = loop[(i + 1) % loop.length];
      const length = Math.hypot(x1 - x0, y1 - y0);
      const [dx, dy] = [((y0 - y1) / length) * clearance, ((x1 - x0) / length) * clearance];
      return fractions
        .map((t): FlatPoint => [x0 + t * (x1 - x0), y0 + t * (y1 - y0)])
        .filter(([x, y]) => isInArea(loops, x + dx, y + dy) !== isInArea(loops, x - dx, y - dy));
    }),
  );
}

/** A point of a curve without inner knots, by de Casteljau's method. */
function findOnCurve(poles: readonly Point[], t: number): Point {
  let points = poles;
  while (points.length > 1) points = points.slice(1).map((point, i) => mix(points[i], point, t));
  return points[0];
}

const knotsOf = (order: number) => [...Array<number>(order).fill(0), ...Array<number>(order).fill(1)];

/** Makes geometry of a kind. */
type Maker = (random: SeededRandom) => RandomGeometry;

function createLines(random: SeededRandom): RandomGeometry {
  const corners = Array.from({ length: random.integer(2, 6) }, () => randomPoint(random));
  const points = corners.slice(1).flatMap((end, i) => fractions.map((t) => mix(corners[i], end, t)));
  return { geometry: { lineString: corners }, points };
}

function createArc(random: SeededRandom): RandomGeometry {
  const radius = random.between(0.2, 1);
  const [start, sweep] = [random.between(0, 360), pick(random, [360, -360, 90, -200, 40])];
  const arc = {
    center: [0, 0, 0.3],
    vectorX: [radius, 0, 0],
    vectorY: [0, radius / 2, 0],
    sweepStartEnd: [start, start + sweep],
  };
  const points = fractions.map((t): Point => {
    const angle = ((start + t * sweep) * Math.PI) / 180;
    return [radius * Math.cos(angle), (radius / 2) * Math.sin(angle), 0.3];
  });
  return { geometry: { arc } as RandomGeometry["geometry"], points };
}

function createSpline(random: SeededRandom): RandomGeometry {
  const poles = Array.from({ length: random.integer(2, 5) }, () => randomPoint(random));
  const bcurve = { points: poles, knots: knotsOf(poles.length), order: poles.length };
  return { geometry: { bcurve }, points: fractions.map((t) => findOnCurve(poles, t)) };
}

function createRegion(random: SeededRandom): RandomGeometry {
  const area = createArea(random);
  return { geometry: area.props, points: fillArea(area).map((point) => lift(point, 0)) };
}

function createSweep(random: SeededRandom): RandomGeometry {
  const area = createArea(random);
  const vector: Point = [random.between(-0.3, 0.3), 0, pick(random, [0.05, 1, -0.7])];
  const move = ([x, y]: FlatPoint, t: number): Point => [x + t * vector[0], y + t * vector[1], t * vector[2]];
  const capped = random.between(0, 1) < 0.7;
  const ends = capped ? fillArea(area).flatMap((point) => [move(point, 0), move(point, 1)]) : [];
  const sides = edgeArea(area).flatMap((point) => fractions.map((t) => move(point, t)));
  return { geometry: { linearSweep: { contour: area.props, capped, vector } }, points: [...ends, ...sides] };
}

function createRotation(random: SeededRandom): RandomGeometry {
  const section = createStar(random, random.integer(3, 7), 0.25, [0.7, 0]);
  const sweepAngle = pick(random, [360, 90, -200, 20]);
  const contour = { loop: [{ lineString: closed(section).map(([x, z]) => [x, 0, z]) }] };
  const points = section.flatMap(([x0, z0], i) => {
    const [x1, z1] = section[(i + 1) % section.length];
    return grid.map(([u, v]): Point => {
      const [x, angle] = [x0 + u * (x1 - x0), (v * sweepAngle * Math.PI) / 180];
      return [x * Math.cos(angle), x * Math.sin(angle), z0 + u * (z1 - z0)];
    });
  });
  const rotationalSweep = { contour, axis: [0, 0, 1], center: [0, 0, 0], sweepAngle, capped: true };
  return { geometry: { rotationalSweep } as RandomGeometry["geometry"], points };
}

/** A body between contours, of which one may be a line or a point. */
function createLoft(random: SeededRandom): RandomGeometry {
  const count = random.integer(3, 7);
  const end = pick(random, ["area", "line", "point"]);
  const contours = [-0.8, 0.1, 0.8].slice(random.integer(0, 1)).map((z, i, levels) => {
    const star = createStar(random, count, random.between(0.4, 1)).map((point) => lift(point, z));
    if (i + 1 < levels.length || end === "area") return star;
    return star.map(([x]): Point => (end === "line" ? [x, 0, z] : [0, 0, z]));
  });
  const points = contours.slice(1).flatMap((upper, i) =>
    upper.flatMap((corner, j) => {
      const next = (j + 1) % count;
      return grid.map(([u, v]) => mix(mix(contours[i][j], contours[i][next], u), mix(corner, upper[next], u), v));
    }),
  );
  const contour = contours.map((corners) => ({ loop: [{ lineString: closed(corners) }] }));
  return { geometry: { ruledSweep: { contour, capped: true } }, points };
}

function createCone(random: SeededRandom): RandomGeometry {
  const [startRadius, endRadius] = [random.between(0.1, 1), pick(random, [0, 0.3, 1])];
  const points = grid.map(([u, v]): Point => {
    const [radius, angle] = [startRadius + v * (endRadius - startRadius), 2 * Math.PI * u];
    return [radius * Math.cos(angle), radius * Math.sin(angle), 2 * v - 1];
  });
  return { geometry: { cone: { start: [0, 0, -1], end: [0, 0, 1], startRadius, endRadius, capped: true } }, points };
}

function createSphere(random: SeededRandom): RandomGeometry {
  const radius = random.between(0.2, 1);
  const [low, high] = pick(random, [
    [-90, 90],
    [0, 90],
    [-50, 10],
  ]);
  const points = grid.map(([u, v]): Point => {
    const [longitude, latitude] = [2 * Math.PI * u, ((low + v * (high - low)) * Math.PI) / 180];
    const distance = radius * Math.cos(latitude);
    return [distance * Math.cos(longitude), distance * Math.sin(longitude), radius * Math.sin(latitude)];
  });
  const sphere = { center: [0, 0, 0], radius, latitudeStartEnd: [low, high], capped: true };
  return { geometry: { sphere } as RandomGeometry["geometry"], points };
}

function createTorus(random: SeededRandom): RandomGeometry {
  const [majorRadius, minorRadius] = [0.7, random.between(0.05, 0.3)];
  const sweepAngle = pick(random, [360, 90, 250]);
  const points = grid.map(([u, v]): Point => {
    const [angle, turn] = [2 * Math.PI * u, (v * sweepAngle * Math.PI) / 180];
    const distance = majorRadius + minorRadius * Math.cos(angle);
    return [distance * Math.cos(turn), distance * Math.sin(turn), minorRadius * Math.sin(angle)];
  });
  const torusPipe = { center: [0, 0, 0], majorRadius, minorRadius, sweepAngle, capped: true };
  return { geometry: { torusPipe } as RandomGeometry["geometry"], points };
}

function createBox(random: SeededRandom): RandomGeometry {
  const [x, y, z] = [random.between(0.1, 1), random.between(0.1, 1), pick(random, [0.01, 1])];
  const top = pick(random, [1, 0.5, 0]);
  const box = {
    origin: [0, 0, 0],
    baseX: x,
    baseY: y,
    topX: top * x,
    topY: top * y,
    topOrigin: [0, 0, z],
    capped: true,
  };
  const points = grid.flatMap(([u, v]): Point[] => {
    const size = 1 + v * (top - 1);
    return [
      [u * x, v * y, 0],
      [u * x * size, 0, v * z],
      [0, u * y * size, v * z],
      [x * size, u * y * size, v * z],
    ];
  });
  return { geometry: { box }, points };
}

/** Triangles between points of a hilly ground, and a facet with many corners. */
function createMesh(random: SeededRandom): RandomGeometry {
  const count = random.integer(2, 5);
  const point: Point[] = [];
  const pointIndex: number[] = [];
  for (let j = 0; j < count; j++)
    for (let i = 0; i < count; i++) point.push([(2 * i) / count - 1, (2 * j) / count - 1, random.between(-0.3, 0.3)]);
  const corner = (i: number, j: number) => j * count + i + 1;
  for (let j = 1; j < count; j++)
    for (let i = 1; i < count; i++) {
      pointIndex.push(corner(i - 1, j - 1), corner(i, j - 1), corner(i, j), 0);
      pointIndex.push(corner(i - 1, j - 1), -corner(i, j), corner(i - 1, j), 0);
    }
  const points: Point[] = [];
  for (let i = 0; i < pointIndex.length; i += 4) {
    const [a, b, c] = [0, 1, 2].map((k) => point[Math.abs(pointIndex[i + k]) - 1]);
    points.push(...grid.map(([u, v]) => mix(a, mix(b, c, u), v)));
  }
  const star = createStar(random, random.integer(4, 9), 0.8);
  for (const flat of star) pointIndex.push(point.push(lift(flat, 0.6)));
  points.push(...fillArea({ props: {}, loops: [star] }).map((flat) => lift(flat, 0.6)));
  return { geometry: { indexedMesh: { point, pointIndex } }, points };
}

function createSplineSurface(random: SeededRandom): RandomGeometry {
  const [countU, countV] = [random.integer(2, 4), random.integer(2, 4)];
  const poles = Array.from({ length: countV }, (_, j) =>
    Array.from(
      { length: countU },
      (_, i): Point => [(2 * i) / (countU - 1) - 1, (2 * j) / (countV - 1) - 1, random.between(-0.5, 0.5)],
    ),
  );
  const bsurf = {
    points: poles,
    uKnots: knotsOf(countU),
    vKnots: knotsOf(countV),
    orderU: countU,
    orderV: countV,
  };
  const findPoint = ([u, v]: FlatPoint) =>
    findOnCurve(
      poles.map((row) => findOnCurve(row, u)),
      v,
    );
  return { geometry: { bsurf } as RandomGeometry["geometry"], points: grid.map(findPoint) };
}

/** Every kind of geometry that a stream may have. */
export const geometryMakers: Readonly<Record<string, Maker>> = {
  lines: createLines,
  arc: createArc,
  spline: createSpline,
  area: createRegion,
  sweep: createSweep,
  rotation: createRotation,
  loft: createLoft,
  cone: createCone,
  sphere: createSphere,
  torus: createTorus,
  box: createBox,
  mesh: createMesh,
  "spline surface": createSplineSurface,
};

/** What is a length by itself, in any kind of geometry. */
const lengths = new Set("radius startRadius endRadius majorRadius minorRadius baseX baseY topX topY".split(" "));
const vectors = new Set(["vectorX", "vectorY", "vector"]);
const others = new Set(["axis", "pointIndex", "uKnots", "vKnots", "knots"]);

/** Writes geometry in another size at another place. */
export function moveGeometry(value: unknown, size: number, origin: Point, key = ""): unknown {
  if (others.has(key)) return value;
  if (lengths.has(key)) return (value as number) * size;
  if (Array.isArray(value)) {
    const isPoint = value.length === 3 && value.every((part) => typeof part === "number");
    if (!isPoint) return value.map((part) => moveGeometry(part, size, origin));
    return value.map((part, axis) => part * size + (vectors.has(key) ? 0 : origin[axis]));
  }
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [name, moveGeometry(part, size, origin, name)]),
  );
}
