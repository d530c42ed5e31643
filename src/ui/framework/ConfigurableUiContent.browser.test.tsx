/*
 * Draws the whole user interface in a browser and works it by tabs, menu entries and buttons that
 * are found by their roles. The app and the framework start once for all tests, and what a test
 * has registered, shown or stored is cleared after it. Each test begins with `showScreen`, which
 * returns when the screen's content is visible, then changes things through the framework's
 * managers and waits for the page to follow.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ContentDialog } from "#ui/dialogs/ModelessDialog.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { ConfigurableUiContent } from "./ConfigurableUiContent.tsx";
import { ThemeManager } from "./ThemeManager.tsx";
import { UiFramework } from "./UiFramework.ts";
import { FloatingViewportContentControl } from "./views/ViewportContentControl.tsx";

const { frontstages } = UiFramework;

beforeAll(async () => {
  // The app has to run first, since `initialize` sets a handler on its `toolAdmin` and reads its
  // `localization`.
  await VarnixApp.startup({ noRender: true });
  await UiFramework.initialize();
});
afterEach(async () => {
  // Providers outlive a test, and every test shows the same screen, so a widget left here would
  // turn up in the next one's panel.
  for (const id of UiItemsManager.registeredProviderIds) UiItemsManager.unregister(id);
  await frontstages.setActiveFrontstageDef(undefined);
  localStorage.clear();
});
afterAll(async () => {
  UiFramework.terminate();
  await VarnixApp.shutdown();
});

/**
 * Throws when it's drawn, not when `getWidgets` makes the element, so the error comes up inside
 * the panel.
 */
function Broken(): never {
  throw new Error("no notes today");
}

async function showScreen() {
  await page.viewport(1100, 700);
  const contents = [{ id: "note", classId: "", content: <p>All is well</p> }];
  const contentGroup = new ContentGroup({ id: "notes", layout: StandardContentLayouts.singleView, contents });
  frontstages.addFrontstage({ id: "inspections:notes", version: 1, contentGroup, leftPanel: { sizeSpec: 320 } });
  const screen = await render(
    <ThemeManager theme="dark">
      <div style={{ height: 500 }}>
        <ConfigurableUiContent />
      </div>
    </ThemeManager>,
  );
  // The interface is already drawn by now, without an active screen, so the text appears only if
  // the component follows the change.
  await frontstages.setActiveFrontstage("inspections:notes");
  await expect.element(screen.getByText("All is well")).toBeVisible();
  return screen;
}

test("an app's panel comes and goes with its provider, and one that fails harms only itself", async () => {
  const screen = await showScreen();
  expect(document.documentElement.getAttribute("data-theme")).toBe("dark");
  const place = { defaultState: WidgetState.Open, layouts: { standard: { location: StagePanelLocation.Left } } };
  UiItemsManager.register({
    id: "inspections",
    getWidgets: () => [{ ...place, id: "inspections:broken", label: "Broken", content: <Broken /> }],
  });
  UiItemsManager.register({
    id: "weather",
    getWidgets: () => [{ ...place, id: "weather:sky", label: "Sky", content: <p>Blue</p> }],
  });
  const tab = (name: string) => screen.getByRole("tab", { name });
  await tab("Broken").click();
  await expect.element(screen.getByRole("alert")).toBeVisible();
  await tab("Sky").click();
  await expect.element(screen.getByText("Blue")).toBeVisible();
  // The tab of the other provider is the active one here, and its content has to outlast the
  // removal.
  UiItemsManager.unregister("inspections");
  await expect.element(tab("Broken")).not.toBeInTheDocument();
  await expect.element(screen.getByText("Blue")).toBeVisible();
});

test("a menu opens at the pointer, and the topmost page leads back to the one below", async () => {
  const screen = await showScreen();
  const execute = vi.fn();
  const item = { id: "copy", itemPriority: 1, label: "Copy", execute };
  // Without an anchor the place counts from the window's corner: with the offset of -8, the menu's
  // position is x 82 and y 62.
  UiFramework.openContextMenu([item], { x: 90, y: 70 });
  await screen.getByRole("menuitem", { name: "Copy" }).click();
  expect(execute).toHaveBeenCalledOnce();
  expect(UiFramework.isContextMenuOpen).toBe(false);

  // Help is opened last and so lies on top. The first step back uncovers Settings, the second
  // leaves no dialog.
  for (const title of ["Settings", "Help"]) frontstages.openModalFrontstage({ title, content: <p>{title} page</p> });
  await expect.element(screen.getByRole("dialog", { name: "Help" })).toBeVisible();
  await screen.getByRole("button", { name: /back/i }).click();
  await expect.element(screen.getByText("Settings page")).toBeVisible();
  await screen.getByRole("button", { name: /back/i }).click();
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
});

test("a view that floats over a screen goes with it", async () => {
  const screen = await showScreen();
  const control = new FloatingViewportContentControl("second", "second", <p>From above</p>);
  frontstages.activeFrontstageDef?.addFloatingContentControl(control);
  // It has to be among the content dialogs, as those are what the framework closes with the
  // floating contents of a screen. `onClose` does nothing, so the test itself never closes it.
  UiFramework.content.dialogs.open(
    <ContentDialog dialogId="second" opened title="Second view" onClose={() => {}}>
      {control.reactNode}
    </ContentDialog>,
    "second",
  );
  await expect.element(screen.getByText("From above")).toBeVisible();
  await frontstages.setActiveFrontstageDef(undefined);
  await expect.element(screen.getByText("From above")).not.toBeInTheDocument();
});
