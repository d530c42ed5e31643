/*
 * Tests the map of a drawing in two ways: `DrawingMap` alone, with its calls to move the view
 * recorded, and the whole navigation aid in a browser beside a real viewport. The tests of the map
 * alone use a fixed view, so the expected places can be worked out by hand.
 */
import axe from "axe-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { NavigationLink } from "#ui/view/NavigationLink.ts";
import { DrawingMap, findRotatedWindowDimensions, MapMode } from "./DrawingMap.ts";
import { DrawingNavigationAid } from "./DrawingNavigationAid.tsx";

const turn = (degrees: number) =>
  Matrix3d.createRotationAroundVector(Vector3d.unitZ(), Angle.createDegrees(degrees)) ?? Matrix3d.createIdentity();

test("a turned window needs as much room as the box around it", () => {
  // By 90 degrees the sides swap. By 45 and by -135 the sine and cosine differ only in sign, which
  // the box ignores: both give about 4.24 by 4.24.
  const measure = (degrees: number) => findRotatedWindowDimensions({ x: 4, y: 2 }, turn(degrees));
  expect(measure(90).isAlmostEqual({ x: 2, y: 4, z: 0 })).toBe(true);
  expect(measure(-135).isAlmostEqual(measure(45))).toBe(true);
});

/** A map over a view of 30 × 10 m, whose middle is at 15, 5. */
function createMap(mode: MapMode, rotation = Matrix3d.createIdentity()) {
  const moves: { middle: Point3d; rotation: Matrix3d; isComplete: boolean }[] = [];
  // The first step of an animation counts as 16 ms, more than these 10 ms, so an animation ends
  // within the call that starts it.
  const options = {
    animationTime: 0.01,
    onAnimationEnd: undefined,
    onDraw: () => {},
    window,
    // The map reports the lowest corner of the view. Half the size, turned back into the world, is
    // added to record the middle instead.
    onMoveView: (origin: Point3d, turned: Matrix3d, isComplete: boolean) =>
      moves.push({ middle: origin.plus(turned.multiplyTransposeXYZ(15, 5, 0)), rotation: turned, isComplete }),
  };
  const map = new DrawingMap(options, mode, false);
  // Cancels a frame that is still due, so scrolling does not outlast the test.
  onTestFinished(() => map.dispose());
  // The corner is chosen so that the middle is at 15, 5 under any rotation.
  map.follow(Point3d.create(15, 5).minus(rotation.multiplyTransposeXYZ(15, 5, 0)), { x: 30, y: 10 }, rotation);
  return { map, moves };
}

test("the view follows its frame on the map, beyond the edge by itself", async () => {
  const { map, moves } = createMap(MapMode.Closed);
  // The longer side of 30 m fills a third of 96 pixels: 96 / (3 × 30).
  expect(map.place.drawingZoom).toBeCloseTo(96 / 90);
  map.beginMove();
  // At 96 / 90 pixels a metre, 9.6 pixels are 9 m. Pixels count downwards, so the negative y leads
  // up, to 24, 14.
  map.moveView({ x: 9.6, y: -9.6 });
  expect(moves.at(-1)?.middle.isAlmostEqual({ x: 24, y: 14, z: 0 })).toBe(true);
  map.moveView({ x: 60, y: 0 });
  // Scrolling is decided by where the frame was before the move. The 60 pixels carry it over the
  // edge, and only this further pixel starts the scrolling.
  map.moveView({ x: 1, y: 0 });
  const { x } = map.place.origin;
  await vi.waitFor(() => expect(map.place.origin.x).toBeGreaterThan(x + 5));
  expect(moves.every(({ isComplete }) => !isComplete)).toBe(true);
  map.endMove();
  expect(moves.at(-1)?.isComplete).toBe(true);
  const last = map.place.origin;
  // The closed map centres on the view again once the move has ended.
  await vi.waitFor(() => expect(map.place.mapOrigin.isAlmostEqual(last), "then it is in the middle again").toBe(true));
});

test("a view is straightened about its middle", async () => {
  const { map, moves } = createMap(MapMode.Opened, turn(40));
  map.unrotate();
  await vi.waitFor(() => expect(moves.at(-1)?.isComplete).toBe(true));
  expect(moves.at(-1)?.rotation.isIdentity).toBe(true);
  // The corner moves as the view turns, while the middle must stay.
  for (const { middle } of moves) expect(middle.isAlmostEqual({ x: 15, y: 5, z: 0 })).toBe(true);
});

test("the wheel zooms about the pointer", () => {
  const { map } = createMap(MapMode.Opened);
  const { mapOrigin, drawingZoom } = map.place;
  expect(mapOrigin.isAlmostEqual({ x: 15, y: 5, z: 0 }), "it begins where the view is").toBe(true);
  // The world's x under a pointer 50 pixels to the right of the map's middle. At first it is 15 +
  // 50 / (96 / 90) = 61.875, and zooming must not change it.
  const getPoint = () => map.place.mapOrigin.x + 50 / map.place.drawingZoom;
  const before = getPoint();
  map.zoom(true, { x: 50, y: 0 });
  expect([map.place.drawingZoom, getPoint()]).toEqual([expect.closeTo(1.1 * drawingZoom), expect.closeTo(before)]);
  map.zoom(false, { x: 50, y: 0 });
  expect([map.place.drawingZoom, getPoint()]).toEqual([expect.closeTo(drawingZoom), expect.closeTo(before)]);
});

test("a click opens the map, Escape closes it, and both show the drawing", async () => {
  const { viewport, close } = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0] });
  viewport.parentDiv.style.top = "300px";
  const link = new NavigationLink(viewport);
  const screen = await render(
    <ThemeProvider style={{ paddingLeft: 300 }}>
      <DrawingNavigationAid varnixConnection={viewport.varnix} viewport={viewport} animationTime={0.05} />
    </ThemeProvider>,
  );
  // The aid goes first, while the link and the viewport that it uses still exist.
  onTestFinished(async () => {
    await screen.unmount();
    link.dispose();
    await close();
  });
  const small = screen.getByRole("button", { name: "Open the map of the drawing" });
  await vi.waitFor(() => expect(document.querySelector(".drawing-canvas canvas")).not.toBeNull());
  const before = viewport.view.getCenter();
  await userEvent.click(small);
  const large = screen.getByRole("dialog", { name: "Map of the drawing" });
  // The map grows step by step, so the test waits for the full width of the opened map.
  await vi.waitFor(() => expect(large.element().clientWidth).toBe(384));
  expect(large.element().querySelector("canvas")).not.toBeNull();
  // Opening the map must leave the view itself where it was.
  expect(viewport.view.getCenter().isAlmostEqual(before)).toBe(true);
  const { violations } = await axe.run(large.element());
  // Flattened to the rule and the element, so that a failure names both.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")).toBeNull());
  await expect.element(small).toBeVisible();
});
