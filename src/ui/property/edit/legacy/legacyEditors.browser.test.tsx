/*
 * Tests the time field and two record editors in a real browser, with keys and clicks as people
 * would use them. The time field runs in a small host that keeps its state. The other two are
 * registered under names of their own and shown in an EditorContainer, where spies record what is
 * committed and cancelled.
 */
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { PropertyEditorParamTypes } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { CustomNumberPropertyEditor } from "./CustomNumberPropertyEditor.tsx";
import { DateTimePropertyEditor } from "./DateTimePropertyEditor.tsx";
import { EditorContainer } from "./EditorContainer.tsx";
import { registerDefaultPropertyEditor } from "./PropertyEditorManager.ts";
import { TimeField, type TimeSpec } from "./TimeField.tsx";

/**
 * Feeds each change back into the field, which keeps no time of its own. It starts at 12:59:00,
 * one step before the minutes wrap and in the first hour of the afternoon.
 */
function TimeHost({ onTimeChange }: { readonly onTimeChange: (time: TimeSpec) => void }) {
  const [time, setTime] = useState<TimeSpec>({ hours: 12, minutes: 59, seconds: 0 });
  const change = (next: TimeSpec) => {
    setTime(next);
    onTimeChange(next);
  };
  return <TimeField use12Hours time={time} onTimeChange={change} />;
}

test("changes times by keys", async () => {
  const onTimeChange = vi.fn<(time: TimeSpec) => void>();
  await render(<TimeHost onTimeChange={onTimeChange} />);
  // Clicks the field first, as the keys go to whatever has the focus.
  const press = async (name: string, keys: string) => {
    await page.getByRole("textbox", { name }).click();
    await userEvent.keyboard(keys);
  };
  // 59 wraps to 0, and the hour stays 12.
  await press("Minutes", "{ArrowUp}");
  await expect.element(page.getByRole("textbox", { name: "Minutes" })).toHaveValue("00");
  // 75 is above 59, so the seconds stay 0.
  await press("Seconds", "{Control>}a{/Control}75{Enter}");
  // Takes 12 hours off 12, which gives hour 0. The field still shows that as 12.
  await press("AM or PM", "a");
  expect(onTimeChange).toHaveBeenLastCalledWith({ hours: 0, minutes: 0, seconds: 0 });
  await expect.element(page.getByRole("textbox", { name: "Hours" })).toHaveValue("12");
  // 7 is taken as a morning hour, and the arrow then moves it to 7 + 12 = 19.
  await press("Hours", "{Control>}a{/Control}7{Enter}");
  await press("AM or PM", "{ArrowUp}");
  expect(onTimeChange).toHaveBeenLastCalledWith({ hours: 19, minutes: 0, seconds: 0 });
});

test("reads numbers by the functions of their property", async () => {
  // The name keeps this apart from the editor that other number properties get, since
  // registrations outlast the test.
  registerDefaultPropertyEditor("number", CustomNumberPropertyEditor, "test-stations");
  const params = {
    type: PropertyEditorParamTypes.CustomFormattedNumber,
    formatFunction: (value: number) => `km ${value}`,
    // Accepts bare digits only, so "far" gives the message that is expected below.
    parseFunction: (text: string) =>
      /^\d+$/.test(text) ? { value: Number(text) } : { parseError: `No station: ${text}` },
  } as const;
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value: 7 },
    { name: "s", displayLabel: "Station", typename: "number", editor: { name: "test-stations", params: [params] } },
  );
  const onCommit = vi.fn();
  const onCancel = vi.fn();
  await render(<EditorContainer setFocus propertyRecord={record} onCommit={onCommit} onCancel={onCancel} />);
  const field = page.getByRole("textbox", { name: "Station" });
  await expect.element(field).toHaveValue("km 7");
  await userEvent.keyboard("{Control>}a{/Control}far{Enter}");
  await expect.element(page.getByText("No station: far")).toBeVisible();
  // The first Escape only takes back the refused text, and the edit goes on.
  await userEvent.keyboard("{Escape}");
  await expect.element(field).toHaveValue("km 7");
  expect(onCancel).not.toHaveBeenCalled();
  await userEvent.keyboard("{Control>}a{/Control}12{Enter}");
  // Matching the whole list of calls also proves that the refused text was never committed.
  expect(onCommit.mock.calls).toMatchObject([[{ newValue: { value: 12 } }]]);
  // With no unfinished text left, Escape now cancels.
  await userEvent.keyboard("{Escape}");
  expect(onCancel).toHaveBeenCalledOnce();
});

test("keeps a date only when people say so", async () => {
  registerDefaultPropertyEditor("datetime", DateTimePropertyEditor, "test-dates");
  // Months count from 0, so 4 is May, and the button below shows 05/06/2026.
  const date = new Date(2026, 4, 6, 7, 8, 9);
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value: date },
    { name: "d", displayLabel: "Inspected", typename: "datetime", editor: { name: "test-dates" } },
  );
  const onCommit = vi.fn();
  const onCancel = vi.fn();
  await render(<EditorContainer setFocus propertyRecord={record} onCommit={onCommit} onCancel={onCancel} />);
  const button = page.getByRole("button", { name: /^Inspected: .*05\/06\/2026/ });
  // Cancel comes first to show that its change is dropped: the minutes go from 8 to 9 in both
  // rounds, and a kept change would have made the second result 10.
  for (const end of ["Cancel", "OK"]) {
    // It opens by itself when the edit begins.
    if (end === "OK") await button.click();
    await page.getByRole("textbox", { name: "Minutes" }).click();
    await userEvent.keyboard("{ArrowUp}");
    await page.getByRole("button", { name: end }).click();
  }
  // OK adds no second cancel, and Cancel has committed nothing.
  expect(onCancel).toHaveBeenCalledOnce();
  expect(onCommit.mock.calls).toMatchObject([[{ newValue: { value: new Date(2026, 4, 6, 7, 9, 9) } }]]);
});
