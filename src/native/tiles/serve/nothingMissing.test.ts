/*
 * Two kinds of test store geometry in one shared model file, ask for its tiles and compare the
 * decoded result with what is known about the input. The first fills a model with random elements
 * and looks for known points of each near the drawn triangles and lines. The second builds bodies
 * on a grid of squares, whose area and volume follow from counting, and compares these with the
 * tile and with the measuring service. Each case inserts its own model and saves before it asks
 * for tiles, and seeded random numbers make a failure repeatable.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";
import { areaOf, type DecodedElement, decodeTile, volumeOf } from "#native/tiles/testing/decodeTile.ts";
import { geometryMakers, moveGeometry, type Point } from "#native/tiles/testing/randomGeometry.ts";

const { AccumulateAreas, AccumulateVolumes } = MassPropertiesOperation;

let db: QvfDb;
let close: () => void;
let category: string;

beforeAll(() => {
  ({ db, close } = openModelFile());
  ({ category } = insertBuilding(db));
});
afterAll(() => close());

function insertModel(name: string): string {
  const id = db.elements.insert(elementRow("FundoCore:PhysicalPartition", name, { parent: { id: "0x1" } }));
  return db.models.insert({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id } });
}

/** Elements stand in a cube with this many along each side. */
const rowLength = 4;

/** An element with the points in the world that must be seen. */
interface ShownElement {
  readonly name: string;
  readonly points: readonly Point[];
}

/** @param size of the element, in metres */
function insertElement(
  model: string,
  kind: string,
  random: SeededRandom,
  size: number,
  place: Point,
): [id: string, element: ShownElement] {
  // The maker, the placement and the form all draw from the same generator, so one more draw
  // anywhere changes every later element of the model.
  const { geometry, points } = geometryMakers[kind](random);
  // What other programs write often stands where it is, without a placement.
  const isPlaced = random.next() < 0.7;
  const angles = isPlaced ? { yaw: random.between(0, 360), pitch: random.between(-90, 90), roll: 10 } : {};
  // The place goes either into the placement or into the geometry itself, never into both, or the
  // element would be moved twice.
  const [origin, start]: Point[] = isPlaced ? [place, [0, 0, 0]] : [[0, 0, 0], place];
  const geom = [moveGeometry(geometry, size, start)];
  const asBytes = random.next() < 0.4;
  // Without an entry, be it not wanted or not made, the next line stores the JSON form instead.
  const entry = asBytes && ElementGeometry.fromGeometryQuery(VarnixJson.Reader.parse(geom[0]) as GeometryQuery);
  const stream = entry ? { elementGeometryBuilderParams: { entryArray: [entry] } } : { geom };
  const placement = { origin, angles };
  const id = db.elements.insert(
    elementRow("Generic:PhysicalObject", undefined, { model, category, placement, ...stream }),
  );
  const toWorld = Transform.createOriginAndMatrix(
    { x: origin[0], y: origin[1], z: origin[2] },
    YawPitchRollAngles.fromJSON(angles).toMatrix3d(),
  );
  // Repeats by hand what was done to the geometry, scaling before shifting, and then applies the
  // placement. With size 2 and start [5, 0, 0], the point [0.5, 0, 0] becomes [6, 0, 0] before the
  // placement.
  const placed = points.map(([x, y, z]): Point => {
    const point = toWorld.multiplyXYZ(size * x + start[0], size * y + start[1], size * z + start[2]);
    return [point.x, point.y, point.z];
  });
  return [id, { name: `${kind} ${id} as ${asBytes ? "bytes" : "JSON"}: ${JSON.stringify(geom)}`, points: placed }];
}

/** Marks the cubes, as large as a pixel, through which what is drawn leads. */
class PixelCubes {
  private readonly marked = new Set<string>();
  private readonly pixel: number;

