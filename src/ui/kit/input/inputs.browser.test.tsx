/*
 * Drives the input components in a real browser with keys, clicks and drags, then checks what
 * their callbacks were told and what roles, names and attributes the page shows. Small components
 * with state play the owner where a value must come back as a prop, and `rerender` plays an owner
 * that changes its mind. A few pure helpers are called directly. Since focus and drawing may
 * follow later, many checks are repeated until they hold or time runs out.
 */
import { useState } from "react";
import { describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { AutoSuggest, type AutoSuggestData } from "./AutoSuggest.tsx";
import { Button } from "./Button.tsx";
import { ButtonGroup } from "./ButtonGroup.tsx";
import { ColorPicker } from "./ColorPicker.tsx";
import { ColorValue } from "./ColorValue.ts";
import { ComboBox } from "./ComboBox.tsx";
import { DatePicker } from "./DatePicker.tsx";
import { DebounceSearchBox } from "./DebounceSearchBox.tsx";
import { cutToPrecision, defaultCombinedRenderer, isInDateRange, setMeridiem } from "./dates.ts";
import { FileUploadCard } from "./FileUpload.tsx";
import { TextInput } from "./Input.tsx";
import { InputGrid, Label } from "./InputGrid.tsx";
import type { SelectOption } from "./OptionList.tsx";
import { processKeyboardNavigation } from "./processKeyboardNavigation.ts";
import { DebouncedSearchBox } from "./SearchBox.tsx";
import { Select } from "./Select.tsx";
import { generateSegments, Slider } from "./Slider.tsx";
import { StatusMessage } from "./StatusMessage.tsx";
import { TimePicker } from "./TimePicker.tsx";

/**
 * The index is the value, from 0 for the cellar to 3 for the roof. The numbers expected below are
 * these.
 */
const storeys: readonly SelectOption<number>[] = ["Cellar", "Ground floor", "First floor", "Roof"].map(
  (label, value) => ({ value, label }),
);

test("a select is opened, searched by letters and chosen from without a pointer", async () => {
  const onChange = vi.fn();
  const screen = await render(
    <Select aria-label="Storey" options={storeys.with(1, { ...storeys[1], disabled: true })} onChange={onChange} />,
  );
  const select = screen.getByRole("combobox", { name: "Storey" });
  // Three presses end at value 2: one opens the list, and the others go to Cellar and First floor,
  // past the disabled option.
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}{ArrowDown}{Enter}");
  expect(onChange, "what is disabled is passed over").toHaveBeenLastCalledWith(2);
  await expect.element(select).toMatchTextContent("First floor");
  await userEvent.keyboard("{Enter}");
  // Browsers click it all the same.
  (screen.getByRole("option", { name: "Ground floor" }).element() as HTMLElement).click();
  // Still the one call from before, so the click on the disabled option chose nothing.
  expect(onChange).toHaveBeenCalledOnce();
  // Roof is the only label that begins with this letter.
  await userEvent.keyboard("r{Enter}");
  expect(onChange).toHaveBeenLastCalledWith(3);
  await userEvent.keyboard("{Enter}{Escape}");
  await expect.element(screen.getByRole("listbox")).not.toBeInTheDocument();
  // If the focus went elsewhere on closing, people using the keyboard would lose their place.
  expect(document.activeElement).toBe(select.element());
  await screen.rerender(<Select aria-label="Storey" options={storeys} disabled />);
  await userEvent.keyboard("{Enter}");
  await expect.element(select).toHaveAttribute("aria-expanded", "false");
});

test("one of several options is given up, and chosen again", async () => {
  const onChange = vi.fn();
  await render(<Select multiple aria-label="Storeys" options={storeys} defaultValue={[1, 2]} onChange={onChange} />);
  // The first Enter opens the list at the first chosen option, 1, and the second gives it up. Home
  // and ArrowDown lead back to it, and the last Enter adds it again. The list must stay open in
  // between.
  await userEvent.keyboard("{Tab}{Enter}{Enter}{Home}{ArrowDown}{Enter}");
  expect(onChange.mock.calls).toEqual([
    [1, "removed"],
    [1, "added"],
  ]);
});

