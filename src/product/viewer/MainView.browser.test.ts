/*
 * Checks that the one viewport shows in each screen what was last seen there, also when a screen
 * was left while its first view was loading. Two blank views with the same contents are told apart
 * by identity as the viewport moves between two places.
 */
import { afterEach, expect, test, vi } from "vitest";
import { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { MainView } from "./MainView.ts";

afterEach(() => VarnixApp.shutdown());

test("a screen that people have left before its first view came shows it when they are back, and no other screen does", async () => {
  await NoRenderApp.startup();
  const model = BlankConnection.create({ name: "test", projectExtents: { low: [0, 0, 0], high: [9, 9, 9] } });
  const createView = () =>
    SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 9, y: 9, z: 9 }, Matrix3d.identity);
  const [overview, drawing] = [createView(), createView()];
  const mainView = new MainView();
  Object.assign(mainView.element.style, { width: "40px", height: "20px" });
  const [review, drawings] = [document.createElement("div"), document.createElement("div")];
  document.body.append(review, drawings, mainView.parking);

  let leave = mainView.enter(review, "review");
  const viewport = ScreenViewport.create(mainView.element, overview);
  mainView.setViewport(viewport);
  // Leaves before it enters, so that the view of the old screen is stored before the new one
  // replaces it.
  const goTo = (...[place, id, loadFirst]: Parameters<MainView["enter"]>) => {
    leave();
    leave = mainView.enter(place, id, loadFirst);
  };
  // Settled by hand below, so that the drawings are left while their first view is still on its
  // way.
  const loading = Promise.withResolvers<ViewState>();
  goTo(drawings, "drawings", () => loading.promise);
  goTo(review, "review");
  loading.resolve(drawing);
  await loading.promise;
  // Gives the waiting code in `MainView` its turn, which must not change the view now.
  await Promise.resolve();
  expect(viewport.view).toBe(overview);

  // Nothing was stored for the drawings, as they still showed the view that people came from, so
  // their loader runs again.
  goTo(drawings, "drawings", async () => drawing);
  await vi.waitUntil(() => viewport.view === drawing);
  goTo(review, "review");
  expect(viewport.view).toBe(overview);
  // The drawing is stored by now, so this loader isn't called and its rejection never arises.
  goTo(drawings, "drawings", () => Promise.reject(new Error("It has been shown")));
  expect(viewport.view).toBe(drawing);
  viewport.dispose();
  for (const element of [review, drawings, mainView.parking]) element.remove();
});
