import { describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render, renderHook } from "vitest-browser-react";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";
import { getPropertyFilterBuilderOperators } from "./operators.ts";
import type { PropertyFilter, PropertyFilterRuleOperator } from "./PropertyFilter.ts";
import { PropertyFilterBuilder } from "./PropertyFilterBuilder.tsx";
import { getSerializedRangeValue, PropertyFilterBuilderRuleRangeValue } from "./PropertyFilterBuilderRuleRangeValue.ts";
import { PropertyFilterBuilderRuleValue } from "./PropertyFilterBuilderRuleValue.tsx";
import { findRule, isPropertyFilterBuilderRuleGroup } from "./PropertyFilterBuilderState.ts";
import { usePropertyFilterBuilder } from "./usePropertyFilterBuilder.ts";

const describeProperty = (name: string, typename: string): PropertyDescription => ({
  name,
  displayLabel: name,
  typename,
});
const storey = describeProperty("Storey", "int");
const label = describeProperty("Label", "string");
const isOuter = describeProperty("Outer", "bool");
const toValue = (value?: RawValue) => ({ valueFormat: PropertyValueFormat.Primitive, value });
const createRule = (property: PropertyDescription, operator: PropertyFilterRuleOperator, value?: RawValue) => ({
  property,
  operator,
  value: toValue(value),
});

describe("rules", () => {
  const between: PropertyFilter = {
    operator: "and",
    rules: [createRule(storey, "greater-or-equal", 0), createRule(storey, "less-or-equal", 5)],
  };
  const outside: PropertyFilter = {
    operator: "or",
    rules: [createRule(storey, "less", 1), createRule(storey, "greater", 5)],
  };

  test.each<[what: string, filter: PropertyFilter, items: readonly string[]]>([
    ["one rule", createRule(label, "like", "Wall"), ["like"]],
    ["a range alone", between, ["greater-or-equal", "less-or-equal"]],
    ["ranges in a group", { operator: "or", rules: [between, outside] }, ["between", "not-between"]],
    [
      "two limits that are no range",
      { operator: "and", rules: [{ ...between, operator: "or" }, createRule(label, "is-null")] },
      ["group", "is-null"],
    ],
  ])("%s can be edited again, and gives the same filter", async (_, filter, items) => {
    const { result } = await renderHook(() => usePropertyFilterBuilder({ initialFilter: filter }));
    const { rootGroup, buildFilter } = result.current;
    expect(rootGroup.items.map((item) => (isPropertyFilterBuilderRuleGroup(item) ? "group" : item.operator))).toEqual(
      items,
    );
    expect(buildFilter()).toEqual(filter);
  });

  test("a filter without rules has one to begin with", async () => {
    const { result } = await renderHook(() =>
      usePropertyFilterBuilder({ initialFilter: { operator: "or", rules: [] } }),
    );
    expect(result.current.rootGroup).toMatchObject({ operator: "or", items: [{ id: expect.any(String) }] });
  });

  test("a rule that lacks something is left out, or told of when people apply the filter", async () => {
    const { result, act } = await renderHook(() => usePropertyFilterBuilder());
    const { actions, rootGroup } = result.current;
    const path = [rootGroup.items[0].id];
    const getRule = () => findRule(result.current.rootGroup, path);
    expect(result.current.buildFilter()).toBeUndefined();
    await act(() => {
      actions.setRuleProperty(path, storey);
      actions.setRuleOperator(path, "between");
      actions.setRuleValue(path, getSerializedRangeValue(toValue(5), toValue(1)));
    });
    await act(() => expect(result.current.buildFilter({ ignoreErrors: true })).toBeUndefined());
    expect(getRule()?.errorMessage).toBeUndefined();
    await act(() => expect(result.current.buildFilter()).toBeUndefined());
    expect(getRule()?.errorMessage).toBe("The range ends before it begins");
    await act(() => actions.setRuleValue(path, getSerializedRangeValue(toValue(0), toValue(1))));
    await act(() => expect(result.current.buildFilter()).toMatchObject({ operator: "and" }));
    expect(getRule()?.errorMessage).toBeUndefined();
    await act(() => actions.setRuleOperator(path, "is-equal"));
    expect(getRule()?.value, "a range is no value").toBeUndefined();
    await act(() => {
      actions.setRuleValue(path, toValue(1));
      actions.setRuleOperator(path, "less");
    });
    expect(getRule()?.value, "several chosen values are no single one").toBeUndefined();
  });

  test("groups that are left empty go, and the last rule of all is emptied", async () => {
    const inner: PropertyFilter = {
      operator: "or",
      rules: [createRule(label, "is-null"), createRule(storey, "is-null")],
    };
    const { result, act } = await renderHook(() =>
      usePropertyFilterBuilder({ initialFilter: { operator: "and", rules: [inner, createRule(isOuter, "is-true")] } }),
    );
    const { actions, rootGroup } = result.current;
    const [group, rule] = rootGroup.items;
    const nested = isPropertyFilterBuilderRuleGroup(group) ? group.items : [];
    await act(() => {
      for (const { id } of nested) actions.removeItem([group.id, id]);
    });
    expect(result.current.rootGroup.items).toEqual([rule]);
    await act(() => {
      actions.removeItem(["unknown"]);
      actions.removeItem([rule.id]);
    });
    expect(result.current.rootGroup.items).toEqual([{ id: expect.any(String), groupId: rootGroup.id }]);
  });
});

