/*
 * Runs the clients for projects and provisioning against real local services, from making a
 * project to the refusals a guest gets. One set of services, with one database, is started for the
 * whole file, and the tests run in order on it, so what one test writes is there for the next.
 * Time isn't faked: a provision advances by the clock, and the tests poll until it has ended.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { AccessControlClient } from "#clients/projects/AccessControlClient.ts";
import { ProjectsClient } from "#clients/provisioning/ProjectsClient.ts";
import { ProvisioningClient } from "#clients/provisioning/ProvisioningClient.ts";
import { type CreateDaxelRequest, isProvisionComplete } from "#clients/provisioning/provisioningRecords.ts";
import { createSend } from "#clients/request/createSend.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { sampleDaxelId } from "./addSampleData.ts";
import { ServicesUnderTest } from "./testing/ServicesUnderTest.ts";

let services: ServicesUnderTest;
let provisioning: ProvisioningClient;
let projects: ProjectsClient;

/**
 * Signs in and builds a set of clients that send this user's token. Without an accountId it is the
 * default user, whom the services know as local-user; the test about rights passes another one.
 */
const createClients = async (accountId?: string) => {
  const token = await services.signIn(accountId);
  const addresses = getLocalServiceAddresses(services.origin);
  const send = createSend({ addresses, getAccessToken: async () => token });
  const accessControl = new AccessControlClient(send);
  return { token, accessControl, provisioning: new ProvisioningClient(send), projects: new ProjectsClient(send) };
};
beforeAll(async () => {
  // Has to come first: createClients needs the running services for their origin and for signing
  // in.
  services = await ServicesUnderTest.start();
  ({ provisioning, projects } = await createClients());
});
afterAll(() => services[Symbol.dispose]());

/**
 * Takes the first template of the organisation, so the default user must be able to see at least
 * one. It leaves targetDaxelParentId out, in which case the service puts the project into the
 * user's organisation.
 */
const createRequest = async (displayName: string, number: string): Promise<CreateDaxelRequest> => {
  const [template] = await provisioning.organisationTemplates({});
  return {
    sourceProjectId: template.id,
    modeEnum: "Merge",
    configurationExclusions: ["forms", "inspections", "documents"],
    projectType: template.projectType,
    newProjectProperties: {
      displayName,
      number,
      subClass: "Project",
      dataCenterId: "eu",
      billingCountry: "DE",
      ianaTimeZone: "Europe/Berlin",
      supplyChain: false,
      allowExternalUsers: true,
    },
  };
};

test("a project is made from a template, changed and deleted", async () => {
  const request = await createRequest(" Quay ", "Q-1");
  // Placed below the sample project, so that the parent's list of children can be checked further
  // down.
  const started = await provisioning.startProvision({ ...request, targetDaxelParentId: sampleDaxelId });
  const status = await vi.waitUntil(
    async () => {
      // vi.waitUntil returns the first truthy value, so this gives back the finished status itself
      // and not just true.
      const current = await provisioning.provisionStatus(started);
      return isProvisionComplete(current) && current;
    },
    { timeout: 60_000, interval: 200 },
  );
  // What a template always brings can't be left out.
  const copied = status.copyStatuses.map(({ copyConfigurationId }) => copyConfigurationId);
  // The request excludes forms, inspections and documents. Documents are still copied because the
  // template requires them; the other two are gone.
  expect([status.state, copied]).toEqual(["Succeeded", ["documents", "roles", "views"]]);

  const { projectId: id } = started;
  // Three bytes are no real PNG, which is enough here: the service goes by the declared type and
  // the length.
  const png = new Blob([new Uint8Array([1, 2, 3])], { type: "image/png" });
  const image = await projects.uploadDaxelImage(id, png);
  // Who has the same picture doesn't know its address in other projects.
  expect(await projects.uploadDaxelImage(sampleDaxelId, png)).not.toBe(image);
  const picture = await fetch(image);
  expect([picture.headers.get("content-type"), (await picture.bytes()).length]).toEqual(["image/png", 3]);
  // A latitude of 0 is falsy, so this would catch a check that takes it for a missing value.
  await projects.updateProject(id, { latitude: 0, longitude: 8.5, billingCountry: "CH" } as never);
  // The request said " Quay " and "DE": the blanks were trimmed on creation, and the country comes
  // from the update.
  expect(await projects.getDaxel(id)).toMatchObject({ displayName: "Quay", latitude: 0, billingCountry: "CH", image });

  const children = await Promise.all([sampleDaxelId, id].map((parentId) => projects.getChildDaxels(parentId)));
  // The sample project has the new one as its only child, and the new one has none.
  expect(children.map((list) => list.map((child) => child.id))).toEqual([[id], []]);

  await projects.deleteDaxel(id);
  await expect(projects.getDaxel(id)).rejects.toMatchObject({ errorBody: { code: "DaxelNotFound" } });
  // Deleting must not leave rows of the project behind. The table's name is passed as the message,
  // so a failure tells which one kept some.
  for (const table of ["rights", "daxelDetails"])
    expect(services.db.readRows(`SELECT * FROM ${table} WHERE daxelId=?`, id), table).toEqual([]);
});

