import { getAcceptHeader } from "./buildHeaders.ts";
import { CorvaneRequestError, extractCorvaneErrorBody } from "./CorvaneRequestError.ts";
import type { Send, SendOptions } from "./Send.ts";

/** What the signed-in user has marked as favourites and opened lately, of projects or of models. */
export class MarksClient {
  private readonly send: Send;
  private readonly kind: "daxels" | "varnixs";

  constructor(send: Send, kind: "daxels" | "varnixs") {
    this.send = send;
    this.kind = kind;
  }

  /** The ids of the favourites; with models, those of one project. */
  async listFavorites(daxelId?: string): Promise<string[]> {
    const query = new URLSearchParams({ $top: "1000", ...(daxelId && { daxelId }) });
    const response = await this.request("GET", `/favorites?${query}`);
    const body = (await response.json()) as Readonly<Record<string, readonly { readonly id: string }[]>>;
    return body[this.kind].map(({ id }) => id);
  }

  async addFavorite(id: string): Promise<void> {
    await this.request("PUT", `/favorites/${encodeURIComponent(id)}`);
  }

  async removeFavorite(id: string): Promise<void> {
    await this.request("DELETE", `/favorites/${encodeURIComponent(id)}`);
  }

  /** Call it when the user opens one. */
  async addRecent(id: string): Promise<void> {
    await this.request("POST", `/recents/${encodeURIComponent(id)}`);
  }

  private async request(method: SendOptions["method"], path: string): Promise<Response> {
    const response = await this.send("api", `/${this.kind}${path}`, { method, accept: getAcceptHeader("v2") });
    if (response.ok) return response;
    const errorBody = extractCorvaneErrorBody(await response.json().catch(() => undefined));
    throw new CorvaneRequestError({ message: errorBody?.message ?? `Status ${response.status}`, response, errorBody });
  }
}
