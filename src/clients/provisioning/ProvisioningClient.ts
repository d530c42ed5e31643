import { requestJson } from "#clients/request/requestJson.ts";
import type { Send } from "#clients/request/Send.ts";
import type {
  CreateDaxelRequest,
  ProvisionStarted,
  ProvisionStatus,
  ReprovisionRequest,
  Template,
} from "./provisioningRecords.ts";

const service = "provisionApiUrl";
const templatePageSize = 100;

export interface TemplateQuery {
  readonly projectType?: string;
  readonly subClasses?: string;
}

/** Makes projects from templates, and copies templates' parts into projects that are there already. */
export class ProvisioningClient {
  private readonly send: Send;

  constructor(send: Send) {
    this.send = send;
  }

  /** The templates of the person's organisation. */
  async organisationTemplates(query: TemplateQuery, signal?: AbortSignal): Promise<readonly Template[]> {
    const templates: Template[] = [];
    for (;;) {
      const page = { skip: templates.length, take: templatePageSize };
      const found = await this.getTemplates("organisations", { ...query, ...page }, signal);
      templates.push(...found);
      if (found.length !== templatePageSize) return templates;
    }
  }

  /** Returns the templates that come with the service. */
  globalTemplates({ projectType, subClasses }: TemplateQuery, signal?: AbortSignal): Promise<readonly Template[]> {
    return this.getTemplates("global", { type: projectType, subClasses }, signal);
  }

  private async getTemplates(
    kind: "organisations" | "global",
    query: Readonly<Record<string, string | number | undefined>>,
    signal?: AbortSignal,
  ): Promise<readonly Template[]> {
    const path = `/templates/${kind}${createQuery(query)}`;
    return (await requestJson<{ templates: Template[] }>(this.send, service, path, { signal })).templates;
  }

  /** Throws a `CorvaneRequestError` with status 409 when another project has the name or the number. */
  startProvision(json: CreateDaxelRequest | ReprovisionRequest): Promise<ProvisionStarted> {
    return requestJson(this.send, service, "/provisions", { method: "POST", json });
  }

  /** The latest provisions of a project that ended in a state. */
  async provisionList(
    query: { readonly targetProjectId: string; readonly state: string; readonly maxProvisions: number },
    signal?: AbortSignal,
  ): Promise<readonly ProvisionStatus[]> {
    const path = `/provisions${createQuery(query)}`;
    return (await requestJson<{ provisions: ProvisionStatus[] }>(this.send, service, path, { signal })).provisions;
  }

  provisionStatus(started: ProvisionStarted, signal?: AbortSignal): Promise<ProvisionStatus> {
    return requestJson(this.send, service, toPath(started), { signal });
  }

  /** Stops a provision. The project keeps what it has by then. */
  terminateProvision(started: ProvisionStarted): Promise<void> {
    return requestJson(this.send, service, toPath(started), { method: "DELETE" });
  }
}

function toPath({ projectId, provisionId }: ProvisionStarted): string {
  return `/projects/${encodeURIComponent(projectId)}/provisions/${encodeURIComponent(provisionId)}`;
}

/** Leaves out what is absent or empty. */
export function createQuery(values: Readonly<Record<string, string | number | undefined>>): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(values))
    if (value !== undefined && value !== "") query.set(name, String(value));
  return query.size > 0 ? `?${query}` : "";
}
