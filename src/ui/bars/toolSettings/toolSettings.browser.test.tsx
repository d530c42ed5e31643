/*
 * Runs the settings panel in a browser against a started app, with a tool whose settings can be
 * watched. Values go both ways: tests type into editors and read the tool, or change the tool and
 * read the editors. The app is started once for all tests, while each test makes its own tools, so
 * no value is carried from one to the next.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { type DialogItem, DialogProperty, type DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { PropertyEditorParamTypes } from "#frontend/property/PropertyDescription.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { initializeBars } from "#ui/bars/initializeBars.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { PreviewFeaturesProvider } from "#ui/layout/previewFeatures.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { ToolSettingsWidgetContent } from "./ToolSettingsWidgetContent.tsx";

/**
 * Has a number and a switch as settings, both with the same kind of lock beside them.
 */
class RouteTool extends PrimitiveTool {
  static override toolId = "Route";
  readonly width = new DialogProperty<number>({ name: "width", displayLabel: "Width", typename: "number" }, 3);
  readonly isClosed = new DialogProperty(
    {
      name: "closed",
      displayLabel: "Closed",
      typename: "boolean",
      editor: { params: [{ type: PropertyEditorParamTypes.SuppressEditorLabel, suppressLabelPlaceholder: true }] },
    },
    false,
  );
  /**
   * Every value that arrives from the editors, in order, so that a test can count the commits and
   * not just see the last one.
   */
  readonly taken: unknown[] = [];
  /**
   * When false, the width is left out the next time the settings are supplied.
   */
  hasWidth = true;

  override supplyToolSettingsProperties(): DialogItem[] {
    const shown = this.hasWidth ? [this.width, this.isClosed] : [this.isClosed];
    const lock = new DialogProperty({ name: "fixed", displayLabel: "Fixed", typename: "boolean" }, false);
    // The index serves as the row, so the settings keep the order of the list when the width is
    // missing.
    return shown.map((setting, rowPriority) =>
      setting.toDialogItem({ rowPriority, columnIndex: 0 }, lock.toBaseDialogItem()),
    );
  }

  /**
   * Records the value before storing it. Any name but "width" is taken for the switch, which is
   * enough for two settings.
   */
  override async applyToolSettingPropertyChange({ propertyName, value }: DialogPropertySyncItem): Promise<boolean> {
    this.taken.push(value.value);
    (propertyName === "width" ? this.width : this.isClosed).dialogItemValue = value;
    return true;
  }

  override async onRestartTool(): Promise<void> {}
}

/**
 * Differs from its parent by its id alone. Its editors look the same, so text left over from the
 * other tool would show.
 */
class RoadTool extends RouteTool {
  static override toolId = "Road";
}

/**
 * Does nothing at first, so that the cleanup can call it even when the startup fails before the
 * bars are there.
 */
let terminateBars = () => {};
beforeAll(async () => {
  await VarnixApp.startup({ noRender: true });
  InternalFrontstageManager.initialize();
  terminateBars = initializeBars();
});
// Ends things in the reverse order of the startup, as the bars listen to the frontstage manager.
afterAll(async () => {
  terminateBars();
  InternalFrontstageManager.terminate();
  await VarnixApp.shutdown();
});

test("what people enter reaches the tool, and what the tool changes reaches them", async () => {
  const screen = await render(<ToolSettingsWidgetContent />, { wrapper: ThemeProvider });
  const tool = new RouteTool();
  await VarnixApp.toolAdmin.startPrimitiveTool(tool);
  const width = screen.getByRole("textbox", { name: "Width" });
  await expect.element(width).toHaveValue("3");
  await userEvent.fill(width, "4.5");
  await userEvent.keyboard("{Enter}");
  // The change reaches the tool asynchronously, so the test waits for it.
  await vi.waitFor(() => expect(tool.width.value).toBe(4.5));

  tool.width.value = 6;
  tool.isClosed.isDisabled = true;
  // Assigning above changes the tool's own properties; these sync items carry the new value and
  // the disabled state to the editors.
  tool.syncToolSettingsProperties([tool.width.syncItem, tool.isClosed.syncItem]);
  await expect.element(width).toHaveValue("6");
  await expect.element(screen.getByLabelText("Closed")).toBeDisabled();
  // The label is suppressed for the eye but still in the document, one pixel wide, so the switch
  // can be found by its name.
  expect(screen.getByText("Closed").element().clientWidth, "only for screen readers").toBe(1);

  tool.hasWidth = false;
  tool.reloadToolSettingsProperties();
  await expect.element(width).not.toBeInTheDocument();
});

test("apps may have each key press count, and locks in the editors", async () => {
  const features = { toolSettingsKeyPressCommit: true, toolSettingsLockButton: true };
  const screen = await render(
    <PreviewFeaturesProvider features={features}>
      <ToolSettingsWidgetContent />
    </PreviewFeaturesProvider>,
    { wrapper: ThemeProvider },
  );
  const tool = new RouteTool();
  await VarnixApp.toolAdmin.startPrimitiveTool(tool);
  const width = screen.getByRole("textbox", { name: "Width" });
  await userEvent.click(width);
  await userEvent.keyboard("1.05");
  await expect.element(width).toHaveValue("1.05");
  // Four keys give two values: "1." and "1.0" still mean 1, so they bring nothing new. The text is
  // checked as well, since rewriting "1.0" to "1" while people type would make it impossible to
  // enter 1.05.
  expect(tool.taken).toEqual([1, 1.05]);
  const { right } = width.element().getBoundingClientRect();
  // Both settings have a lock with this name, hence the first. Its right edge lies before that of
  // the text field, so it is inside the editor and not behind it.
  expect(screen.getByRole("button", { name: "Fixed" }).first().element().getBoundingClientRect().right).toBeLessThan(
    right,
  );
});

test("what people have begun to type for a tool isn't there for the next one", async () => {
  const screen = await render(<ToolSettingsWidgetContent />, { wrapper: ThemeProvider });
  await VarnixApp.toolAdmin.startPrimitiveTool(new RouteTool());
  const width = screen.getByRole("textbox", { name: "Width" });
  // There is no Enter here, so the 9 is typed but not committed. The new tool must show its own 3,
  // which rests on the panel's content being keyed by the settings provider.
  await userEvent.fill(width, "9");
  await VarnixApp.toolAdmin.startPrimitiveTool(new RoadTool());
  await expect.element(width).toHaveValue("3");
});
