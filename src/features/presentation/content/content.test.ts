/*
 * Checks how descriptors are read and written, how records are traversed, and what is built from
 * the traversal. Most tests share one small content written by hand, a wall with a plain value, a
 * list, a struct and related parts in two categories. The records for it are made apart, with as
 * many parts as a test needs. Helpers then reduce the results to plain objects that can be
 * compared at a glance.
 */
import { describe, expect, test } from "vitest";
import type { ContentProps } from "#common/presentation/ContentProps.ts";
import type { FieldProps, TypeDescription } from "#common/presentation/DescriptorProps.ts";
import mergedPair from "#common/presentation/testing/mergedPairContent.json" with { type: "json" };
import wall from "#common/presentation/testing/wallContent.json" with { type: "json" };
import { isArrayValue, isStructValue, type PropertyValue } from "#frontend/property/PropertyValue.ts";
import { Content, type Item } from "./Content.ts";
import type { ArrayValueProps } from "./ContentVisitor.ts";
import { createContentTraverser } from "./createContentTraverser.ts";
import { createElementPropertiesBuilder } from "./createElementPropertiesBuilder.ts";
import { Descriptor } from "./Descriptor.ts";
import type { PropertiesField } from "./fields.ts";
import { getPropertyValue, hexToDec } from "./getPropertyValue.ts";
import { findField } from "./records/findField.ts";
import { InternalPropertyRecordsBuilder } from "./records/InternalPropertyRecordsBuilder.ts";

const text: TypeDescription = { valueFormat: "Primitive", typeName: "string" };
const common = { category: "root", isReadonly: false, priority: 0 };

/**
 * The options are spread last, so they replace the defaults: Colour gets the category "child" and
 * Tags an array type this way.
 */
function createField(name: string, options: Partial<FieldProps> = {}): FieldProps {
  const properties = [{ property: { classInfo: "0x2", name, type: "string" } }];
  return { ...common, name, label: name, type: text, properties, ...options } as FieldProps;
}

/** A wall with parts in two categories, a list and a struct. */
const nested: ContentProps = {
  descriptor: {
    categories: [
      { name: "child", label: "Child", priority: 0, parent: "root" },
      { name: "root", label: "Root", priority: 0 },
    ],
    fields: [
      createField("Name"),
      createField("Tags", {
        type: { valueFormat: "Array", typeName: "string[]", memberType: text },
        itemsField: createField("Tag"),
      } as Partial<FieldProps>),
      createField("Maker", {
        type: { valueFormat: "Struct", typeName: "Maker", members: [{ name: "City", label: "City", type: text }] },
        memberFields: [createField("City")],
      } as Partial<FieldProps>),
      {
        ...common,
        name: "Parts",
        label: "Parts",
        type: { valueFormat: "Struct", typeName: "Part", members: [] },
        autoExpand: true,
        pathToPrimaryClass: [
          { sourceClassInfo: "0x3", relationshipInfo: "0x4", targetClassInfo: "0x2", isForwardRelationship: false },
        ],
        nestedFields: [
          createField("Size"),
          createField("Colour", { category: "child" }),
          createField("Gloss", { category: "child" }),
        ],
      },
    ],
    selectClasses: [{ selectClassInfo: "0x2", isPolymorphic: false }],
    classesMap: {
      "0x2": { name: "Test:Wall", label: "Wall" },
      "0x3": { name: "Test:Part", label: "Part" },
      "0x4": { name: "Test:WallHasParts", label: "Has parts" },
    },
    connectionId: "",
    inputKeysHash: "",
    sortingFieldName: "Colour",
  },
  contentSet: [],
};

/**
 * The Parts get the sizes "0 m", "1 m" and so on, up to the count; 0 gives an empty list. The
 * merged names apply to the wall itself, while the parts have no merged fields.
 */
function createItem(partCount: number, mergedFieldNames: string[] = []): Item {
  // Raw and display values of a part are the same object, so tests that must tell them apart use
  // the wall's own values, such as "north" and "North".
  const record = (values: Record<string, string>) => ({
    primaryKeys: [],
    values,
    displayValues: values,
    mergedFieldNames: [],
  });
  return {
    primaryKeys: [{ className: "Test:Wall", id: "0x10" }],
    label: { displayValue: "A wall", rawValue: "A wall", typeName: "string" },
    values: {
      Name: "north",
      Tags: ["a", "b"],
      Maker: { City: "Aachen" },
      Parts: Array.from({ length: partCount }, (_, i) => record({ Size: `${i} m`, Colour: `red ${i}`, Gloss: "matt" })),
    },
    displayValues: { Name: "North", Tags: ["A", "B"], Maker: { City: "Aachen" } },
    mergedFieldNames,
  };
}

/**
 * Takes an object as well as JSON text; the tests below pass both.
 */
const read = (props: unknown) => Content.fromJSON(props as ContentProps) as Content;