test("a combo box takes only what it offers", async () => {
  const onChange = vi.fn();
  const screen = await render(
    <ComboBox options={storeys} defaultValue={0} onChange={onChange} inputProps={{ "aria-label": "Storey" }} />,
  );
  const field = screen.getByRole("combobox");
  await field.fill("floor");
  // The text may stand anywhere in a label, not just at its start.
  expect(
    screen
      .getByRole("option")
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(["Ground floor", "First floor"]);
  // The first match is already marked, so one ArrowDown reaches First floor, which is 2.
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect(onChange).toHaveBeenCalledExactlyOnceWith(2);
  await field.fill("o");
  // "o" finds three options, and the arrows mark the third. "oof" leaves only Roof, so a mark that
  // stayed at index 2 would point at nothing.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}of{Enter}");
  expect(onChange, "another text begins with its first option").toHaveBeenLastCalledWith(3);
  // No option matches, so Enter chooses nothing, and leaving the field brings back the label of
  // the last choice.
  await field.fill("Attic");
  await userEvent.keyboard("{Enter}{Tab}");
  await expect.element(field).toHaveValue("Roof");
  expect(onChange).toHaveBeenCalledTimes(2);
});

test("a list of thousands of options draws those in view, and is used like a short one", async () => {
  const onChange = vi.fn();
  // Sublabels from 0 to 99 pixels high make the rows differ, so a row's place can't be reckoned
  // from one fixed height.
  const streets = Array.from({ length: 3000 }, (_, value) => ({
    value,
    label: `Street ${value + 1}`,
    sublabel: <div style={{ height: value % 100 }} />,
  }));
  const screen = await render(<Select aria-label="Street" options={streets} defaultValue={1499} onChange={onChange} />);
  const select = screen.getByRole("combobox", { name: "Street" });
  // The select names its marked option by id in `aria-activedescendant`. The option must first be
  // drawn and scrolled to, so all checks are repeated together until they pass. Returns the
  // element for further checks.
  const expectActive = (label: string) =>
    vi.waitFor(() => {
      const active = document.getElementById(select.element().getAttribute("aria-activedescendant") ?? "");
      expect(active?.textContent).toBe(label);
      const list = screen.getByRole("listbox").element().getBoundingClientRect();
      const { top, bottom } = active?.getBoundingClientRect() ?? new DOMRect();
      expect([top >= list.top, bottom <= list.bottom], "it is in view").toEqual([true, true]);
      return active;
    });
  await userEvent.keyboard("{Tab}{Enter}");
  const chosen = await expectActive("Street 1500");
  // Positions count from 1, so value 1499 is number 1500. As only some rows are in the page, a
  // screen reader can learn place and total from these attributes alone.
  expect(chosen?.getAttribute("aria-posinset")).toBe("1500");
  expect(chosen?.getAttribute("aria-setsize")).toBe("3000");
  expect(screen.getByRole("option").elements().length).toBeLessThan(100);
  // Jumps 1500 rows ahead, to one that was not drawn before.
  await userEvent.keyboard("{End}");
  await expectActive("Street 3000");
  await userEvent.keyboard("{ArrowUp}");
  await expectActive("Street 2999");
  await userEvent.keyboard("{Enter}");
  // Labels count from 1 and values from 0: Street 2999 has the value 2998.
  expect(onChange).toHaveBeenCalledExactlyOnceWith(2998);
});

/**
 * An owner that passes each update back as `values` and can also set them from outside, by the
 * button. `onChange` changes nothing here; it only records.
 */
function Opacity({ onChange }: { readonly onChange: () => void }) {
  const [values, setValues] = useState<readonly number[]>([20]);
  return (
    <div style={{ width: 400 }}>
      <Slider aria-label="Opacity" values={values} onUpdate={setValues} onChange={onChange} />
      <Button onClick={() => setValues([50])}>Half</Button>
    </div>
  );
}

describe("a slider", () => {
  test("moves the nearest thumb to a press, no thumb past another, and by keys", async () => {
    const onChange = vi.fn();
    const screen = await render(
      <div style={{ width: 400 }}>
        <Slider aria-label="Storeys" values={[20, 70]} step={10} minLabel="" maxLabel="" onChange={onChange} />
      </div>,
    );
    const track = document.querySelector(".dxu-slider");
    if (!track) throw new Error("The slider has no track");
    const { width } = track.getBoundingClientRect();
    // The press lies at about 52, which is 18 from the thumb at 70 and 32 from the one at 20. So
    // the upper thumb moves, and the step of 10 rounds its value to 50.
    await userEvent.click(track, { position: { x: width * 0.52, y: 12 } });
    expect(onChange).toHaveBeenLastCalledWith([20, 50]);
    const [low] = screen.getByRole("slider").all();
    (low.element() as HTMLElement).focus();
    // End asks for the maximum, but the lower thumb stops at the other one, now at 50.
    await userEvent.keyboard("{PageUp}{End}");
    expect(onChange).toHaveBeenLastCalledWith([50, 50]);
  });

  test.each([
    ["up", 0, 10, [0, 10]],
    ["down", 10, 0, [0, 10]],
  ])("lets thumbs that lie over each other be drawn apart: %s", async (_, place, end, expected) => {
    const onChange = vi.fn();
    const screen = await render(
      <div style={{ width: 400 }}>
        <Slider
          aria-label="Storeys"
          values={[place, place]}
          max={10}
          minLabel="Low 0"
          maxLabel="High 10"
          onChange={onChange}
        />
      </div>,
    );
    // The last thumb is grabbed in both rows. Dragged down from 10 it can't pass the other, so the
    // slider must move the lower one instead; otherwise both would stay at 10.
    await userEvent.dragAndDrop(screen.getByRole("slider").last(), screen.getByText(end === 0 ? "Low 0" : "High 10"));
    expect(onChange).toHaveBeenCalledExactlyOnceWith(expected);
  });

  test("is dragged from where its owner has put it, and reports once when it is let go", async () => {
    const onChange = vi.fn();
    const screen = await render(<Opacity onChange={onChange} />);
    const thumb = screen.getByRole("slider");
    await userEvent.dragAndDrop(thumb, screen.getByText("100", { exact: true }));
    await expect.element(thumb).toHaveAttribute("aria-valuenow", "100");
    // The drag passes many values, but only the last is reported here.
    expect(onChange).toHaveBeenCalledExactlyOnceWith([100]);
    // The owner moves the thumb from 100 to 50. A press that still started from the end of the
    // last drag would bring back 100. As the press changes no value, `onChange` isn't called
    // again.
    await screen.getByRole("button", { name: "Half" }).click();
    await thumb.click();
    await expect.element(thumb).toHaveAttribute("aria-valuenow", "50");
    expect(onChange).toHaveBeenCalledOnce();
  });

  // Thumbs may come in any order: 70 and 20 give three stretches that fill 0 to 100 without a gap.
  // With no thumb, or only one outside the range, there is no stretch.
  test.each([
    [
      [70, 20],
      [
        [0, 20],
        [20, 70],
        [70, 100],
      ],
    ],
    [[], []],
    [[120], []],
  ])("with thumbs at %j has the stretches %j", (values, expected) => {
    expect(generateSegments(values, 0, 100).map(({ left, right }) => [left, right])).toEqual(expected);
  });
});

test("a colour is moved by arrow keys and typed; what is no colour changes nothing", async () => {
  const onComplete = vi.fn();
  const screen = await render(<ColorPicker selectedColor={ColorValue.create("red")} onChangeComplete={onComplete} />);
  // The colour last reported, or undefined before the first report.
  const lastColor = () => (onComplete.mock.lastCall?.[0] as ColorValue | undefined)?.toHexString();
  await userEvent.keyboard("{Tab}{Tab}{Tab}");
  expect(onComplete, "the focus only went by").not.toHaveBeenCalled();
  (screen.getByRole("slider", { name: "Colour" }).element() as HTMLElement).focus();
  // In these key strings ">" holds a key down and "/" lets it go. After this line ArrowLeft is
  // still held, so the move isn't complete.
  await userEvent.keyboard("{ArrowDown>}{ArrowLeft>}{/ArrowDown}");
  expect(onComplete, "one of the keys is still held").not.toHaveBeenCalled();
  await userEvent.keyboard("{/ArrowLeft}");
  expect(onComplete).toHaveBeenCalledOnce();
  const field = screen.getByRole("textbox", { name: "Hexadecimal" });
  // Spaces and capitals are accepted on input; the colour comes out as "#00aeef".
  await field.fill("#00 AE EF");
  await userEvent.keyboard("{Enter}");
  expect(lastColor()).toBe("#00aeef");
  // This is no colour: the field is marked as invalid and nothing is reported, which the count of
  // two at the end confirms.
  await field.fill("mist");
  await userEvent.keyboard("{Enter}");
  await expect.element(field).toHaveAttribute("aria-invalid", "true");
  await screen.getByRole("combobox", { name: "Format" }).selectOptions("hsl");
  const hue = screen.getByRole("textbox", { name: "Hue" });
  // The hue of #00aeef is about 196.3, so 196 is its rounded text. Filling in 19 first makes the
  // text really change before it returns to 196. Enter must then keep the exact colour and not
  // report one made from the rounded number.
  await hue.fill("19");
  await hue.fill("196");
  await userEvent.keyboard("{Enter}");
  expect(onComplete, "a rounded text is no other colour").toHaveBeenCalledTimes(2);
});

test("a calendar is one tab stop; keys go through days and months, and closed days stay closed", async () => {
  const onChange = vi.fn();
  // Closes the 28th of every month, which is also the last day of February 2027.
  const isClosed = (day: Date) => day.getDate() === 28;
  const screen = await render(
    <DatePicker date={new Date(2027, 0, 31, 9, 30)} isDateDisabled={isClosed} onChange={onChange} setFocus />,
  );
  // The focus may move only after rendering, hence the wait.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe("31"));
  // February has no 31st, so the focus lands on the 28th. A closed day can hold the focus, but
  // Enter doesn't choose it.
  await userEvent.keyboard("{PageDown}");
  await expect.element(screen.getByText("February 2027", { exact: true })).toBeVisible();
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe("28"));
  await userEvent.keyboard("{Enter}");
  expect(onChange).not.toHaveBeenCalled();
  // One row up is a week earlier: 28 - 7 = 21.
  await userEvent.keyboard("{ArrowUp}");
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe("21"));
  await userEvent.keyboard("{Enter}");
  expect(onChange, "the time of day stays").toHaveBeenCalledExactlyOnceWith(new Date(2027, 1, 21, 9, 30));
  // One day is in the tab order, even after the month has changed; arrow keys reach the others.
  expect(document.querySelectorAll('[role="option"][tabindex="0"]')).toHaveLength(1);
  await screen.getByText("10", { exact: true }).click();
  expect(onChange).toHaveBeenLastCalledWith(new Date(2027, 1, 10, 9, 30));
  // A new `date` from the owner must bring its month into view, although the user had moved to
  // another one.
  await screen.rerender(<DatePicker date={new Date(2030, 5, 1)} />);
  await expect.element(screen.getByText("June 2030", { exact: true })).toBeVisible();
  await screen.getByRole("button", { name: "Previous year" }).click();
  await expect.element(screen.getByText("June 2029", { exact: true })).toBeVisible();
});

