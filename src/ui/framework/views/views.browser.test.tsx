import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { RenderScheduleScript } from "#common/schedule/RenderScheduleScript.ts";
import { ScriptBuilder } from "#common/schedule/scheduleBuilders.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ViewState3d } from "#frontend/view/ViewState3d.ts";
import { createNavigationAidControl } from "#ui/bars/toolbar/NavigationAidHost.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { ConfigurableUiContext } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { registerViewControls } from "./registerViewControls.ts";
import { ViewOverlayHost } from "./ViewOverlayHost.tsx";
import {
  FloatingViewportContentControl,
  VarnixViewportControl,
  ViewportContentControl,
} from "./ViewportContentControl.tsx";

let boxes: Awaited<ReturnType<typeof showBoxes>>;
beforeAll(async () => {
  boxes = await showBoxes({ "0x21": [0, 0, 0] });
  registerViewControls();
});
afterAll(async () => {
  activeModel.setVarnixConnection(undefined);
  await boxes.close();
});

test("a content named by its id shows the default view, and is ready with its viewport", async () => {
  const group = new ContentGroup({
    id: "group",
    layout: StandardContentLayouts.singleView,
    contents: [{ id: "view", classId: VarnixViewportControl.id, applicationData: {} }],
  });
  const control = group.getContentControl(group.contentPropsList[0], 0);
  if (!(control instanceof ViewportContentControl)) throw new Error("No viewport");
  // Another viewport shows it already.
  const { view } = boxes.viewport;
  activeModel.setVarnixConnection(boxes.model);
  updateFrameworkState(SessionStateActionId.SetDefaultViewState, view);
  const screen = await render(<ThemeProvider style={{ height: 200, width: 300 }}>{control.reactNode}</ThemeProvider>);
  await control.isReady;
  expect(control.viewport?.view.getCenter()).toEqual(view.getCenter());
  expect(control.navigationAidControl).toBe("CubeNavigationAid");
  const createAid = (viewport = control.viewport) => createNavigationAidControl(control, "CubeNavigationAid", viewport);
  expect([createAid()?.getSize(), createAid(boxes.viewport)]).toEqual(["96px", undefined]);
  await screen.unmount();
  expect(control.viewport).toBeUndefined();
});

test("a floating viewport is named by its dialog", () => {
  const control = new FloatingViewportContentControl("unique", "Detail", "node");
  expect([control.controlId, control.classId, control.name, control.reactNode]).toEqual([
    "Detail",
    "Detail",
    "unique",
    "node",
  ]);
});

test("timelines come with what the view has to play, unless they are switched off", async () => {
  const { viewport } = boxes;
  const draw = (viewOverlay?: boolean) => (
    <ThemeProvider style={{ height: 200, position: "relative", width: 800 }}>
      <ConfigurableUiContext value={{ viewOverlay }}>
        <ViewOverlayHost viewport={viewport} />
      </ConfigurableUiContext>
    </ThemeProvider>
  );
  const screen = await render(draw());
  const sun = screen.getByRole("button", { name: "Sun and shadows" });
  expect([sun.elements(), screen.getByRole("slider").elements()], "nothing to play").toEqual([[], []]);
  const showShadows = (shadows: boolean) => {
    const { displayStyle } = viewport.view;
    displayStyle.viewFlags = displayStyle.viewFlags.with("shadows", shadows);
  };
  showShadows(true);
  await sun.click();
  await expect.element(screen.getByRole("slider", { name: "Time of day" })).toBeVisible();
  // The next view has a time of its own.
  const next = viewport.view.clone() as ViewState3d;
  next.getDisplayStyle3d().settings.setSunTime(Date.UTC(2001, 5, 1, 12), next.varnix);
  viewport.changeView(next);
  await expect.element(screen.getByText(/2001/)).toBeVisible();
  await screen.rerender(draw(false));
  expect(sun.elements()).toHaveLength(0);
  await screen.rerender(draw());
  showShadows(false);
  await vi.waitFor(() => expect(sun.elements()).toHaveLength(0));
});

test.each([
  ["the dates of its place", 151, Date.UTC(2026, 11, 31, 20)],
  ["its own dates where they have no time", -74, Date.UTC(2027, 0, 1)],
])("a schedule has %s, and can be moved through in a narrow view, too", async (_, longitude, startTime) => {
  const { viewport, model } = boxes;
  const place = Cartographic.fromDegrees({ longitude, latitude: -34 });
  model.ecefLocation = EcefLocation.createFromCartographicOrigin(place);
  const { displayStyle } = viewport.view;
  const builder = new ScriptBuilder();
  const timeline = builder.addModelTimeline("0x1c");
  const start = startTime / 1000;
  for (const time of [start, start + 10 * 86_400]) timeline.addVisibility(time, 100);
  displayStyle.scheduleScript = RenderScheduleScript.fromJSON(builder.finish());
  displayStyle.viewFlags = displayStyle.viewFlags.with("shadows", true);
  const screen = await render(
    <ThemeProvider style={{ height: 200, position: "relative", width: 336 }}>
      <ViewOverlayHost viewport={viewport} />
    </ThemeProvider>,
  );
  await expect.element(screen.getByText("1/1/2027")).toBeVisible();
  const rail = () => screen.getByRole("slider", { name: "Position" }).element().parentElement?.getBoundingClientRect();
  await vi.waitFor(() => expect(rail()?.width).toBeGreaterThan(100));
  const sun = screen.getByRole("button", { name: "Sun and shadows" }).element().getBoundingClientRect();
  expect(rail()?.right).toBeLessThan(sun.left);
});
