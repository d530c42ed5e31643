import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { computeChildTileRanges } from "#common/tile/childTiles.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { packGeometry } from "#native/geometry/geometryStream.ts";
import { coreTables } from "#native/qvf/coreTables.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { readLargeStream } from "#native/tiles/bodies/LargeMesh.ts";
import { MeshMemory } from "#native/tiles/bodies/MeshMemory.ts";
import type { TableEncoder } from "#native/tiles/build/TableEncoder.ts";
import { BoxIndex } from "./BoxIndex.ts";
import { enlargeBoxes, findLeastSizes } from "./leastSizes.ts";
import { outlineTree } from "./outlineTree.ts";
import type { TileModel } from "./readTileModel.ts";
import { TileReader } from "./TileReader.ts";

/** Schemas bring it to model files. */
const definitionTable = "CREATE TABLE fundo_DefinitionElement(Id INTEGER PRIMARY KEY, EntoClassId, Properties, Data)";
const treeId = "4_0-E:0_0x1";
const elementCount = 400;
/** How many elements lie side by side, along x and y. */
const elementsPerRow = 10;
/** The ids of geometry parts follow those of the elements. */
const firstPart = elementCount + 1;
/** How many points the large mesh has along each side. */
const groundSize = 75;
/** How many boxes are sorted, and how often. */
const boxCount = 5000;
const sortCount = 2;

/**
 * Makes tiles of a made-up model, one a step. The engine compiles well what has run often: without this, the first tiles of a
 * model take twice as long as the later ones.
 */
export function* warmUp(encoder: TableEncoder): Generator<void> {
  const connection = new SqliteConnection(":memory:", { create: true });
  const model = createModel(connection);
  yield;
  const reader = new TileReader(connection, encoder);
  for (const contentId of ["-0-0-0-0-0-1", "-0-1-0-0-0-1", "-0-1-1-0-0-1", "-0-1-0-1-0-1", "-0-1-1-1-0-1"]) {
    reader.makeContent(model, treeId, contentId);
    yield;
  }
  connection.close();
  for (let i = 0; i < sortCount; i++) {
    chooseBoxes();
    yield;
  }
  readLargeStream({ owner: "", version: 0, store: new MeshMemory(), readBytes: createGround });
}

/** Sorts the boxes of a larger model, chooses some, and finds out where its tiles are. */
function chooseBoxes(): void {
  const boxes = new Float64Array(6 * boxCount);
  const ids = new Uint32Array(3 * boxCount);
  for (let i = 0; i < boxCount; i++) {
    const [x, y, z] = [i % 100, Math.floor(i / 100), i % 7];
    boxes.set([x, y, z, x + (i % 11) / 5, y + (i % 13) / 5, z + (i % 5) / 3], 6 * i);
    ids[3 * i] = i + 1;
  }
  const range = new Range3d(0, 0, 0, 256, 256, 16);
  const children = computeChildTileRanges({ range }, { is2d: false }).map((child) => child.range);
  const enlarged = enlargeBoxes(boxes, findLeastSizes(boxes, 0.5));
  const index = BoxIndex.create(enlarged, ids, [128, 128, 8]);
  index.select(range, 0.5, boxCount / 10, children);
  outlineTree(index.getBoxes(), index.getExposures(), range, false);
}

/** Writes elements of all common kinds into tables of a model file. */
function createModel(connection: SqliteConnection): TileModel {
  connection.execute(`${coreTables} DROP TRIGGER sp_ins; ${definitionTable}; BEGIN`);
  const insertGeometry = (id: number, geom: GeometryStreamProps) =>
    connection.write("INSERT INTO fundo_Geometry VALUES(?,0,?)", id, packGeometry({ geom }) ?? null);
  for (const [i, part] of parts.entries()) insertGeometry(firstPart + i, [part]);
  const boxes = new Float64Array(6 * elementCount);
  const ids = new Uint32Array(3 * elementCount);
  for (let i = 0; i < elementCount; i++) {
    const id = i + 1;
    const x = i % elementsPerRow;
    const y = Math.floor(i / elementsPerRow) % elementsPerRow;
    const z = Math.floor(i / elementsPerRow ** 2);
    const box = [x, y, z, x + 1 + (i % 7) / 7, y + 1, z + 1 + (i % 5) / 5];
    boxes.set(box, 6 * i);
    ids.set([id, 0, 1], 3 * i);
    connection.write(
      `INSERT INTO fundo_GeometricElement3d(Id, EntoClassId, ModelId, CategoryId, Origin_X, Origin_Y, Origin_Z, Yaw, Pitch, Roll,
        Low_X, Low_Y, Low_Z, High_X, High_Y, High_Z) VALUES(?,0,1,1,?,?,?,?,0,?,?,?,?,?,?,?)`,
      ...[id, x, y, z, 90 * (i % 2), 90 * (i % 3), ...box],
    );
    insertGeometry(id, createGeometry(i));
  }
  connection.execute("COMMIT");
  const range = new Range3d(0, 0, 0, 12, 12, 6);
  return {
    modelId: "0x1",
    is2d: false,
    state: { geometryGuid: "", qualifier: "" },
    contentRange: undefined,
    rootRange: Range3d.toFloat64Array(range),
    index: BoxIndex.create(boxes, ids, [6, 6, 3]).data,
    leastSizes: { points: 0, others: 0 },
    versions: { sum: "0", latest: 0 },
  };
}

