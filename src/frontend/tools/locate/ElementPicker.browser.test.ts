/*
 * Checks picking and snapping on boxes in a view that is opened once for both tests. The first
 * asks the picker directly. The second sends mouse moves and waits for the snap of `ferrix`, while
 * a local function answers for the backend.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import {
  HitGeomType,
  SnapHeat,
  SnapMode,
  type SnapRequestProps,
  type SnapResponseProps,
} from "#common/rpc/model/SnapRequestProps.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { HitSource } from "#frontend/tools/input/HitDetail.ts";
import { sendMouse } from "#frontend/tools/testing/mouse.ts";
import { showBoxes, type TestBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

const [floor, tower, left, high, right] = ["0x21", "0x22", "0x23", "0x24", "0x25"];
/**
 * The lowest corner of each box, whose sides are 10 long. `high` spans x from 32 to 42, between
 * neighbours that end at 30 and begin at 44, so x = 31 and x = 43 are each 1 away from two boxes.
 */
const boxes: TestBoxes = {
  [floor]: [0, 0, 0],
  [tower]: [5, 5, 10],
  [left]: [20, 0, 0],
  [high]: [32, 0, 10],
  [right]: [44, 0, 0],
};
let viewport: ScreenViewport;
let close: () => Promise<void>;

beforeAll(async () => {
  ({ viewport, close } = await showBoxes(boxes));
});
// Wrapped in a function because `close` has no value until `beforeAll` has run.
afterAll(() => close());

test.each([
  ["on the right", 31],
  ["on the left", 43],
])("of two elements that are as near to the cursor, the one in front is meant: %s", (_, x) => {
  const { picker, options } = VarnixApp.locateManager;
  // The clone keeps the shared locate options unchanged.
  picker.doPick(viewport, { x, y: 5, z: 0 }, 20, Object.assign(options.clone(), { hitSource: HitSource.DataPoint }));
  expect(picker.getHitList(true).hits[0]?.sourceId).toBe(high);
});

test("the corner of a body is found from all sides, wherever the cursor comes from", async () => {
  // The backend's part: the upper corner that is nearest, exact within 20 pixels.
  const findCorner = async (_: unknown, __: string, request: SnapRequestProps): Promise<SnapResponseProps> => {
    const hit = Point3d.fromJSON(request.hitPoint);
    const [x, y, z] = boxes[request.element];
    const corners = [0, 10].flatMap((dx) => [0, 10].map((dy) => Point3d.create(x + dx, y + dy, z + 10)));
    const [nearest] = corners.sort((a, b) => a.distance(hit) - b.distance(hit));
    const isHot = nearest.distance(hit) < 20 * viewport.getPixelSizeAtPoint();
    return {
      snapPoint: nearest.toJSON(),
      snapMode: SnapMode.NearestKeypoint,
      heat: isHot ? SnapHeat.InRange : SnapHeat.NotInRange,
      geomType: HitGeomType.Point,
    };
  };
  vi.spyOn(viewport.varnix, "isBlank", "get").mockReturnValue(false);
  vi.spyOn(viewport.varnix, "isClosed", "get").mockReturnValue(false);
  vi.spyOn(viewport.varnix.read, "requestSnap").mockImplementation(findCorner);
  const { ferrix } = VarnixApp;
  ferrix.enableSnap(true);
  const corner = Point3d.create(5, 5, 20);
  const { x, y } = viewport.worldToView(corner);
  // Each small offset is approached anew from 30 pixels away on either side, since an element that
  // has lit up keeps its precedence. The farthest offset, 3 by 3, is about 4.2 pixels from the
  // corner, within the 5 in which `Ferrix` also asks elements beside the cursor.
  for (const from of [-30, 30])
    for (const [dx, dy] of [-3, 0, 3].flatMap((right) => [-3, 0, 3].map((down) => [right, down]))) {
      await sendMouse(viewport, "mousemove", { x: x + from, y: y + from });
      await sendMouse(viewport, "mousemove", { x: x + dx, y: y + dy });
      await expect
        .poll(() => ferrix.getCurrSnapDetail(), { message: `${dx}, ${dy} from ${from}` })
        .toMatchObject({ isHot: true, snapPoint: corner });
    }
});
