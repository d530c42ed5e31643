/*
 * Sends requests to running services for people with different rights, and checks the status of
 * the answers. The setup signs in an owner, a reader and a guest, and lets the owner make a named
 * version and a container, whose ids the tests put into their requests. The reader may read
 * everything that is asked for in the sample but change nothing, while the guest may not even see
 * its models. Both may write to a second daxel, so that ways from one daxel into the other can be
 * tried. One test needs no services: it signs and verifies addresses directly.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { addDaxel, sampleDaxelId } from "./addSampleData.ts";
import { Query } from "./createRequestListener.ts";
import { type Right, Rights } from "./Rights.ts";
import { SignedAddresses } from "./SignedAddresses.ts";
import { globalTemplates } from "./templates.ts";
import { ServicesUnderTest } from "./testing/ServicesUnderTest.ts";

const ownId = "11111111-5a3e-4c2d-8a55-0d1d5ba0f001";
let services: ServicesUnderTest;
let varnixId: string;
let versionId: string;
let containerId: string;
/** Sends a request for somebody, and returns the status of the answer with its body. */
let ask: (user: string, request: string, body?: object) => Promise<[status: number, body: unknown]>;

beforeAll(async () => {
  services = await ServicesUnderTest.start();
  const rights = new Rights(services.db);
  // Signed in without an id, so this is the user whom `signIn` takes by default.
  const tokens = new Map([["owner", await services.signIn()]]);
  // Adds a user with rights to the sample, and keeps a token under the id, by which `ask` finds
  // it.
  const add = async (id: string, ...granted: Right[]) => {
    services.db.write("can't add", "INSERT INTO users(id,displayName) VALUES(?,?)", id, id);
    rights.grant(id, sampleDaxelId, granted);
    tokens.set(id, await services.signIn(id));
  };
  await add("reader", "daxels_read", "varnixs_read", "settings_read");
  // Lacks only `varnixs_read` compared with the reader, so a different answer comes from that
  // right.
  await add("guest", "daxels_read", "settings_read");
  addDaxel(services.db, { id: ownId, displayName: "Own", subClass: "Project" });
  // With rights to write here, a refusal to move or copy something between the two daxels must
  // come from the sample's side. Neither gets `settings_read` for this one.
  for (const id of ["reader", "guest"])
    rights.grant(id, ownId, ["daxels_read", "daxels_modify", "varnixs_read", "varnixs_write"]);
  ask = async (user, request, body) => {
    // The method and the path are split at the space, so a path mustn't contain one.
    const [method, path] = request.split(" ");
    const headers = { authorization: tokens.get(user) ?? "", "content-type": "image/png" };
    const response = await fetch(services.origin + path, { method, headers, body: body && JSON.stringify(body) });
    // An answer without JSON gives an undefined body instead of an error, so that its status can
    // still be checked.
    return [response.status, await response.json().catch(() => undefined)];
  };
  const [, { varnixs }] = (await ask("owner", `GET /varnixs?daxelId=${sampleDaxelId}`)) as [
    0,
    { varnixs: [{ id: string }] },
  ];
  // Any model of the sample will do, but there must be one, or the setup fails here.
  varnixId = varnixs[0].id;
  const [, made] = await ask("owner", `POST /varnixs/${varnixId}/namedversions`, { name: "Tender" });
  versionId = (made as { namedVersion: { id: string } }).namedVersion.id;
  const container = { scope: { daxelId: sampleDaxelId }, metadata: { containerType: "settings", label: "" } };
  containerId = ((await ask("owner", "POST /containers", container))[1] as { containerId: string }).containerId;
});
afterAll(() => services[Symbol.dispose]());

