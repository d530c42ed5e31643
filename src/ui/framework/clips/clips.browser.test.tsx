/*
 * Drives the outline of view cuts and the heights dialog in a browser, on a viewport with one box.
 * The test first changes to views that have cuts, then opens the dialog from the side menu and
 * types new heights, so its later steps use the cut left by the last view.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { expectDefined } from "#core/expectDefined.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { ClipMaskXYZRangePlanes, ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { ModalDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { createClipSideMenu } from "./createClipSideMenu.tsx";
import { showCutsOfViews } from "./showCutsOfViews.ts";

let boxes: Awaited<ReturnType<typeof showBoxes>>;
beforeAll(async () => {
  boxes = await showBoxes({ "0x21": [0, 0, 0] });
});
afterAll(() => boxes.close());

test("the cut of a saved view can be edited, and its ends set to heights", async () => {
  const { viewport, model } = boxes;
  const { viewManager } = VarnixApp;
  // Selecting the viewport below must raise the change that showCutsOfViews listens for, so it may
  // not be selected already.
  viewManager.clearSelectedView();
  const stop = showCutsOfViews();
  await viewManager.setSelectedView(viewport);
  expect(ViewClipDecoration.get(), "without a cut").toBeUndefined();
  // The second round shows that the outline follows a view change where a cut is already outlined.
  for (const length of [5, 8]) {
    const view = viewport.view.clone();
    const range = new Range3d(0, 0, 1, length, length, length);
    view.setViewClip(ClipVector.createCapture([ClipShape.createBlock(range, ClipMaskXYZRangePlanes.All)]));
    view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("clipVolume", true);
    viewport.changeView(view);
    // The third point of the second loop is the far top corner, such as 5, 5, 5 in the first
    // round.
    const clip = ViewClipDecoration.get()?.getClipShapeFaceLoops()?.[1][2];
    expect(clip?.toArray(), "the cut of the view that is shown").toEqual([length, length, length]);
  }
  expect(model.selectionSet.size, "nothing is selected by looking").toBe(0);

  await VarnixApp.quantityFormatter.setActiveUnitSystem("metric");
  const decoration = expectDefined(ViewClipDecoration.get());
  const screen = await render(<ModalDialogRenderer />, { wrapper: ThemeProvider });
  const heights = createClipSideMenu(decoration, 0).find(({ id }) => id === "ViewClip.Heights");
  heights?.execute?.();
  const [high, low] = ["High", "Low"].map((end) => screen.getByLabelText(`ViewClip.Heights.${end}`));
  // The top is at 8 m from the last round, so 9 m puts the low end above it.
  await low.fill("9 m");
  const accept = screen.getByRole("button", { name: "OK" });
  await expect.element(accept).toBeDisabled();
  await low.fill("250 cm");
  await accept.click();
  await expect.element(high).not.toBeInTheDocument();
  const [lower, upper] = expectDefined(decoration.getClipShapeFaceLoops());
  // 250 cm is 2.5 m; the high end wasn't touched and keeps its 8.
  await vi.waitFor(() => expect([lower[0].z, upper[0].z]).toEqual([2.5, 8]));
  stop();
});
