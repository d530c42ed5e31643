/*
 * Times inserting and reading elements through the library next to the same work done with bare
 * `node:sqlite` statements. The model file is filled and saved once, then copied, so both sides
 * start from the same rows. Each insert run is taken back at its end, which lets the next one use
 * the same codes and GUIDs again.
 */
import { rmSync } from "node:fs";
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, test } from "vitest";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { guidToBytes } from "#native/sqlite/ids.ts";
import { insertBuilding } from "./testing/building.ts";

/** How many elements the model has, and how many a run adds. */
const size = 20_000;
const count = 1_000;
const geom = [
  { header: { flags: 0 } },
  {
    lineSegment: [
      [0, 0, 0],
      [1, 0, 0],
    ],
  },
];

let db: QvfDb;
let close: () => void;
/** A copy of the file that nothing but SQLite deals with. */
let peer: DatabaseSync;
let model: string;
let category: string;
/**
 * In order of insertion, so `ids[i]` is the element made from `elementProps(i)`.
 */
const ids: string[] = [];

beforeAll(() => {
  ({ db, close } = openModelFile());
  ({ model, category } = insertBuilding(db));
  for (let i = 0; i < size; i++) ids.push(db.elements.insert(elementProps(i)));
  // Has to come before the copy: SQLite refuses `VACUUM` inside an open transaction.
  db.saveChanges();
  const copy = `${db.getFilePath()}.copy`;
  // `VACUUM INTO` fails when its target exists already and isn't empty.
  rmSync(copy, { force: true });
  db.connection.execute(`VACUUM INTO '${copy}'`);
  peer = new DatabaseSync(copy);
});
afterAll(() => {
  peer.close();
  close();
});

/**
 * Differs for each `i`, as federation GUIDs must: 20,000 is 4e20 in hex, so its GUID ends in
 * 000000004e20.
 */
const guidOf = (i: number) => `00000000-0000-4000-8000-${i.toString(16).padStart(12, "0")}`;

function elementProps(i: number): GeometricElement3dProps {
  return {
    classFullName: "Generic:PhysicalObject",
    model,
    category,
    codeSpec: { id: "0x1" },
    codeScope: { id: model },
    codeValue: `Element ${i}`,
    userLabel: `Label ${i}`,
    federationGuid: guidOf(i),
    placement: {
      origin: [i % 1000, i / 1000, 0],
      angles: { yaw: i % 90 },
      bbox: { low: [0, 0, 0], high: [1, 1, 1] },
    },
    geom,
  } as unknown as GeometricElement3dProps;
}

/** The same rows by hand, with all statements prepared. */
function insertPlainly(first: number): void {
  const classId = db.schemas.findClass("Generic", "PhysicalObject")?.id ?? 0;
  const [modelId, categoryId] = [Number(model), Number(category)];
  const element =
    peer.prepare(`INSERT INTO fundo_Element(Id,EntoClassId,ModelId,CodeSpecId,CodeScopeId,CodeValue,UserLabel,FederationGuid,LastMod)
    VALUES(?,?,?,?,?,?,?,?,julianday('now'))`);
  const geometric =
    peer.prepare(`INSERT INTO fundo_GeometricElement3d(Id,EntoClassId,ModelId,CategoryId,Origin_X,Origin_Y,Origin_Z,Yaw,Pitch,Roll,
    BoxLow_X,BoxLow_Y,BoxLow_Z,BoxHigh_X,BoxHigh_Y,BoxHigh_Z,Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z) VALUES(${Array(22).fill("?")})`);
  const stream = peer.prepare("INSERT INTO fundo_Geometry VALUES(?,?,?)");
  for (let i = size; i < size + count; i++) {
    // With `first` at 1,000,000 the ids run from 1,020,000 to 1,020,999. They mustn't meet an id
    // that the copy has already.
    const id = first + i;
    const [x, y] = [i % 1000, i / 1000];
    element.run(id, classId, modelId, 1, modelId, `Element ${i}`, `Label ${i}`, guidToBytes(guidOf(i)));
    // 16 values and then 6 fill the 22 placeholders. The last six are a loose range around the
    // unit box: with a yaw below 90 degrees it reaches at most 1 to either side in x and about
    // 1.42 up in y.
    geometric.run(
      ...[id, classId, modelId, categoryId, x, y, 0, i % 90, 0, 0, 0, 0, 0, 1, 1, 1],
      ...[x - 1, y, 0, x + 1, y + 1.5, 1],
    );
    stream.run(id, classId, Buffer.from(JSON.stringify(geom)));
  }
}

test("insert 1,000 elements", async ({ bench }) => {
  await bench("insertElement", () => {
    for (let i = size; i < size + count; i++) db.elements.insert(elementProps(i));
    // Without this the second iteration would fail on codes that the first one inserted.
    db.abandonChanges();
  }).run();
  await bench("peer: node:sqlite", () => {
    peer.exec("BEGIN");
    insertPlainly(1_000_000);
    peer.exec("ROLLBACK");
  }).run();
});

test("read the properties of 1,000 elements", async ({ bench }) => {
  const read = ids.slice(0, count);
  await bench("readInstance", () => {
    for (const id of read) db.instances.read({ id, classFullName: "Generic:PhysicalObject" });
  }).run();
  const statements = ["fundo_Element", "fundo_GeometricElement3d"].map((table) =>
    peer.prepare(`SELECT * FROM ${table} WHERE Id=?`),
  );
  await bench("peer: bare look-ups", () => {
    // Ids are hex strings such as "0x10", which `Number` turns into 16.
    for (const id of read) for (const statement of statements) statement.get(Number(id));
  }).run();
});