  constructor({ triangles, lines }: DecodedElement, pixel: number) {
    this.pixel = pixel;
    // Nine numbers make a triangle, three for each corner.
    for (let i = 0; i < triangles.length; i += 9)
      this.mark(triangles.slice(i, i + 3), triangles.slice(i + 3, i + 6), triangles.slice(i + 6, i + 9));
    for (const line of lines)
      for (let i = 3; i < line.length; i += 3) {
        const end = line.slice(i, i + 3);
        // A segment is marked as a triangle whose last two corners coincide, so that one method
        // serves both.
        this.mark(line.slice(i - 3, i), end, end);
      }
  }

  /** Whether something is drawn at most three pixels from a point. */
  isNear(point: Point): boolean {
    // Two cubes to either side leave a gap of less than three pixels along each axis. A point at
    // 10.9 pixels lies in cube 10 and finds something drawn at 12.1, in cube 12.
    const steps = [-2, -1, 0, 1, 2];
    const [x, y, z] = point.map((value) => Math.floor(value / this.pixel));
    return steps.some((i) => steps.some((j) => steps.some((k) => this.marked.has(`${x + i} ${y + j} ${z + k}`))));
  }

  private mark(a: readonly number[], b: readonly number[], c: readonly number[]): void {
    const distance = (from: readonly number[], to: readonly number[]) =>
      Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]);
    // One step more than needed keeps samples less than a pixel apart, so no cube-wide gaps open
    // up. A side of 2.5 pixels gets 4 steps of 0.625 pixels. A side without length still gets one
    // step, which avoids a division by zero.
    const rows = Math.ceil(distance(a, b) / this.pixel) + 1;
    const columns = Math.ceil(distance(b, c) / this.pixel) + 1;
    for (let i = 0; i <= rows; i++)
      for (let j = 0; j <= columns; j++) {
        const [u, v] = [i / rows, j / columns];
        // Goes from a towards b by u, then parallel to the side from b to c by v. With u = 0 this
        // is a for any v; with u = 1 it runs from b to c.
        const cube = a.map((value, axis) =>
          Math.floor((value + u * (b[axis] - value) + u * v * (c[axis] - b[axis])) / this.pixel),
        );
        this.marked.add(cube.join(" "));
      }
  }
}

test.each([
  [1, 0.01, 0],
  [2, 1, 0],
  [3, 1, 500_000],
  [4, 100, 5_000_000],
])("model %i: no element of %f m is missing, %f m from the origin", async (seed, size, distance) => {
  const random = seededRandom(seed);
  const model = insertModel(`Model ${seed}`);
  const kinds = Object.keys(geometryMakers);
  const elements = new Map<string, ShownElement>();
  for (let i = 0; i < rowLength ** 3; i++) {
    // Counts along x first, then y, then z: element 27 stands in cell [3, 2, 1].
    const cell = [i % rowLength, Math.floor(i / rowLength) % rowLength, Math.floor(i / rowLength ** 2)];
    // A spacing of 2.2 sizes separates neighbours. Only x and y are moved away from the origin, y
    // by a third as much.
    const place: Point = [distance + 2.2 * size * cell[0], distance / 3 + 2.2 * size * cell[1], 2.2 * size * cell[2]];
    elements.set(...insertElement(model, kinds[i % kinds.length], random, size, place));
  }
  db.saveChanges("Elements");

  const treeId = `4_0-E:0_${model}`;
  const { rootTile } = await db.tiles.requestTileTreeProps(treeId);
  // The tolerance grows with the root tile: a diagonal of 10.24 m gives a pixel of 0.02 m.
  const pixel = Range3d.fromJSON(rootTile.range).diagonal().magnitude() / 512;
  const { content } = expectDefined(await db.tiles.requestTileContent(treeId, "-1-0-0-0-0-1"));
  const shown = decodeTile(content).elements;
  const missing: string[] = [];
  for (const [id, { name, points }] of elements) {
    const drawn = shown.get(id);
    const cubes = drawn && new PixelCubes(drawn, pixel);
    // For an element that isn't in the tile at all, `cubes` is undefined and all of its points
    // count as missing.
    const count = points.filter((point) => !cubes?.isNear(point)).length;
    if (count > 0) missing.push(`${count} of ${points.length} points of ${name}`);
  }
  // Comparing lists rather than a count makes a failure print the geometry of each element
  // concerned.
  expect(missing).toEqual([]);
});

