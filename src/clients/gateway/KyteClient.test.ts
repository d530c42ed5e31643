import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { EntoJsonTypeMap } from "./EntoJsonTypeMap.ts";
import { applyUserConfiguredTimeout, defaultTimeout, getQueryRequestBody, KyteClient } from "./KyteClient.ts";
import { WSStatus } from "./KyteError.ts";

class Thing {
  id = "1";
}
class Road extends Thing {
  label? = "A1";
}
EntoJsonTypeMap.addProperty("id", Thing, "kyte", "instanceId");
EntoJsonTypeMap.addProperty("label", Road, "kyte", "UserLabel");

class Client extends KyteClient {
  protected override findServiceUrl = async () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  remove = (path: string, instance?: object) => this.deleteInstance("Bearer a", path, instance);
}

let server: Server;
const requests: string[] = [];
beforeAll(async () => {
  server = createServer(async (request, response) => {
    requests.push(`${request.method} ${request.url} ${request.headers.authorization} ${await text(request)}`);
    const isKnown = request.url === "/v2.5/roads/1";
    response.writeHead(isKnown ? 200 : 404).end(JSON.stringify({ errorId: "InstanceNotFound", errorMessage: "Gone" }));
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
});
afterAll(() => server.close());

test("an instance is deleted at its versioned address, and failures have their number", async () => {
  const client = new Client("v2.5");
  await client.getUrl(true);
  await client.remove("/roads/1", new Road());
  await expect(client.remove("/roads/2")).rejects.toMatchObject({
    errorNumber: WSStatus.InstanceNotFound,
    message: "Gone",
  });
  expect(requests).toEqual([
    'DELETE /v2.5/roads/1 Bearer a {"instance":{"instanceId":"1","UserLabel":"A1"}}',
    "DELETE /v2.5/roads/2 Bearer a {}",
  ]);
});

test("refuses to map a property twice, and descriptors without a value", () => {
  expect(() => EntoJsonTypeMap.addProperty("other", Road, "kyte", "UserLabel")).toThrow('mapped to "label"');
  expect(EntoJsonTypeMap.getRelationshipDesciptors("direction:forward,schemaName:Roads").size).toBe(2);
  expect(() => EntoJsonTypeMap.getRelationshipDesciptors("direction")).toThrow("provided: direction.");
});

test("queries leave out what is empty, and a longer wait moves the deadline", () => {
  expect(getQueryRequestBody({ $top: 10, $filter: "a eq 1", $skip: 0 })).toBe("$filter=a eq 1&$top=10");
  const { response, deadline } = defaultTimeout;
  expect(applyUserConfiguredTimeout(defaultTimeout, { response: 30_000 }).deadline).toBe(30_000 + deadline - response);
});
