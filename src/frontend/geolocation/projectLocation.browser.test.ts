/*
 * Runs the project location tool and its decoration on a model shown in a viewport, then checks
 * how sun and ground react to a new place. Both tests share `boxes`, and so one model and one
 * viewport. The first has dropped the model's place by its end, so the second sets one itself
 * before it reads anything that depends on it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { ProjectExtentsClipDecoration } from "./ProjectExtentsClipDecoration.ts";

let boxes: Awaited<ReturnType<typeof showBoxes>>;
beforeAll(async () => {
  boxes = await showBoxes({ "0x21": [0, 0, 0] });
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => boxes.close());

test("a changed place outlives other tools, and is only given up when people say so", async () => {
  const { viewport, model } = boxes;
  const { tools, notifications, toolAdmin } = VarnixApp;
  const ask = vi.spyOn(notifications, "openMessageBox");
  await tools.run("ProjectLocation");
  expect(viewport.view.getViewClip()).toBeDefined();
  expect(await ProjectExtentsClipDecoration.confirmClose(), "nothing is changed").toBe(true);

  const decoration = expectDefined(ProjectExtentsClipDecoration.get());
  decoration.updateEcefLocation(Cartographic.fromDegrees({ longitude: 7, latitude: 50 }), Point3d.create(1, 2, 3));
  const far = [Cartographic.fromDegrees({ longitude: 7, latitude: 50 }), Point3d.create(1000, 2, 3)] as const;
  // The angle is given here and left out in the next call: the same coordinates without an angle
  // must keep north where it is and report no change.
  decoration.updateEcefLocation(...far, Angle.createRadians(0));
  expect(decoration.getClockwiseAngleToNorth().radians, "north is where it was put").toBeCloseTo(0, 9);
  expect(decoration.updateEcefLocation(...far), "the same place again turns nothing").toBe(false);
  const late = { propertyName: "latitude", value: { value: 1 } };
  await toolAdmin.activeTool?.applyToolSettingPropertyChange(late);
  // Leaving the tool takes the clip away, but neither undoes the new place nor opens a message
  // box.
  await toolAdmin.startDefaultTool();
  expect(viewport.view.getViewClip(), "the box belongs to its tool").toBeUndefined();
  expect(model.ecefLocation).toBeDefined();
  expect(ask).not.toHaveBeenCalled();

  // Each answer serves one call: Cancel refuses the close and keeps the place, No allows it and
  // takes the place away.
  ask.mockResolvedValueOnce(MessageBoxValue.Cancel);
  expect([await ProjectExtentsClipDecoration.confirmClose(), model.isGeoLocated]).toEqual([false, true]);
  ask.mockResolvedValueOnce(MessageBoxValue.No);
  expect([await ProjectExtentsClipDecoration.confirmClose(), model.isGeoLocated]).toEqual([true, false]);

  await tools.run("ProjectLocation");
  // A clone looks the same but is another view, and that alone must end the tool and remove its
  // decoration.
  viewport.changeView(viewport.view.clone());
  await vi.waitUntil(() => toolAdmin.activeTool?.toolId === "Select", { timeout: 10_000 });
  expect(ProjectExtentsClipDecoration.get()).toBeUndefined();
});

test("the sun and flat ground follow when the model is turned and lifted", async () => {
  const { viewport, model } = boxes;
  const getSettings = () => {
    const { settings } = viewport.view.displayStyle;
    if (!(settings instanceof DisplayStyle3dSettings)) throw new Error("The view is flat");
    return settings;
  };
  const place = (north: number, height: number) => {
    const origin = Cartographic.fromDegrees({ longitude: 7, latitude: 50, height });
    const location = EcefLocation.createFromCartographicOrigin(origin, Point3d.create(), Angle.createDegrees(north));
    model.setEcefLocation(location.toJSON());
  };
  place(0, 100);
  getSettings().setSunTime(Date.UTC(2026, 5, 1, 10), model);
  viewport.view.displayStyle.changeBackgroundMapProps({ groundBias: 98 });
  // Cloned before the turn, so it still holds the old sun direction when it is shown again below.
  const saved = viewport.view.clone();
  const { x, y, z } = getSettings().lights.solar.direction;
  place(180, 500);
  // Half a turn about the vertical flips x and y and leaves z as it was.
  const turned = { x: expect.closeTo(-x, 3), y: expect.closeTo(-y, 3), z: expect.closeTo(z, 3) };
  expect(getSettings().lights.solar.direction).toMatchObject(turned);
  // Lifting the model from 100 to 500 raises the ground by the same 400: 98 + 400 = 498.
  expect(getSettings().backgroundMap.groundBias).toBeCloseTo(498, 2);
  const { view } = viewport;
  viewport.changeView(saved);
  expect(getSettings().lights.solar.direction, "a view that was saved before").toMatchObject(turned);
  // Moves the model while `view` isn't shown. Once it is shown again, its ground must have gone
  // down by 200, from 498 to 298.
  place(180, 300);
  viewport.changeView(view);
  expect(getSettings().backgroundMap.groundBias, "a view that was left meanwhile").toBeCloseTo(298, 2);
});
