/*
 * Runs saveProject against fake services that answer from memory. One keeps a single project that
 * each sent body replaces, which shows whether a save loses what somebody else has changed
 * meanwhile. The other refuses every request, which shows that the remaining parts are still tried
 * and that their reasons end up in one error.
 */
import { expect, test } from "vitest";
import type { Send } from "#clients/request/Send.ts";
import { Coordinate } from "#features/provisioning/geo/Coordinate.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { MapServiceApiKeys } from "#features/provisioning/queries/queryKeys.ts";
import { daxelToForm } from "./projectForm.ts";
import { saveProject } from "./saveProject.ts";

test("two people who change different things of a project at the same time keep both", async () => {
  let project = { id: "one", displayName: "Bridge", number: "B-1", parentId: "all" };
  const requests: string[] = [];
  /** The registry, which replaces the project by what it is sent. */
  const send: Send = async (_service, path, { method = "GET", body } = {}) => {
    // Reads are left out, since each save fetches the latest project before it writes.
    if (method !== "GET") requests.push(`${method} ${path}`);
    // A member that is missing from the body is lost here, so a save has to send the whole record.
    if (body) project = { id: "one", ...JSON.parse(String(body)) };
    return Response.json({ daxel: project });
  };
  const services = new ProvisioningServices(send, { id: "ann", isAdministrator: true }, async () => []);
  const before = daxelToForm({ project, boundary: null, selectedCrs: null });
  await saveProject(services, "one", before, { ...before, name: "Quay" });
  // This form still says "Bridge", but so does `before`. Only the number counts as changed, and
  // the name "Quay" comes from the project as just read.
  await saveProject(services, "one", before, { ...before, number: "Q-1" });
  expect(project).toMatchObject({ displayName: "Quay", number: "Q-1" });
  // Nothing else was changed.
  expect(new Set(requests)).toEqual(new Set(["PATCH /daxels/one"]));
});

test("people learn of each part that can't be saved", async () => {
  const send: Send = async (_service, path, { method } = {}) => {
    const message = `No room to ${method} ${path.split("/").at(-1)}.`;
    return Response.json({ error: { code: "Full", message } }, { status: 507 });
  };
  const services = new ProvisioningServices(send, { id: "ann", isAdministrator: true }, async () => []);
  const project = { id: "one", displayName: "Bridge", image: "http://pictures.test/1" };
  const before = daxelToForm({ project, boundary: null, selectedCrs: null });
  const boundary = new ProjectBoundary([new Coordinate(0, 0)]);
  const queryKey = MapServiceApiKeys.projectBoundary("one");
  // Invalidating marks only entries that exist, so without this one there would be no state to
  // check below.
  services.queries.setQueryData(queryKey, null);
  const selectedCrs = { id: "EPSG:2056", name: "LV95" };
  // None of these four edits leads to an update of the record itself, whose refusal would end the
  // save before the parts are tried.
  const after = { ...before, image: undefined, boundary, selectedCrs, parentId: "two" };
  const saving = saveProject(services, "one", before, after);
  // The address of the coordinate system is that of the project.
  const parts = ["PATCH parent", "DELETE image", "POST boundary", "PUT one"].map((part) => `No room to ${part}.`);
  // The reasons stand in the order in which saveProject starts the changes, whichever is refused
  // first.
  await expect(saving).rejects.toThrow(parts.join(" "));
  // The service may have saved it all the same.
  expect(services.queries.getQueryState(queryKey)?.isInvalidated).toBe(true);
});
