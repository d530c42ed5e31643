/*
 * Checks content from the request to the finished texts, by calling `PresentationRpcImpl` on the
 * sample model. Each test opens the sample through `openContent` and spreads its request over a
 * shared base: `pane`, which merges all instances into one record, or `table`, which gives a row
 * for each part. Expected values are either fixed texts known from the sample or are read from the
 * database beside the request.
 */
import { describe, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { Code } from "#common/element/Code.ts";
import type { ItemProps, MergedItemProps } from "#common/presentation/ContentProps.ts";
import type { FieldDescriptor } from "#common/presentation/DescriptorProps.ts";
import type { KeySetProps } from "#common/presentation/KeySetProps.ts";
import type { ContentRequest } from "#common/presentation/PresentationRequests.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { HILITE_RULESET } from "#common/presentation/rulesets/HILITE_RULESET.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";

const rpc = new PresentationRpcImpl();
/**
 * The display type turns on merging, so several keys give one record with `mergedFieldNames`, and
 * a single key gives an ordinary item.
 */
const pane = { rulesetOrId: "ElementProperties", locale: "en", descriptor: { displayType: "PropertyPane" } };

function openContent() {
  const db = openSample();
  const model = db.getRpcProps();
  // The class is written in lower case and with a point on purpose: keys in this form have to work
  // as well as those with a colon. All labels stand under this base class, whatever their own
  // class is.
  const keysOf = (...labels: string[]): KeySetProps => ({
    instanceKeys: [["fundocore.element", labels.map((label) => findPart(db, label))]],
    nodeKeys: [],
  });
  // The spread is shallow, so a `descriptor` in the request replaces that of the pane completely.
  // A response without a result reads as no items.
  const readItems = async (request: ContentRequest): Promise<readonly (ItemProps | MergedItemProps)[]> =>
    (await rpc.getPagedContent(model, { ...pane, ...request })).result?.items ?? [];
  return { db, model, keysOf, readItems };
}

/**
 * Selects by class and needs no keys. As it is polymorphic, it takes in walls, slabs and pipes,
 * which is what makes fields that only some rows have.
 */
const parts: Ruleset = {
  id: "parts",
  rules: [
    {
      ruleType: "Content",
      specifications: [
        {
          specType: "ContentInstancesOfSpecificClasses",
          classes: { schemaName: "SampleBuilding", classNames: ["Part"], arePolymorphic: true },
        },
      ],
    },
  ],
};
const noKeys: KeySetProps = { instanceKeys: [], nodeKeys: [] };
/**
 * The class has a colon here, while the names of fields in the results have a point, as in
 * `SampleBuilding.Slab.Thickness`.
 */
const thickness: FieldDescriptor = {
  type: "Properties",
  pathFromSelectToPropertyClass: [],
  properties: [{ class: "SampleBuilding:Slab", name: "Thickness" }],
};

// The stored thickness is 0.3 m. That is 11.81 inches, and the nearest sixteenth is 11 13/16.
test.each([
  ["metric", "300 mm"],
  ["imperial", `0'-11 13/16"`],
] as const)("writes quantities in the %s system", async (unitSystem, expected) => {
  const { keysOf, readItems } = openContent();
  const [roof] = await readItems({ keys: keysOf("Roof"), unitSystem });
  expect([roof.label.displayValue, roof.classInfo?.label]).toEqual(["Roof", "Slab"]);
  expect(roof.displayValues["SampleBuilding.Slab.Thickness"]).toBe(expected);
});

test("separates the digits of all numbers as people want it, whatever the formats of the model say", async () => {
  const { keysOf, readItems } = openContent();
  const separators = { decimalSeparator: ",", thousandSeparator: ".", groupsDigits: true };
  const read = async (label: string, unitSystem: "metric" | "imperial") =>
    (await readItems({ keys: keysOf(label), unitSystem, separators }))[0].displayValues;
  // The plain point of 5.6 becomes a comma through the request alone.
  expect((await read("Wall 2.2", "metric"))["SampleBuilding.Wall.Length"]).toBe("5,6 m");
  const { "FundoCore.GeometricElement3d.Origin": origin } = await read("Roof", "imperial");
  // The height of 14.8 m is 48.556 ft. The coordinates are parted by semicolons because the comma
  // is already the decimal separator.
  expect(origin).toBe("(0,0 ft; 0,0 ft; 48,556 ft)");
});

test("merges what instances have in common, and names what differs", async () => {
  const { keysOf, readItems } = openContent();
  const [merged] = await readItems({ keys: keysOf("Wall 1.1", "Cold main 1") });
  const text = expect.any(String);
  // The keys are grouped by class, in the order of the class names: the pipe comes first although
  // the wall was asked for first.
  expect(merged).toMatchObject({
    instanceKeys: [
      ["SampleBuilding:Pipe", text],
      ["SampleBuilding:Wall", text],
    ],
  });
  expect(merged.displayValues).toMatchObject({ "SampleBuilding.Part.Storey": "1" });
  // Wall and pipe each have a length, and the two share one field, named after the pipe. The
  // lengths differ, so it is listed as merged and not given a value.
  expect(merged.mergedFieldNames.filter((name) => name.endsWith("Length"))).toEqual(["SampleBuilding.Pipe.Length"]);
  const names = [...Object.keys(merged.values), ...merged.mergedFieldNames];
  // A field that one of the two classes lacks must appear in neither list: it is left out, not
  // reported as differing.
  expect(names.filter((name) => /Diameter|FireRating/.test(name))).toEqual([]);
  expect(merged.classInfo).toBeUndefined();
});

test("finds all fields in which hundreds of instances differ, and one that a single instance has changed", async () => {
  const { db, readItems } = openContent();
  const ids = [...db.queryEntityIds({ from: "SampleBuilding.Part" })];
  const keys: KeySetProps = {
    instanceKeys: [["FundoCore:Element", CompressedId64Set.sortAndCompress(ids)]],
    nodeKeys: [],
  };
  const merge = async () => new Set((await readItems({ keys }))[0].mergedFieldNames);
  const code = "FundoCore.Element.CodeValue";
  // At the start the storeys differ and the codes agree, which makes the code a field that a
  // single edit can move to the other side.
  const differing = await merge();
  expect([differing.has("SampleBuilding.Part.Storey"), differing.has(code)]).toEqual([true, false]);
  // An instance just past the middle, so that a comparison of merely the first or last instances
  // would miss the change.
  const changed = ids[Math.floor(ids.length / 2) + 1];
  withEditTxn(db, (txn) => txn.updateElement({ id: changed, code: { ...Code.createEmpty(), value: "A1" } }));
  // `add` returns the set itself, so exactly the code may have joined what differed before. The
  // second request also has to see the edit and not an earlier answer.
  expect(await merge()).toEqual(differing.add(code));
});

test("names the instances that properties lead to by their own classes", async () => {
  const { keysOf, readItems, model } = openContent();
  const [wall] = await readItems({ keys: keysOf("Wall 1.1") });
  const key = wall.values["FundoCore.Element.Model"];
  // The class has to be that of the model itself, and not a more general one that the property
  // might declare.
  expect(key).toEqual({ className: "FundoCore:PhysicalModel", id: expect.any(String) });
  // The partition has the same id.
  const keys = { instanceKeys: [["FundoCore:PhysicalModel", [(key as { id: string }).id]]], nodeKeys: [] } as const;
  // The id alone is ambiguous here, so the class in the key has to decide: the answer is the model
  // and not the partition.
  const { result } = await rpc.getPagedContent(model, { ...pane, keys });
  expect(result?.items.map(({ label, classInfo }) => [label.displayValue, classInfo?.name])).toEqual([
    ["Envelope", "FundoCore:PhysicalModel"],
  ]);
});

test("adds the aspects and the type of an element in categories of their own", async () => {
  const { db, keysOf, readItems, model } = openContent();
  const id = findPart(db, "Wall 1.1");
  // Gives this one wall an aspect, with a text that can be recognized in the nested record.
  withEditTxn(db, (txn) =>
    txn.insertAspect({
      classFullName: "FundoCore:ChannelRootAspect",
      element: { id, relClassName: "FundoCore:ElementOwnsChannelRootAspect" },
      owner: "masons",
    }),
  );
  const keys = keysOf("Wall 1.1");
  const { result } = await rpc.getPagedContent(model, { ...pane, keys, withDescriptor: true });
  const nested = result?.descriptor?.fields.find((field) => "nestedFields" in field);
  const [owner] = nested && "nestedFields" in nested ? nested.nestedFields : [];
  // The category is found through the nested field and not through the outer one, because the
  // outer field stands in the root category.
  expect(result?.descriptor?.categories.find(({ name }) => name === owner.category)?.label).toBe("Channel root aspect");
  // The value of a nested field is a list of records, one for each related instance, and each has
  // display values of its own.
  const records = result?.items[0].values[nested?.name ?? ""];
  expect(records).toMatchObject([{ displayValues: { [owner.name]: "masons" } }]);
  // The second wall was given no such aspect, so the records differ and the whole nested field
  // counts as merged.
  const [merged] = await readItems({ keys: keysOf("Wall 1.1", "Wall 1.2") });
  expect(merged.mergedFieldNames).toContain(nested?.name);
});

test("gives 250 labels in the order of their keys, also when one instance is gone", async () => {
  const { db, model } = openContent();
  // Reversed, so that labels returned in the order of the query instead of that of the keys would
  // fail.
  const ids = [...db.queryEntityIds({ from: "SampleBuilding.Part", where: "Parent.Id IS NULL" })]
    .slice(0, 250)
    .reverse();
  // Deleted after the ids were collected, so one key in the midst of the request leads to nothing.
  // Its label has to be empty and must not shift those after it.
  withEditTxn(db, (txn) => txn.deleteElement(ids[100]));
  const keys = ids.map((id) => ({ className: "SampleBuilding:Part", id }));
  const { result } = await rpc.getPagedDisplayLabelDefinitions(model, { keys });
  const expected = ids.map((id) => db.elements.tryGetElementProps(id)?.userLabel ?? "");
  expect(result?.items.map(({ displayValue }) => displayValue)).toEqual(expected);
  // Guards the expectation itself: the deleted part alone has no label, so the comparison above
  // isn't one of empty texts.
  expect(expected.filter((label) => label === "")).toHaveLength(1);
});

describe("a table of all parts", () => {
  // `Grid` doesn't merge, so each part is an item of its own, and the ruleset finds the parts
  // without any keys.
  const table = { rulesetOrId: parts, keys: noKeys, descriptor: { displayType: "Grid" } };

  test.each([
    ["its label", undefined],
    ["a property that only some have", { field: thickness, direction: "Descending" }],
  ] as const)("has each part on one page, ordered by %s", async (_, sorting) => {
    const { db, readItems } = openContent();
    const request = { ...table, descriptor: { ...table.descriptor, ...(sorting && { sorting }) } };
    const ids: string[] = [];
    // Asks for pages from 0, 250, 500 and so on until one is empty, so the test needn't know how
    // many parts there are.
    for (let start = 0; ; start += 250) {
      const items = await readItems({ ...request, paging: { start, size: 250 } });
      if (items.length === 0) break;
      // Descending puts the thickest slab first. Parts without a thickness have to follow it and
      // must not lead the table.
      if (start === 0 && sorting) expect(items[0].displayValues["SampleBuilding.Slab.Thickness"]).toBe("400 mm");
      ids.push(...items.flatMap((item) => ("primaryKeys" in item ? item.primaryKeys[0].id : [])));
    }
    // Both sides are sorted because membership is what counts here. A part repeated or skipped
    // between two pages would make the lists differ.
    expect(ids.sort()).toEqual([...db.queryEntityIds({ from: "SampleBuilding.Part" })].sort());
  });

  // The thickness is compared in metres as stored, so a slab of 200 mm isn't above 0.2. The
  // category is matched by its label, since the property itself holds an id.
  test.each([
    ['DisplayLabel ~ "slab"', 4],
    ["[SampleBuilding.Slab.Thickness] > 0.2", 50],
    ['[FundoCore.GeometricElement3d.Category] ~ "GLAZ"', 16],
  ])("is filtered by %s", async (fieldsFilterExpression, expected) => {
    const { model } = openContent();
    const request = { ...table, descriptor: { ...table.descriptor, fieldsFilterExpression } };
    expect((await rpc.getContentSetSize(model, request)).result).toBe(expected);
  });

  test("lists for each field what its rows have, and orders them by it both ways", async () => {
    const { model, readItems } = openContent();
    const instanceFilter = { expression: "this.Storey = 1", selectClassName: "SampleBuilding:Part" };
    const request = { ...table, descriptor: { ...table.descriptor, instanceFilter }, unitSystem: "metric" } as const;
    const { result } = await rpc.getPagedContent(model, { ...request, withDescriptor: true });
    const { fields = [], classesMap = {} } = result?.descriptor ?? {};
    // The page writes dates itself.
    const texts = (items: readonly (ItemProps | MergedItemProps)[], { name, type }: (typeof fields)[number]) =>
      items.flatMap(({ values, displayValues }) => {
        // Dates are compared by their raw values. Missing and empty texts become an empty array,
        // which `flatMap` drops, and values that aren't texts are compared as JSON.
        const text = (type.typeName === "dateTime" ? values : displayValues)[name] ?? "";
        return typeof text === "string" ? text || [] : JSON.stringify(text);
      });
    for (const field of fields) {
      // Nested fields have no properties of their own and are passed over.
      if (!("properties" in field)) continue;
      const properties = field.properties.map(({ property }) => ({
        class: classesMap[property.classInfo].name,
        name: property.name,
      }));
      const fieldDescriptor: FieldDescriptor = { type: "Properties", pathFromSelectToPropertyClass: [], properties };
      // Asked with the same filter as the table, so the values listed have to be exactly those of
      // the rows.
      const distinct = await rpc.getPagedDistinctValues(model, { ...request, fieldDescriptor });
      const listed = distinct.result?.items.flatMap(({ displayValue }) => displayValue || []);
      const shown = new Set(texts(result?.items ?? [], field));
      // Sorted on both sides, as the order of the list isn't the point here. The name of the field
      // tells which one failed.
      expect(listed?.sort(), field.name).toEqual([...shown].sort());
      // Points go by their first coordinate. What is missing comes last both ways.
      const [up, down] = await Promise.all(
        (["Ascending", "Descending"] as const).map(async (direction) => {
          const sorting = { field: fieldDescriptor, direction };
          const items = await readItems({ ...request, descriptor: { ...request.descriptor, sorting } });
          return texts(items, field).map((text) => text.split(",")[0]);
        }),
      );
      // Read backwards, the descending order has to equal the ascending one. Rows without a value
      // were dropped by `texts`, so their place at the end in both directions doesn't disturb
      // this.
      expect(down.reverse(), field.name).toEqual(up);
    }
  });

  test("lists the values of a field, each as people see it", async () => {
    const { model } = openContent();
    const request = { ...table, fieldDescriptor: thickness, unitSystem: "metric" } as const;
    const { result } = await rpc.getPagedDistinctValues(model, request);
    const texts = result?.items.map(({ displayValue }) => displayValue);
    expect(texts).toEqual(["170 mm", "200 mm", "300 mm", "400 mm"]);
    // The raw values behind a text come with it: 170 mm stands for a stored 0.17.
    expect(result?.items[0].groupedRawValues).toEqual([0.17]);
  });
});

test("lights up what is in a subject, a category or an element", async () => {
  const { db, model } = openContent();
  const read = async (className: string, id: string) => {
    const keys: KeySetProps = { instanceKeys: [[className, [id]]], nodeKeys: [] };
    const { result } = await rpc.getPagedContent(model, { rulesetOrId: HILITE_RULESET, keys });
    return result?.items.map(({ label, extendedData }) => [label.displayValue, extendedData]);
  };
  const structure = { isModel: true };
  // A subject can bring several models, so it is enough that this one is among them. `isModel`
  // tells the receiver that the id is that of a model.
  expect(await read("FundoCore:Subject", "0x1")).toContainEqual(["Structure", structure]);
  // An element lights up as itself and needs no mark, whereas models and subcategories are told
  // apart by their extended data.
  expect(await read("FundoCore:Element", findPart(db, "Roof"))).toEqual([["Roof", undefined]]);
  const [category] = db.queryEntityIds({ from: "FundoCore.SpatialCategory", where: "CodeValue='Walls'" });
  // What comes back for a category is its subcategory, here of the same name, so the mark is what
  // shows the difference.
  expect(await read("FundoCore:SpatialCategory", category)).toEqual([["Walls", { isSubCategory: true }]]);
});