/**
 * Passes each colour straight back, so whatever the picker must remember has to survive the round
 * trip through its prop.
 */
function ControlledColor() {
  const [color, setColor] = useState(ColorValue.create("blue"));
  return <ColorPicker selectedColor={color} onChange={setColor} />;
}

test("a colour that is made black keeps its hue", async () => {
  const screen = await render(<ControlledColor />);
  const dot = screen.getByRole("slider", { name: "Colour" }).element().parentElement;
  if (!dot) throw new Error("The dot has no field");
  // The lower left corner of the field is black. Black has no hue of its own, so one worked out
  // from the colour would be lost; 240 is the hue of the blue at the start.
  await userEvent.click(dot, { position: { x: 1, y: dot.clientHeight - 1 } });
  await expect.element(screen.getByRole("slider", { name: "Hue" })).toHaveValue("240");
});

test("a range of days may be chosen from its end", async () => {
  const onChange = vi.fn();
  const screen = await render(<DatePicker enableRangeSelect startDate={new Date(2027, 0, 1)} onChange={onChange} />);
  // The 19th completes the range that began on the 1st, so the 20th begins a new one. The 10th
  // lies before it, and the two are still reported with the earlier day first.
  await screen.getByText("19", { exact: true }).click();
  await screen.getByText("20", { exact: true }).click();
  await screen.getByText("10", { exact: true }).click();
  expect(onChange).toHaveBeenLastCalledWith(new Date(2027, 0, 10), new Date(2027, 0, 20));
});

