/*
 * Opens the filter dialog in a browser and works it by keyboard and mouse, while distinct values
 * come from a mocked presentation call. The setup fills `source` once, and it must run before the
 * tests because they read that variable when their dialog asks for properties. Each test goes
 * through `show`, which renders a dialog with its own callback spies, so calls in one test don't
 * count in the other. One test follows a rule from incomplete to applied to reset, the other a
 * source that fails to load.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import wallContent from "#common/presentation/testing/wallContent.json" with { type: "json" };
import { expectDefined } from "#core/expectDefined.ts";
import { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import type { PresentationInstanceFilterPropertiesSource } from "./FilterDialogContent.tsx";
import { PresentationInstanceFilterDialog } from "./PresentationInstanceFilterDialog.tsx";

const varnix = BlankConnection.create({ name: "Blank" });
let source: PresentationInstanceFilterPropertiesSource;

beforeAll(async () => {
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize();
  const descriptor = Descriptor.fromJSON(wallContent.descriptor as never);
  source = { descriptor: expectDefined(descriptor) };
  // The raw value is worked out from the index: 60 + 0 * 30 = 60 for the first text, 60 + 1 * 30 =
  // 90 for the second.
  const values = ["60 minutes", "90 minutes"].map((displayValue, index) => ({
    displayValue,
    groupedRawValues: [60 + index * 30],
  }));
  // A generator can be read just once, so the mock makes a new one for each call.
  vi.spyOn(Presentation.presentation, "getDistinctValuesIterator").mockImplementation(async () => ({
    total: values.length,
    items: (async function* () {
      yield* values;
    })(),
  }));
});
afterAll(() => {
  Presentation.terminate();
  AppServices.clear();
});

const show = async (propertiesSource: typeof source | (() => Promise<typeof source>)) => {
  const onApply = vi.fn();
  const onClose = vi.fn();
  const screen = await render(
    <PresentationInstanceFilterDialog
      isOpen
      title="Walls"
      varnix={varnix}
      propertiesSource={propertiesSource}
      onApply={onApply}
      onClose={onClose}
    />,
  );
  return { screen, onApply, onClose };
};

test("people choose values, and are told what a rule lacks", async () => {
  const { screen, onApply, onClose } = await show(async () => source);
  // The keys typed next go to whatever has the focus, so the test must wait for it here.
  await expect.element(screen.getByRole("combobox", { name: "Property" })).toHaveFocus();
  await userEvent.keyboard("Fire{Enter}");
  const apply = screen.getByRole("button", { name: /apply/ });
  await apply.click();
  await expect.element(screen.getByRole("alert")).toHaveTextContent("A value is missing");
  expect(onApply).not.toHaveBeenCalled();

  await screen.getByRole("combobox", { name: "Fire rating" }).click();
  await screen.getByRole("option", { name: "90 minutes" }).click();
  // Pressed twice, and still `onClose` must not be called: the dialog itself sets `closeOnEsc` to
  // false.
  await userEvent.keyboard("{Escape}{Escape}");
  expect(onClose, "Escape closes the list alone").not.toHaveBeenCalled();
  await apply.click();
  // Chosen values travel as two JSON texts, a list of labels and an object from label to raw
  // values. That is the form `serializeUniqueValues` writes, even for one choice.
  expect(onApply).toHaveBeenCalledWith({
    filter: expect.objectContaining({
      operator: "is-equal",
      value: expect.objectContaining({ displayValue: '["90 minutes"]', value: '{"90 minutes":[90]}' }),
    }),
    usedClasses: [],
  });
  // Without a rule there is no filter, which `onApply` is told by `undefined`. The spy still holds
  // the earlier call, hence the check of the last one.
  await screen.getByRole("button", { name: /reset/ }).click();
  await apply.click();
  expect(onApply).toHaveBeenLastCalledWith(undefined);
});

test("a dialog that can't find out what to offer says so, and can be closed", async () => {
  const { screen, onClose } = await show(() => Promise.reject(new Error("No answer")));
  await expect.element(screen.getByRole("alert")).toBeVisible();
  await expect.element(screen.getByRole("heading", { name: "Walls" })).toBeVisible();
  await screen.getByRole("button", { name: "Close" }).click();
  expect(onClose).toHaveBeenCalled();
});
