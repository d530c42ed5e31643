import { expect, test } from "vitest";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { readServiceAddresses } from "./serviceAddresses.ts";

const local = getLocalServiceAddresses("http://127.0.0.1:1");
const file = { ...getLocalServiceAddresses("https://api.test"), issuer: "https://id.test", clientId: "file" };
const env = { LUMARO_CLIENT_ID: "env", LUMARO_REDIRECT_URIS: "http://127.0.0.1/a;http://127.0.0.1:3000/b" };
const app = { authentication: { clientId: "app", authority: "https://app.test" } };

test.each([
  [
    "a fresh clone",
    "http://127.0.0.1:1",
    [undefined, undefined, {}],
    { issuer: "http://127.0.0.1:1/idp", clientId: local.clientId },
  ],
  ["a product", undefined, [undefined, file, {}], { issuer: "https://id.test", api: "https://api.test" }],
  [
    "the environment",
    "http://127.0.0.1:1",
    [undefined, file, env],
    { clientId: "env", redirectUris: ["http://127.0.0.1/a", "http://127.0.0.1:3000/b"] },
  ],
  ["the startup app", "http://127.0.0.1:1", [app, file, env], { clientId: "app", issuer: "https://app.test" }],
  ["the startup app on local services", "http://127.0.0.1:1", [app, undefined, {}], { issuer: local.issuer }],
  [
    "another environment",
    "http://127.0.0.1:1",
    [undefined, file, { VRNX_URL_PREFIX: "qa-" }],
    { issuer: "https://qa-id.test", api: "https://qa-api.test" },
  ],
  [
    "another environment here",
    "http://127.0.0.1:1",
    [undefined, undefined, { VRNX_URL_PREFIX: "qa-" }],
    { api: "http://127.0.0.1:1" },
  ],
] as const)("%s", (_, origin, [startupApp, known, environment], expected) => {
  const addresses = readServiceAddresses(origin, startupApp, known, environment);
  expect(addresses).toMatchObject(expected);
});

test("a package without the file has no cloud", () => {
  expect(readServiceAddresses(undefined, undefined, undefined, {})).toBeUndefined();
});