test("refuses what is taken, and names the field", async () => {
  const taken = provisioning.startProvision(await createRequest("sample project", "New"));
  const details = [expect.objectContaining({ target: "displayName" })];
  await expect(taken).rejects.toMatchObject({ status: 409, errorBody: { details } });
  const before = await projects.getDaxel(sampleDaxelId);
  // Saving a project under its own name is no conflict with itself, and nothing else of the record
  // may change.
  expect(await projects.updateProject(sampleDaxelId, { displayName: before.displayName } as never)).toEqual(before);
});

test("a project tells who belongs to it, page by page", async () => {
  const { token, accessControl: client } = await createClients();
  // The default user is the only member and the only owner. That is why the owners' page with a
  // $skip of 1 is empty, like the lists of groups, roles and jobs.
  const me = { data: [expect.objectContaining({ id: "local-user" })] };
  const none = { data: [] };
  expect(
    await Promise.all([
      client.userMembers.queryDaxelUserMembersAsync(token, sampleDaxelId),
      client.ownerMembers.queryDaxelOwnerMembersAsync(token, sampleDaxelId),
      client.ownerMembers.queryDaxelOwnerMembersAsync(token, sampleDaxelId, { $skip: "1" }),
      client.groupMembers.queryDaxelGroupMembersAsync(token, sampleDaxelId),
      client.groups.queryDaxelGroupsAsync(token, sampleDaxelId),
      client.roles.queryDaxelRolesAsync(token, sampleDaxelId),
      client.daxelJobs.queryDaxelJobsAsync(token, sampleDaxelId),
    ]),
  ).toEqual([me, me, none, none, none, none, none]);
});

test("a part that fails doesn't keep the others, and a stopped provision ends", async () => {
  const request = await createRequest("Bridge", "B-1");
  // Both parts are required, so the exclusions in the request can't remove them. The failure of
  // the first is what its copy will report.
  const parts = [
    { id: "a", name: "A", service: "a", required: true, dependencies: [], failure: "No answer" },
    { id: "b", name: "B", service: "b", required: true, dependencies: [] },
  ];
  const details = JSON.stringify({ isTemplate: true, copyConfigurations: parts });
  // Must happen before the provisions start, since each takes over the template's parts at its
  // start.
  services.db.write("", "UPDATE daxelDetails SET value=? WHERE daxelId=?", details, request.sourceProjectId);
  const first = await provisioning.startProvision(request);
  const second = await provisioning.startProvision(await createRequest("Tunnel", "T-1"));
  // Stopped right after its start, before the first part's 900 milliseconds are over.
  await provisioning.terminateProvision(second);
  expect((await provisioning.provisionStatus(second)).state).toBe("Terminated");
  // The list stays empty while the provision runs, because its state is Running until both parts
  // have had their time, about 1.8 seconds.
  const query = { targetProjectId: first.projectId, state: "Failed", maxProvisions: 1 };
  const [failed] = await vi.waitUntil(
    async () => {
      const list = await provisioning.provisionList(query);
      return list.length > 0 && list;
    },
    { timeout: 60_000, interval: 200 },
  );
  // Stopping again must change nothing. By now the time of two parts has gone by, so a newly
  // written stop time could make the parts count as copied and the state turn into Failed.
  await provisioning.terminateProvision(second);
  expect((await provisioning.provisionStatus(second)).state).toBe("Terminated");
  expect(failed.copyStatuses).toEqual([
    { copyConfigurationId: "a", status: "Failed", reasonPhrase: "No answer" },
    { copyConfigurationId: "b", status: "Succeeded" },
  ]);
});

test("somebody without rights neither makes nor changes projects", async () => {
  // The guest gets a user row but no rights at all.
  services.db.write("", "INSERT INTO users(id,displayName) VALUES('guest','Guest')");
  const guest = await createClients("guest");
  const request = await createRequest("Guest's", "G-1");
  // The template is a project the guest can't see, so it is reported as not found rather than as
  // forbidden.
  await expect(guest.provisioning.startProvision(request)).rejects.toMatchObject({ status: 404 });
  await expect(guest.projects.deleteDaxel(sampleDaxelId)).rejects.toMatchObject({ status: 404 });
  // Global templates are offered to everybody, so this request gets past the search for the
  // template. It then fails with 403, because the guest has no organisation to put the project
  // into.
  const global = (await guest.provisioning.globalTemplates({}))[0].id;
  const byGlobal = guest.provisioning.startProvision({ ...request, sourceProjectId: global });
  await expect(byGlobal).rejects.toMatchObject({ status: 403 });
});
