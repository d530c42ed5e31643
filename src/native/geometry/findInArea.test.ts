import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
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
  insert("cube below", [cube], [4, 4, -20], 0, [2, 2, 2]);
  insert("rod", [rod], [20, 0, 0], 45, [10, 0.2, 0.2]);
  insert("line", [line], [40, 0, 0], 0, [0, 10, 0]);
});
afterAll(() => close());

/** From above, with one pixel a metre. */
const plan = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 / 200, 0.5, 0, 0, 0, 1];
/** From a point 100 m above the origin: what lies lower seems smaller. */
const camera = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 / 300, 1 / 3, 0, 0, -0.01, 1];
const keepHigh = ClipVector.createCapture([
  ClipPrimitive.createCapture(
    ConvexClipPlaneSet.createPlanes(
      [ClipPlane.createNormalAndPoint(Vector3d.unitZ(), Point3d.create(0, 0, -5))].filter(
        (plane) => plane !== undefined,
      ),
    ),
  ),
]).toJSON();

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
  return (await db.geometry.findInArea(request))
    .flatMap(({ elements }) => elements.map((id) => names.get(id)))
    .toSorted();
}

describe.each(["unsaved", "saved"])("of %s elements a rectangle finds", (state) => {
  beforeAll(() => {
    if (state === "saved") db.saveChanges("elements");
  });

  test.each<[string, number[], number[], boolean, string[], unknown?]>([
    ["those that lie inside, one below the other", plan, [3, 3, 7, 7], false, ["cube", "cube below"]],
    ["not what only its box touches", plan, [3, 3, 7, 7], true, ["cube", "cube below"]],
    ["what reaches out when that counts", plan, [-1, 5, 5, 7], true, ["angle", "cube", "cube below"]],
    ["nothing that reaches out otherwise", plan, [-1, 5, 5, 7], false, []],
    ["no rod that passes by a corner", plan, [25, 0, 30, 3], true, []],
    ["a turned rod", plan, [19, -1, 28, 8], false, ["rod"]],
    ["a piece of its middle", plan, [23, 3, 24, 4], true, ["rod"]],
    ["a line", plan, [39, 3, 41, 4], true, ["line"]],
    ["what perspective moves inside", camera, [3, 3, 5.5, 5.5], false, ["cube below"]],
    ["nothing that is cut away", plan, [3, 3, 7, 7], false, ["cube"], keepHigh],
  ])("%s", async (_, view, rectangle, isOverlapping, expected, clip) => {
    expect(await find(view, rectangle, isOverlapping, clip)).toEqual(expected);
  });
});
