/*
 * Drives a small tool with mouse events over three boxes and checks which elements it was given to
 * process. The tool runs three times, filled by two clicks, by a box drawn with Ctrl and by the
 * selection. Each run adds one list to a static array, and the end of the test compares those
 * lists in order.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { sendMouse } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ElementSetTool } from "./ElementSetTool.ts";

const ids = ["0x21", "0x22", "0x23"];
let viewport: ScreenViewport;
let close: () => Promise<void>;

beforeAll(async () => {
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0], "0x23": [40, 0, 0] }));
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());

/** Takes two elements or more, and then a point. */
class PairTool extends ElementSetTool {
  static override toolId = "Test.Pair";
  static processed: string[][] = [];

  protected override get allowSelectionSet(): boolean {
    return true;
  }
  protected override get requiredElementCount(): number {
    return 2;
  }
  protected override get allowDragSelect(): boolean {
    return true;
  }
  protected override get controlKeyContinuesSelection(): boolean {
    return true;
  }
  override async onRestartTool(): Promise<void> {
    await this.exitTool();
  }
  protected override async processAgenda(): Promise<void> {
    PairTool.processed.push([...this.agenda.elements]);
  }
}

/**
 * Points are given in the world at height 10 and turned into view coordinates at the moment of
 * sending.
 */
const send = (type: Parameters<typeof sendMouse>[1], x: number, y: number, init?: MouseEventInit) =>
  sendMouse(viewport, type, viewport.worldToView({ x, y, z: 10 }), init);

async function click(x: number, y: number): Promise<void> {
  await send("mousedown", x, y);
  await send("mouseup", x, y);
}

test("works on what is clicked, drawn around with Ctrl, or selected before", async () => {
  const { selectionSet, hilited } = viewport.varnix;
  await new PairTool().run();
  await click(5, 5);
  expect(hilited.elements.toId64Array()).toEqual([ids[0]]);
  // This element reaches the required count of 2, so the same press also becomes the anchor point,
  // and no third click is needed.
  await click(25, 5);
  await new PairTool().run();
  const ctrlKey = true;
  // From x 18 to 52 the box spans the elements placed at 20 and 40, and leaves out the one at 0.
  await send("mousedown", 18, 12, { buttons: 1, ctrlKey });
  // Shorter presses are clicks.
  await new Promise((resolve) => setTimeout(resolve, 80));
  await send("mousemove", 40, 2, { buttons: 1, ctrlKey });
  await send("mousemove", 52, -2, { buttons: 1, ctrlKey });
  await send("mouseup", 52, -2, { ctrlKey });
  await send("mousemove", 15, 5);
  // Without Ctrl two elements are enough, so this click only gives the point.
  await click(15, 5);
  selectionSet.add([ids[0], ids[2]]);
  await new PairTool().run();
  // Two selected elements meet the count, so a single click accepts them and gives the point.
  await click(15, 5);
  expect(PairTool.processed).toEqual([ids.slice(0, 2), ids.slice(1), [ids[0], ids[2]]]);
  expect(hilited.elements.toId64Array().toSorted(), "only what is selected still stands out").toEqual([ids[0], ids[2]]);
});
