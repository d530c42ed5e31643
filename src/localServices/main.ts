import { createServer } from "node:http";
import type { Socket } from "node:net";
import { forwardLogs } from "#backend/process/forwardLogs.ts";
import { createRequestListener } from "./createRequestListener.ts";
import { createServices, type LocalServicesOptions } from "./createServices.ts";

const options: LocalServicesOptions = JSON.parse(process.argv[2]);
// Unlike the arguments, the environment can be read by this user alone.
const { LUMARO_SERVICES_KEY: hostKey } = process.env;
if (!hostKey) throw new Error("The local services are started by the host");
forwardLogs(options.loggerLevels);
// The root decides when this process ends: an interrupt in the terminal reaches both.
process.on("SIGINT", () => {});
process.once("disconnect", () => process.exit());

// After Node's usual 5 s, a busy client may send a request just when its idle connection is closed.
const keepAliveTimeout = 120_000;
const server = createServer({ keepAliveTimeout }, createRequestListener(createServices({ ...options, hostKey })));
// The root keeps the port, so that nobody else can take it, and hands each connection on.
process.on("message", (_message, socket?: unknown) => {
  if (!socket) return;
  server.emit("connection", socket);
  (socket as Socket).resume();
});
// The host may be closing already.
process.send?.({ isReady: true }, undefined, undefined, () => {});