test("an hour of the afternoon stays in the afternoon", async () => {
  const onChange = vi.fn();
  const screen = await render(<TimePicker use12Hours date={new Date(2027, 0, 5, 21, 30)} onChange={onChange} />);
  // At 21:30 the hours shown belong to the afternoon, so 10 means 22, and the minutes stay at 30.
  await screen.getByRole("listbox", { name: "Hours" }).getByText("10").click();
  expect(onChange).toHaveBeenCalledExactlyOnceWith(new Date(2027, 0, 5, 22, 30));
});

test("a search waits until somebody pauses", async () => {
  const onSearch = vi.fn();
  await render(<DebouncedSearchBox label="Find" delay={1000} onSearch={onSearch} />);
  await userEvent.keyboard("{Tab}wall");
  // Must be called with the whole word only; a call for each letter would break the count.
  await vi.waitFor(() => expect(onSearch).toHaveBeenCalledExactlyOnceWith("wall"));
});

test("Enter before the results are there goes to the only one as soon as it comes", async () => {
  const onGoToResult = vi.fn();
  // Without a count, the results aren't there yet; 0 means that nothing was found.
  const search = (resultCount?: number) => (
    <DebouncedSearchBox label="Find" onSearch={() => {}} onGoToResult={onGoToResult} resultCount={resultCount} />
  );
  const screen = await render(search());
  await userEvent.keyboard("{Tab}wall{Enter}");
  // Finding nothing doesn't use up the Enter: it still holds when a single result comes next.
  await screen.rerender(search(0));
  expect(onGoToResult).not.toHaveBeenCalled();
  await screen.rerender(search(1));
  expect(onGoToResult).toHaveBeenCalledOnce();
  await screen.rerender(search());
  // The letter typed after Enter calls off the jump, so the result that follows must not take
  // people away from the field.
  await userEvent.keyboard("{Enter}s");
  await screen.rerender(search(1));
  expect(onGoToResult, "people type on").toHaveBeenCalledOnce();
});

