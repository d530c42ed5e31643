/*
 * Runs the three property editors in a real browser and checks what people see and what reaches
 * `onCommit`. The tests type or click as people would, and leave a field with the Tab key where
 * the editor commits on blur. The navigation test mocks the presentation backend, while the
 * quantity test sets up real formatting services and clears them when it is over.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { NavigationPropertyInfo } from "#features/presentation/content/classInfos.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { FormatsProviderManager } from "#frontend/quantity/FormatsProviderManager.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { QuantityTypeFormatsProvider } from "#frontend/quantity/QuantityTypeFormatsProvider.ts";
import { NavigationPropertyEditorContext, NavigationPropertyTargetEditor } from "./NavigationPropertyTargetEditor.tsx";
import { NumericPropertyEditor } from "./NumericPropertyEditor.tsx";
import { QuantityPropertyEditor } from "./QuantityPropertyEditor.tsx";

/**
 * The limits of 0 and 10 matter to the first test; `undefined` gives a record without a number, as
 * the merged one needs.
 */
function createRecord(value: number | undefined) {
  const constraints = { minimumValue: 0, maximumValue: 10 };
  return new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value },
    { name: "count", displayLabel: "Count", typename: "int", constraints },
  );
}

test("a number is committed within its limits when people leave it, and no text that is none", async () => {
  const onCommit = vi.fn();
  const screen = await render(<NumericPropertyEditor propertyRecord={createRecord(3)} onCommit={onCommit} />);
  const type = async (text: string) => {
    await screen.getByRole("textbox").fill(text);
    // Moves the focus away, which is what makes the editor commit.
    await userEvent.tab();
  };
  await type("12");
  await expect.element(screen.getByRole("textbox")).toHaveValue("10");
  await type("many");
  await type("");
  // Three texts lead to two commits: 12 is cut to 10, "many" is no number and is skipped, and the
  // empty text commits a value without a number.
  expect(onCommit.mock.calls.map(([{ newValue }]) => newValue.value)).toEqual([10, undefined]);
});

test("numbers that differ are shown as such until people type another", async () => {
  const record = createRecord(undefined);
  record.isMerged = true;
  const screen = await render(<NumericPropertyEditor propertyRecord={record} />);
  await expect.element(screen.getByRole("textbox")).toHaveValue("--");
  await screen.getByRole("textbox").click();
  // Focus takes the "--" away and leaves an empty field to type in.
  await expect.element(screen.getByRole("textbox")).toHaveValue("");
});

test("people search for another target of a navigation property", async () => {
  // The index gives the ids: "Walls" is 0x1 and "Windows" is 0x2.
  const categories = ["Walls", "Windows"].map((label, i) => ({
    label: { displayValue: label },
    primaryKeys: [{ className: "FundoCore:SpatialCategory", id: `0x${i + 1}` }],
  }));
  // Plays the search of the backend: without a filter expression both categories come back,
  // otherwise those whose label occurs in it.
  const getContentIterator = vi.fn(async ({ descriptor: { fieldsFilterExpression = "" } }) => ({
    items: categories.filter(
      ({ label }) => !fieldsFilterExpression || fieldsFilterExpression.includes(label.displayValue),
    ),
  }));
  vi.spyOn(Presentation, "presentation", "get").mockReturnValue({ getContentIterator } as never);
  const context = {
    varnix: {} as VarnixConnection,
    getNavigationPropertyInfo: async () =>
      ({ targetClassInfo: { name: "FundoCore:Category" }, isTargetPolymorphic: true }) as NavigationPropertyInfo,
  };
  // The key 0x9 is in neither category, so "Roofs" can only be shown because the editor adds the
  // chosen target to the options itself.
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value: { className: "A:B", id: "0x9" }, displayValue: "Roofs" },
    { name: "category", displayLabel: "Category", typename: "navigation" },
  );
  const onCommit = vi.fn();
  const screen = await render(
    <NavigationPropertyEditorContext value={context}>
      <NavigationPropertyTargetEditor propertyRecord={record} onCommit={onCommit} />
    </NavigationPropertyEditorContext>,
  );
  const field = screen.getByRole("combobox");
  await expect.element(field).toHaveValue("Roofs");
  await field.fill("Windows");
  // The search is debounced and asynchronous, so the list needs time to shrink. One option is
  // left, as the chosen "Roofs" isn't added while there is a filter.
  await expect.poll(() => screen.getByRole("option").elements().length).toBe(1);
  await screen.getByRole("option", { name: "Windows" }).click();
  await expect.element(field).toHaveValue("Windows");
  // One commit is expected, on the click and without leaving the field. Just the listed parts are
  // compared.
  expect(onCommit.mock.calls).toMatchObject([[{ newValue: { value: { id: "0x2" }, displayValue: "Windows" } }]]);
});

test("a quantity is typed in any unit, and says how exactly", async () => {
  const quantityFormatter = new QuantityFormatter("metric");
  const formatsProvider = new FormatsProviderManager(new QuantityTypeFormatsProvider(quantityFormatter));
  AppServices.set({ quantityFormatter, formatsProvider });
  // The services are shared by the whole application, so they are cleared even if an expectation
  // fails.
  onTestFinished(() => AppServices.clear());
  // The formatter has to be ready before the editor is rendered with it.
  await quantityFormatter.onInitialized();
  const kindOfQuantityName = `QuantityTypeEnumValue-${QuantityType.Length}`;
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value: 1 },
    { name: "length", displayLabel: "Length", typename: "double", kindOfQuantityName },
  );
  const onCommit = vi.fn();
  const screen = await render(<QuantityPropertyEditor propertyRecord={record} onCommit={onCommit} />);
  // The stored 1 is in metres, and the field shows it with the default format as long as it has no
  // focus.
  await expect.element(screen.getByRole("textbox")).toHaveValue("1.0 m");
  await screen.getByRole("textbox").fill("250.5 cm");
  await userEvent.tab();
  // Takes the first argument of the first call.
  const [[{ newValue }]] = onCommit.mock.calls;
  // The typed 250.5 cm is stored as 2.505 m. Its last digit stands for 0.1 cm, or 0.001 m, and
  // half of that is the rounding error of 0.0005. `closeTo` allows for floating-point noise.
  expect([newValue.value, newValue.roundingError]).toEqual([expect.closeTo(2.505), expect.closeTo(0.0005)]);
});
