/*
 * Tests filtering from the text filterers up to the rendered grid. The first group calls the
 * filtering provider directly, on one shared set of data whose labels, values and headings contain
 * "long" in different places. The last two tests render the grid, to see that the empty message
 * comes and goes and that a late answer doesn't replace a newer one.
 */
import { describe, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { createArray, createRecord, createStruct, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import { CompositeFilterType, CompositePropertyDataFilterer } from "./CompositePropertyDataFilterer.ts";
import { FilteringPropertyDataProvider } from "./FilteringPropertyDataProvider.ts";
import { FilteringPropertyGrid } from "./FilteringPropertyGrid.tsx";
import { type IPropertyDataFilterer, PropertyRecordDataFiltererBase } from "./PropertyDataFilterer.ts";
import {
  DisplayValuePropertyDataFilterer,
  LabelPropertyDataFilterer,
  PropertyCategoryLabelFilterer,
} from "./textFilterers.ts";

const { And, Or } = CompositeFilterType;

/** As a panel hides properties without a value. */
class NonEmptyFilterer extends PropertyRecordDataFiltererBase {
  /**
   * It is always active, and structs and arrays don't match it. They stay only through the members
   * or items that do.
   */
  override readonly isActive = true;
  override async recordMatchesFilter({ value }: PropertyRecord) {
    const matchesFilter = isPrimitiveValue(value) && value.value !== undefined;
    // The count comes without shouldExpandNodeParents, so these matches are not among those that
    // people go through.
    return { matchesFilter, matchesCount: matchesFilter ? 1 : 0 };
  }
}

/**
 * Records are answered by the inner composite of values and labels, categories by the label
 * filterer on the right, as each side decides on one kind only.
 */
function createSearch(text: string): IPropertyDataFilterer {
  const values = new DisplayValuePropertyDataFilterer(text);
  const properties = new CompositePropertyDataFilterer(values, Or, new LabelPropertyDataFilterer(text));
  return new CompositePropertyDataFilterer(properties, Or, new PropertyCategoryLabelFilterer(text));
}

/**
 * The value filterer reads displayValue, so the text has to be there as well as in value.
 */
const withText = (name: string, value: string) =>
  Object.assign(createRecord(name, value), { value: { valueFormat: 0, value, displayValue: value } });
const address = createStruct("Address", [withText("Street", "Long road"), withText("Town", "Ulm")]);
/**
 * "Longest side" and "Nothing" have no value, which the test with the second condition relies on.
 * Only "Dimensions" is open from the start.
 */
const provider = new TestDataProvider(
  {
    Dimensions: [withText("Length", "6 m"), withText("Height", "3 m"), createRecord("Longest side")],
    Place: [address, createArray("Names", [withText("", "Long wall"), withText("", "West")])],
    "Long term": [withText("Upkeep", "Yearly"), createRecord("Nothing")],
  },
  {
    categories: ["Dimensions", "Place", "Long term"].map((name) => ({
      name,
      label: name,
      expand: name === "Dimensions",
    })),
  },
);

/**
 * A struct becomes a pair of its name and the names of its members, while an array gives its name
 * alone, whatever items it has.
 */
const getNames = (records: readonly PropertyRecord[]): unknown[] =>
  records.map(({ property, value }) =>
    "members" in value ? [property.name, getNames(Object.values(value.members))] : property.name,
  );

describe("searching in properties", () => {
  test("keeps what matches, with all below a heading that does, and opens what it stands in", async () => {
    const { categories, records, matchesCount, getMatchByIndex } = await new FilteringPropertyDataProvider(
      provider,
      createSearch(" LONG "),
    ).getData();
    // "Nothing" doesn't contain the text, but stays because the heading "Long term" does. "Town"
    // goes, as only "Street" matches within "Address".
    expect(Object.entries(records).map(([name, kept]) => [name, getNames(kept)])).toEqual([
      ["Dimensions", ["Longest side"]],
      ["Place", [["Address", ["Street"]], "Names"]],
      ["Long term", ["Upkeep", "Nothing"]],
    ]);
    // "Place" is opened for the matches in it. "Long term" stays closed, since only its heading
    // matches and that can be seen anyway.
    expect(categories.map(({ expand }) => expand)).toEqual([true, true, false]);
    expect(matchesCount).toBe(4);
    // The array item has an empty name of its own and is found as "Names_0". The fifth index is
    // beyond the four matches.
    expect(Array.from({ length: 5 }, (_, i) => getMatchByIndex(i)?.highlightedItemIdentifier)).toEqual([
      "Longest side",
      "Street",
      "Names_0",
      "Long term",
      undefined,
    ]);
  });

  test("leaves properties without a value out where they are hidden", async () => {
    const filterer = new CompositePropertyDataFilterer(createSearch("long"), And, new NonEmptyFilterer());
    const { records, matchesCount } = await new FilteringPropertyDataProvider(provider, filterer).getData();
    // The only match in "Dimensions" has no value, so nothing is left there and the category gets
    // no entry at all.
    expect(records).not.toHaveProperty("Dimensions");
    // The matching heading fulfils the search for both records, but not the second condition,
    // which "Nothing" fails.
    expect(getNames(records["Long term"])).toEqual(["Upkeep"]);
    // The four matches from before without "Longest side".
    expect(matchesCount).toBe(3);
  });

  test("is told of another text only when it finds something else", () => {
    const filterer = new LabelPropertyDataFilterer("Area");
    const onFilterChanged = vi.fn();
    new FilteringPropertyDataProvider(
      provider,
      new CompositePropertyDataFilterer(filterer, Or, new LabelPropertyDataFilterer()),
    ).onDataChanged.addListener(onFilterChanged);
    // Trimmed, this is the text that is already set, so no event is raised.
    filterer.filterText = "area ";
    expect(onFilterChanged).not.toHaveBeenCalled();
    filterer.filterText = "areas";
    // The event passes from the label filterer through the composite to the provider, all before
    // the assignment returns.
    expect(onFilterChanged).toHaveBeenCalledOnce();
  });
});

test("a search in a grid says when there is nothing, and finds again", async () => {
  const filterer = new LabelPropertyDataFilterer("nowhere");
  await render(
    <div style={{ height: 300 }}>
      <FilteringPropertyGrid width={320} dataProvider={provider} filterer={filterer} />
    </div>,
  );
  await expect.element(page.getByRole("status")).toHaveTextContent("There is nothing to show");
  // The grid has to be there still while the message is shown, or nothing would ask for the data
  // again.
  filterer.filterText = "height";
  await expect.element(page.getByRole("treeitem", { name: /^Height/ })).toBeVisible();
  await expect.element(page.getByRole("status")).not.toBeInTheDocument();
});

test("what is found in newer data counts, also when that of before comes later", async () => {
  const column = await new TestDataProvider({ Dimensions: [withText("Width", "1 m")] }).getData();
  const wall = new TestDataProvider({ Dimensions: [withText("Length", "6 m")] });
  const late = Promise.withResolvers<typeof column>();
  // Only the first call gets the promise that is held back; later ones reach the real getData.
  const asked = vi.spyOn(wall, "getData").mockReturnValueOnce(late.promise);
  const onDataFiltered = vi.fn();
  await render(
    <div style={{ height: 300 }}>
      <FilteringPropertyGrid
        width={320}
        dataProvider={wall}
        filterer={new LabelPropertyDataFilterer("length")}
        onDataFiltered={onDataFiltered}
      />
    </div>,
  );
  // The first request has to be waiting before the change is raised, or the newer request would
  // get the late promise.
  await vi.waitUntil(() => asked.mock.calls.length === 1);
  wall.onDataChanged.raiseEvent();
  await expect.element(page.getByRole("treeitem", { name: /^Length/ })).toBeVisible();
  // The late data has only "Width", which "length" doesn't match. If it counted, there would be a
  // second report and the empty message.
  late.resolve(column);
  // A timer runs after the pending promise callbacks, so the late answer has been dealt with by
  // then.
  await new Promise((resolve) => setTimeout(resolve));
  expect(onDataFiltered).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ matchesCount: 1 }));
  expect(page.getByRole("status").elements()).toEqual([]);
});
