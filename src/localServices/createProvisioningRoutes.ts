/*
 * Offers templates and makes projects from them, with a provision as the record of the copying.
 * Starting one creates the project and a row that holds the start time and the parts to copy; no
 * job is started. Whenever somebody asks, toStatus works out from that row and the clock which
 * parts are done. Stopping a provision just writes the time at which its clock stands still.
 */
import { randomUUID } from "node:crypto";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { CopyStatus, ProvisionStatus } from "#clients/provisioning/provisioningRecords.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { readProjectProps } from "./createProjectEditRoutes.ts";
import { type Call, type Routes, readJson, ServiceError, type ServiceUser } from "./createRequestListener.ts";
import { account, type Projects } from "./Projects.ts";
import { globalTemplates, type LocalTemplate, toTemplate } from "./templates.ts";

/** How long it takes to copy a part, so that people see how it goes on. */
const copyMilliseconds = 900;

/** Makes projects from templates. */
export function createProvisioningRoutes(db: StateDb, projects: Projects): Routes {
  // The first account in which the user may modify, or undefined. It decides both whether the user
  // is authorised and where a new project goes when the request names no parent.
  const findOrganization = (user: ServiceUser) =>
    projects.list(user, "daxels_modify").find(({ subClass }) => subClass === account);
  // Templates of an organisation are ordinary projects with isTemplate set, so the user sees those
  // among the projects visible to them.
  const listTemplates = (user: ServiceUser) =>
    projects
      .list(user)
      .filter(({ isTemplate }) => isTemplate)
      .map(toTemplate);
  const answerTemplates = ({ query }: Call, templates: readonly LocalTemplate[]) => {
    const type = query.get("projectType") ?? query.get("type");
    const skip = query.getNumber("skip", 0);
    // The type is filtered before the page is cut, so skip counts matching templates only.
    const found = templates.filter(({ projectType }) => type === undefined || projectType === type);
    return { templates: found.slice(skip, skip + query.getNumber("take", 100, 1, 100)) };
  };
  const expectTemplate = (user: ServiceUser, id: unknown): LocalTemplate => {
    // The id comes unchecked from the body. Strict comparison makes a missing id, or one of
    // another type, end in the 404.
    const template = [...listTemplates(user), ...globalTemplates].find((known) => known.id === id);
    if (template) return template;
    throw new ServiceError(404, "TemplateNotFound", "There is no such template");
  };
  /** The project of a call, or a new one as it says. */
  const expectTarget = (
    user: ServiceUser,
    body: Readonly<Record<string, unknown>>,
    template: LocalTemplate,
  ): string => {
    const { targetProjectId, targetDaxelParentId, newProjectProperties: properties } = body;
    // An existing project wins: the parent and the new properties in the body are then ignored.
    if (targetProjectId !== undefined) return projects.expect(user, String(targetProjectId), "daxels_modify").id;
    const parentId = targetDaxelParentId ?? findOrganization(user)?.id;
    if (typeof parentId !== "string")
      throw new ServiceError(403, "InsufficientPermissions", "You may make projects in no organisation");
    // The parent may come from the body, so the right to modify it has to be checked here;
    // findOrganization has checked it only for its own result.
    projects.expect(user, parentId, "daxels_modify");
    if (!isRecord(properties)) throw new ServiceError(422, "InvalidDaxel", "A new project needs properties");
    const {
      displayName = "",
      number = "",
      ...others
    } = readProjectProps({ displayName: "", number: "", ...properties });
    // Neither is in the table of readProjectProps, which drops them, so they are taken from the
    // raw properties. Any subClass but "Asset" becomes "Project", so that nobody makes an account
    // this way.
    const { dataCenterId, subClass } = properties;
    return projects.create(user, {
      ...others,
      displayName,
      number,
      parentId,
      subClass: subClass === "Asset" ? "Asset" : "Project",
      datacenterLocation: String(dataCenterId),
      ...{ projectType: template.projectType },
    });
  };
  const findProvision = ({ user, params }: Call) => {
    projects.expect(user, params.id);
    const sql = "SELECT id,started,stopped,copies FROM provisions WHERE id=? AND daxelId=?";
    // Both ids have to match, so a provision can't be reached through another project that the
    // user may see.
    const row = db.readRow(sql, params.provisionId, params.id);
    if (!row) throw new ServiceError(404, "ProvisionNotFound", "The project has no such provision");
    // Null has to stay null and not become the text "null": toStatus takes a null stop time to
    // mean that the provision wasn't stopped.
    return toStatus(row.map((value) => (value === null ? null : String(value))));
  };

  return {
    "GET /provisioning/api/v3/provisions/authorizationinformation": ({ user }) => ({
      isAuthorized: findOrganization(user) !== undefined,
    }),
    "GET /provisioning/templates/organisations": (call) => answerTemplates(call, listTemplates(call.user)),
    "GET /provisioning/templates/global": (call) => answerTemplates(call, globalTemplates),
    async "POST /provisioning/provisions"({ user, request, response }) {
      const body = await readJson(request);
      const template = expectTemplate(user, body.sourceProjectId);
      const excluded = Array.isArray(body.configurationExclusions) ? body.configurationExclusions : [];
      // Required parts stay even when excluded. The row keeps its own list of parts, so a later
      // change of the template doesn't touch provisions that have started.
      const copies = template.copyConfigurations
        .filter(({ id, required }) => required || !excluded.includes(id))
        .map(({ id, failure }) => ({ id, failure }));
      const provisionId = randomUUID();
      // The project and its provision are written in one transaction, so that a failed insert
      // leaves no project without a provision. The body is read before, as the callback is
      // synchronous.
      return db.transact(() => {
        const projectId = expectTarget(user, body, template);
        const sql = "INSERT INTO provisions(id,daxelId,started,copies) VALUES(?,?,?,?)";
        db.write("can't start a provision", sql, provisionId, projectId, Date.now(), JSON.stringify(copies));
        response.statusCode = 201;
        return { provisionId, projectId };
      });
    },
    "GET /provisioning/provisions"({ user, query }) {
      const projectId = query.get("targetProjectId") ?? "";
      projects.expect(user, projectId);
      const sql = "SELECT id,started,stopped,copies FROM provisions WHERE daxelId=? ORDER BY started DESC";
      const state = query.get("state");
      // The state is calculated and not stored, so SQL can't filter by it. The limit comes after
      // the filter: a maxProvisions of 1 with the state Failed gives the newest failed one, even
      // if newer ones succeeded.
      const found = db
        .readRows(sql, projectId)
        .map((row) => toStatus(row.map((value) => (value === null ? null : String(value)))))
        .filter((provision) => state === undefined || provision.state === state);
      return { provisions: found.slice(0, query.getNumber("maxProvisions", 100, 1, 100)) };
    },
    "GET /provisioning/projects/{id}/provisions/{provisionId}": findProvision,
    "DELETE /provisioning/projects/{id}/provisions/{provisionId}"(call) {
      projects.expect(call.user, call.params.id, "daxels_modify");
      // One that has finished or was stopped keeps its end; a second stop succeeds without writing
      // anything.
      if (findProvision(call).endTime) return;
      const sql = "UPDATE provisions SET stopped=? WHERE id=?";
      db.write("can't stop a provision", sql, Date.now(), call.params.provisionId);
    },
  };
}

