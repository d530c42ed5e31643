/*
 * Drives the cube in a real browser against one viewport that all tests share. The chain under
 * test is a click, key or drag on the cube, the request it raises in ViewportComponentEvents, and
 * the NavigationLink that turns the viewport; the cube then follows the view. Each test starts
 * from the front, and checks the result by the direction in which the view's z axis points. Turns
 * take time, so most checks wait.
 */
import axe from "axe-core";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { QoDuration } from "#core/time/QoDuration.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ViewHistory } from "#frontend/viewport/ViewHistory.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { NavigationLink } from "#ui/view/NavigationLink.ts";
import { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";
import { CubeNavigationAid } from "./CubeNavigationAid.tsx";

let viewport: ScreenViewport;
let close: () => Promise<void>;
/**
 * This viewport is not opened by ViewportComponent, so the link that makes it answer the cube's
 * requests is created and disposed here.
 */
let link: NavigationLink;
beforeAll(async () => {
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0] }));
  viewport.parentDiv.style.left = "300px";
  link = new NavigationLink(viewport);
});
afterAll(async () => {
  link.dispose();
  await close();
});
beforeEach(() => {
  // Undoes what the test before left behind. It works through the link, so the link must exist by
  // then.
  ViewportComponentEvents.onStandardRotationChangeEvent.emit({ standardRotation: StandardViewId.Front });
});

const show = (onAnimationEnd = () => {}, animationTime = 0.05) =>
  render(
    <ThemeProvider>
      <CubeNavigationAid
        varnixConnection={viewport.varnix}
        viewport={viewport}
        animationTime={animationTime}
        onAnimationEnd={onAnimationEnd}
      />
    </ThemeProvider>,
  );

/** From where the view looks. */
const waitForDirection = ({ x, y, z }: XYAndZ) =>
  vi.waitFor(() => {
    const towardsEye = viewport.view.getZVector();
    // The z axis has length 1, so the given direction is scaled first: 0, -1, 1 has length 1.414
    // and becomes 0, -0.707, 0.707.
    const length = Math.hypot(x, y, z);
    expect(towardsEye.isAlmostEqualXYZ(x / length, y / length, z / length, 1e-6), `${towardsEye.toArray()}`).toBe(true);
  });

/** Turns that follow each other at once are usually one step back. */
function keepStepsApart(): void {
  // The delay is static and shared by all viewports, so it is put back even when the test fails.
  const { undoDelay } = ViewHistory;
  ViewHistory.undoDelay = QoDuration.fromMilliseconds(0);
  onTestFinished(() => {
    ViewHistory.undoDelay = undoDelay;
  });
}

test("clicks and arrow keys turn the view, each as one step back", async () => {
  keepStepsApart();
  const onAnimationEnd = vi.fn();
  const screen = await show(onAnimationEnd);
  await screen.getByText("Front").click();
  await vi.waitFor(() => expect(onAnimationEnd).toHaveBeenCalledTimes(1));
  // The cell on the front where it meets the top. If it were missing, the click on the body would
  // turn nothing and the next wait would fail.
  const edge = document.querySelector(".cube-front [data-direction='0,-1,1']") ?? document.body;
  await userEvent.click(edge);
  // A turn is a step back only when it has ended.
  await vi.waitFor(() => expect(onAnimationEnd).toHaveBeenCalledTimes(2));
  await waitForDirection({ x: 0, y: -1, z: 1 });
  viewport.doUndo();
  await waitForDirection({ x: 0, y: -1, z: 0 });
  // Tab reaches the one arrow in the tab order. The arrow key then moves the focus to its own
  // button and turns the view.
  await userEvent.keyboard("{Tab}{ArrowRight}");
  await waitForDirection({ x: 1, y: 0, z: 0 });
  await userEvent.keyboard("{ArrowUp}");
  await waitForDirection({ x: 0, y: 0, z: 1 });
  expect(document.activeElement?.classList.contains("cube-up")).toBe(true);
});

test("an undo ends a turn that goes on, and takes back just that", async () => {
  keepStepsApart();
  // Makes two steps, right and then front. An undo that took back too much would end at 1, 0, 0.
  for (const standardRotation of [StandardViewId.Right, StandardViewId.Front])
    ViewportComponentEvents.onStandardRotationChangeEvent.emit({ standardRotation });
  // 600 seconds: the turn cannot end by itself while the test runs.
  const screen = await show(undefined, 600);
  await screen.getByText("Front").hover();
  await screen.getByRole("button", { name: "Look from further left" }).click();
  const isTurning = () => viewport.view.getZVector().x !== 0;
  await vi.waitUntil(isTurning);
  viewport.doUndo();
  // Gives a turn that was not stopped the frames it needs to move the view again.
  for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame);
  expect(viewport.view.getZVector().toArray()).toEqual([0, -1, 0]);
});

test("the cube follows the view, and the view the dragged cube", async () => {
  const screen = await show();
  const label = screen.getByText("Front").element();
  const before = label.getBoundingClientRect();
  viewport.view.setRotationAboutPoint(StandardView.getStandardRotation(StandardViewId.Right));
  viewport.synchWithView();
  // Checked without waiting: the cube is turned within synchWithView, and the front is then seen
  // edge-on.
  expect(label.getBoundingClientRect().width).toBeLessThan(before.width / 2);
  const press = (type: string, x: number) =>
    screen
      .getByText("Right", { exact: true })
      .element()
      .dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: x, clientY: 50, pointerId: 1, isPrimary: true }));
  press("pointerdown", 50);
  // Two pixels are still a click and turn nothing. Ten pixels from the press end as a turn of half
  // a radian.
  press("pointermove", 52);
  await waitForDirection({ x: 1, y: 0, z: 0 });
  press("pointermove", 60);
  press("pointerup", 60);
  await waitForDirection({ x: Math.cos(0.5), y: -Math.sin(0.5), z: 0 });
});

test("a view that is marked up stands still", async () => {
  const onAnimationEnd = vi.fn();
  const screen = await show(onAnimationEnd);
  VarnixApp.toolAdmin.markupView = viewport;
  await userEvent.click(document.querySelector(".cube-front [data-direction='1,-1,0']") ?? document.body);
  VarnixApp.toolAdmin.markupView = undefined;
  // The count is left open, because the lock is already asked about, and reported, when the
  // pointer goes down.
  expect(onAnimationEnd).toHaveBeenCalled();
  await waitForDirection({ x: 0, y: -1, z: 0 });
  const { violations } = await axe.run(screen.container);
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
});
