import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { movedStores } from "#native/cloud/HttpStorage.ts";
import type {
  BlobContainerService,
  ContainerMetadata,
  ContainerPlace,
  ContainerScope,
  ContainerToken,
  RequestTokenProps,
} from "./BlobContainerService.ts";

/** The lasting address of the store on this machine. It has another port at each start. */
export const localStoreAddress = "http://127.0.0.1/blobs";

/** How long the service of containers may take to answer. */
const timeoutMs = 30_000;

/** Containers of a service behind an address. It says who has access. */
export class HttpBlobService implements BlobContainerService {
  private readonly address: string;

  constructor(address: string) {
    this.address = address;
    const { hostname, origin } = new URL(address);
    if (hostname === "127.0.0.1") movedStores.set(localStoreAddress, `${origin}/blobs`);
  }

  create({
    userToken,
    ...body
  }: {
    readonly scope: ContainerScope;
    readonly metadata: ContainerMetadata;
    readonly userToken: string;
  }): Promise<ContainerPlace> {
    return this.request("", userToken, body);
  }

  requestToken({ containerId, accessLevel, userToken }: RequestTokenProps): Promise<ContainerToken> {
    return this.request(`/${encodeURIComponent(containerId)}/token`, userToken, { accessLevel });
  }

  async queryContainers({
    userToken,
    ...query
  }: {
    readonly daxelId: string;
    readonly containerType: string;
    readonly userToken: string;
  }): Promise<readonly ContainerPlace[]> {
    const answer = await this.request<{ containers: ContainerPlace[] }>(`?${new URLSearchParams(query)}`, userToken);
    return answer.containers;
  }

  /** Sends a request: a POST if there is a body. */
  private async request<T>(path: string, userToken: string, body?: object): Promise<T> {
    let response: Response;
    let answer: unknown;
    try {
      response = await fetch(this.address + path, {
        method: body ? "POST" : "GET",
        headers: { Authorization: userToken, ...(body && { "Content-Type": "application/json" }) },
        body: body && JSON.stringify(body),
        redirect: "error",
        signal: AbortSignal.timeout(timeoutMs),
      });
      answer = await response.json().catch((error: unknown) => {
        // Networks that ask people to log in answer with a page.
        if (response.ok) throw error;
      });
    } catch (cause) {
      const error = new VarnixError(
        DbResult.QO_SQLITE_CANTOPEN,
        "The service for shared settings and views doesn't answer",
      );
      throw Object.assign(error, { cause });
    }
    if (response.ok) return answer as T;
    const { message = `The service for containers answered ${response.status}` } = Object(Object(answer).error);
    const isRefused = response.status === 401 || response.status === 403;
    throw new VarnixError(isRefused ? DbResult.QO_SQLITE_AUTH : DbResult.QO_SQLITE_ERROR, String(message));
  }
}