test("a range has dates again after it was kept as a text", () => {
  const [from, to] = [toValue(new Date("2026-01-01")), toValue(new Date("2026-12-31"))];
  const range = PropertyFilterBuilderRuleRangeValue.parse(getSerializedRangeValue(from, to));
  expect(range).toEqual({ from, to });
  expect(PropertyFilterBuilderRuleRangeValue.isRangeValid({ from: to, to: from })).toBe(false);
  for (const text of ["no JSON", '{"from":1}', "null"])
    expect(PropertyFilterBuilderRuleRangeValue.parse(toValue(text))).toEqual({ from: toValue(), to: toValue() });
});

test("a range of ids goes by their numbers", () => {
  const isValid = (from: string, to: string) =>
    PropertyFilterBuilderRuleRangeValue.isRangeValid({ from: toValue(from), to: toValue(to) });
  expect([isValid("0x9", "0x10"), isValid("0x10", "0x9")]).toEqual([true, false]);
});

test("properties offer the comparisons of their types", () => {
  expect(getPropertyFilterBuilderOperators(isOuter)).toEqual(["is-true", "is-false"]);
  expect(getPropertyFilterBuilderOperators(label)[0]).toBe("like");
  expect(getPropertyFilterBuilderOperators(storey)).toContain("between");
  expect(getPropertyFilterBuilderOperators(describeProperty("Model", "navigation"))).toHaveLength(4);
});

test.each(["new", "legacy"] as const)("people build a filter without a pointer, %s editors", async (editorSystem) => {
  const onFilterChanged = vi.fn();
  await render(
    <PropertyFilterBuilder
      properties={[storey, label, isOuter]}
      editorSystem={editorSystem}
      onFilterChanged={onFilterChanged}
    />,
  );
  const field = page.getByRole("combobox", { name: "Property" });
  await expect.element(page.getByRole("button", { name: "Remove the rule" })).toBeDisabled();
  await userEvent.click(field);
  await userEvent.keyboard("Out{Enter}");
  await vi.waitFor(() =>
    expect(onFilterChanged).toHaveBeenLastCalledWith({ property: isOuter, operator: "is-true", value: undefined }),
  );

  await page.getByRole("button", { name: "Add a rule" }).click();
  await vi.waitFor(() => expect(document.activeElement).toBe(field.last().element()));
  await userEvent.keyboard("Sto{Enter}");
  await userEvent.click(page.getByRole("textbox", { name: "Storey" }));
  await userEvent.keyboard("0");
  expect(onFilterChanged, "an unfinished value counts for nothing").toHaveBeenCalledTimes(1);
  await userEvent.keyboard("{Enter}");
  await page.getByRole("button", { name: /^and/ }).click();
  await vi.waitFor(() =>
    expect(onFilterChanged).toHaveBeenLastCalledWith({
      operator: "or",
      rules: [
        expect.objectContaining({ property: isOuter }),
        expect.objectContaining({ operator: "is-equal", value: expect.objectContaining({ value: 0 }) }),
      ],
    }),
  );
});

test("the date that a new rule shows counts, without being chosen", async () => {
  const property = describeProperty("Built", "dateTime");
  const now = new Date();
  const today = new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()));
  for (const [operator, last] of [
    ["less", undefined],
    ["between", { from: toValue(today), to: toValue(today) }],
  ] as const) {
    const onChange = vi.fn();
    await render(<PropertyFilterBuilderRuleValue property={property} operator={operator} onChange={onChange} />);
    expect(onChange.mock.calls).toEqual([
      [last ? PropertyFilterBuilderRuleRangeValue.serialize(last) : toValue(today)],
    ]);
  }
});
