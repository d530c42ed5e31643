/*
 * Starts the local services once for the file, signs in, and lets a real client fetch over the
 * network from the origin they chose. The client first looks reality data up by id, then asks for
 * the address of its root document, which is read by plain fetch.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleRealityData } from "#backend/sample/realityData.ts";
import { RealityDataClient } from "#clients/models/RealityDataClient.ts";
import { createSend } from "#clients/request/createSend.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { ServicesUnderTest } from "#localServices/testing/ServicesUnderTest.ts";

let services: ServicesUnderTest;
beforeAll(async () => {
  services = await ServicesUnderTest.start();
});
afterAll(() => services[Symbol.dispose]());

test("the client finds the files of reality data, whole or in part", async () => {
  const token = await services.signIn();
  const addresses = getLocalServiceAddresses(services.origin);
  const client = new RealityDataClient(createSend({ addresses, getAccessToken: async () => token }), addresses.api);
  const { rootDocument = "", getBlobUrl } = await client.getRealityData(token, undefined, sampleRealityData.scan.id);
  const url = await getBlobUrl(token, rootDocument);
  // Both ends of a range count, so 2-3 asks for two bytes.
  const part = await fetch(url, { headers: { range: "bytes=2-3" } });
  expect(part.status).toBe(206);
  expect(await part.text()).toBe("C3");
  // A range that begins past the end can't be met: 416, not an empty part.
  const beyond = await fetch(url, { headers: { range: "bytes=999999999-" } });
  expect(beyond.status).toBe(416);
  await expect(client.getRealityData(token, undefined, "another")).rejects.toThrow("There are no such reality data");
});
