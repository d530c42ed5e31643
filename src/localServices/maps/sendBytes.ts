/*
 * Sends bytes in one go, with the status the response already has.
 */
import type { ServerResponse } from "node:http";

export function sendBytes(response: ServerResponse, type: string, bytes: Uint8Array): void {
  response.writeHead(response.statusCode, { "content-type": type, "content-length": bytes.length }).end(bytes);
}
