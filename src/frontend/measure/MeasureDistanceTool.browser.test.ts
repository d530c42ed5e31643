import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ViewDefinition2dProps } from "#common/element/ViewStateProps.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotificationManager, type NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import { clickView } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";

let viewport: ScreenViewport;
let close: () => Promise<void>;
const messages: string[] = [];

class KeptMessages extends NotificationManager {
  override outputMessage({ briefMessage }: NotifyMessageDetails): void {
    messages.push(briefMessage instanceof HTMLElement ? briefMessage.textContent : briefMessage);
  }
}

beforeAll(async () => {
  const notifications = new KeptMessages(new EmptyLocalization());
  const boxes = { "0x21": [0, 0, 0], "0x22": [20, 0, 0] } as const;
  ({ viewport, close } = await showBoxes(boxes, { notifications, ferrix: new Ferrix(), unitSystem: "metric" }));
  await VarnixApp.quantityFormatter.whenInitialized;
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());

/** Clicks at a point of the ground, moved by some pixels. */
async function click(x: number, y: number, button = 0, offset: XAndY = { x: 0, y: 0 }): Promise<void> {
  const at = viewport.worldToView({ x, y, z: 0 });
  await clickView(viewport, { x: at.x + offset.x, y: at.y + offset.y }, { button });
}

const getLastLength = () => Number.parseFloat(messages.at(-1)?.split(": ")[1] ?? "");

test("measures lines one after the other, and goes on exactly from the end of another one", async () => {
  await VarnixApp.tools.run("Measure.Distance");
  await click(12, 2);
  await click(15, 6);
  await click(18, 6, 2);
  await vi.waitUntil(() => messages.length > 0);
  const first = getLastLength();
  // The mouse only knows whole pixels.
  expect(first).toBeCloseTo(5, 0);
  await new Promise(requestAnimationFrame);
  await click(15, 6, 0, { x: 3, y: 0 });
  const end = VarnixApp.ferrix.getCurrSnapDetail();
  expect(end?.isHot).toBe(true);
  expect(end?.snapPoint.distanceXY({ x: 15, y: 6 })).toBeLessThan(viewport.getPixelSizeAtPoint());
  await click(15, 9);
  await click(18, 9, 2);
  expect(getLastLength()).toBeCloseTo(8, 0);
  // Takes back the last line.
  expect(await VarnixApp.toolAdmin.doUndoOperation()).toBe(true);
  expect(getLastLength()).toBe(first);
});

test("keeps an unfinished line of the model, and begins anew in a drawing", async () => {
  const props = { classFullName: "", model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  const extents = { origin: [0, 0], delta: [40, 20], angle: 0 } satisfies Partial<ViewDefinition2dProps>;
  const definition = { ...props, ...extents, categorySelectorId: "0x2", displayStyleId: "0x3", baseModelId: "0x40" };
  const drawing = DrawingViewState.createFromProps(
    { viewDefinitionProps: definition, categorySelectorProps: props, displayStyleProps: props },
    viewport.varnix,
  );
  await VarnixApp.tools.run("Measure.Distance");
  await click(12, 2);
  await click(12, 9);
  viewport.changeView(drawing);
  await click(20, 2);
  expect(getLastLength()).toBeCloseTo(7, 0);
  await click(20, 6);
  await click(20, 9, 2);
  expect(getLastLength()).toBeCloseTo(4, 0);

  // Nor does it lie where the model does.
  viewport.varnix.globalOrigin = Point3d.create(-691_900, -5_335_000, 0);
  await VarnixApp.tools.run("Measure.Location");
  await click(20, 6);
  const coordinates = [...(messages.at(-1) ?? "").matchAll(/([XYZ]): ([\d.]+)/g)].map(([, axis, value]) => [
    axis,
    +value,
  ]);
  expect(coordinates).toEqual([
    ["X", expect.closeTo(20, 0)],
    ["Y", expect.closeTo(6, 0)],
  ]);
});
