/*
 * Draws the forms in which people enter a column's filter: a text, a range of numbers or a range
 * of days. Each form starts from the column's present filter value and keeps what is typed as
 * strings in its own state. Nothing reaches the table until the form is submitted; only then are
 * the strings turned into the filter value and handed to setFilter. Clearing goes straight to
 * clearFilter and doesn't read the inputs.
 */
import { type ComponentPropsWithRef, type FormEvent, type ReactNode, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { LabelledInput } from "#ui/kit/input/InputGrid.tsx";
import type { FilterFormProps, FilterTexts } from "./Column.ts";

const defaultTexts: FilterTexts = { filter: "Filter", clear: "Clear", from: "From", to: "To" };

export interface FilterButtonBarProps extends ComponentPropsWithRef<"div"> {
  readonly setFilter: () => void;
  readonly clearFilter: () => void;
  readonly translatedLabels?: Partial<FilterTexts>;
}

/** The buttons at the end of a filter form. */
export function FilterButtonBar({
  setFilter,
  clearFilter,
  translatedLabels,
  className,
  children,
  ...attributes
}: FilterButtonBarProps) {
  // Labels that are left out keep their default text.
  const texts = { ...defaultTexts, ...translatedLabels };
  return (
    <div {...attributes} className={joinClasses("dxu-button-bar", className)}>
      {children}
      <Button type="submit" styleType="high-visibility" onClick={setFilter}>
        {texts.filter}
      </Button>
      <Button onClick={clearFilter}>{texts.clear}</Button>
    </div>
  );
}

interface FilterFormFrameProps {
  readonly apply: () => void;
  readonly clearFilter: () => void;
  readonly translatedLabels?: Partial<FilterTexts>;
  readonly children: ReactNode;
}

/**
 * The bar gets an empty setFilter because a click on its button already leads to a submit. With
 * apply there, one click would filter twice, the first time before the browser has checked the
 * inputs.
 */
function FilterForm({ apply, clearFilter, translatedLabels, children }: FilterFormFrameProps) {
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form and load a page.
    event.preventDefault();
    apply();
  };
  return (
    <form className="dxu-column-filter" onSubmit={submit}>
      {children}
      {/* The button submits the form, which filters. */}
      <FilterButtonBar setFilter={() => {}} clearFilter={clearFilter} translatedLabels={translatedLabels} />
    </form>
  );
}

/** Asks for a text that the values contain. */
export function TextFilter<Data>({ column, setFilter, clearFilter, translatedLabels }: FilterFormProps<Data>) {
  // Read at the first render only; a later change of the column's value doesn't replace what is
  // being typed.
  const [text, setText] = useState(String(column.filterValue ?? ""));
  return (
    <FilterForm apply={() => setFilter(text)} clearFilter={clearFilter} translatedLabels={translatedLabels}>
      <LabelledInput
        aria-label={typeof column.header === "string" ? column.header : defaultTexts.filter}
        required
        autoFocus
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
    </FilterForm>
  );
}

function useRange(
  filterValue: unknown,
): readonly [values: readonly string[], setValue: (index: number, value: string) => void] {
  // Always two strings, as the inputs need: [5, undefined] becomes "5" and "", and no filter
  // becomes two empty strings.
  const [values, setValues] = useState<readonly string[]>(() =>
    [0, 1].map((index) => String((filterValue as readonly unknown[] | undefined)?.[index] ?? "")),
  );
  // Copies the pair, since state must not be changed in place. The index has to be 0 or 1, as
  // with() throws beyond the end.
  return [values, (index, value) => setValues(values.with(index, value))];
}

/** Asks for a range of numbers. An end that is left empty is open. */
export function NumberRangeFilter<Data>({ column, setFilter, clearFilter, translatedLabels }: FilterFormProps<Data>) {
  const texts = { ...defaultTexts, ...translatedLabels };
  const [values, setValue] = useRange(column.filterValue);
  // Number("") is 0, so an empty end has to be caught first, or it would become a bound of 0.
  const read = (text: string) => (text.trim() === "" || Number.isNaN(Number(text)) ? undefined : Number(text));
  return (
    <FilterForm apply={() => setFilter(values.map(read))} clearFilter={clearFilter} translatedLabels={translatedLabels}>
      {[texts.from, texts.to].map((label, index) => (
        <LabelledInput
          key={label}
          label={label}
          displayStyle="inline"
          type="number"
          step="any"
          autoFocus={index === 0}
          value={values[index]}
          onChange={({ target }) => setValue(index, target.value)}
        />
      ))}
    </FilterForm>
  );
}

/** Asks for a range of days, both included. */
export function DateRangeFilter<Data>({ column, setFilter, clearFilter, translatedLabels }: FilterFormProps<Data>) {
  const texts = { ...defaultTexts, ...translatedLabels };
  // Date inputs take only text of the form year-month-day, so the dates are converted before they
  // become the initial values.
  const [values, setValue] = useRange(
    (column.filterValue as readonly (Date | undefined)[] | undefined)?.map(toInputValue),
  );
  const read = () => {
    const [from, to] = values;
    // With a time but no zone the text is read as local time; a day alone would be read as UTC.
    // The end is the last millisecond of its day, so the same day in both fields covers that whole
    // day.
    return [from ? new Date(`${from}T00:00`) : undefined, to ? new Date(`${to}T23:59:59.999`) : undefined];
  };
  return (
    <FilterForm apply={() => setFilter(read())} clearFilter={clearFilter} translatedLabels={translatedLabels}>
      {[texts.from, texts.to].map((label, index) => (
        <LabelledInput
          key={label}
          label={label}
          displayStyle="inline"
          type="date"
          autoFocus={index === 0}
          value={values[index]}
          onChange={({ target }) => setValue(index, target.value)}
        />
      ))}
    </FilterForm>
  );
}

/**
 * Uses the local parts of the date, to match how the form reads them back. toISOString would give
 * the UTC day, which can be the one before or after.
 */
function toInputValue(date: Date | undefined): string {
  if (!date) return "";
  const pad = (value: number) => String(value).padStart(2, "0");
  // getMonth counts from 0, so March is 2 and becomes "03".
  return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
}
