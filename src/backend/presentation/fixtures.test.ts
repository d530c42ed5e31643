/*
 * Holds the JSON samples under `#common/presentation/testing` to what `PresentationRpcImpl` really
 * answers for the sample model. Two cases ask for the content of chosen parts, one for a level of
 * tree nodes. When an answer of the engine changes, these tests fail until the samples agree
 * again.
 */
import { expect, test } from "vitest";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { FieldDescriptor } from "#common/presentation/DescriptorProps.ts";
import { listInstanceKeys } from "#common/presentation/listInstanceKeys.ts";
import type { ContentRequest } from "#common/presentation/PresentationRequests.ts";
import classGroups from "#common/presentation/testing/classGroupsLevel.json" with { type: "json" };
import mergedPair from "#common/presentation/testing/mergedPairContent.json" with { type: "json" };
import wall from "#common/presentation/testing/wallContent.json" with { type: "json" };
import { PresentationRpcImpl } from "./PresentationRpcImpl.ts";
import { buildingTree } from "./testing/buildingTree.ts";

const rpc = new PresentationRpcImpl();

function field(className: string, name: string): FieldDescriptor {
  return { type: "Properties", pathFromSelectToPropertyClass: [], properties: [{ class: className, name }] };
}

/**
 * Both content cases ask for this same list, so the pair is also asked for the fields of
 * `SampleBuilding:Wall`.
 */
const fields = [
  field("FundoCore:Element", "UserLabel"),
  field("FundoCore:GeometricElement3d", "Category"),
  field("FundoCore:GeometricElement3d", "Origin"),
  field("SampleBuilding:Part", "Storey"),
  field("SampleBuilding:Part", "InstalledOn"),
  field("SampleBuilding:Wall", "Length"),
  field("SampleBuilding:Wall", "IsLoadBearing"),
  field("SampleBuilding:Wall", "FireRating"),
];

// The first column only fills the title; the labels pick the instances, and the last column is the
// expected answer.
test.each([
  ["a wall", ["Wall 1.1"], wall],
  ["a wall and a pipe", ["Wall 1.1", "Cold main 1"], mergedPair],
])("tests of the page are given what the engine answers for %s", async (_, labels, expected) => {
  const db = openSample();
  // All ids are passed under `FundoCore:Element`, whatever the class of the part.
  const request: ContentRequest = {
    rulesetOrId: "ElementProperties",
    locale: "en",
    unitSystem: "metric",
    keys: { instanceKeys: [["FundoCore:Element", labels.map((label) => findPart(db, label))]], nodeKeys: [] },
    descriptor: { displayType: "PropertyPane", fieldsSelector: { type: "include", fields } },
    withDescriptor: true,
  };
  const { result } = await rpc.getPagedContent(db.getRpcProps(), request);
  // Items come in two shapes. Those with `primaryKeys` stay as they are; the others carry
  // `instanceKeys`, which are listed as `primaryKeys` to match the samples.
  const contentSet = result?.items.map((item) => {
    if ("primaryKeys" in item) return item;
    const { instanceKeys, ...merged } = item;
    return { ...merged, primaryKeys: listInstanceKeys(instanceKeys) };
  });
  // `toEqual` treats a property that is `undefined` like a missing one, which suits samples read
  // from JSON.
  expect({ descriptor: result?.descriptor, contentSet }).toEqual(expected);
});

test("tests of the page are given what the engine answers for a level of groups", async () => {
  const model = openSample().getRpcProps();
  const root = await rpc.getPagedNodes(model, { rulesetOrId: buildingTree });
  // The key of a node is taken from an answer for the root level, found by its label, rather than
  // written down here.
  const parentKey = root.result?.items.find(({ label }) => label.displayValue === "Structure")?.key;
  // Without a found parent the request would ask for the root level, and that would be compared
  // with the sample.
  const { result } = await rpc.getPagedNodes(model, { rulesetOrId: buildingTree, ...(parentKey && { parentKey }) });
  expect(result).toEqual(classGroups);
});