type FlatPoint = readonly [x: number, y: number];

/** The area inside an odd number of rectangles, which touch and cross, as squares of 1 m. */
interface Squares {
  readonly rectangles: readonly (readonly FlatPoint[])[];
  readonly middles: readonly FlatPoint[];
  /** The sides that have a square on one side only. */
  readonly edges: readonly (readonly [FlatPoint, FlatPoint])[];
}

function createSquares({ integer }: SeededRandom): Squares {
  const [width, height] = [12, 8];
  const boxes = [[0, 0, width, height]];
  // The first box covers the whole grid, so each further one cuts a hole or fills one again.
  for (let i = integer(1, 6); i > 0; i--) {
    // The low corner stays one short of the far sides, which leaves room for a box of at least one
    // square.
    const [x, y] = [integer(0, width - 1), integer(0, height - 1)];
    boxes.push([x, y, integer(x + 1, width), integer(y + 1, height)]);
  }
  // A square is named by its low corner, hence the half-open bounds. One that lies in the first
  // box and one other counts 2 and is a hole; a third box fills it again.
  const isIn = (x: number, y: number) =>
    boxes.filter(([x0, y0, x1, y1]) => x >= x0 && x < x1 && y >= y0 && y < y1).length % 2 === 1;
  const middles: FlatPoint[] = [];
  const edges: [FlatPoint, FlatPoint][] = [];
  // Runs one step past the last square, because the outer sides at x = 12 and y = 8 are found by
  // comparing with the square before them.
  for (let x = 0; x <= width; x++)
    for (let y = 0; y <= height; y++) {
      if (isIn(x, y)) middles.push([x + 0.5, y + 0.5]);
      if (isIn(x, y) !== isIn(x - 1, y))
        edges.push([
          [x, y],
          [x, y + 1],
        ]);
      if (isIn(x, y) !== isIn(x, y - 1))
        edges.push([
          [x, y],
          [x + 1, y],
        ]);
    }
  // The shapes get the boxes as they are, overlaps included, while the expected numbers come from
  // the squares. Both agree only if overlaps are resolved by parity.
  const rectangles = boxes.map(([x0, y0, x1, y1]): FlatPoint[] => [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ]);
  return { rectangles, middles, edges };
}

const sum = <T>(list: readonly T[], measure: (item: T) => number) =>
  list.reduce((total, item) => total + measure(item), 0);

/** Bodies of 2 m made of squares, with their surface and their volume. */
const bodiesOfSquares: Readonly<
  Record<string, (squares: Squares, random: SeededRandom) => [GeometryStreamProps[number], number, number]>
> = {
  // Each square adds 1 m² to both caps and each edge a side of 1 m by 2 m. Ten squares with 14
  // edges have 20 + 28 = 48 m² and 20 m³.
  linearSweep: ({ rectangles, middles, edges }) => [
    { linearSweep: { contour: createContour(rectangles), vector: [0, 0, 2], capped: true } },
    2 * middles.length + 2 * edges.length,
    2 * middles.length,
  ],
  // What turns about an axis sweeps its size times the path of its centre. The axis stands at x =
  // -20 and 30° is π / 6, so a square with its middle at x = 0.5 sweeps 20.5 * π / 6, about 10.73
  // m³.
  rotationalSweep: ({ rectangles, middles, edges }) => [
    {
      rotationalSweep: {
        contour: createContour(rectangles),
        center: [-20, 0, 0],
        axis: [0, 1, 0],
        sweepAngle: 30,
        capped: true,
      },
    },
    2 * middles.length + (Math.PI / 6) * sum(edges, ([[x0], [x1]]) => 20 + (x0 + x1) / 2),
    (Math.PI / 6) * sum(middles, ([x]) => 20 + x),
  ],
  // The top has half the size. Its loops begin elsewhere, run either way, and come in another order.
  ruledSweep: ({ rectangles, middles, edges }, { integer }) => {
    // `toReversed` and the slices make copies, so the bottom contour keeps its own order and
    // direction.
    const top = rectangles.toReversed().map((loop) => {
      const start = integer(0, 3);
      const turned = [...loop.slice(start), ...loop.slice(0, start)];
      return integer(0, 1) === 0 ? turned : turned.reverse();
    });
    // The caps have 1 and 0.25 m² per square. A side is a trapezoid with a mean width of 0.75 m;
    // at x = 6 it leans by 3 m and is hypot(2, 3) m high. Cross-sections that shrink from 1 to
    // 0.25 m² over 2 m enclose 7 / 6 m³.
    return [
      { ruledSweep: { contour: [createContour(rectangles), createContour(top, 0.5, 2)], capped: true } },
      // An edge at a distance from the origin has a side that leans by half of it.
      1.25 * middles.length + sum(edges, ([[x0, y0], [x1, _y1]]) => 0.75 * Math.hypot(2, (x0 === x1 ? x0 : y0) / 2)),
      (7 / 6) * middles.length,
    ];
  },
};