test("Enter while the results are those of an earlier text waits for the right ones", async () => {
  const [onGoToResult, onSearch] = [vi.fn(), vi.fn()];
  // The count is 1 throughout, so it can't tell old results from new ones; only `isSearching`
  // does. The delay of a minute ensures that the search below is started by Enter and not by a
  // pause.
  const search = (isSearching: boolean) => (
    <DebouncedSearchBox
      label="Find"
      delay={60_000}
      onSearch={onSearch}
      onGoToResult={onGoToResult}
      resultCount={1}
      isSearching={isSearching}
    />
  );
  const screen = await render(search(false));
  await userEvent.keyboard("{Tab}wall{Enter}");
  expect(onSearch).toHaveBeenCalledExactlyOnceWith("wall");
  // The search for the new text begins here, and the jump must wait until it ends.
  await screen.rerender(search(true));
  expect(onGoToResult).not.toHaveBeenCalled();
  await screen.rerender(search(false));
  expect(onGoToResult).toHaveBeenCalledOnce();
});

test("a search that waits ends with its field", async () => {
  const onSearch = vi.fn();
  const screen = await render(<DebouncedSearchBox label="Find" delay={1000} onSearch={onSearch} />);
  // Only the two functions behind a delay are replaced; everything else runs in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    await userEvent.keyboard("{Tab}wall");
    await screen.unmount();
    // Ten seconds are well past the delay of one, so a timer that outlived the field would fire
    // here.
    vi.advanceTimersByTime(10_000);
  } finally {
    // Needed even when the test fails, or later tests would get timers that stand still.
    vi.useRealTimers();
  }
  expect(onSearch).not.toHaveBeenCalled();
});

