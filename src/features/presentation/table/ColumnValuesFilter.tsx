/*
 * Shows the filter form of a table column and turns the choice made in it into a filter
 * expression. The first values are loaded once and narrowed by the typed text; only if that first
 * answer was full, and the type is a textual one, is the backend asked again with the text. Ticked
 * values go to `setFilter` at once, while typed text without new ticks waits until loading has
 * ended. `createValuesExpression` later accepts either form of the result, a list of values or a
 * text.
 */
import { type FormEvent, useEffect, useMemo, useState } from "react";
import { PropertyValueFormat } from "#common/presentation/DescriptorProps.ts";
import { quoteExpressionText } from "#common/presentation/quoteExpressionText.ts";
import type { Field, PropertiesField } from "#features/presentation/content/fields.ts";
import { writeValue } from "#features/presentation/filter/definition/writeFilterExpression.ts";
import { loadUniqueValues, maxUniqueValues } from "#features/presentation/filter/loadUniqueValues.ts";
import { formatOptionLabel } from "#features/presentation/filter/properties/formatOptionLabel.ts";
import type { UniqueValue } from "#features/presentation/filter/uniqueValues.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { useDelayed } from "#ui/kit/foundation/lifecycleHooks.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { TextInput } from "#ui/kit/input/Input.tsx";
import type { FilterFormProps } from "#ui/kit/table/Column.ts";
import { FilterButtonBar } from "#ui/kit/table/filterForms.tsx";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { TableColumnDefinition } from "./useColumns.ts";
import "./ColumnValuesFilter.css";

/** This many are offered at once. People find others by typing. */
const maxOffered = 200;

/** Whether the values of a field can be compared with others as a whole. */
export function isFilterable(field: Field): field is PropertiesField {
  const { valueFormat, typeName } = field.type;
  // The type name is tested by its beginning and without regard to case, so `point2d` and
  // `Point3d` are both left out even when their format is primitive.
  return field.isPropertiesField() && valueFormat === PropertyValueFormat.Primitive && !/^point/i.test(typeName);
}

/** Values of a column, or a text that they contain. */
export type ColumnValues = readonly UniqueValue[] | string;

/** Writes that a field has one of some values, for `fieldsFilterExpression`. */
export function createValuesExpression({ name }: Pick<Field, "name">, values: ColumnValues): string {
  if (typeof values === "string") return `[${name}] ~ ${quoteExpressionText(values)}`;
  // One displayed value can stand for several raw ones, and all of them have to match. Raw values
  // 1, null and 2 of a field F, with the numbers written plainly, give `([F] = (1, 2) OR [F] =
  // NULL)`.
  const all = values.flatMap(({ groupedRawValues }) => groupedRawValues);
  const known = all.filter((value) => value !== null).map((value) => writeValue(toRuleValue(value)));
  const conditions = known.length > 0 ? [`[${name}] = (${known.join(", ")})`] : [];
  // The lengths differ only if nulls were left out above. However many there were, one condition
  // covers them.
  if (known.length < all.length) conditions.push(`[${name}] = NULL`);
  // The parentheses keep the OR together when other conditions are joined to it. At least one raw
  // value is needed, or nothing would stand between them; the form clears the filter instead of
  // passing an empty choice.
  return `(${conditions.join(" OR ")})`;
}

/** Among the values of filterable fields, only instances aren't plain. */
function toRuleValue(value: NonNullable<UniqueValue["groupedRawValues"][number]>): Parameters<typeof writeValue>[0] {
  if (typeof value !== "object") return value;
  return { className: "", id: "id" in value ? String(value.id) : "" };
}

export interface ColumnValuesFilterProps<Row> extends FilterFormProps<Row> {
  readonly varnix: VarnixConnection;
  readonly keys: KeySet;
  readonly definition: TableColumnDefinition;
}