/** Every other element refers to a part; the others have a body or a line of their own, no two of them the same. */
function createGeometry(i: number): GeometryStreamProps {
  const appearance = { color: (i % 16) * 0x101010 };
  const part = `0x${(firstPart + (i % parts.length)).toString(16)}`;
  if (i % 2 === 0) return [{ appearance }, { geomPart: { part, origin: [0, 0, 0], rotation: { yaw: 90 * (i % 4) } } }];
  const size = 1 + i / elementCount;
  if (i % 20 === 1)
    return [{ appearance }, { lineString: Array.from({ length: 100 }, (_, j) => [j / 100, (size * (j % 7)) / 7, 0]) }];
  const contour = [
    [0, 0],
    [size, 0],
    [size, 0.3],
    [0.4, 0.3],
    [0.4, 1],
    [0, 1],
    [0, 0],
  ];
  const sweep: GeometryStreamProps[number] = {
    linearSweep: { contour: { loop: [{ lineString: contour }] }, capped: true, vector: [0, 0, 0.1] },
  };
  return [{ appearance }, i % 4 === 1 ? sweep : createMesh(contour.slice(1), 0.1 + (i % 3) / 3)];
}

/** The facets of an outline that is swept upwards. */
function createMesh(outline: readonly (readonly number[])[], height: number): GeometryStreamProps[number] {
  const count = outline.length;
  const point = [0, height].flatMap((z) => outline.map(([x, y]): [number, number, number] => [x, y, z]));
  const pointIndex: number[] = [];
  for (let i = 0; i < count; i++) {
    const next = (i + 1) % count;
    pointIndex.push(i + 1, next + 1, count + next + 1, 0, i + 1, count + next + 1, count + i + 1, 0);
  }
  for (let i = 2; i < count; i++) pointIndex.push(1, i + 1, i, 0, count + 1, count + i, count + i + 1, 0);
  return { indexedMesh: { point, pointIndex } };
}

const circle = (sides: number, radius: number) =>
  Array.from({ length: sides }, (_, i) => {
    const angle = (2 * Math.PI * i) / sides;
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });

const parts: GeometryStreamProps = [
  { box: { origin: [0, 0, 0], baseX: 1, baseY: 0.2, topOrigin: [0, 0, 1], capped: true } },
  { cylinder: { start: [0, 0, 0], end: [0, 0, 1], radius: 0.2, capped: true } },
  { torusPipe: { center: [0, 0, 0], majorRadius: 0.5, minorRadius: 0.1, sweepAngle: 90, capped: true } },
  ...[0.05, 0.1, 0.2, 0.4, 0.5].map((radius) => createMesh(circle(12, radius), 1)),
];

/** A stream with hilly ground as its only mesh. */
function createGround(): Uint8Array {
  const point: [x: number, y: number, z: number][] = [];
  const pointIndex: number[] = [];
  for (let x = 0; x < groundSize; x++)
    for (let y = 0; y < groundSize; y++) {
      point.push([x, y, Math.sin(x / 9) * Math.cos(y / 7)]);
      if (x === 0 || y === 0) continue;
      const here = point.length;
      const before = here - groundSize;
      pointIndex.push(before - 1, before, here - 1, 0, before, here, here - 1, 0);
    }
  return packGeometry({ geom: [{ indexedMesh: { point, pointIndex } }] }) ?? new Uint8Array();
}
