/*
 * Checks which elements `findInArea` reports for rectangles, with and without a clip, and which
 * box `findRange` puts around some of them. One model file serves all tests: the first hook fills
 * it with shapes, and `names` turns found ids back into readable names. The order of the tests
 * matters, since they change the file for good: the table runs before and after a save, then one
 * stream is damaged, then 30,000 rows are added.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipPrimitive } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";

let db: QvfDb;
let close: () => void;
let model: Id64String;
const names = new Map<Id64String, string>();

/**
 * An L with arms 10 long and 1 wide. Its box is 10 by 10, so a rectangle in the notch touches the
 * box but not the shape.
 */
const corner = [
  [0, 0, 0],
  [10, 0, 0],
  [10, 1, 0],
  [1, 1, 0],
  [1, 10, 0],
  [0, 10, 0],
  [0, 0, 0],
];
const angle = { linearSweep: { contour: { loop: [{ lineString: corner }] }, vector: [0, 0, 2], capped: true } };
const cube = { box: { origin: [0, 0, 0], baseX: 2, baseY: 2, topOrigin: [0, 0, 2], capped: true } };
const rod = { box: { origin: [0, 0, 0], baseX: 10, baseY: 0.2, topOrigin: [0, 0, 0.2], capped: true } };
const line = {
  lineSegment: [
    [0, 0, 0],
    [0, 10, 0],
  ],
};
/** One facet with a notch, and a plate without any height. */
const notched = { indexedMesh: { point: corner.slice(0, 6), pointIndex: [1, 2, 3, 4, 5, 6, 0] } };
/**
 * Without height it yields no facets, so its box has to stand in for it.
 */
const plate = { linearSweep: { ...angle.linearSweep, vector: [0, 0, 0] } };
const curve = { arc: { center: [0, 0, 0], vectorX: [1000, 0, 0], vectorY: [0, 1000, 0], sweepStartEnd: [0, 90] } };
/** Its pole in the middle is 10 m high, the curve 5 m. */
const hump = {
  bcurve: {
    points: [
      [0, 0, 0],
      [5, 10, 0],
      [10, 0, 0],
    ],
    knots: [0, 0, 0, 1, 1, 1],
    order: 3,
  },
};

beforeAll(() => {
  ({ db, close } = openModelFile());
  const place = insertBuilding(db);
  ({ model } = place);
  const insert = (name: string, geom: GeometryStreamProps, origin: number[], yaw: number, high: number[]) => {
    const placement = { origin, angles: { yaw }, bbox: { low: [0, 0, 0], high } };
    names.set(db.elements.insert(elementRow("Generic:PhysicalObject", undefined, { ...place, geom, placement })), name);
  };
  insert("angle", [angle], [0, 0, 0], 0, [10, 10, 2]);
  insert("cube", [cube], [4, 4, 0], 0, [2, 2, 2]);
  // Seen by `camera`, z from -20 to -18 divides by 1.2 to 1.18, so x from 4 to 6 shows as about
  // 3.3 to 5.1 and fits a rectangle that ends at 5.5.
  insert("cube below", [cube], [4, 4, -20], 0, [2, 2, 2]);
  // Turned, it runs from (20, 0) to about (27, 7). The rectangle from (25, 0) to (30, 3) overlaps
  // its extent along the axes, yet misses the rod, which is at y = 5 there.
  insert("rod", [rod], [20, 0, 0], 45, [10, 0.2, 0.2]);
  insert("line", [line], [40, 0, 0], 0, [0, 10, 0]);
  insert("notched", [notched], [60, 0, 0], 0, [10, 10, 0]);
  insert("plate", [plate], [80, 0, 0], 0, [10, 10, 0]);
  // At y = 130 from its centre the arc is at x = 991.5. A chord of 15 degrees would pass at about
  // 983, outside the tested rectangle, so the strokes must follow the pixel size as well as the
  // angle.
  insert("curve", [curve], [0, 2000, 0], 0, [1000, 1000, 0]);
  // The box includes the pole and reaches y = 4010, beyond the rectangle's 4006, so only the
  // geometry can show that the curve fits.
  insert("hump", [hump], [0, 4000, 0], 0, [10, 10, 0]);
});
afterAll(() => close());

/** From above, with one pixel a metre. */
const plan = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 / 200, 0.5, 0, 0, 0, 1];
/** From a point 100 m above the origin: what lies lower seems smaller. */
const camera = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 / 300, 1 / 3, 0, 0, -0.01, 1];
/**
 * A point must be inside all planes to be kept. The result is JSON because `findInArea` reads the
 * clip of a request with `ClipVector.fromJSON`.
 */
const keep = (...planes: (ClipPlane | undefined)[]) =>
  ClipVector.createCapture([
    ClipPrimitive.createCapture(ConvexClipPlaneSet.createPlanes(planes.filter((plane) => plane !== undefined))),
  ]).toJSON();
const keepHigh = keep(ClipPlane.createNormalAndPoint(Vector3d.unitZ(), Point3d.create(0, 0, -5)));
/**
 * Keeps y from 2 to 3, which leaves the turned rod only between about x = 21.7 and 23.
 */
const keepStrip = keep(
  ClipPlane.createNormalAndPoint(Vector3d.unitY(), Point3d.create(0, 2, 0)),
  ClipPlane.createNormalAndPoint(Vector3d.create(0, -1, 0), Point3d.create(0, 3, 0)),
);

