/*
 * These tests drive the manager through its own calls and let the real activation steps run: leave
 * the old screen, enter the new one, make it active, wait until it is ready. Trouble is put in at
 * chosen points, through contents that come late or fail, widget controls that throw, and spies on
 * `onDeactivated`. The results are read from the active screen, the activation event and the
 * errors that reach `UnexpectedErrors.handle`. Screens and the active one live in module state
 * that all tests share, so each test adds its own screens and the cleanup empties everything
 * again.
 */
import { afterEach, expect, test, vi } from "vitest";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { ContentGroupProvider } from "#ui/stage/content/ContentGroupProvider.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { createNineZoneState } from "#ui/stage/nineZone/createNineZoneState.ts";
import { WidgetControl } from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import type { FrontstageConfig } from "./FrontstageConfig.ts";
import { InternalFrontstageManager } from "./InternalFrontstageManager.ts";
import { setStageWindows } from "./stageWindows.ts";

afterEach(async () => {
  // Must come before `terminate`, which clears the known screens but not the active one. The
  // windows go last, so that a screen can still close its own while it is left.
  await InternalFrontstageManager.setActiveFrontstageDef(undefined);
  InternalFrontstageManager.terminate();
  setStageWindows(undefined);
});

const contentGroup = new ContentGroup({
  id: "group",
  layout: StandardContentLayouts.singleView,
  contents: [{ id: "view", classId: "", content: "view" }],
});

function addScreen(id: string, config: Partial<FrontstageConfig> = {}): void {
  // `config` is spread last, so a `contentGroup` in it replaces the shared one.
  InternalFrontstageManager.addFrontstage({ id, version: 1, contentGroup, ...config });
}

/** Makes its contents only when the test calls for it. */
class LateContents extends ContentGroupProvider {
  /**
   * Exists from construction on, so a test may settle it before or after the contents are asked
   * for, and each request gets the same promise.
   */
  private readonly made = Promise.withResolvers<ContentGroup>();
  finish = () => this.made.resolve(contentGroup);
  fail = () => this.made.reject(new Error("no views"));

  override contentGroup(): Promise<ContentGroup> {
    return this.made.promise;
  }
}

test("of several screens in a row the last one is shown, and each is left once", async () => {
  const late = new LateContents();
  const onDeactivated = vi.spyOn(late, "onFrontstageDeactivated");
  const onAsked = vi.spyOn(late, "contentGroup");
  addScreen("late", { contentGroup: late });
  addScreen("last");
  const shown: (string | undefined)[] = [];
  const stop = InternalFrontstageManager.onFrontstageActivatedEvent.addListener(({ activatedFrontstageDef }) =>
    shown.push(activatedFrontstageDef?.id),
  );
  const first = InternalFrontstageManager.setActiveFrontstage("late");
  // `late` must have been entered before the next request. Otherwise there might be nothing to
  // leave, and `onDeactivated` would prove nothing.
  await vi.waitFor(() => expect(onAsked).toHaveBeenCalled());
  const last = InternalFrontstageManager.setActiveFrontstage("last");
  late.finish();
  // The overtaken request resolves too. Once its contents are there, it sees that `last` is wanted
  // and returns before it becomes active, so no event names `late`.
  await Promise.all([first, last]);
  stop();
  expect(shown).toEqual(["last"]);
  expect(onDeactivated).toHaveBeenCalledOnce();
});

test("a screen that fails brings the one before back", async () => {
  const late = new LateContents();
  addScreen("good");
  addScreen("bad", { contentGroup: late });
  await InternalFrontstageManager.setActiveFrontstage("good");
  late.fail();
  // The rejection is passed on only after the fallback has been shown, so `good` has been entered
  // again by the next line and needs no further wait.
  await expect(InternalFrontstageManager.setActiveFrontstage("bad")).rejects.toThrow("no views");
  expect(InternalFrontstageManager.activeFrontstageId).toBe("good");
});

