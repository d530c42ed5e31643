import { once } from "node:events";
import type { IncomingMessage, RequestListener, Server } from "node:http";
import type { AddressInfo } from "node:net";
import { createRequestListener } from "#localServices/createRequestListener.ts";
import { createMapRoutes } from "#localServices/maps/createMapRoutes.ts";
import { groundHeight, summit } from "#localServices/maps/madeUpPlace.ts";
import { createTestServer } from "./createTestServer.ts";

/** A map server of its own, which remembers what it was asked. It has all map services of the local ones unless given. */
export class MapServer {
  /** The ground that the services show, in degrees and metres. */
  static readonly ground = { getHeight: groundHeight, summit };
  readonly origin: string;
  /** What was asked, the latest last. */
  readonly requests: { readonly url: string; readonly authorization?: string }[] = [];
  /** Whether the pages of others may read the answers. */
  allowsPages = false;
  /** Handles requests in place of the server, as long as it is set. */
  listener: RequestListener | undefined;
  private readonly server: Server;

  private constructor(server: Server) {
    this.server = server;
    this.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const { origin } = this;
    const answer = createRequestListener({
      origin,
      pageOrigin: "http://page.test",
      findUser: () => undefined,
      publicRoutes: createMapRoutes(origin),
      routes: {},
    });
    server.on("request", (request: IncomingMessage, response) => {
      const { authorization } = request.headers;
      this.requests.push({ url: request.url ?? "", ...(authorization !== undefined && { authorization }) });
      if (this.allowsPages) {
        // The services themselves know one page only.
        delete request.headers.origin;
        response.setHeader("access-control-allow-origin", "*");
        response.setHeader("access-control-allow-headers", "authorization, accept");
      }
      if (this.listener) this.listener(request, response);
      else void answer(request, response);
    });
  }

  static async start(listener?: RequestListener): Promise<MapServer> {
    const server = createTestServer();
    await once(server.listen(0, "127.0.0.1"), "listening");
    const started = new MapServer(server);
    started.listener = listener;
    return started;
  }

  [Symbol.dispose](): void {
    this.server.close();
    this.server.closeAllConnections();
  }
}