test("whoever takes chosen files back sends none", async () => {
  const onFilesChange = vi.fn();
  const screen = await render(<FileUploadCard files={[new File(["a"], "a.txt")]} onFilesChange={onFilesChange} />);
  await screen.getByRole("button", { name: "Clear" }).click();
  // Giving up the files is reported as an empty list, once.
  expect(onFilesChange).toHaveBeenCalledExactlyOnceWith([]);
});

test("suggestions that come too late don't replace those for a later text", async () => {
  // Keeps the function that settles each text's promise, so the test decides in which order the
  // answers arrive.
  const answers = new Map<string, (found: readonly AutoSuggestData[]) => void>();
  const getSuggestions = (text: string) =>
    new Promise<readonly AutoSuggestData[]>((resolve) => answers.set(text, resolve));
  const onSelected = vi.fn();
  const screen = await render(<AutoSuggest getSuggestions={getSuggestions} onSuggestionSelected={onSelected} />);
  await userEvent.keyboard("{Tab}ro");
  // The answer for the later text comes first, then the one for "r". The second is out of date and
  // must be dropped, though it arrives last.
  for (const text of ["ro", "r"]) answers.get(text)?.([{ value: text, label: `Found for ${text}` }]);
  await expect.element(screen.getByRole("option")).toMatchTextContent("Found for ro");
  // Marks the suggestion, then types on. The mark belongs to the old list and must not pass to the
  // option that takes its place, or Enter would choose something nobody picked.
  await userEvent.keyboard("{ArrowDown}o");
  answers.get("roo")?.([{ value: "roof", label: "Roof" }]);
  await expect.element(screen.getByRole("option")).toMatchTextContent("Roof");
  await userEvent.keyboard("{Enter}");
  expect(onSelected, "nobody has marked the new one").not.toHaveBeenCalled();
});

test("times and ranges of days", () => {
  // Times on one fixed day, at half past unless another minute is given.
  const at = (hour: number, minute = 30) => new Date(2027, 0, 5, hour, minute);
  expect(setMeridiem(at(9), "PM")).toEqual(at(21));
  // Half past twelve is already in the afternoon: 12 % 12 + 12 = 12. In the morning the same hour
  // becomes 0.
  expect(setMeridiem(at(12), "PM")).toEqual(at(12));
  expect(setMeridiem(at(12), "AM")).toEqual(at(0));
  expect(cutToPrecision(at(14, 37), "hours")).toEqual(at(14, 0));
  expect(defaultCombinedRenderer(at(7, 5), "minutes")).toBe("07:05");
  // Late on the 4th and early on the 6th: the bounds have times, but only their days count, so
  // half past midnight on the 5th lies between.
  const [first, last] = [new Date(2027, 0, 4, 23), new Date(2027, 0, 6, 1)];
  expect([first, at(0), last].map((day) => isInDateRange(day, first, last))).toEqual([false, true, false]);
});

test("a label names its field, and a message describes it", async () => {
  const screen = await render(
    <InputGrid>
      <Label>Thickness</Label>
      <TextInput />
      <StatusMessage status="negative">This is no length</StatusMessage>
    </InputGrid>,
  );
  // Nothing above passes an id, so the label and the message have to be tied to the field by the
  // components themselves.
  const field = screen.getByRole("textbox", { name: "Thickness" });
  await expect.element(field).toHaveAccessibleDescription("This is no length");
});

/**
 * Ten tools of a given width in a box of a given width. The overflow button writes the index it
 * was given into the output, where a test can read it.
 */
function Tools({ width, size = 40 }: { readonly width: number; readonly size?: number }) {
  const [hidden, setHidden] = useState<number>();
  return (
    <div style={{ width }}>
      <ButtonGroup
        role="toolbar"
        aria-label="Tools"
        overflowButton={(index) => (
          <Button key="more" style={{ width: 40 }} onClick={() => setHidden(index)}>
            …
          </Button>
        )}
      >
        {Array.from({ length: 10 }, (_, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
          <Button key={i} style={{ width: size }}>
            {i}
          </Button>
        ))}
      </ButtonGroup>
      <output>{hidden}</output>
    </div>
  );
}