test("a widget whose class nobody knows stays empty, and its screen is shown", async () => {
  // The mock keeps the real handler from running and counts what it is given.
  const report = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  addScreen("review", { leftPanel: { sections: { start: [{ id: "notes", classId: "unknown" }] } } });
  await InternalFrontstageManager.setActiveFrontstage("review");
  expect(InternalFrontstageManager.activeFrontstageDef?.findWidgetDef("notes")?.reactNode).toBeUndefined();
  expect(report).toHaveBeenCalledOnce();
  report.mockRestore();
});

test("a content and a widget that fail harm only themselves", async () => {
  // Fails at three moments of a screen's life: while it waits to be ready, when it is shown, and
  // when it is left.
  class Broken extends WidgetControl {
    override get isReady(): Promise<void> {
      return Promise.reject(new Error("never ready"));
    }
    override onFrontstageReady(): void {
      throw new Error("not shown");
    }
    override onFrontstageDeactivated(): void {
      throw new Error("not left");
    }
  }
  InternalConfigurableUiManager.register("broken", Broken);
  const report = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  addScreen("good");
  addScreen("mixed", {
    contentGroup: new ContentGroup({
      id: "late",
      layout: StandardContentLayouts.singleView,
      contents: [{ id: "map", classId: "of an app that isn't there" }],
    }),
    leftPanel: { sections: { start: [{ id: "lamp", classId: "broken" }] } },
  });
  await InternalFrontstageManager.setActiveFrontstage("mixed");
  expect(InternalFrontstageManager.activeFrontstageId).toBe("mixed");
  // Kept now, because after the next call the active definition is that of `good`.
  const mixed = expectDefined(InternalFrontstageManager.activeFrontstageDef);
  await InternalFrontstageManager.setActiveFrontstage("good");
  expect(mixed.isStageClosing).toBe(false);
  // The order follows the screen's life: the unknown content class first, then the widget's three
  // errors, the last of which comes only from leaving for `good`.
  expect(report.mock.calls.map(([error]) => String(error))).toEqual([
    expect.stringContaining("of an app that isn't there"),
    "Error: never ready",
    "Error: not shown",
    "Error: not left",
  ]);
  report.mockRestore();
  // `terminate` doesn't touch registered controls, so the class would otherwise stay for later
  // tests.
  InternalConfigurableUiManager.unregister("broken");
});

test("a screen that never ends is left all the same", async () => {
  // Has to precede the leaving, so that its timeout is set on the fake clock.
  vi.useFakeTimers();
  addScreen("good");
  addScreen("bad");
  await InternalFrontstageManager.setActiveFrontstage("bad");
  const bad = expectDefined(InternalFrontstageManager.activeFrontstageDef);
  vi.spyOn(bad, "onDeactivated").mockReturnValue(new Promise(() => {}));
  // Not awaited yet: it can't go on until the clock is moved.
  const shown = InternalFrontstageManager.setActiveFrontstage("good");
  // Far beyond the 5000 ms that a screen gets to end. The async variant also lets promises run,
  // which is needed because the timeout is set only after the definition has been looked up.
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await shown;
  expect(InternalFrontstageManager.activeFrontstageId).toBe("good");
});

test("a screen that fails to end is left all the same", async () => {
  // The handler is read at the moment a screen is left, so the spy must be in place before that.
  const report = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  addScreen("good");
  addScreen("bad");
  await InternalFrontstageManager.setActiveFrontstage("bad");
  const bad = expectDefined(InternalFrontstageManager.activeFrontstageDef);
  const fault = new Error("no way out");
  vi.spyOn(bad, "onDeactivated").mockRejectedValue(fault);
  await InternalFrontstageManager.setActiveFrontstage("good");
  expect(InternalFrontstageManager.activeFrontstageId).toBe("good");
  expect(report).toHaveBeenCalledExactlyOnceWith(fault);
  report.mockRestore();
});

