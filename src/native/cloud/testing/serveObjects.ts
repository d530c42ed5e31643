/*
 * Runs an HTTP server for tests that keeps blobs in memory and follows a small part of blob
 * storage's rules. A request is logged, checked for the token in its query, then handled by its
 * method. Each stored body has a state, sent as its ETag, which a later conditional PUT is
 * compared with. The maps handed out are the live ones, so a test can look at them while the
 * server runs.
 */
import type { AddressInfo } from "node:net";
import { createTestServer } from "#testing/createTestServer.ts";

export interface ObjectServer extends AsyncDisposable {
  readonly url: string;
  /** Bodies by their paths. */
  readonly objects: Map<string, Buffer>;
  /** "PUT /path" of each request. */
  readonly requests: string[];
}

/** A blob store on this machine, for those who have the token. It keeps objects, their states, and no secret. */
export async function serveObjects(token: string): Promise<ObjectServer> {
  const objects = new Map<string, Buffer>();
  const states = new Map<string, string>();
  const requests: string[] = [];
  let changes = 0;
  const server = createTestServer(async (request, response) => {
    const { pathname, search } = new URL(request.url ?? "", "http://localhost");
    const body = Buffer.concat(await request.toArray());
    const answer = (status: number, content?: Buffer) => {
      const state = states.get(pathname);
      response.writeHead(status, state ? { etag: state } : {}).end(content);
    };
    // Logged before the token is checked, so refused requests count too.
    requests.push(`${request.method} ${pathname}`);
    if (search !== `?${token}`) return answer(403);
    const state = states.get(pathname);
    if (request.method === "PUT") {
      const { "if-match": match, "if-none-match": none } = request.headers;
      // With state "3" stored, If-Match "2" gives 412, as does any If-Match on an absent path.
      if ((match && match !== state) || (none && state)) return answer(412);
      objects.set(pathname, body);
      states.set(pathname, `"${++changes}"`);
      return answer(201);
    }
    if (request.method === "DELETE") return answer(objects.delete(pathname) && states.delete(pathname) ? 202 : 404);
    return objects.has(pathname) ? answer(200, objects.get(pathname)) : answer(404);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    objects,
    requests,
    [Symbol.asyncDispose]: () =>
      new Promise((resolve) => {
        // Closing alone would wait for connections that clients keep alive, so these are ended
        // next.
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