async function find(
  worldToView: number[],
  [left, top, right, bottom]: number[],
  isOverlapping: boolean,
  clip?: unknown,
) {
  const request: ElementsInAreaRequest = {
    worldToView,
    rectangle: { left, top, right, bottom },
    models: [model],
    isOverlapping,
    clip,
  };
  // Sorting drops the order of groups and ids, so expected names are listed alphabetically.
  return (await db.geometry.findInArea(request))
    .flatMap(({ elements }) => Array.from(CompressedId64Set.iterable(elements), (id) => names.get(id)))
    .toSorted();
}

describe.each(["unsaved", "saved"])("of %s elements a rectangle finds", (state) => {
  // The unsaved round has to come first, as the save can't be taken back for the shared file.
  beforeAll(() => {
    if (state === "saved") db.saveChanges("elements");
  });

  // After the title come the view, the rectangle as left, top, right, bottom, and `isOverlapping`:
  // true finds what is touched, false only what doesn't reach out.
  test.each<[string, number[], number[], boolean, string[], unknown?]>([
    ["those that lie inside, one below the other", plan, [3, 3, 7, 7], false, ["cube", "cube below"]],
    ["not what only its box touches", plan, [3, 3, 7, 7], true, ["cube", "cube below"]],
    ["what reaches out when that counts", plan, [-1, 5, 5, 7], true, ["angle", "cube", "cube below"]],
    ["nothing that reaches out otherwise", plan, [-1, 5, 5, 7], false, []],
    ["no rod that passes by a corner", plan, [25, 0, 30, 3], true, []],
    ["a turned rod", plan, [19, -1, 28, 8], false, ["rod"]],
    ["a piece of its middle", plan, [23, 3, 24, 4], true, ["rod"]],
    ["a line", plan, [39, 3, 41, 4], true, ["line"]],
    ["no facet around whose notch it lies", plan, [63, 3, 72, 7], true, []],
    ["a body without any height", plan, [82, -1, 84, 3], true, ["plate"]],
    ["what perspective moves inside", camera, [3, 3, 5.5, 5.5], false, ["cube below"]],
    ["nothing that is cut away", plan, [3, 3, 7, 7], false, ["cube"], keepHigh],
    ["all of which a narrow section leaves something", plan, [19, -1, 42, 11], true, ["line", "rod"], keepStrip],
    ["what only reaches out where it is cut away", plan, [19, 1, 42, 4], false, ["line", "rod"], keepStrip],
    ["not what reaches out where it is left", plan, [22.5, 1, 42, 4], false, ["line"], keepStrip],
    ["a wide curve where it passes", plan, [989, 2128, 993, 2132], true, ["curve"]],
    ["a spline whose poles lie outside", plan, [-1, 3999, 11, 4006], false, ["hump"]],
  ])("%s", async (_, view, rectangle, isOverlapping, expected, clip) => {
    expect(await find(view, rectangle, isOverlapping, clip)).toEqual(expected);
  });
});

test("an element whose geometry is damaged counts with its box, and leaves the others", async () => {
  const [angle] = [...names].find(([, name]) => name === "angle") ?? [];
  db.connection.execute(`UPDATE fundo_Geometry SET Stream=x'00' WHERE Id=${Number(angle)}`);
  // This rectangle lies in the notch, so the intact shape would not be found; its box, up to x =
  // 10, is.
  expect(await find(plan, [8, 3, 12, 7], true)).toEqual(["angle"]);
  expect(await find(plan, [-1, 5, 5, 7], true)).toEqual(["angle", "cube", "cube below"]);
});

test("it finds many elements by category, and none of other models", async () => {
  const [columns, rows] = [200, 150];
  // Boxes are 0.5 wide and 1 apart, in rows of 200. Every tenth belongs to model 0x77, and
  // categories alternate between 0x50 and 0x51.
  db.connection.execute(`WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i+1 FROM n WHERE i<${columns * rows - 1})
    INSERT INTO fundo_GeometricElement3d(Id,EntoClassId,ModelId,CategoryId,Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z)
    SELECT 0x100000+7*i,1,iif(i%10=0,0x77,${Number(model)}),0x50+i%2,
      1000+i%${columns},i/${columns},0,1000.5+i%${columns},i/${columns}+0.5,1 FROM n`);
  // The rectangle holds 180 of 200 columns, so 27,000 boxes lie inside. That is above `maxSingle`,
  // which makes `findInArea` group them by whole models instead of reading each row.
  const rectangle = { left: 999, top: -1, right: 1180, bottom: 200 };
  const groups = await db.geometry.findInArea({
    worldToView: plan,
    rectangle,
    models: [model],
    isOverlapping: false,
  });
  const expected = Array.from({ length: columns * rows }, (_, i) => i).filter((i) => i % columns < 180 && i % 10 > 0);
  for (const remainder of [0, 1]) {
    const ids = expected.filter((i) => i % 2 === remainder).map((i) => `0x${(0x100000 + 7 * i).toString(16)}`);
    const group = groups.find(({ category }) => category === `0x${(0x50 + remainder).toString(16)}`);
    // Ids grow with i, so this also checks their ascending order.
    expect([...CompressedId64Set.iterable(group?.elements ?? "")]).toEqual(ids);
  }
  expect(groups).toHaveLength(2);

  // The first id is in the other model, the second is i = 604, in column 4 of row 3, and the third
  // doesn't exist and must not affect the range.
  const ids = ["0x100000", `0x${(0x100000 + 7 * (3 * columns + 4)).toString(16)}`, "0x77777777"];
  const range = await db.geometry.findRange(CompressedId64Set.sortAndCompress(ids));
  expect(range, "around some of them").toEqual({ low: [1000, 0, 0], high: [1004.5, 3.5, 1] });
});
