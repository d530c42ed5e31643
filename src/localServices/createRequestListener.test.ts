/*
 * Checks over a real connection that an answer which breaks off halfway reaches the client as a
 * failure.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { createRequestListener, type PublicCall, type Routes } from "./createRequestListener.ts";

test("nobody takes half an answer for all of it", async () => {
  await using server = createServer();
  await once(server.listen(0, "127.0.0.1"), "listening");
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const publicRoutes: Routes<PublicCall> = {
    async "GET /list"({ response }) {
      // This write sends the headers with status 200, so the error after it can't become a 500;
      // only the destroyed connection makes `text()` reject.
      response.write("half");
      throw new Error("The disk is gone");
    },
  };
  const findUser = () => undefined;
  server.on("request", createRequestListener({ origin, pageOrigin: origin, publicRoutes, routes: {}, findUser }));
  await expect(fetch(`${origin}/list`).then((response) => response.text())).rejects.toThrow();
});
