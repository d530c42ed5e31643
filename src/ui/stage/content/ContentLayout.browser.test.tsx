import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { ContentGroup } from "./ContentGroup.ts";
import { WidgetPanelsFrontstageContent } from "./ContentLayout.tsx";
import { StandardContentLayouts } from "./ContentLayoutDef.ts";
import { InternalContentViewManager } from "./InternalContentViewManager.ts";

const contentGroup = new ContentGroup({
  id: "plans",
  layout: StandardContentLayouts.twoVerticalSplit,
  contents: ["ground", "roof"].map((id) => ({ id, classId: "", content: <button type="button">{id}</button> })),
});

beforeEach(() => InternalFrontstageManager.addFrontstage({ id: "plans", version: 1, contentGroup }));
afterEach(async () => {
  await InternalFrontstageManager.setActiveFrontstageDef(undefined);
  InternalFrontstageManager.terminate();
});

test("contents stand side by side, and the one people work in is the active one", async () => {
  const screen = await render(
    <div style={{ width: 800, height: 400 }}>
      <WidgetPanelsFrontstageContent />
    </div>,
  );
  await InternalFrontstageManager.setActiveFrontstage("plans");
  const getWidth = (name: string) =>
    Math.round(screen.getByRole("button", { name }).element().closest(".uifw-pane")?.clientWidth ?? 0);
  await expect.element(screen.getByRole("button", { name: "roof" })).toBeVisible();
  expect(InternalContentViewManager.getActiveId()).toBe("ground");
  await screen.getByRole("button", { name: "roof" }).click();
  expect(InternalContentViewManager.getActiveId()).toBe("roof");

  expect(getWidth("ground")).toBe(400);
  screen.getByRole("separator").element().focus();
  await userEvent.keyboard("{ArrowRight}");
  expect(getWidth("ground")).toBe(416);
});
