import { expect, test } from "vitest";
import type { Send } from "#clients/request/Send.ts";
import { Coordinate } from "#features/provisioning/geo/Coordinate.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { MapServiceApiKeys } from "#features/provisioning/queries/queryKeys.ts";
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

test("people learn of each part that can't be saved", async () => {
  const send: Send = async (_service, path) =>
    Response.json({ error: { code: "Full", message: `No room for ${path.split("/").at(-1)}.` } }, { status: 507 });
  const services = new ProvisioningServices(send, { id: "ann", isAdministrator: true }, async () => []);
  const project = { id: "one", displayName: "Bridge", image: "http://pictures.test/1" };
  const before = daxelToForm({ project, boundary: null, selectedCrs: null });
  const boundary = new ProjectBoundary([new Coordinate(0, 0)]);
  const queryKey = MapServiceApiKeys.projectBoundary("one");
  services.queries.setQueryData(queryKey, null);
  const saving = saveProject(services, "one", before, { ...before, image: undefined, boundary });
  await expect(saving).rejects.toThrow("No room for image. No room for boundary.");
  // The service may have saved it all the same.
  expect(services.queries.getQueryState(queryKey)?.isInvalidated).toBe(true);
});
