import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { type DialogItem, DialogProperty } from "#frontend/property/DialogItem.ts";
import { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ChoiceNamesContext } from "#ui/property/edit/ChoiceNamesContext.ts";
import { DialogGridContainer } from "./DialogGridContainer.tsx";

const choices = ["Replace", "Add", "Remove"].map((label, value) => ({ label, value }));

class SelectionData extends UiLayoutDataProvider {
  override supplyDialogItems(): readonly DialogItem[] {
    const editor = { name: "enum-buttongroup" };
    const mode = { name: "mode", displayLabel: "Selection", typename: "enum", enum: { choices }, editor };
    return [new DialogProperty<number>(mode, 0).toDialogItem({ rowPriority: 0, columnIndex: 0 })];
  }
}

test("a form is as wide as what is in it, and puts editors below their labels where it can't be", async () => {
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
  const place = () => ({
    label: label.element().getBoundingClientRect(),
    button: button.element().getBoundingClientRect(),
    form: screen.container.firstElementChild?.getBoundingClientRect() as DOMRect,
  });
  expect(place().button.right).toBeLessThanOrEqual(place().form.right);
  expect(place().button.top).toBeLessThan(place().label.bottom);

  await screen.rerender(form(240));
  expect(place().button.right).toBeLessThanOrEqual(place().form.right);
  expect(place().button.top).toBeGreaterThanOrEqual(place().label.bottom);
});
