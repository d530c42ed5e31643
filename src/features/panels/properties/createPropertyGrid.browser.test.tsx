/*
 * Checks in a real browser that a panel made by `createPropertyGrid` follows the selection. The
 * app, the UI framework and the presentation layer start once in that order and end in reverse.
 * Spies answer for the backend with content from a JSON file, the panel is registered through an
 * items provider, and a frontstage shows it. The test then selects a wall, uses the custom button
 * and menu item, and clears the selection again.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import wallContent from "#common/presentation/testing/wallContent.json" with { type: "json" };
import { expectDefined } from "#core/expectDefined.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { Content } from "#features/presentation/content/Content.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { PresentationPropertyDataProvider } from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
import { createStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { ConfigurableUiContent } from "#ui/framework/ConfigurableUiContent.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { type CreatePropertyGridProps, createPropertyGrid } from "./createPropertyGrid.tsx";

beforeAll(async () => {
  await VarnixApp.startup({ noRender: true });
  await UiFramework.initialize();
  await Presentation.initialize();
});
afterAll(async () => {
  Presentation.terminate();
  UiFramework.terminate();
  await VarnixApp.shutdown();
});

test("the panel of an app opens with what people select, and closes without", async () => {
  const varnix = BlankConnection.create({ name: "Blank" });
  // The wall is a part of nothing.
  vi.spyOn(varnix, "createQueryReader").mockReturnValue({ step: async () => false } as never);
  // The panel's listener compares the key of the active connection with that of the selection, so
  // without an active connection a selection would open nothing.
  UiFramework.setVarnixConnection(varnix);
  const { descriptor, contentSet } = expectDefined(Content.fromJSON(wallContent as never));
  // Both spies answer the same whatever is asked, so the blank connection needn't hold the element
  // that is selected below.
  vi.spyOn(Presentation.presentation, "getContentDescriptor").mockResolvedValue(descriptor);
  vi.spyOn(Presentation.presentation, "getContentAndSize").mockResolvedValue({
    content: new Content(descriptor, contentSet),
    size: 1,
  });
  // The test and the panel share this storage: the test writes the selection, and the panel
  // listens for it.
  const selectionStorage = createStorage();
  // Answers undefined for the current key and the former one alike, for which
  // `readShowEmptyValues` returns true.
  const preferencesStorage = { get: async () => undefined, set: async () => {} };
  // Filled in the order of clicks. The action button adds a label and a provider, the menu item a
  // provider and what `close()` returns, which makes the four entries that are compared below.
  const copied: unknown[] = [];
  const settingsMenuItems: CreatePropertyGridProps["settingsMenuItems"] = [
    ({ dataProvider, close }) => <MenuItem onClick={() => copied.push(dataProvider, close())}>Copy all</MenuItem>,
  ];
  const actionButtonRenderers: CreatePropertyGridProps["actionButtonRenderers"] = [
    ({ property, dataProvider }) => (
      <button type="button" onClick={() => copied.push(property.property.displayLabel, dataProvider)}>
        Copy {property.property.displayLabel}
      </button>
    ),
  ];
  UiItemsManager.register({
    id: "inspections",
    getWidgets: () => [
      createPropertyGrid({ selectionStorage, preferencesStorage, settingsMenuItems, actionButtonRenderers }),
    ],
  });
  await page.viewport(1100, 700);
  const contents = [{ id: "note", classId: "", content: <p>All is well</p> }];
  const contentGroup = new ContentGroup({ id: "notes", layout: StandardContentLayouts.singleView, contents });
  UiFramework.frontstages.addFrontstage({ id: "notes", version: 1, contentGroup, rightPanel: { sizeSpec: 320 } });
  const screen = await render(
    <ThemeProvider style={{ height: 500 }}>
      <ConfigurableUiContent />
    </ThemeProvider>,
  );
  await UiFramework.frontstages.setActiveFrontstage("notes");
  // Waits until the stage is drawn. Otherwise the tab could be missing just because nothing has
  // been rendered yet.
  await expect.element(screen.getByText("All is well")).toBeVisible();
  const tab = screen.getByRole("tab", { name: "Properties" });
  await expect.element(tab).not.toBeInTheDocument();

  // The key is made by the same function as in the panel's listener, so the two compare as equal.
  const place = { varnixKey: createVarnixKey(varnix), source: "test" };
  selectionStorage.replaceSelection({ ...place, selectables: [{ className: "SampleBuilding:Wall", id: "0x83" }] });
  await expect.element(screen.getByRole("heading", { name: contentSet[0].label.displayValue })).toBeVisible();
  await expect.element(screen.getByText("Fire rating", { exact: true })).toBeVisible();
  await screen.getByRole("button", { name: "Copy Fire rating" }).click();
  await screen.getByRole("button", { name: "Settings" }).click();
  await screen.getByRole("menuitem", { name: "Copy all" }).click();
  // Matches by class, as the test has no hold of the instance that the panel creates.
  const provider = expect.any(PresentationPropertyDataProvider);
  expect(copied).toEqual(["Fire rating", provider, provider, undefined]);
  // With nothing selected, the default `shouldShow` returns false and the listener sets the panel
  // back to `Hidden`.
  selectionStorage.clearSelection(place);
  await expect.element(screen.getByText("Fire rating")).not.toBeInTheDocument();
});