test("who may only read a project changes nothing in it", async () => {
  const [daxel, varnix] = [`/daxels/${sampleDaxelId}`, `/varnixs/${varnixId}`];
  const [{ id: sourceProjectId }] = globalTemplates;
  // Each line would change the sample or something in it. They are sent one after another, so a
  // deletion that got through would also spoil the answers to those after it. Some bodies are
  // bare, such as `{}`: complaints about the content may only come after the check of rights.
  const requests: [string, object?][] = [
    [`PATCH ${daxel}`, { displayName: "Other" }],
    [`DELETE ${daxel}`],
    [`PUT ${daxel}/image`, {}],
    [`DELETE ${daxel}/image`],
    [`PATCH ${daxel}/parent`, { parentId: ownId }],
    [`PATCH /daxels/${ownId}/parent`, { parentId: sampleDaxelId }],
    [`POST /api/ProjectIndexer?projectID=${sampleDaxelId}&indexEnabled=true`],
    [`POST /map${daxel}/boundary`, { coordinates: [] }],
    [`DELETE /map${daxel}/boundary`],
    [`PUT /crs/${sampleDaxelId}`, {}],
    ["POST /varnixs", { daxelId: sampleDaxelId, name: "New" }],
    [`POST ${varnix}/clone`, { daxelId: sampleDaxelId, name: "Copy" }],
    [`PATCH ${varnix}`, { name: "Other" }],
    [`DELETE ${varnix}`],
    [`POST ${varnix}/namedversions`, { name: "New" }],
    [`PATCH ${varnix}/namedversions/${versionId}`, { name: "Other" }],
    ["POST /provisioning/provisions", { sourceProjectId, targetProjectId: sampleDaxelId }],
    [
      "POST /provisioning/provisions",
      { sourceProjectId, targetDaxelParentId: sampleDaxelId, newProjectProperties: {} },
    ],
    ["POST /containers", { scope: { daxelId: sampleDaxelId }, metadata: {} }],
    [`POST /containers/${containerId}/token`, { accessLevel: "write" }],
  ];
  // The request is compared along with its status, so that a failure shows which one it was.
  for (const [request, body] of requests)
    expect([request, (await ask("reader", request, body))[0]]).toEqual([request, 403]);
});

test("who may not see a project's models finds none, and gets none by other ways", async () => {
  const { read, own }: Record<string, object> = {
    read: { accessLevel: "read" },
    own: { daxelId: ownId, name: "Copy" },
  };
  // A model that the guest may not see is answered with 404, as if it didn't exist. That also
  // holds when it serves as the template for a copy in the guest's own daxel, where writing is
  // allowed. The containers of that daxel give 403 for want of `settings_read`, while the last
  // request succeeds, because the guest has that right in the sample.
  const requests: [string, number, object?][] = [
    [`GET /varnixs/${varnixId}`, 404],
    ["POST /varnixs", 404, { ...own, template: { varnixId } }],
    [`GET /varnixs/${varnixId}/createoperation`, 404],
    [`GET /varnixs/${varnixId}/baselinefile`, 404],
    [`GET /checkpoints/${varnixId}/0`, 403],
    [`GET /containers?daxelId=${ownId}&containerType=settings`, 403],
    [`POST /containers/${containerId}/token`, 200, read],
  ];
  for (const [request, status, body] of requests)
    expect([request, (await ask("guest", request, body))[0]]).toEqual([request, status]);
});

test("an address gives access to what it was made for, and for a while", () => {
  // Each call of `isGood` signs "/a" for reading and verifies that against its own path and
  // permission. With -1 seconds, the address has expired when it is made. The first case has to be
  // good, or the others would prove nothing.
  const addresses = new SignedAddresses("secret");
  const isGood = (path: string, permission: "r" | "w", seconds?: number) => {
    try {
      addresses.verify(path, permission, new Query(new URLSearchParams(addresses.sign("/a", "r", seconds))));
      return true;
    } catch {
      return false;
    }
  };
  expect([isGood("/a", "r"), isGood("/b", "r"), isGood("/a", "w"), isGood("/a", "r", -1)]).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test("who may only read a container writes nothing to it", async () => {
  // A reader does get a token for reading, so the refusals below concern what it is used for.
  const [, read] = await ask("reader", `POST /containers/${containerId}/token`, { accessLevel: "read" });
  const { token } = read as { token: string };
  // Only the first space is replaced: "PUT blocks/a" becomes "PUT /blobs/", the id of the
  // container and "/blocks/a".
  const requests = ["PUT blocks/a", "PUT a.json", "DELETE blocks/a"].map((request) =>
    request.replace(" ", ` /blobs/${containerId}/`),
  );
  // The token goes into the query, as the text after the question mark.
  for (const request of requests)
    expect([request, (await ask("reader", `${request}?${token}`, {}))[0]]).toEqual([request, 403]);
});
