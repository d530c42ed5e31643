/*
 * Mounts the form with small providers in a browser, once to measure its layout at two widths and
 * once to follow its values. In both tests one provider serves more than one render. That matters
 * most in the second, where the form is unmounted and the provider alone carries the values over
 * to the next one.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { type DialogItem, DialogProperty } from "#frontend/property/DialogItem.ts";
import { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ChoiceNamesContext } from "#ui/property/edit/ChoiceNamesContext.ts";
import { DialogGridContainer } from "./DialogGridContainer.tsx";

/**
 * The index becomes the value: Replace is 0, Add 1 and Remove 2.
 */
const choices = ["Replace", "Add", "Remove"].map((label, value) => ({ label, value }));

class SelectionData extends UiLayoutDataProvider {
  override supplyDialogItems(): readonly DialogItem[] {
    const editor = { name: "enum-buttongroup" };
    const mode = { name: "mode", displayLabel: "Selection", typename: "enum", enum: { choices }, editor };
    return [new DialogProperty<number>(mode, 0).toDialogItem({ rowPriority: 0, columnIndex: 0 })];
  }
}

test("a form is as wide as what is in it, and puts editors below their labels where it can't be", async () => {
  // An absolutely positioned box shrinks to its content, up to `maxWidth`. An ordinary block would
  // fill its parent, and the form's own width would not show.
  const form = (maxWidth: number) => (
    <ChoiceNamesContext value={true}>
      <div style={{ maxWidth, position: "absolute" }}>
        <DialogGridContainer uiDataProvider={data} />
      </div>
    </ChoiceNamesContext>
  );
  const data = new SelectionData();
  const screen = await render(form(600), { wrapper: ThemeProvider });
  const label = screen.getByText("Selection");
  const button = screen.getByText("Remove");
  await expect.element(button).toBeVisible();
  // Measures anew at each call, since a rectangle taken before the rerender would keep the old
  // place.
  const place = () => ({
    label: label.element().getBoundingClientRect(),
    button: button.element().getBoundingClientRect(),
    form: screen.container.firstElementChild?.getBoundingClientRect() as DOMRect,
  });
  expect(place().button.right).toBeLessThanOrEqual(place().form.right);
  // The button starts above the label's lower edge, so the two share a line.
  expect(place().button.top).toBeLessThan(place().label.bottom);

  await screen.rerender(form(240));
  expect(place().button.right).toBeLessThanOrEqual(place().form.right);
  expect(place().button.top).toBeGreaterThanOrEqual(place().label.bottom);
});

test("a form that opens again has what its settings were changed to; passing through a field changes nothing", async () => {
  class WallData extends UiLayoutDataProvider {
    /**
     * Stands in for the owner of the settings and counts the changes that reach it.
     */
    override applyUiPropertyChange = vi.fn();
    override supplyDialogItems(): readonly DialogItem[] {
      // The index serves as the row: name is in row 0 and material in row 1.
      return ["name", "material"].map((name, rowPriority) =>
        new DialogProperty({ name, displayLabel: name, typename: "string" }, "").toDialogItem({
          rowPriority,
          columnIndex: 0,
        }),
      );
    }
  }
  const data = new WallData();
  const form = <DialogGridContainer uiDataProvider={data} />;
  const first = await render(form, { wrapper: ThemeProvider });
  await first.getByRole("textbox", { name: "name" }).fill("North");
  // The first Tab leaves the name field and commits "North". The second goes through material,
  // which was not edited, so there is one call and not two.
  await userEvent.keyboard("{Tab}{Tab}");
  await vi.waitFor(() => expect(data.applyUiPropertyChange).toHaveBeenCalledOnce());
  await first.unmount();
  // No form is mounted now, so no editor hears this event. The next form can get "Brick" and the
  // disabled state from the provider alone.
  data.fireSyncPropertiesEvent([{ propertyName: "material", value: { value: "Brick" }, isDisabled: true }]);
  const second = await render(form, { wrapper: ThemeProvider });
  await expect.element(second.getByRole("textbox", { name: "name" })).toHaveValue("North");
  const material = second.getByRole("textbox", { name: "material" });
  await expect.element(material).toHaveValue("Brick");
  await expect.element(material).toBeDisabled();
  // Neither the sync nor the second mount may count as an edit.
  expect(data.applyUiPropertyChange).toHaveBeenCalledOnce();
});