/**
 * Repeats the first point of each loop to close it. Scaling is towards the origin, not the middle
 * of the region, and the expected areas of leaning sides depend on that.
 */
function createContour(loops: readonly (readonly FlatPoint[])[], scale = 1, z = 0): GeometryStreamProps[number] {
  return {
    parityRegion: loops.map((loop) => ({
      loop: [{ lineString: [...loop, loop[0]].map(([x, y]) => [scale * x, scale * y, z]) }],
    })),
  };
}

test.each(Object.keys(bodiesOfSquares))(
  "a %s with holes that touch and cross is stored, drawn and measured alike",
  async (kind) => {
    for (let seed = 0; seed < 8; seed++) {
      const random = seededRandom(seed);
      const [geometry, area, volume] = bodiesOfSquares[kind](createSquares(random), random);
      const entry = ElementGeometry.fromGeometryQuery(VarnixJson.Reader.parse(geometry) as GeometryQuery);
      const model = insertModel(`${kind} ${seed}`);
      const placement = { origin: [random.between(0, 1e5), 0, 0], angles: { yaw: random.between(0, 360), pitch: 20 } };
      // The order matters: the index of a form names it in failures below.
      const forms = [{ geom: [geometry] }, { elementGeometryBuilderParams: { entryArray: [entry] } }];
      const ids = forms.map((form) =>
        db.elements.insert(elementRow("Generic:PhysicalObject", undefined, { model, category, placement, ...form })),
      );
      db.saveChanges("Bodies");
      const { content } = expectDefined(await db.tiles.requestTileContent(`4_0-E:0_${model}`, "-0-0-0-0-0-1"));
      const { elements } = decodeTile(content);
      for (const [i, id] of ids.entries()) {
        const name = `seed ${seed}, as ${i === 0 ? "JSON" : "bytes"}`;
        const { triangles, range } = expectDefined(elements.get(id));
        const { x, y, z } = range.low;
        // Moving a body changes neither its area nor its volume, but keeps the numbers small for
        // one that may stand 1e5 m away.
        const own = triangles.map((value, at) => value - [x, y, z][at % 3]);
        // The results keep the order of the operations: area first, then volume.
        const measured = await Promise.all(
          [AccumulateAreas, AccumulateVolumes].map((operation) => db.geometry.measure({ operation, candidates: [id] })),
        );
        const parts = [
          areaOf(own) / area,
          volumeOf(own) / volume,
          (measured[0].area ?? 0) / area,
          (measured[1].volume ?? 0) / volume,
        ];
        // Rounding to steps of 0.005 accepts ratios from 0.9975 up to 1.0025. A result that is
        // absent counts as 0 and fails.
        expect(
          parts.map((part) => Math.round(200 * part) / 200),
          name,
        ).toEqual([1, 1, 1, 1]);
      }
    }
  },
);