describe("a descriptor", () => {
  test.each([
    ["wall", wall],
    ["merged pair", mergedPair],
    ["nested", nested],
  ])("of a %s comes back as it was written", (_, props) => {
    // Goes from text to Content and back through text, so the comparison sees what would really be
    // stored or sent.
    const written = JSON.parse(JSON.stringify(read(JSON.stringify(props)))) as ContentProps;
    // Classes that nothing refers to are left out.
    const { classesMap } = props.descriptor;
    // The given map may have more classes than the written one, but a class that was written must
    // be the same in both.
    expect(classesMap).toMatchObject(written.descriptor.classesMap);
    // The given map then takes the place of the written one, so that the rest can be compared
    // exactly. Sending the props through JSON as well drops keys that are undefined.
    expect({ ...written, descriptor: { ...written.descriptor, classesMap } }).toEqual(
      JSON.parse(JSON.stringify(props)),
    );
  });

  test("has its fields chosen by descriptors, with those that they are in", () => {
    const { descriptor } = read(nested);
    // The second argument lets the search go into nested fields; without it, Colour inside Parts
    // would not be a field at the top.
    const find = (name: string) => (descriptor.getFieldByName(name, true) as PropertiesField).getFieldDescriptor();
    // Applies a selector to a copy of the descriptor and gives the names that remain. A nested
    // content field becomes a list with its own name first, then those of its children.
    const choose = (type: "include" | "exclude", ...names: string[]) =>
      new Descriptor({ ...descriptor, fieldsSelector: { type, fields: names.map(find) } }).selectedFields.map(
        (field) =>
          field.isNestedContentField() ? [field.name, ...field.nestedFields.map(({ name }) => name)] : field.name,
      );
    // The content has the path from the part to the wall, as a backward step. Here it starts at
    // the wall, so source and target are swapped and the step is forward.
    expect(find("Colour").pathFromSelectToPropertyClass).toEqual([
      {
        sourceClassName: "Test:Wall",
        relationshipName: "Test:WallHasParts",
        targetClassName: "Test:Part",
        isForwardRelationship: true,
      },
    ]);
    // The order of the choice counts: Gloss brings Parts to the front, and Size joins it there
    // although Name was chosen in between.
    expect(choose("include", "Gloss", "Name", "Size")).toEqual([["Parts", "Gloss", "Size"], "Name"]);
    // Leaving fields out keeps the order of the descriptor.
    expect(choose("exclude", "Name", "Gloss")).toEqual(["Tags", "Maker", ["Parts", "Size", "Colour"]]);
    // Parts disappears with the last of its children.
    expect(choose("exclude", "Size", "Colour", "Gloss")).toEqual(["Name", "Tags", "Maker"]);
    // The content names the sorting field but gives no direction, and ascending order comes out.
    expect(descriptor.createDescriptorOverrides()).toEqual({
      sorting: { field: find("Colour"), direction: "Ascending" },
    });
  });
});

/** What a grid would show, by categories and the names of properties. */
function buildRecords(item: Item): Record<string, unknown> {
  const records: Record<string, unknown> = {};
  // Unwraps lists and structs recursively down to the display values.
  const write = (value: PropertyValue): unknown => {
    if (isArrayValue(value)) return value.items.map((record) => write(record.value));
    if (isStructValue(value))
      return Object.fromEntries(Object.entries(value.members).map(([name, record]) => [name, write(record.value)]));
    return value.displayValue;
  };
  const { descriptor } = read(nested);
  const builder = new InternalPropertyRecordsBuilder(() => ({
    item,
    append({ record, fieldHierarchy }) {
      const { name } = record.property;
      // The category is part of the key because Parts yields two records with the same property
      // name, one in each category; without it the second would overwrite the first.
      records[`${fieldHierarchy.field.category.name} ${name}`] = record.isMerged ? "merged" : write(record.value);
      // Checks on the way that the name of a record's property leads back to the field it was made
      // from.
      expect(findField(descriptor, name)?.name).toBe(fieldHierarchy.field.name);
    },
  }));
  createContentTraverser(builder, descriptor)([item]);
  return records;
}

