import { expect, test } from "vitest";
import { daxelSubClass } from "#clients/provisioning/provisioningRecords.ts";
import { createProjectForm, validateForm } from "./projectForm.ts";

test("an asset is called one", () => {
  const flags = {
    showSupplyChain: false,
    showPayForExternalUser: false,
    showEnableMediaIndexing: false,
    showBillingCountry: false,
  };
  const getNameError = (subClass?: "Asset" | "Project") => validateForm(createProjectForm(flags, { subClass })).name;
  expect([getNameError(), getNameError(daxelSubClass.ASSET)]).toEqual([
    "The project needs a name.",
    "The asset needs a name.",
  ]);
});
