/*
 * Builds a small model before each test and checks which related instances a content request
 * reaches from one element, and how they are shown. The four labelled parts refer to each other in
 * a ring with two branches, and the pump also owns a motor that owns a bolt, so paths can meet,
 * return to their start and go down several levels. Each test puts a specification through `read`,
 * which sends it with the id in `first` as the only key.
 */
import { beforeEach, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { openOwnModel } from "#backend/presentation/testing/openOwnModel.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { FieldDescriptor } from "#common/presentation/DescriptorProps.ts";
import type { ContentSpecification, RelatedPath } from "#common/presentation/Ruleset.ts";

const text = (name: string, more = {}) => ({ name, type: "PrimitiveProperty", typeName: "string", ...more });
/**
 * `Settings` is a string like `City` and differs only in its extended type `Json`, so the last
 * test can tell that this type alone keeps a member out.
 */
const items = {
  Place: { schemaItemType: "StructClass", properties: [text("City"), text("Settings", { extendedTypeName: "Json" })] },
  Part: {
    schemaItemType: "EntityClass",
    baseClass: "FundoCore.InformationRecordElement",
    properties: [{ name: "Place", type: "StructProperty", typeName: "Own.Place" }],
  },
};
const refers = { relationship: "FundoCore:ElementRefersToElements", direction: "Forward" } as const;
const owns = { relationship: "FundoCore:ElementOwnsChildElements", direction: "Forward" } as const;

let db: StandaloneDb;
let first: string;

/** A system refers to a pump and a valve, both of these to a tank, and the tank to the system. */
beforeEach(() => {
  db = openOwnModel(items);
  withEditTxn(db, (txn) => {
    const props = { classFullName: "Own:Part", model: "0x1", code: Code.createEmpty() };
    const place = { city: "Bern", settings: "{}" };
    const add = (userLabel: string, parent?: string) =>
      txn.insertElement({
        ...props,
        userLabel,
        place,
        ...(parent !== undefined && { parent: { id: parent, relClassName: owns.relationship } }),
      } as Parameters<typeof txn.insertElement>[0]);
    // The arrow function matters: `map(add)` would also hand on the index as `parent`, and the
    // parts would be inserted as children of 0 to 3.
    const [system, pump, valve, tank] = ["system", "pump", "valve", "tank"].map((label) => add(label));
    add("bolt", add("motor", pump));
    for (const [sourceId, targetId] of [
      [system, pump],
      [system, valve],
      [pump, tank],
      [valve, tank],
      [tank, system],
    ])
      txn.insertRelationship({ classFullName: refers.relationship, sourceId, targetId });
    first = system;
  });
});

/**
 * Reads `first` when called, so call it inside a test, after `beforeEach` has set the id.
 */
const createRequest = (specification: ContentSpecification) => ({
  rulesetOrId: { id: "related", rules: [{ ruleType: "Content" as const, specifications: [specification] }] },
  keys: { instanceKeys: [["Own:Part", [first]] as const], nodeKeys: [] },
  locale: "en",
});

async function read(specification: ContentSpecification) {
  const { result } = await new PresentationRpcImpl().getPagedContent(db.getRpcProps(), createRequest(specification));
  return result?.items ?? [];
}

// A recursive step may be taken zero times: valve owns nothing and is still found in the first
// case, where system and tank are missing because `refers` is taken exactly once. In the second
// case the ring leads back to system, and tank is listed once although pump and valve both lead to
// it.
test.each<[string, RelatedPath, string[]]>([
  ["one step and then any number", [refers, { ...owns, isRecursive: true }], ["bolt", "motor", "pump", "valve"]],
  [
    "any number of two kinds of steps",
    [
      { ...refers, isRecursive: true },
      { ...owns, isRecursive: true },
    ],
    ["bolt", "motor", "pump", "system", "tank", "valve"],
  ],
])("takes %s", async (_, path, expected) => {
  const found = await read({ specType: "RelatedInstances", path });
  expect(found.map(({ label }) => label.displayValue)).toEqual(expected);
});

test("shows what is related both ways in two fields, and each instance once", async () => {
  const backwards = { ...refers, direction: "Backward" } as const;
  // The third path reaches tank through pump and again through valve, so a single "tank" in the
  // last list shows that duplicates are dropped.
  const paths: RelatedPath[] = [[refers], [backwards], [refers, refers]];
  const relatedProperties = paths.map((path) => ({ path, properties: ["UserLabel"] }));
  const specification = { specType: "SelectedNodeInstances", relatedProperties } as const;
  const [{ values }] = await read(specification);
  const related = Object.values(values).filter((value) => Array.isArray(value));
  const labels = related.map((list) => list.flatMap((record) => Object.values(Object(record).displayValues)));
  expect(labels).toEqual([["pump", "valve"], ["tank"], ["tank"]]);

  const listValues = async (...directions: boolean[]) => {
    // Describes the same paths by their directions: `[true, true]` becomes two forward steps, of
    // which just the last one targets `Own:Part`. The distinct values must then equal the labels
    // in the content.
    const fieldDescriptor: FieldDescriptor = {
      type: "Properties",
      pathFromSelectToPropertyClass: directions.map((isForwardRelationship, index) => ({
        sourceClassName: "FundoCore:Element",
        targetClassName: index === directions.length - 1 ? "Own:Part" : "FundoCore:Element",
        relationshipName: refers.relationship,
        isForwardRelationship,
      })),
      properties: [{ class: "FundoCore:Element", name: "UserLabel" }],
    };
    const request = { ...createRequest(specification), fieldDescriptor };
    const { result } = await new PresentationRpcImpl().getPagedDistinctValues(db.getRpcProps(), request);
    return result?.items.map(({ displayValue }) => displayValue);
  };
  expect([await listValues(true), await listValues(false), await listValues(true, true)]).toEqual(labels);
});

test("leaves out members of structs that mean nothing to people", async () => {
  const [{ displayValues }] = await read({ specType: "SelectedNodeInstances" });
  expect(displayValues["Own.Part.Place"]).toEqual({ City: "Bern" });
});