test("the windows of panels go and come with their screen, and a refused one leaves the layout as it was", async () => {
  const open = new Set<string>();
  let isAllowed = true;
  let pause = () => {};
  setStageWindows({
    // Gives `true` and remembers the id when windows are allowed, or `false` with the set
    // unchanged.
    open: ({ id }) => isAllowed && open.add(id).has(id),
    find: () => undefined,
    findId: () => undefined,
    close: (id) => open.delete(id),
    closeAll: () => open.clear(),
    // Holds the callback until the test calls `pause()`, which plays the end of the wait.
    // Cancelling puts an empty function back, so a later `pause()` does nothing.
    afterPause: (callback) => {
      pause = callback;
      return () => {
        pause = () => {};
      };
    },
  });
  const widgets = [{ id: "notes" }, { id: "tree" }];
  addScreen("review", { leftPanel: { sections: { start: widgets } } });
  addScreen("drawings");
  await InternalFrontstageManager.setActiveFrontstage("review");
  const review = InternalFrontstageManager.activeFrontstageDef;
  if (!review) throw new Error("No screen is shown");
  // The test supplies the layout itself, then adds both widgets to it, so that `popoutWidget` has
  // something to move.
  review.nineZoneState = createNineZoneState({ size: { width: 800, height: 600 } });
  const panelSection = { id: "leftStart", side: "left", index: 0 } as const;
  for (const { id } of widgets)
    review.dispatch({
      type: "WIDGET_DEF_ADD",
      id,
      overrides: { label: id },
      location: "panel",
      floatingWidget: { id: `${id}-floating` },
      panelSection,
    });
  review.popoutWidget("notes");
  expect(open.size).toBe(1);

  isAllowed = false;
  const before = review.nineZoneState;
  review.popoutWidget("tree");
  // `toBe` asks for the very same object: a refused window mustn't even produce an equal copy of
  // the layout.
  expect(review.nineZoneState).toBe(before);

  isAllowed = true;
  await InternalFrontstageManager.setActiveFrontstage("drawings");
  expect(open.size).toBe(0);
  await InternalFrontstageManager.setActiveFrontstage("review");
  expect(open.size, "none opens where people may be about to click").toBe(0);
  await InternalFrontstageManager.setActiveFrontstage("drawings");
  pause();
  expect(open.size, "nor when they have gone on").toBe(0);
  await InternalFrontstageManager.setActiveFrontstage("review");
  pause();
  // One window per popout of the layout, so `notes` is back and the refused `tree` isn't among
  // them.
  expect([...open]).toEqual(review.nineZoneState?.popoutWidgets.allIds);

  await InternalFrontstageManager.setActiveFrontstage("drawings");
  isAllowed = false;
  await InternalFrontstageManager.setActiveFrontstage("review");
  pause();
  // A refusal on return differs from one at the first try: the layout had the popout already, and
  // now gives it up.
  expect(review.nineZoneState?.popoutWidgets.allIds).toEqual([]);
});

test("nested screens lead back one by one, also after people have gone elsewhere", async () => {
  for (const id of ["main", "other", "detail", "part"]) addScreen(id);
  const getShown = () => InternalFrontstageManager.activeFrontstageId;
  const open = async (id: string) => {
    // The definition is built once and then reused. That matters because the manager compares the
    // active screen with the topmost nested one by identity.
    const def = await InternalFrontstageManager.getFrontstageDef(id);
    if (def) await InternalFrontstageManager.openNestedFrontstage(def);
  };
  await InternalFrontstageManager.setActiveFrontstage("main");
  await open("detail");
  await open("part");
  // The stack was `detail`, `part` over `main`. Taking `part` off leaves `detail` on top, so that
  // is shown.
  await InternalFrontstageManager.closeNestedFrontstage();
  expect(getShown()).toBe("detail");
  await InternalFrontstageManager.setActiveFrontstage("other");
  // `detail` is still on the stack, but `other` is active. The mismatch empties the stack and
  // makes `other` the screen to return to; without that, closing `part` would lead to `detail`.
  await open("part");
  await InternalFrontstageManager.closeNestedFrontstage();
  expect(getShown()).toBe("other");
  // Nothing is nested any more, so this returns early instead of activating no screen.
  await InternalFrontstageManager.closeNestedFrontstage();
  expect(getShown()).toBe("other");
});
