import { setTimeout as wait } from "node:timers/promises";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { getRetryPause, isPassing } from "#core/time/getRetryPause.ts";
import type { CloudStorage, StoredRecord } from "./CloudStorage.ts";

export interface HttpStorageProps {
  /** The address under which the store has its containers. */
  readonly baseUri: string;
  readonly containerId: string;
  /** The query text that gives access, or `undefined` for a public container. Asked for at each request. */
  readonly getToken: () => Promise<string>;
}

/**
 * Stores whose address changes, such as those of this machine: the present address by the lasting one, which stands in
 * models and names their blocks in caches.
 */
export const movedStores = new Map<string, string>();

/** How long the storage may take to answer, in milliseconds. */
const timeout = 60_000;

/** A container in a blob store, whose objects have addresses of their own. */
export class HttpStorage implements CloudStorage {
  private readonly props: HttpStorageProps;

  constructor(props: HttpStorageProps) {
    this.props = props;
  }

  async readRecord(name: string): Promise<StoredRecord | undefined> {
    const response = await this.request("GET", `${name}.json`, [404]);
    if (response.status === 404) return undefined;
    return { text: await response.text(), state: stateOf(response) };
  }

  async writeRecord(name: string, text: string, knownState: string | undefined): Promise<StoredRecord | undefined> {
    const condition: Record<string, string> = knownState ? { "if-match": knownState } : { "if-none-match": "*" };
    const response = await this.request("PUT", `${name}.json`, [409, 412], text, condition);
    return response.ok ? { text, state: stateOf(response) } : undefined;
  }

  async readBlock(name: string): Promise<Uint8Array | undefined> {
    const response = await this.request("GET", `blocks/${name}`, [404]);
    return response.status === 404 ? undefined : new Uint8Array(await response.arrayBuffer());
  }

  async writeBlock(name: string, bytes: Uint8Array): Promise<void> {
    await this.request("PUT", `blocks/${name}`, [], bytes);
  }

  async removeBlock(name: string): Promise<void> {
    await this.request("DELETE", `blocks/${name}`, [404]);
  }

  /** Returns a success or one of the other `statuses`. No error tells the full address, since that gives access. */
  private async request(
    method: string,
    name: string,
    statuses: readonly number[],
    body?: string | Uint8Array,
    headers?: Record<string, string>,
  ): Promise<Response> {
    const { baseUri, containerId } = this.props;
    const url = new URL(`${(movedStores.get(baseUri) ?? baseUri).replace(/\/+$/, "")}/${containerId}/${name}`);
    url.search = await this.props.getToken();
    const fail = (reason: unknown, result: DbResult = DbResult.QO_SQLITE_IOERR): never => {
      throw new CorvaneError(result, `${method} ${url.origin}${url.pathname} failed: ${reason}`);
    };
    for (let attempt = 0; ; attempt++) {
      let response: Response | undefined;
      let reason: unknown;
      try {
        response = await fetch(url, {
          method,
          headers: { ...(body !== undefined && { "x-ms-blob-type": "BlockBlob" }), ...headers },
          body: body as RequestInit["body"],
          // The token isn't sent to other hosts.
          redirect: "error",
          signal: AbortSignal.timeout(timeout),
        });
        if (response.ok || statuses.includes(response.status)) return response;
        await response.body?.cancel();
        reason = `the store answered ${response.status}`;
        if (response.status === 401 || response.status === 403) fail(reason, DbResult.QO_SQLITE_AUTH);
      } catch (error) {
        if (error instanceof CorvaneError) throw error;
        reason = reasonOf(error);
      }
      // A change on a condition may have been made although the answer got lost: only its caller can tell.
      const isFinal = (response && !isPassing(response.status)) || headers !== undefined;
      const pause = getRetryPause(attempt, response);
      if (isFinal || pause === undefined) return fail(reason);
      await wait(pause);
    }
  }
}

function stateOf(response: Response): string {
  const state = response.headers.get("etag");
  if (!state)
    throw new CorvaneError(DbResult.QO_SQLITE_PROTOCOL, "The blob store doesn't mark the states of its objects");
  return state;
}

/** What stopped a request, without its address. */
function reasonOf(error: unknown): string {
  const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error;
  return cause instanceof Error && "code" in cause
    ? `${cause.code}`
    : cause instanceof Error
      ? cause.name
      : "no answer";
}
