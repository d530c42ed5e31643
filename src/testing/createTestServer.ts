import { createServer, type RequestListener, type Server } from "node:http";

/** After Node's usual 5 s, a test on a busy machine may send a request just when its idle connection is closed. */
const keepAliveTimeout = 120_000;

/** Makes a server that keeps idle connections. */
export function createTestServer(listener?: RequestListener): Server {
  return createServer({ keepAliveTimeout }, listener);
}
