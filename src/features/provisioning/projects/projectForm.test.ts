/*
 * Checks which required fields validateForm reports, with and without an earlier state, and how it
 * words them.
 */
import { expect, test } from "vitest";
import { daxelSubClass } from "#clients/provisioning/provisioningRecords.ts";
import { createProjectForm, validateForm } from "./projectForm.ts";

const flags = {
  showSupplyChain: false,
  showPayForExternalUser: false,
  showEnableMediaIndexing: false,
  showBillingCountry: false,
};

test("a project stays without what it was without, and loses nothing that it needs", () => {
  const before = { ...createProjectForm(flags), name: "Bridge" };
  // The number is empty in both states and passes; the name is blank now but was "Bridge".
  expect(Object.keys(validateForm({ ...before, name: " " }, before))).toEqual(["name"]);
});

test("an asset is called one", () => {
  // Without an earlier state, the empty name is reported.
  const getNameError = (subClass?: "Asset" | "Project") => validateForm(createProjectForm(flags, { subClass })).name;
  expect([getNameError(), getNameError(daxelSubClass.ASSET)]).toEqual([
    "The project needs a name.",
    "The asset needs a name.",
  ]);
});