/** Nothing has to run for a provision: the time since its start tells how far it is. */
function toStatus([provisionId, started, stopped, text]: readonly (string | null)[]): ProvisionStatus {
  const copies = JSON.parse(text ?? "[]") as readonly { readonly id: string; readonly failure?: string }[];
  // Parts are copied one after the other: three parts that start at 10,000 end at 12,700.
  const end = Number(started) + copies.length * copyMilliseconds;
  // For a stopped provision the clock stands at the stop time, so its answer no longer changes.
  const now = stopped === null ? Date.now() : Number(stopped);
  // The number of parts whose time is over: 2,000 milliseconds after the start it is 2, as 2,000 /
  // 900 is 2.2. The parts at index 0 and 1 are then finished, index 2 is in progress and later
  // ones are queued.
  const done = Math.floor((now - Number(started)) / copyMilliseconds);
  const copyStatuses = copies.map(({ id, failure }, index): CopyStatus => {
    const copy = { copyConfigurationId: id };
    // After a stop nothing is in progress any more, so the part that was being copied goes back to
    // Queued.
    if (index >= done) return { ...copy, status: index === done && stopped === null ? "InProgress" : "Queued" };
    // A failed part takes its time like any other and doesn't hold up those behind it.
    return failure ? { ...copy, status: "Failed", reasonPhrase: failure } : { ...copy, status: "Succeeded" };
  });
  const status = { provisionId: String(provisionId), copyStatuses };
  // Comes before the look at stopped, so a provision whose parts are all done isn't called
  // terminated. Without any parts this is true at once, and the end equals the start.
  if (done >= copies.length) {
    const state = copies.some(({ failure }) => failure) ? "Failed" : "Succeeded";
    // Uses the calculated end and not the current time, so that repeated calls give the same
    // endTime.
    return { ...status, state, endTime: new Date(end).toISOString() };
  }
  if (stopped === null) return { ...status, state: "Running" };
  return { ...status, state: "Terminated", endTime: new Date(now).toISOString() };
}