describe("records", () => {
  test("of related instances stand together by category, and differ from those of the item", () => {
    // Size belongs to "root", Colour and Gloss to "child", so the two parts are listed twice, each
    // time with the members of one category.
    expect(buildRecords(createItem(2))).toEqual({
      "root Name": "North",
      "root Tags": ["A", "B"],
      "root Maker": { City: "Aachen" },
      "root Parts": [{ Size: "0 m" }, { Size: "1 m" }],
      "child Parts": [
        { Colour: "red 0", Gloss: "matt" },
        { Colour: "red 1", Gloss: "matt" },
      ],
    });
  });

  test("show that the instances of an item differ", () => {
    // Merging Parts on the wall hides its children in both categories. The records that aren't
    // named here go unchecked.
    expect(buildRecords(createItem(1, ["Name", "Parts"]))).toMatchObject({
      "root Name": "merged",
      "child Parts": "merged",
    });
  });

  test("come with each list", () => {
    const { descriptor } = read(nested);
    const lists = new Map<string, unknown>();
    class ListVisitor extends InternalPropertyRecordsBuilder {
      /**
       * Returning false keeps the traversal out of the entries, so lists inside of lists are not
       * noted.
       */
      override startArray({ hierarchy, rawValues, displayValues }: ArrayValueProps): boolean {
        // Parts comes once for each of its categories, and the later call replaces the earlier one
        // under the same name.
        lists.set(hierarchy.field.name, [rawValues, displayValues]);
        return false;
      }
    }
    createContentTraverser(new ListVisitor((item) => ({ item, append() {} })), descriptor)([createItem(1)]);
    // The list gets the whole values of a part, also those that belong to the other category.
    const part = { Size: "0 m", Colour: "red 0", Gloss: "matt" };
    expect(Object.fromEntries(lists)).toEqual({
      Tags: [
        ["a", "b"],
        ["A", "B"],
      ],
      Parts: [[part], [part]],
    });
  });

  test("close what they have opened, also when a visitor fails", () => {
    const open: string[] = [];
    // push returns the new length, so the result is true and the traversal goes on inside.
    const start = (name: string) => () => open.push(name) > 0;
    const finish = () => void open.pop();
    const visitor = {
      startContent: start("content"),
      startItem: start("item"),
      startCategory: start("category"),
      startField: start("field"),
      startArray: start("array"),
      startStruct: start("struct"),
      finishContent: finish,
      finishItem: finish,
      finishCategory: finish,
      finishField: finish,
      finishArray: finish,
      finishStruct: finish,
      processFieldHierarchies() {},
      processMergedValue() {},
      processPrimitiveValue({ displayValue }: { readonly displayValue?: unknown }) {
        // Fails at the deepest point and carries the names of all that is open then.
        if (displayValue === "red 0") throw new Error(open.join());
      },
    };
    const traverse = createContentTraverser(visitor);
    // The two categories are "root" and "child", the array is Parts, the struct is its one part,
    // and the last field is Colour.
    expect(() => traverse(read(nested).descriptor, [createItem(1)])).toThrow(
      "content,item,category,category,field,array,struct,field",
    );
    // Each finish call has removed one name, so an empty list means that the error skipped none of
    // them.
    expect(open).toEqual([]);
  });
});

test("what is known of an element is a plain object, without empty categories", () => {
  const { descriptor } = read(nested);
  const parts = (values: readonly object[]) => ({ type: "array", valueType: "struct", values });
  const primitive = (value: string) => ({ type: "primitive", value });
  const build = createElementPropertiesBuilder();
  // The class is empty because the item has no classInfo. Child stands inside Root as its parent,
  // after the fields of Root.
  expect(build(descriptor, createItem(1))).toEqual({
    class: "",
    id: "0x10",
    label: "A wall",
    items: {
      Root: {
        type: "category",
        items: {
          Name: primitive("North"),
          Tags: { type: "array", valueType: "primitive", values: ["A", "B"] },
          Maker: { type: "struct", members: { City: primitive("Aachen") } },
          Parts: parts([{ Size: primitive("0 m") }]),
          Child: {
            type: "category",
            items: { Parts: parts([{ Colour: primitive("red 0"), Gloss: primitive("matt") }]) },
          },
        },
      },
    },
  });
  // With no values at all, Child and Root both stay empty and neither appears.
  expect(build(descriptor, { ...createItem(0), values: {}, displayValues: {} }).items).toEqual({});
});

describe("the value for a search of similar instances", () => {
  const { descriptor } = read(nested);
  const findValue = (name: string, item: Item) => {
    const field = descriptor.getFieldByName(name, true);
    return field ? getPropertyValue(item, field) : expect.unreachable(name);
  };

  test("is a plain one, also of the only related instance", () => {
    expect(findValue("Name", createItem(1))).toEqual({ raw: "north", display: "North" });
    expect(findValue("Size", createItem(1))).toEqual({ raw: "0 m", display: "0 m" });
  });

  // Tags is a list even with one part. Size has two values with two parts and none without parts,
  // and each case fails with a message of its own.
  test.each([
    ["Tags", 1, "primitive values"],
    ["Size", 2, "*-to-many"],
    ["Size", 0, "Invalid record value"],
  ])("is refused for %s of %d parts", (name, partCount, message) => {
    expect(() => findValue(name, createItem(partCount))).toThrow(message);
  });

  test("has ids in decimal, beyond what numbers hold", () => {
    // The id is 2^64 + 1, while a number is exact only up to 2^53, so a conversion by way of
    // Number would lose the final 1.
    expect(hexToDec("0x10000000000000001")).toBe("18446744073709551617");
  });
});
