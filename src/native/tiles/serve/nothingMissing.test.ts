import { afterAll, beforeAll, expect, test } from "vitest";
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
import { type DecodedElement, decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { geometryMakers, moveGeometry, type Point } from "#native/tiles/testing/randomGeometry.ts";

let db: QvfDb;
let close: () => void;
let category: string;

beforeAll(() => {
  ({ db, close } = openModelFile());
  ({ category } = insertBuilding(db));
});
afterAll(() => close());

/** Elements stand in a cube with so many along each side. */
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
  const { geometry, points } = geometryMakers[kind](random);
  // What other programs write often stands where it is, without a placement.
  const isPlaced = random.next() < 0.7;
  const angles = isPlaced ? { yaw: random.between(0, 360), pitch: random.between(-90, 90), roll: 10 } : {};
  const [origin, start]: Point[] = isPlaced ? [place, [0, 0, 0]] : [[0, 0, 0], place];
  const geom = [moveGeometry(geometry, size, start)];
  const asBytes = random.next() < 0.4;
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
    for (let i = 0; i < triangles.length; i += 9)
      this.mark(triangles.slice(i, i + 3), triangles.slice(i + 3, i + 6), triangles.slice(i + 6, i + 9));
    for (const line of lines)
      for (let i = 3; i < line.length; i += 3) {
        const end = line.slice(i, i + 3);
        this.mark(line.slice(i - 3, i), end, end);
      }
  }

  /** Whether something is drawn at most three pixels from a point. */
  isNear(point: Point): boolean {
    const steps = [-2, -1, 0, 1, 2];
    const [x, y, z] = point.map((value) => Math.floor(value / this.pixel));
    return steps.some((i) => steps.some((j) => steps.some((k) => this.marked.has(`${x + i} ${y + j} ${z + k}`))));
  }

  private mark(a: readonly number[], b: readonly number[], c: readonly number[]): void {
    const distance = (from: readonly number[], to: readonly number[]) =>
      Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]);
    const rows = Math.ceil(distance(a, b) / this.pixel) + 1;
    const columns = Math.ceil(distance(b, c) / this.pixel) + 1;
    for (let i = 0; i <= rows; i++)
      for (let j = 0; j <= columns; j++) {
        const [u, v] = [i / rows, j / columns];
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
  const partition = db.elements.insert(
    elementRow("FundoCore:PhysicalPartition", `Model ${seed}`, { parent: { id: "0x1" } }),
  );
  const model = db.models.insert({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id: partition } });
  const kinds = Object.keys(geometryMakers);
  const elements = new Map<string, ShownElement>();
  for (let i = 0; i < rowLength ** 3; i++) {
    const cell = [i % rowLength, Math.floor(i / rowLength) % rowLength, Math.floor(i / rowLength ** 2)];
    const place: Point = [distance + 2.2 * size * cell[0], distance / 3 + 2.2 * size * cell[1], 2.2 * size * cell[2]];
    elements.set(...insertElement(model, kinds[i % kinds.length], random, size, place));
  }
  db.saveChanges("Elements");

  const treeId = `4_0-E:0_${model}`;
  const { rootTile } = await db.tiles.requestTileTreeProps(treeId);
  const pixel = Range3d.fromJSON(rootTile.range).diagonal().magnitude() / 512;
  const { content } = expectDefined(await db.tiles.requestTileContent(treeId, "-1-0-0-0-0-1"));
  const shown = decodeTile(content).elements;
  const missing: string[] = [];
  for (const [id, { name, points }] of elements) {
    const drawn = shown.get(id);
    const cubes = drawn && new PixelCubes(drawn, pixel);
    const count = points.filter((point) => !cubes?.isNear(point)).length;
    if (count > 0) missing.push(`${count} of ${points.length} points of ${name}`);
  }
  expect(missing).toEqual([]);
});
