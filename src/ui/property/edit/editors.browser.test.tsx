/*
 * Drives the editors in a real browser, mainly through `PropertyRecordEditor`, with the first
 * group run for both editor systems. `edit` draws a focused editor and returns the list into which
 * its commits and cancels are pushed, so a test types or clicks and then waits for that list to
 * fill. Other tests draw small owners of their own where the owner's state matters, or call
 * helpers such as `shouldCommit` and `getTickLabels` directly.
 */
import { type ReactNode, useState } from "react";
import { createPortal } from "react-dom";
import { afterEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { type PropertyDescription, PropertyEditorParamTypes } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { type PropertyValue, PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";
import type { EditorSpec } from "./EditorSpec.ts";
import { EditorsRegistryProvider } from "./EditorsRegistry.tsx";
import { getTextValue, type NumericEditorValue } from "./EditorValue.ts";
import { FormattedNumericInput } from "./editors/formattedNumbers.tsx";
import { getTickLabels } from "./editors/SliderEditor.tsx";
import { FallbackEditor } from "./editors/TextEditors.tsx";
import { InteropPropertyEditor } from "./legacy/InteropPropertyEditor.tsx";
import { registerDefaultPropertyEditor } from "./legacy/PropertyEditorManager.ts";
import { arePrimitiveValuesEqual, shouldCommit } from "./legacy/shouldCommit.ts";
import { type EditorSystem, PropertyRecordEditor } from "./PropertyRecordEditor.tsx";

const valueFormat = PropertyValueFormat.Primitive;
const systems: readonly EditorSystem[] = ["new", "legacy"];

function createRecord(typename: string, value?: RawValue, more?: Partial<PropertyDescription>): PropertyRecord {
  return new PropertyRecord({ valueFormat, value }, { name: "p", displayLabel: "Property", typename, ...more });
}

/** Draws an editor beside a button, and returns what it reports. */
async function edit(record: PropertyRecord, editorSystem: EditorSystem, Around = ({ children }: Children) => children) {
  // This array is returned before anything is in it and filled later by the handlers, so tests
  // look at it again until the report has come.
  const reports: (PropertyValue | "cancelled")[] = [];
  function Host() {
    const [isOpen, setOpen] = useState(true);
    // Closing on a report takes the editor away. If it still reported something after that, the
    // list would have a second entry.
    const end = (report: PropertyValue | "cancelled") => {
      reports.push(report);
      setOpen(false);
    };
    return (
      <Around>
        {isOpen && (
          <PropertyRecordEditor
            setFocus
            propertyRecord={record}
            editorSystem={editorSystem}
            onCommit={({ newValue }) => end(newValue)}
            onCancel={() => end("cancelled")}
          />
        )}
        <button type="button">Elsewhere</button>
      </Around>
    );
  }
  await render(<Host />);
  return reports;
}
interface Children {
  readonly children: ReactNode;
}

const day = createRecord("shortdate", new Date("2026-12-18"));

/** A day that is edited once it is clicked. */
function ClickableDay({ editorSystem }: { readonly editorSystem: EditorSystem }) {
  const [isEdited, setEdited] = useState(false);
  const end = () => setEdited(false);
  if (isEdited)
    return (
      <PropertyRecordEditor setFocus propertyRecord={day} editorSystem={editorSystem} onCommit={end} onCancel={end} />
    );
  return (
    <button type="button" onClick={() => setEdited(true)}>
      18 December
    </button>
  );
}

describe.each(systems)("editors, %s", (system) => {
  // The old text isn't cleared first, so the typed keys must replace it: 12 typed over 1 gives 12.
  // A comma may group digits or mark decimals, "1,234.5" being 1234.5 and "1,5" being 1.5, and 500
  // is brought down to the limit of 100.
  test.each<[typed: string, record: PropertyRecord, kept: RawValue | undefined]>([
    ["0", createRecord("double"), 0],
    ["1,234.5", createRecord("double", 1), 1234.5],
    ["1,5", createRecord("double", 1), 1.5],
    ["500", createRecord("double", 1, { constraints: { maximumValue: 100 } }), 100],
    ["12", createRecord("int", 1), 12],
    ["North", createRecord("string", "South"), "North"],
    ["1, 2", createRecord("point2d", { x: 0, y: 0 }), { x: 1, y: 2 }],
  ])("keeps %s on Enter", async (typed, record, kept) => {
    const reports = await edit(record, system);
    await userEvent.keyboard(`${typed}{Enter}`);
    await vi.waitFor(() => expect(reports).toMatchObject([{ value: kept }]));
  });

  test.each([
    ["abc", createRecord("double", 1)],
    ["1,2,3", createRecord("double", 1)],
    ["1.5", createRecord("int", 1)],
    ["ab", createRecord("string", "abcd", { constraints: { minimumLength: 3 } })],
  ])("says what is wrong with %s, and keeps the text", async (typed, record) => {
    const reports = await edit(record, system);
    await userEvent.keyboard(`${typed}{Enter}`);
    await expect.element(page.getByRole("alert")).toBeVisible();
    await expect.element(page.getByRole("textbox")).toHaveValue(typed);
    await userEvent.keyboard("{Escape}");
    // The list holds the cancel alone, so the refused Enter has reported nothing.
    expect(reports).toEqual(["cancelled"]);
  });

  test("keeps what was typed when people go elsewhere, and nothing after Escape", async () => {
    const first = await edit(createRecord("string", "South"), system);
    await userEvent.keyboard("North");
    await page.getByRole("button").click();
    await vi.waitFor(() => expect(first).toMatchObject([{ value: "North" }]));
    const second = await edit(createRecord("string", "South"), system);
    await userEvent.keyboard("North{Escape}");
    // A commit that followed the cancel late would need a moment to show up, so the list isn't
    // checked at once.
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(second).toEqual(["cancelled"]);
  });

  test("a choice counts at once", async () => {
    // The index becomes the value, so Small is 0 and Large is 1. The choices come as a promise, so
    // the options may appear only after the first draw.
    const choices = ["Small", "Large"].map((label, value) => ({ label, value }));
    const reports = await edit(createRecord("enum", 0, { enum: { choices: Promise.resolve(choices) } }), system);
    await userEvent.click(page.getByRole("option", { name: "Large" }));
    await vi.waitFor(() => expect(reports).toMatchObject([{ value: 1 }]));
  });

  test("a picked weight counts at once", async () => {
    const reports = await edit(createRecord("number", 0, { editor: { name: "weight-picker" } }), system);
    await expect.element(page.getByRole("option", { name: "0", selected: true })).toBeVisible();
    await page.getByRole("option", { name: "3" }).click();
    await vi.waitFor(() => expect(reports).toMatchObject([{ value: 3 }]));
  });

  test.each(["shortdate", "datetime"])("a chosen day counts at once, %s", async (type) => {
    const reports = await edit(createRecord(type, new Date("2026-12-18")), system);
    await userEvent.click(page.getByText("24"));
    // A date-only string is read as midnight in UTC, so the expected day is the same moment in any
    // time zone. A `datetime` whose old value is such a midnight gets no time either.
    await vi.waitFor(() => expect(reports).toMatchObject([{ value: new Date("2026-12-24") }]));
  });

  test("a double click that begins the edit leaves the calendar open", async () => {
    await render(<ClickableDay editorSystem={system} />);
    // The first click puts the editor in place of the button, so the second one arrives when the
    // editor is already there. It must not close the calendar that has just opened.
    await page.getByRole("button").dblClick();
    await expect.element(page.getByText("24")).toBeVisible();
  });

  test("begins in the window of its panel", async () => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    const { body } = frame.contentDocument as Document;
    // The portal puts the editor into a document other than the one the test runs in, so the
    // search for the open calendar button is made in the body of the frame.
    await edit(createRecord("shortdate", new Date("2026-12-18")), system, ({ children }) =>
      createPortal(children, body),
    );
    await vi.waitFor(() => expect(body.querySelector('[aria-expanded="true"]')).not.toBeNull());
    frame.remove();
  });

  test.each(["shortdate", "datetime"])("a first day has no time, %s", async (type) => {
    const reports = await edit(createRecord(type), system);
    await userEvent.click(page.getByRole("option", { name: / 24,/ }));
    // A `datetime` stays open after the day is chosen. The pattern allows no colon after that of
    // the label, which a time such as 10:30 would bring.
    if (type === "datetime") {
      // People may still give it a time.
      await expect.element(page.getByRole("button", { name: /^Property: [^:]+$/ })).toBeVisible();
      // Closing the calendar with Escape still keeps the chosen day, as the report below shows.
      await userEvent.keyboard("{Escape}");
    }
    const now = new Date();
    // The calendar shows the current month of the local clock, while the day is kept as midnight
    // in UTC, so the local year and month go into `Date.UTC`.
    const value = new Date(Date.UTC(now.getFullYear(), now.getMonth(), 24));
    await vi.waitFor(() => expect(reports).toMatchObject([{ value }]));
  });
});

const writeMetres = (value: number) => `${value} m`;

/** Its owner takes each key at once. */
function LengthInput() {
  const [value, setValue] = useState<NumericEditorValue>({ rawValue: 0, displayValue: "" });
  // `parseFloat` reads "49." as 49, so writing the number back as "49 m" in the middle of typing
  // would lose the point.
  const format = { parseValue: Number.parseFloat, formatValue: writeMetres };
  return <FormattedNumericInput {...format} value={value} onChange={setValue} />;
}

test("a field with a parser of its own isn't 0 when it is emptied", async () => {
  await VarnixApp.startup({ noRender: true });
  const params = {
    type: PropertyEditorParamTypes.CustomFormattedNumber,
    formatFunction: String,
    // `Number("")` is 0, so an empty text is passed on as it is, and the field has to take it for
    // no value.
    parseFunction: (text: string) => ({ value: text && Number(text) }),
  } as const;
  const reports = await edit(createRecord("number", 7, { editor: { name: "number-custom", params: [params] } }), "new");
  await userEvent.keyboard("{Control>}a{/Control}{Backspace}{Enter}");
  await vi.waitFor(() => expect(reports).toEqual([{ valueFormat }]));
  await VarnixApp.shutdown();
});

test("what is typed fast stays as it is", async () => {
  await render(<LengthInput />);
  const field = page.getByRole("textbox");
  await field.click();
  // In one turn, as when the page is busy.
  for (const key of "49.5") document.execCommand("insertText", false, key);
  // A text written back by a later draw should have replaced the typed one by the next frame, so
  // the check waits for it.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  await expect.element(field).toHaveValue("49.5");
});

function Steps() {
  const [steps, setSteps] = useState(2);
  return (
    <>
      <PropertyRecordEditor
        editorSystem="new"
        propertyRecord={createRecord("number", steps, {
          editor: { name: "numeric-input", params: [{ type: "Range", minimum: 1, maximum: 5 }] },
        })}
        onCommit={({ newValue }) => "value" in newValue && setSteps(Number(newValue.value))}
      />
      <button type="button" onClick={() => setSteps(3)}>
        Three
      </button>
    </>
  );
}

test("a field with arrows shows what its owner sets, and on leaving it the number within the limits", async () => {
  await render(<Steps />);
  const field = page.getByRole("spinbutton");
  await page.getByRole("button").click();
  await expect.element(field).toHaveValue(3);
  // 9 is above the maximum of 5, so 5 has to stand in the field after Tab.
  await field.fill("9");
  await userEvent.keyboard("{Tab}");
  await expect.element(field).toHaveValue(5);
});

test("what ends unchanged gives the record's own value", async () => {
  // The shown text has fewer digits than the number, so reading it back would turn 0.12345 into
  // 0.12. Enter without a change must report the record's value with both its number and its text.
  const record = new PropertyRecord(
    { valueFormat, value: 0.12345, displayValue: "0.12 m" },
    createRecord("double").property,
  );
  const reports = await edit(record, "new");
  await userEvent.keyboard("{Enter}");
  expect(reports).toEqual([record.value]);
});

test("the innermost editor that fits is taken", async () => {
  const createSpec = (type: string, Editor: EditorSpec["Editor"]): EditorSpec => ({
    applies: (metadata) => metadata.type === type,
    Editor,
  });
  const outer = createSpec("number", FallbackEditor);
  const [inner, other] = [createSpec("number", InnerEditor), createSpec("bool", FallbackEditor)];
  // `other` stands first but takes only booleans, so `inner` is the first that fits a number,
  // ahead of `outer`, which comes in through `editors`.
  await edit(createRecord("double", 1), "new", ({ children }) => (
    <EditorsRegistryProvider editors={[outer]}>
      <EditorsRegistryProvider editors={(editors) => [other, inner, ...editors]}>{children}</EditorsRegistryProvider>
    </EditorsRegistryProvider>
  ));
  expect(page.getByRole("status").element().textContent).toBe("1");
});
/**
 * The test above can name this constant before its declaration, because its body runs only after
 * the whole module has been evaluated.
 */
const InnerEditor: EditorSpec["Editor"] = ({ value }) => <output>{getTextValue(value)}</output>;

describe("editors of records", () => {
  class CheckedEditor extends InteropPropertyEditor {
    override validateValue = async () => ({ encounteredError: true, errorMessage: "Taken" });
  }
  // The registration outlasts a test, so the plain editor is put back. The last argument matters
  // here, because a second registration for the same type throws without it, as the test below
  // expects.
  afterEach(() => registerDefaultPropertyEditor("checked", InteropPropertyEditor, undefined, true));

  test("one that refuses a value stays open", async () => {
    registerDefaultPropertyEditor("checked", CheckedEditor);
    const reports = await edit(createRecord("checked", "a"), "legacy");
    await userEvent.keyboard("b{Enter}");
    await expect.element(page.getByRole("alert")).toHaveTextContent("Taken");
    expect(reports).toEqual([]);
    expect(() => registerDefaultPropertyEditor("checked", InteropPropertyEditor)).toThrow("already has an editor");
  });

  // Going from no value to 0 is a change, and so is going from an empty text to no value. Dates
  // are compared by their time, and a point with a `z` differs from one without.
  test.each<[old: RawValue | undefined, next: RawValue | undefined, commits: boolean]>([
    [undefined, 0, true],
    [undefined, undefined, false],
    ["", undefined, true],
    [0, 0, false],
    [false, true, true],
    [new Date(5), new Date(5), false],
    [{ x: 1, y: 2 }, { x: 1, y: 2, z: 0 }, true],
  ])("%j to %j", (value, next, commits) => {
    expect(shouldCommit({ valueFormat, value }, { valueFormat, value: next })).toBe(commits);
  });

  test("instances are equal by class and id", () => {
    const key = { className: "A:B", id: "0x1" };
    expect(arePrimitiveValuesEqual(key, { ...key })).toBe(true);
    expect(arePrimitiveValuesEqual(key, { ...key, id: "0x2" })).toBe(false);
  });
});

test("ticks stand at even distances, or where the slider says", () => {
  const slider = { type: "Slider", minimum: 0, maximum: 10, showTicks: true, showTickLabels: true } as const;
  // The count is that of the gaps: 2 of them between 0 and 10 give the three labels 0, 5 and 10.
  expect(getTickLabels({ ...slider, getTickCount: () => 2 })).toEqual(["0", "5", "10"]);
  expect(getTickLabels({ ...slider, getTickValues: () => [1, 7] })).toEqual(["1", "7"]);
  // Without ticks there are no labels, although `showTickLabels` is true.
  expect(getTickLabels({ ...slider, showTicks: false })).toBeUndefined();
});
