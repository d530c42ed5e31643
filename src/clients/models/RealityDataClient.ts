import { CorvaneRequestError, extractCorvaneErrorBody } from "#clients/request/CorvaneRequestError.ts";
import type { Send } from "#clients/request/Send.ts";
import { isRecord } from "#core/json/isRecord.ts";

/** Reality data as the service lists them. */
export interface RealityData {
  readonly id: string;
  readonly displayName?: string;
  readonly type?: string;
  /** The path of the document to begin reading with. */
  readonly rootDocument?: string;
  /** Returns the address of a file among the data, signed for a while. */
  getBlobUrl(accessToken: string, path: string): Promise<URL>;
}

/** Photographed surfaces and point clouds of projects. */
export class RealityDataClient {
  private readonly send: Send;
  private readonly baseUrl: string;

  /** @param baseUrl is the address of the cloud's interface, to which all requests go */
  constructor(send: Send, baseUrl: string) {
    this.send = send;
    this.baseUrl = baseUrl;
  }

  /** Sends the token of the signed-in user, whatever is given. */
  async getRealityData(_accessToken: string, daxelId: string | undefined, id: string): Promise<RealityData> {
    const { realityData } = await this.request(getPath(daxelId, id));
    if (!isRecord(realityData)) throw new Error(`The service has no record of reality data ${id}`);
    const getText = (name: string) => {
      const value = realityData[name];
      return typeof value === "string" ? value : undefined;
    };
    return {
      ...{ id, displayName: getText("displayName"), type: getText("type"), rootDocument: getText("rootDocument") },
      getBlobUrl: (_token, path) => this.getBlobUrl(daxelId, id, path),
    };
  }

  async getRealityDataUrl(daxelId: string | undefined, id: string): Promise<string> {
    return this.baseUrl + getPath(daxelId, id);
  }

  private async getBlobUrl(daxelId: string | undefined, id: string, path: string): Promise<URL> {
    const { _links: links } = await this.request(getPath(daxelId, id, "/readaccess"));
    const container = isRecord(links) && isRecord(links.containerUrl) ? links.containerUrl.href : undefined;
    const url = typeof container === "string" ? URL.parse(container) : undefined;
    if (!url) throw new Error(`The service doesn't say where reality data ${id} are`);
    url.pathname = `${url.pathname.replace(/\/$/, "")}/${path.replace(/^\//, "")}`;
    return url;
  }

  private async request(path: string): Promise<Readonly<Record<string, unknown>>> {
    const response = await this.send("api", path, { accept: "application/vnd.daxel-platform.v1+json" });
    const body: unknown = await response.json().catch(() => undefined);
    if (response.ok && isRecord(body)) return body;
    const errorBody = extractCorvaneErrorBody(body);
    const message = errorBody?.message ?? `The service of reality data answered ${response.status}`;
    throw new CorvaneRequestError({ message, response, errorBody });
  }
}

function getPath(daxelId: string | undefined, id: string, below = ""): string {
  const query = daxelId ? `?${new URLSearchParams({ daxelId })}` : "";
  return `/realitydata/${encodeURIComponent(id)}${below}${query}`;
}
