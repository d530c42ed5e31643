import { expect, test } from "vitest";
import type { Send } from "#clients/request/Send.ts";
import { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { daxelToForm } from "./projectForm.ts";
import { saveProject } from "./saveProject.ts";

test("two people who change different things of a project at the same time keep both", async () => {
  let project = { id: "one", displayName: "Bridge", number: "B-1" };
  /** The registry, which replaces what it is sent. */
  const send: Send = async (_service, _path, { body = "{}" } = {}) => {
    project = { ...project, ...JSON.parse(String(body)) };
    return Response.json({ daxel: project });
  };
  const services = new ProvisioningServices(send, { id: "ann", isAdministrator: true }, async () => []);
  const before = daxelToForm({ project, boundary: null, selectedCrs: null });
  await saveProject(services, "one", before, { ...before, name: "Quay" });
  await saveProject(services, "one", before, { ...before, number: "Q-1" });
  expect(project).toMatchObject({ displayName: "Quay", number: "Q-1" });
});
