/*
 * Turns calls about projects into requests through the one `Send` that the constructor gets. Most
 * methods build a path with `toPath`, hand it to `requestJson` and unwrap the record from the
 * answer; uploading a picture and switching the indexing go through `request` instead. Long lists
 * are gathered in memory before they are returned, either by following the links between pages or
 * by counting what has come so far. No results are kept between calls, so their order doesn't
 * matter here.
 */
import { getAcceptHeader } from "#clients/request/buildHeaders.ts";
import { request, requestJson } from "#clients/request/requestJson.ts";
import type { Send } from "#clients/request/Send.ts";
import { createQuery } from "./ProvisioningClient.ts";
import type { Owner, ProjectRecord, ProjectUpdate, SelectedCrs } from "./provisioningRecords.ts";

/**
 * Both the size asked for and the mark of a full page: `daxelOwners` stops at the first page of
 * another length, so the service has to grant pages this large.
 */
const ownerPageSize = 1000;

/** Reads, changes and deletes projects: their properties, pictures, parents and coordinate systems. */
export class ProjectsClient {
  private readonly send: Send;

  constructor(send: Send) {
    this.send = send;
  }

  async getDaxel(daxelId: string, signal?: AbortSignal): Promise<ProjectRecord> {
    return (await requestJson<{ daxel: ProjectRecord }>(this.send, "api", toPath(daxelId), { signal })).daxel;
  }

  /** All projects of a subclass that the person may see. */
  getDaxels(
    subClass: string | undefined,
    { top, skip }: { readonly top: number; readonly skip: number },
    signal?: AbortSignal,
  ): Promise<readonly ProjectRecord[]> {
    // `top` sizes a page and doesn't limit the result, since `listDaxels` goes on to the next
    // links. A `skip` of 0 is sent too: `createQuery` drops only `undefined` and "".
    return this.listDaxels({ subClass, $top: top, $skip: skip }, signal);
  }

  /** Lists the projects that belong to an organisation or to another project. */
  getChildDaxels(parentId: string, subClass?: string, signal?: AbortSignal): Promise<readonly ProjectRecord[]> {
    return this.listDaxels({ parentId, subClass, $top: 100 }, signal);
  }

  private async listDaxels(
    query: Readonly<Record<string, string | number | undefined>>,
    signal?: AbortSignal,
  ): Promise<readonly ProjectRecord[]> {
    const daxels: ProjectRecord[] = [];
    // Only the first path is built from the query. Later ones are taken from the answers as they
    // are, so a link has to carry the filters itself.
    let path: string | undefined = `/daxels${createQuery(query)}`;
    while (path) {
      const options = { headers: { "X-Max-Return": "10000" }, signal };
      const page: DaxelPage = await requestJson(this.send, "api", path, options);
      daxels.push(...page.daxels);
      // A page without a next link ends the loop. A full address is accepted by `createSend` only
      // when its origin is that of a known service.
      path = page._links?.next?.href;
    }
    return daxels;
  }

  /** Returns the project as it is saved. */
  async updateProject(daxelId: string, update: ProjectUpdate, signal?: AbortSignal): Promise<ProjectRecord> {
    // `as const` keeps the method a literal; as a plain `string` it wouldn't fit the methods that
    // `SendOptions` allows.
    const options = { method: "PATCH", json: update, signal } as const;
    return (await requestJson<{ daxel: ProjectRecord }>(this.send, "api", toPath(daxelId), options)).daxel;
  }

  deleteDaxel(daxelId: string): Promise<void> {
    return requestJson(this.send, "api", toPath(daxelId), { method: "DELETE" });
  }

  /** Returns the address of the picture. */
  async uploadDaxelImage(daxelId: string, image: Blob): Promise<string> {
    // The body is the blob itself rather than JSON. A blob of unknown type has "" as its type, for
    // which `buildHeaders` adds no Content-Type.
    const response = await request(this.send, "api", `${toPath(daxelId)}/image`, {
      method: "PUT",
      accept: getAcceptHeader("v1"),
      contentType: image.type,
      body: image,
    });
    return ((await response.json()) as { readonly image: string }).image;
  }

  deleteDaxelImage(daxelId: string): Promise<void> {
    return requestJson(this.send, "api", `${toPath(daxelId)}/image`, { method: "DELETE" });
  }

  async daxelOwners(daxelId: string, signal?: AbortSignal): Promise<readonly Owner[]> {
    const owners: Owner[] = [];
    for (;;) {
      // The owners collected so far are the offset of the next page. With 2300 owners the offsets
      // are 0, 1000 and 2000, and the last page of 300 ends the loop; with exactly 2000, a third,
      // empty page does.
      const query = createQuery({ $skip: owners.length, $take: ownerPageSize });
      const path = `/accesscontrol${toPath(daxelId)}/members/owners${query}`;
      const options = { accept: getAcceptHeader("v2"), signal };
      const { members } = await requestJson<{ members: Owner[] }>(this.send, "api", path, options);
      owners.push(...members);
      if (members.length !== ownerPageSize) return owners;
    }
  }

  updateDaxelParent(daxelId: string, parentId: string): Promise<void> {
    return requestJson(this.send, "api", `${toPath(daxelId)}/parent`, { method: "PATCH", json: { parentId } });
  }

  /** Starts or ends searching the photos and documents of a project for what they show. */
  async setMediaIndexing(
    { daxelId, isEnabled }: { readonly daxelId: string; readonly isEnabled: boolean },
    signal?: AbortSignal,
  ): Promise<true> {
    // Encoding keeps an `&` or `=` in the id from starting another parameter. The boolean is
    // written as "true" or "false".
    const query = `projectID=${encodeURIComponent(daxelId)}&indexEnabled=${isEnabled}`;
    // Documents are mentioned only when indexing is switched on; switching it off sends
    // `indexEnabled=false` alone.
    const path = `/api/ProjectIndexer?${query}${isEnabled ? "&indexDocumentsEnabled=true" : ""}`;
    await request(this.send, "api", path, { method: "POST", contentType: "application/json", signal });
    return true;
  }

  /** `undefined` when none was chosen. */
  getSelectedCrs(daxelId: string, signal?: AbortSignal): Promise<SelectedCrs | undefined> {
    // Paths of this service consist of the id alone, so `toPath`, which puts `/daxels` in front,
    // doesn't fit.
    return requestJson(this.send, "crs", `/${encodeURIComponent(daxelId)}`, { signal });
  }

  saveSelectedCrs(daxelId: string, selectedCrs: SelectedCrs): Promise<SelectedCrs> {
    return requestJson(this.send, "crs", `/${encodeURIComponent(daxelId)}`, { method: "PUT", json: selectedCrs });
  }

  deleteSelectedCrs(daxelId: string): Promise<void> {
    return requestJson(this.send, "crs", `/${encodeURIComponent(daxelId)}`, { method: "DELETE" });
  }
}

interface DaxelPage {
  readonly daxels: readonly ProjectRecord[];
  readonly _links?: { readonly next?: { readonly href: string } };
}

function toPath(daxelId: string): string {
  // Starts with a slash so that it can follow a prefix, as in `daxelOwners`. An id such as "a/b"
  // becomes "a%2Fb" and stays one segment.
  return `/daxels/${encodeURIComponent(daxelId)}`;
}