test("a toolbar is one tab stop, and folds the buttons that don't fit", async () => {
  const screen = await render(<Tools width={180} />);
  const getTexts = () =>
    screen
      .getByRole("button")
      .elements()
      .map(({ textContent }) => textContent);
  // A width of 180 holds four buttons of 40. The overflow button takes one of these places, which
  // leaves three tools.
  await vi.waitFor(() => expect(getTexts()).toEqual(["0", "1", "2", "…"]));
  // End goes to the overflow button, as it is the last one shown. Its index is 3, that of the
  // first hidden tool.
  await userEvent.keyboard("{Tab}{ArrowRight}{End}{Enter}");
  await expect.element(screen.getByRole("status")).toMatchTextContent("3");
  await screen.rerender(<Tools width={600} />);
  await vi.waitFor(() => expect(getTexts()).toHaveLength(10));
  await screen.rerender(<Tools width={600} size={100} />);
  // Five tools of 100 and the overflow button take 540 of 600; a sixth would need 640. The box
  // keeps its width here, so the buttons' own sizes must be watched too.
  await vi.waitFor(() => expect(getTexts(), "longer texts fold too").toEqual(["0", "1", "2", "3", "4", "…"]));
});

// The middle one of three items is disabled. The rows also cover a start at the end, which stays
// there, and a start at -1, where nothing is marked yet.
test.each([
  ["ArrowDown", 0, 2],
  ["ArrowDown", 2, 2],
  ["ArrowUp", 2, 0],
  ["ArrowUp", -1, 0],
  ["End", 0, 2],
  ["Home", 2, 0],
])("%s goes from option %i to %i, past the one between that is disabled", (key, from, to) => {
  expect(processKeyboardNavigation([{}, { disabled: true }, {}], from, key)).toEqual([to, true]);
});

/**
 * An owner that holds the text itself and passes it back, so typing must not be undone by the
 * owner's older value.
 */
function OwnedSearch({ onValueChanged }: { readonly onValueChanged: (text: string) => void }) {
  const [value, setValue] = useState("");
  const change = (text: string) => {
    onValueChanged(text);
    setValue(text);
  };
  return <DebounceSearchBox inputProps={{ "aria-label": "Find", value }} onValueChanged={change} />;
}

test("a search field tells its text once, when somebody pauses, and gives it up", async () => {
  const onValueChanged = vi.fn();
  const screen = await render(<OwnedSearch onValueChanged={onValueChanged} />);
  const field = screen.getByRole("searchbox", { name: "Find" });
  // React remembers the value set on an input element and ignores an input event that brings
  // nothing new. The setter of the prototype goes past that memory, so the events below count as
  // typing.
  const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
  // All three texts come in one go, without a pause between them.
  for (const text of ["w", "wa", "wal"]) {
    set?.call(field.element(), text);
    field.element().dispatchEvent(new Event("input", { bubbles: true }));
  }
  await screen.getByRole("button", { name: "Clear" }).click();
  await expect.element(field).toHaveValue("");
  // "w" and "wa" are missing, since later texts replaced them before a pause. Calls after the
  // third are not looked at.
  expect(onValueChanged.mock.calls.slice(0, 3)).toEqual([[""], ["wal"], [""]]);
});

function Width() {
  const [value, setValue] = useState("");
  return <TextInput aria-label="Width" type="number" value={value} onChange={({ target }) => setValue(target.value)} />;
}

test("a field for numbers takes decimals after a comma", async () => {
  const screen = await render(<Width />);
  const field = screen.getByRole("spinbutton", { name: "Width" });
  await field.click();
  // Halfway, at "1,", the text is not yet a number. Passing the value back at that moment must not
  // wipe out what has been typed.
  await userEvent.keyboard("1,5");
  await expect.element(field).toHaveValue(1.5);
  // Replaces the whole text, this time with a point; the three decimals must arrive without
  // rounding.
  await userEvent.keyboard("{Control>}a{/Control}0.125");
  await expect.element(field).toHaveValue(0.125);
});
