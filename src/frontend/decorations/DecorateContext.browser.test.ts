/*
 * Draws frames by hand to check how decorators, the cache and the page's elements work together,
 * and that a view flag turns on the axes. A frame is a new `Decorations` with a new
 * `DecorateContext`, while the cache and the `decorationDiv` live on between frames; what is kept
 * or removed shows in those two.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { DecorateContext, type DecoratedViewport, type Decorator } from "./DecorateContext.ts";
import { DecorationsCache } from "./DecorationsCache.ts";

test("what a decorator lets keep comes back in the next frames, until it is dropped", () => {
  const decorationDiv = document.createElement("div");
  const target = { renderSystem: new NullRenderSystem() };
  // Only these two members are read on the paths tested here, so the rest of the viewport is left
  // out.
  const viewport = { target, decorationDiv } as Partial<DecoratedViewport> as DecoratedViewport;
  const cache = new DecorationsCache();
  const [top, low, ordinary, fleeting] = ["top", "low", "ordinary", "fleeting"].map((name) => ({
    name,
    drawDecoration() {},
  }));
  const label = document.createElement("b");
  const decorate = vi.fn((context: DecorateContext) => {
    context.addCanvasDecoration(top, true);
    context.addCanvasDecoration(low);
    context.addHtmlDecoration(label);
  });
  const kept: Decorator = { useCachedDecorations: true, decorate };
  const other: Decorator = { decorate: (context) => context.addCanvasDecoration(ordinary) };
  const failing: Decorator = {
    useCachedDecorations: true,
    decorate(context) {
      context.addCanvasDecoration(fleeting);
      throw new Error("no");
    },
  };
  // Draws one frame and returns its canvas decorations from back to front.
  const draw = (...decorators: Decorator[]) => {
    const decorations = new Decorations();
    new DecorateContext(viewport, decorations, cache).collect(decorators);
    return decorations.canvasDecorations;
  };
  // A decorator that throws is reported through these services, so they must be there before the
  // first frame.
  AppServices.set({
    localization: new EmptyLocalization(),
    notifications: new NotificationManager(new EmptyLocalization()),
  });
  onTestFinished(() => AppServices.clear());
  const outputMessage = vi.spyOn(AppServices.notifications, "outputMessage");
  // The failing decorator comes first, so `top` is there only if the loop goes on after the error.
  // It throws in both frames but is reported once.
  for (let frame = 0; frame < 2; frame++) expect(draw(failing, kept), "others are drawn").toContain(top);
  expect(outputMessage).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ detailedMessage: "no" }));
  // The recording is stored only after `decorate` has returned, so a decorator that threw leaves
  // nothing half done in the cache.
  expect(cache.get(failing)).toBeUndefined();
  // `top` is pushed to the end, `low` goes in before it, and `ordinary`, added last, goes in
  // before both. The replay from the cache must give the same order.
  for (let frame = 0; frame < 2; frame++) expect(draw(kept, other)).toEqual([ordinary, low, top]);
  // One call for four frames: the first frame recorded it, and the other three replayed the
  // recording.
  expect(decorate).toHaveBeenCalledTimes(1);
  expect([...decorationDiv.children]).toEqual([label]);

  // `kept` isn't asked in this frame, so nothing adds its label again and `collect` takes it off
  // the page. Its recording is still in the cache, which is why it has to be deleted before the
  // next step.
  expect(draw(other)).toEqual([ordinary]);
  expect(decorationDiv.children).toHaveLength(0);
  cache.delete(kept);
  draw(kept);
  expect(decorate).toHaveBeenCalledTimes(2);
});

test("a view without a coordinate system of its own shows the axes of the world", async () => {
  await VarnixApp.startup();
  onTestFinished(() => VarnixApp.shutdown());
  const corner = { x: 1, y: 1, z: 1 };
  const view = SpatialViewState.createBlank(BlankConnection.create({ name: "test" }), corner, corner);
  const offScreen = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 10, 10) });
  // An off-screen viewport lacks the element that the context reads in its constructor, so one is
  // added.
  const viewport = Object.assign(offScreen, { decorationDiv: document.createElement("div") });
  const countAxes = () => {
    // The list is created with its first graphic, so a missing one counts as 0.
    const decorations = new Decorations();
    view.decorate(new DecorateContext(viewport, decorations, new DecorationsCache()));
    return decorations.worldOverlay?.length ?? 0;
  };
  expect(countAxes()).toBe(0);
  viewport.viewFlags = viewport.viewFlags.with("acsTriad", true);
  expect(countAxes()).toBe(1);
});