/** Offers the values of a column, to leave only rows that have one of them. The filter's value is `ColumnValues`. */
export function ColumnValuesFilter<Row>({
  varnix,
  keys,
  definition: { field, descriptor },
  column: { filterValue },
  setFilter,
  clearFilter,
  translatedLabels,
}: ColumnValuesFilterProps<Row>) {
  const { translate } = usePresentationTranslation();
  /** `undefined` until people change it. */
  const [newChoice, setNewChoice] = useState<readonly UniqueValue[]>();
  // An empty new choice still counts as one, so unticking everything doesn't bring back the filter
  // in force. If that filter is a text, nothing is ticked at first.
  const chosen = newChoice ?? (Array.isArray(filterValue) ? (filterValue as readonly UniqueValue[]) : []);
  const [text, setText] = useState("");
  const [isSubmitted, setSubmitted] = useState(false);
  const wanted = text.trim();
  // Memoized because `load` and `search` depend on it: a new object with each render would make
  // both of them new as well.
  const source = useMemo(() => ({ varnix, descriptor, descriptorInputKeys: keys }), [varnix, descriptor, keys]);
  const load = useMemo(
    () => (isFilterable(field) ? () => loadUniqueValues(field, source) : undefined),
    [field, source],
  );
  const { value: firstValues = [], inProgress: isLoading } = useDebouncedAsyncValue(load);
  // A full first answer may have been cut off. For other types the typed text only narrows the
  // values that were loaded first.
  const hasMore = firstValues.length >= maxUniqueValues && /^(string|navigation)$/.test(field.type.typeName);
  // The backend is asked when people pause, not with every letter.
  const asked = useDelayed(wanted, { delay: 300 });
  const search = useMemo(
    () =>
      hasMore && asked && isFilterable(field) ? () => loadUniqueValues(field, { ...source, text: asked }) : undefined,
    [field, source, hasMore, asked],
  );
  // Until a search has a result, the first values stand in for it, so the list doesn't go blank.
  const { value: values = firstValues, inProgress: isSearching } = useDebouncedAsyncValue(search);
  // The last part covers the delay of 300 ms in which the text has changed but no search for it
  // has begun. Without it, a submit in that time would use the values of an older text.
  const isBusy = isLoading || isSearching || (hasMore && asked !== wanted);
  const labeled = useMemo(
    () => values.map((value) => ({ value, label: formatOptionLabel(value.displayValue, field.type.typeName) })),
    [values, field],
  );
  const found = useMemo(() => {
    // Normalizing makes a letter with an accent match whether it is stored as one character or as
    // two.
    const normalize = (part: string) => part.normalize().toLowerCase();
    return labeled.filter(({ label }) => normalize(label).includes(normalize(wanted)));
  }, [labeled, wanted]);
  const toggle = (value: UniqueValue, isChosen: boolean) => {
    // Compared by displayed value, since another load brings new objects for the same values.
    // Removing the value first also keeps it from being in the choice twice.
    const others = chosen.filter(({ displayValue }) => displayValue !== value.displayValue);
    setNewChoice(isChosen ? [...others, value] : others);
  };
  // The first test looks at `newChoice`, not at `chosen`: ticks that merely come from the filter
  // in force don't outweigh a text that was typed.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // If people have typed but chosen nothing, they want all that is found.
    if (wanted !== "" && !newChoice?.length) setSubmitted(true);
    else if (chosen.length > 0) setFilter(chosen);
    else clearFilter();
  };
  // Carries out a submit that had to wait. If "oak" still has a full answer from the backend, the
  // filter becomes the text itself; with fewer values, it becomes the list of those found. If
  // nothing is found, the filter stays as it was.
  useEffect(() => {
    if (!isSubmitted || isBusy) return;
    // Reset first, so that one submit sets the filter once and not again when the values change
    // later.
    setSubmitted(false);
    // There may be still more of them.
    if (hasMore && values.length >= maxUniqueValues) setFilter(wanted);
    else if (found.length > 0) setFilter(found.map(({ value }) => value));
  }, [isSubmitted, isBusy, hasMore, values, wanted, found, setFilter]);
  return (
    <form className="dxu-column-filter presentation-values-filter" onSubmit={submit}>
      <TextInput
        size="small"
        autoFocus
        aria-label={translate("table.find-value")}
        placeholder={translate("table.find-value")}
        value={text}
        onChange={({ target }) => {
          setText(target.value);
          // Typing on withdraws a submit that is still waiting, as it was meant for the earlier
          // text.
          setSubmitted(false);
        }}
      />
      <ul>
        {found.slice(0, maxOffered).map(({ value, label }) => (
          <li key={value.displayValue}>
            <Checkbox
              label={label}
              checked={chosen.some(({ displayValue }) => displayValue === value.displayValue)}
              onChange={({ target }) => toggle(value, target.checked)}
            />
          </li>
        ))}
      </ul>
      {/* The button submits the form, which filters. */}
      <FilterButtonBar setFilter={() => {}} clearFilter={clearFilter} translatedLabels={translatedLabels} />
    </form>
  );
}
