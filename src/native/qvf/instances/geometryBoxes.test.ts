/*
 * Checks, against a real model file, that the stored ranges of 3d elements follow their geometry
 * through inserts, updates and changes to shared parts. The tests share one database, opened once
 * and closed at the end, and each inserts its own elements. Expected numbers come from boxes of
 * known size, read back straight from the table.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { TextString } from "#common/stream/TextString.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "./testing/building.ts";

let db: QvfDb;
let close: () => void;
let place: { model: Id64String; category: Id64String };

beforeAll(() => {
  ({ db, close } = openModelFile());
  place = insertBuilding(db);
});
afterAll(() => close());

/**
 * Spans 0 to `size` in x and 0 to 1 in y and z, so the sides differ and a turn shows in the range.
 */
const box = (size: number) => ({
  box: { origin: [0, 0, 0], baseX: size, baseY: 1, topOrigin: [0, 0, 1], capped: true },
});

function insert(geom: GeometryStreamProps | undefined, members: object = {}): Id64String {
  return db.elements.insert(elementRow("Generic:PhysicalObject", undefined, { ...place, geom, ...members }));
}

/** Low x, y and z and high ones, in the world. */
function rangeOf(id: Id64String): unknown[] {
  const sql = "SELECT Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z FROM fundo_GeometricElement3d WHERE Id=?";
  return [...(db.connection.readRow(sql, BigInt(id)) ?? [])];
}

test("an element is as large as its geometry, whatever the caller says", () => {
  const placement = { origin: [10, 0, 0], angles: { yaw: 90 }, bbox: { low: [0, 0, 0], high: [99, 99, 99] } };
  const id = insert([box(2)], { placement });
  // Yaw 90 takes (x, y) to (-y, x): the box 0..2 by 0..1 becomes -1..0 by 0..2, and the origin
  // moves x to 9..10. The caller's 99 has no effect.
  expect(rangeOf(id)).toEqual([9, 0, 0, 10, 2, 1].map((value) => expect.closeTo(value, 9)));
  // Only the placement is given, so the stored box of 2 by 1 by 1 is kept and moved: x runs from
  // 20 to 22.
  db.elements.update({ id, placement: { origin: [20, 0, 0], angles: {} } } as never);
  expect(rangeOf(id)).toEqual([20, 0, 0, 22, 1, 1]);
  // Only geometry is given, so the origin at 20 has to be read from the stored row before the new
  // box is written.
  db.elements.update({ id, geom: [box(5)] } as never);
  expect(rangeOf(id)).toEqual([20, 0, 0, 25, 1, 1]);
  expect(rangeOf(insert([box(3)]))).toEqual([0, 0, 0, 3, 1, 1]);
  // The body of a solid modeller can't be measured here.
  expect(rangeOf(insert([{ brep: { data: "x" } }, box(2)], { placement }))).toContainEqual(expect.closeTo(99, 9));
});

test("the log says when nothing of an element's geometry can be drawn", () => {
  const logWarning = vi.spyOn(Logger, "logWarning").mockReturnValue();
  onTestFinished(() => logWarning.mockRestore());
  // A body that can't be measured gives no warning, even with an empty measured range.
  insert([{ brep: { data: "x" } }]);
  insert([box(1)]);
  expect(logWarning).not.toHaveBeenCalled();
  // The misspelt key makes an entry that is neither measured nor an unknown body. The warning
  // comes once per class, so an earlier one for this class would leave the spy uncalled.
  insert([{ spere: { center: [0, 0, 0], radius: 1 } } as never]);
  expect(logWarning).toHaveBeenCalledWith(expect.any(String), expect.stringContaining("nothing that can be drawn"));
});

test("texts and geometry in bytes are measured too", () => {
  const builder = new ElementGeometry.Builder();
  builder.appendGeometryQuery(Sphere.createCenterRadius({ x: 0, y: 0, z: 0 } as never, 2));
  builder.appendTextString(new TextString({ text: "H", font: 0, height: 5 }));
  const range = rangeOf(insert(undefined, { elementGeometryBuilderParams: { entryArray: builder.entries } }));
  expect(range.slice(0, 3)).toEqual([-2, -2, -2].map((value) => expect.closeTo(value, 9)));
  // The text of height 5 raises the high y above the sphere's 2, while the high z stays that of
  // the sphere.
  expect([range[4], range[5]]).toEqual([expect.closeTo(5, 9), expect.closeTo(2, 9)]);
});

test("elements follow when a part that they show changes", () => {
  const part = db.elements.insert(elementRow("FundoCore:GeometryPart", undefined, { geom: [box(1)] }));
  // The two users store the part's id differently, as text in JSON and as a number in builder
  // entries, and the search for users has to find both.
  const user = insert([{ geomPart: { part, origin: [5, 0, 0], scale: 2 } }]);
  const builder = new ElementGeometry.Builder();
  builder.appendGeometryPart3d(part);
  const other = insert(undefined, { elementGeometryBuilderParams: { entryArray: builder.entries } });
  expect([rangeOf(user), rangeOf(other)]).toEqual([
    [5, 0, 0, 7, 2, 2],
    [0, 0, 0, 1, 1, 1],
  ]);
  db.elements.update({ id: part, geom: [box(4)] } as never);
  // The part now ends at x = 4: scaled by 2 from 5 that gives 13, and the unscaled user ends at 4.
  expect([rangeOf(user)[3], rangeOf(other)[3]]).toEqual([13, 4]);
});
