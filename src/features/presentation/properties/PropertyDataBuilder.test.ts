/*
 * Runs PropertyDataBuilder over one made-up item and checks which fields end up as records under
 * which options. The JSON below becomes a descriptor and a content set, the traverser feeds these
 * to the builder, and the labels are then read from the finished data. The four fields cover a
 * filled text, a missing text, an empty list and a filled list, so the effect of an option shows
 * in the names it lets through.
 */
import { expect, test } from "vitest";
import type { ContentProps } from "#common/presentation/ContentProps.ts";
import type { FieldProps, TypeDescription } from "#common/presentation/DescriptorProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Content } from "#features/presentation/content/Content.ts";
import { createContentTraverser } from "#features/presentation/content/createContentTraverser.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { PropertyDataBuilder, type PropertyDataBuilderProps } from "./PropertyDataBuilder.ts";

const text: TypeDescription = { valueFormat: "Primitive", typeName: "string" };
const list: TypeDescription = { valueFormat: "Array", typeName: "string[]", memberType: text };

const createField = (name: string, type: TypeDescription, others: object = {}) =>
  ({
    ...{ name, label: name, type, category: "root", isReadonly: false, priority: 0 },
    properties: [{ property: { classInfo: "0x1", name, type: type.typeName } }],
    ...others,
  }) as FieldProps;
const createList = (name: string) => createField(name, list, { itemsField: createField("Item", text) });

const content = {
  descriptor: {
    categories: [{ name: "root", label: "Root", priority: 0 }],
    fields: [createField("Name", text), createField("Note", text), createList("Tags"), createList("Parts")],
    selectClasses: [{ selectClassInfo: "0x1", isPolymorphic: false }],
    classesMap: { "0x1": { name: "Test:Wall", label: "Wall" } },
    connectionId: "",
    inputKeysHash: "",
  },
  contentSet: [
    {
      primaryKeys: [],
      label: { displayValue: "", rawValue: "", typeName: "string" },
      values: { Name: "north", Tags: [], Parts: ["a"] },
      displayValues: { Name: "North", Tags: [], Parts: ["A"] },
      mergedFieldNames: [],
    },
  ],
} as unknown as ContentProps;

// Note has no value and Tags is an empty list, so the default options leave Name and Parts. As a
// favourite, Tags comes first in the category of favourites and again in its own, though it is
// empty. Without composite values both lists go, and Note is still dropped for having no value.
test.each<[what: string, options: Partial<PropertyDataBuilderProps> & { readonly favorite?: string }, names: string[]]>(
  [
    ["all", { includeWithNoValues: true }, ["Name", "Note", "Tags", "Parts"]],
    ["those with values", {}, ["Name", "Parts"]],
    ["favourites, whatever they hold", { favorite: "Tags" }, ["Tags", "Name", "Tags", "Parts"]],
    ["plain values", { includeWithCompositeValues: false }, ["Name"]],
  ],
)("a grid shows %s", async (_, { favorite, ...options }, expected) => {
  const { descriptor, contentSet } = expectDefined(Content.fromJSON(content));
  const builder = await PropertyDataBuilder.create({
    varnix: { key: "one", name: "one" } as VarnixConnection,
    descriptor,
    ...{ includeWithNoValues: false, includeWithCompositeValues: true, wantNestedCategories: false },
    favoritesLabel: "Favourites",
    callbacks: {
      isFavorite: async ({ name }) => name === favorite,
      isHidden: () => false,
      // Neither sort callback moves anything, so the names come out in the order in which the
      // records were appended.
      sortCategories: () => {},
      sortFields: async () => {},
    },
    ...options,
  });
  createContentTraverser(builder, descriptor)(contentSet);
  const { records } = await builder.getPropertyData();
  const names = Object.values(records).flatMap((list) => list.map(({ property }) => property.displayLabel));
  expect(names).toEqual(expected);
});
