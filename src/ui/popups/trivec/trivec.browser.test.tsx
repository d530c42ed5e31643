import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import { clickView } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { FrameworkTrivec } from "./FrameworkTrivec.ts";
import { createFieldStyle } from "./TrivecFieldContainer.tsx";
import { TrivecWidget } from "./TrivecWidget.tsx";

let viewport: ScreenViewport;
let close: () => Promise<void>;
const trivec = new FrameworkTrivec();

beforeAll(async () => {
  ({ viewport, close } = await showBoxes(
    { "0x21": [0, 0, 0] },
    { trivec, ferrix: new Ferrix(), unitSystem: "metric" },
  ));
  await VarnixApp.quantityFormatter.whenInitialized;
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());

const click = (x: number, y: number) => clickView(viewport, viewport.worldToView({ x, y, z: 0 }));

test("while the panel is there, what people type goes into it, and else beside the compass", async () => {
  const screen = await render(<TrivecWidget />, { wrapper: ThemeProvider });
  await VarnixApp.tools.run("Measure.Distance");
  await click(12, 4);
  trivec.requestInputFocus();
  const field = screen.getByRole("textbox", { name: "X" });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("3.5");
  await expect.element(field).toHaveValue("3.5");
  expect(document.querySelector(".trivec-controls")).toBeNull();
  await vi.waitFor(() => expect(Math.abs(trivec.delta.x)).toBe(3.5));
  await expect.element(screen.getByRole("button", { pressed: true })).toBeVisible();

  await screen.unmount();
  viewport.invalidateDecorations();
  await vi.waitFor(() => expect(document.querySelector(".trivec-controls")).not.toBeNull());
});

test("fields have the colours that they are given, and else those of the theme", () => {
  expect(createFieldStyle()).toBeUndefined();
  expect(createFieldStyle(undefined, undefined, "teal")).toEqual({ color: "teal" });
  const style = createFieldStyle({ width: 5 }, ColorDef.red);
  expect(style).toEqual({ width: 5, backgroundColor: expect.stringMatching(/^rgba\(255, ?0, ?0/) });
});
