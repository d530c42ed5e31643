/*
 * Renders content groups in a real browser, once through the active screen and once directly from
 * a group and its layout. The first way goes through managers that live as long as the module, so
 * each test registers the screen anew and clears them afterwards.
 */
import { createPortal } from "react-dom";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { ContentGroup } from "./ContentGroup.ts";
import { ContentLayout, WidgetPanelsFrontstageContent } from "./ContentLayout.tsx";
import { StandardContentLayouts } from "./ContentLayoutDef.ts";
import { InternalContentViewManager } from "./InternalContentViewManager.ts";

/** Drawn elsewhere, as a view that several screens share. */
const ground = document.createElement("div");
/**
 * The active content is found by comparing nodes, so these elements are made once and kept. The
 * first only gives `ground` a place when it mounts; its button comes through a portal.
 */
const contents = {
  ground: <div ref={(place) => place?.append(ground)} />,
  roof: <button type="button">roof</button>,
};
const contentGroup = new ContentGroup({
  id: "plans",
  layout: StandardContentLayouts.twoVerticalSplit,
  contents: Object.entries(contents).map(([id, content]) => ({ id, classId: "", content })),
});

beforeEach(() => InternalFrontstageManager.addFrontstage({ id: "plans", version: 1, contentGroup }));
afterEach(async () => {
  await InternalFrontstageManager.setActiveFrontstageDef(undefined);
  InternalFrontstageManager.terminate();
  UiShowHideManager.terminate();
});

test("contents stand side by side, and the one people work in is the active one", async () => {
  // The portal is made outside the content, so React passes its events to this outer div. Only
  // native listeners on the overlay can notice a click on "ground".
  const screen = await render(
    <div style={{ width: 800, height: 400 }}>
      <WidgetPanelsFrontstageContent />
      {createPortal(<button type="button">ground</button>, ground)}
    </div>,
  );
  await InternalFrontstageManager.setActiveFrontstage("plans");
  const getWidth = (name: string) =>
    Math.round(screen.getByRole("button", { name }).element().closest(".uifw-pane")?.clientWidth ?? 0);
  await expect.element(screen.getByRole("button", { name: "roof" })).toBeVisible();
  // Nobody has clicked yet: the first content is active from the start.
  expect(InternalContentViewManager.getActiveId()).toBe("ground");
  await screen.getByRole("button", { name: "roof" }).click();
  expect(InternalContentViewManager.getActiveId()).toBe("roof");
  // Both are set so that the next click also has hidden toolbars to bring back, by the mouse move
  // that precedes it.
  UiShowHideManager.autoHideUi = true;
  UiShowHideManager.isUiVisible = false;
  await screen.getByRole("button", { name: "ground" }).click();
  expect(InternalContentViewManager.getActiveId()).toBe("ground");
  expect(UiShowHideManager.isUiVisible, "the pointer brings toolbars back").toBe(true);

  // Half of 800 pixels. The arrow key then adds 2 percent, and 52 percent of 800 is 416; the
  // minimum of 100 pixels is far off.
  expect(getWidth("ground")).toBe(400);
  screen.getByRole("separator").element().focus();
  await userEvent.keyboard("{ArrowRight}");
  expect(getWidth("ground")).toBe(416);
});

function Broken(): never {
  throw new Error("The lamp broke");
}

test("a content that fails harms only itself", async () => {
  // Replaces the handler, so the expected error is counted and goes no further.
  const report = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  const group = new ContentGroup({
    id: "lamps",
    layout: StandardContentLayouts.twoVerticalSplit,
    contents: [
      { id: "broken", classId: "", content: <Broken /> },
      { id: "roof", classId: "", content: contents.roof },
    ],
  });
  // No screen is active here; the layout comes straight from the group.
  const layout = InternalContentViewManager.layouts.getForGroup(group);
  const screen = await render(<ContentLayout contentLayout={layout} contentGroup={group} />);
  await expect.element(screen.getByRole("button", { name: "roof" })).toBeVisible();
  await expect.element(screen.getByRole("alert")).toBeVisible();
  expect(report).toHaveBeenCalledOnce();
  report.mockRestore();
});
