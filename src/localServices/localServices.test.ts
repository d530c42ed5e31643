/*
 * Runs the local services for real and drives them over HTTP with the clients a page or a backend
 * would use, checking rights, models, named versions, the hub, settings, the marketplace and the
 * sign-in. One instance with one database and one folder is started before the first test and
 * shared by those that follow, so what a test leaves behind is still there for the next. Several
 * tests therefore depend on their place: some take whichever model the sample project lists first,
 * others look at whole tables or at the newest models. Some steps go past HTTP and write users,
 * rights or files directly, to set up states that the clients can't bring about.
 */
import { createHash, createHmac, randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { buffer } from "node:stream/consumers";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { ZipFile } from "yazl";
import { getDaxelWorkspace, saveSettingDictionary } from "#backend/host/settings/daxelSettings.ts";
import { SharedSettings } from "#backend/host/settings/SharedSettings.ts";
import { copySample } from "#backend/sample/testing/openSample.ts";
import { ProgressStatus } from "#backend/state/copyFile.ts";
import { hostState } from "#backend/state/hostState.ts";
import { HttpHub } from "#backend/sync/hub/HttpHub.ts";
import { BlobContainer } from "#backend/workspace/cloud/BlobContainerService.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { CloudSqlite } from "#backend/workspace/cloud/CloudSqlite.ts";
import { HttpBlobService } from "#backend/workspace/cloud/HttpBlobService.ts";
import { PropertyStore } from "#backend/workspace/cloud/PropertyStore.ts";
import { constructSettingsSchemas } from "#backend/workspace/SettingsSchemasImpl.ts";
import { take } from "#clients/models/EntityListIterator.ts";
import { OrderByOperator } from "#clients/models/VarnixsApiUrlFormatter.ts";
import { VarnixsClient } from "#clients/models/VarnixsClient.ts";
import { CorvaneApi } from "#clients/projects/CorvaneApi.ts";
import { createSend } from "#clients/request/createSend.ts";
import { MarksClient } from "#clients/request/MarksClient.ts";
import type { SendOptions } from "#clients/request/Send.ts";
import { LockState } from "#common/element/LockState.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { SETTING_CHANGES_NAME } from "#common/host/Setting.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { writeChangesetFile } from "#native/changeset/changesetFile.ts";
import { PersonalBrowser } from "#testing/PersonalBrowser.ts";
import { addDaxel, sampleDaxelId } from "./addSampleData.ts";
import { damagedRecords, openStore } from "./openStore.ts";
import { Rights } from "./Rights.ts";
import { pageOrigin, ServicesUnderTest } from "./testing/ServicesUnderTest.ts";

let services: ServicesUnderTest;
/**
 * Holds a complete authorization header value, which is why the tests send it as it is. An access
 * token from the token endpoint, by contrast, needs "Bearer " put in front, as the sign-in test
 * does.
 */
let token: string;

beforeAll(async () => {
  services = await ServicesUnderTest.start();
  token = await services.signIn();
  const rights = new Rights(services.db);
  // Each project is added together with the right to read it, all 250 in one transaction. The
  // paging test counts on this exact number and on the names "Road 1" to "Road 250".
  services.db.transact(() => {
    for (let i = 1; i <= 250; i++) {
      const id = Guid.createValue();
      addDaxel(services.db, { id, displayName: `Road ${i}`, subClass: "Project" });
      rights.grant("local-user", id, ["daxels_read"]);
    }
  });
  // The first request creates the sample building.
  await ask(`/varnixs?daxelId=${sampleDaxelId}`, { authorization: token });
});
afterAll(() => services[Symbol.dispose]());

/** The clients of the page, as somebody uses them. */
function createClients(accessToken = token) {
  // The default for the parameter is evaluated at each call, so it picks up the token that the
  // setup has stored by then. Calling this while the tests are still being collected would capture
  // undefined.
  const addresses = getLocalServiceAddresses(services.origin);
  const getAccessToken = async () => accessToken;
  const send = createSend({ addresses, getAccessToken });
  // No translations are loaded here, so the clients show their fallback texts.
  const translate = (_key: string, fallback: string) => fallback;
  // Asks for the headers alone, so the size is known without a download. An answer without a
  // content length gives 0, since Number(null) is 0.
  const getFileSizeFromUrl = async (url: string) =>
    Number((await fetch(url, { method: "HEAD" })).headers.get("content-length"));
  return {
    send,
    api: new CorvaneApi({ send, getAccessToken, translate, getFileSizeFromUrl }),
    hub: new VarnixsClient({ send, api: { baseUrl: `${addresses.api}/varnixs` } }),
  };
}

/**
 * The init is spread last, so an init with headers of its own would replace the ones passed here
 * rather than add to them. The path has to begin with a slash, because it is appended to the
 * origin.
 */
const ask = (path: string, headers: Record<string, string>, init?: RequestInit) =>
  fetch(services.origin + path, { headers, ...init });

describe("who may ask", () => {
  // The last case has no token either, yet it expects 403 and not 401: the origin is judged before
  // the token. In all three cases the answer carries no allow-origin header, so a browser keeps it
  // from the page that asked.
  test.each([
    ["nobody without a token", {}, 401],
    ["nobody with an invented token", { authorization: "Bearer abc" }, 401],
    ["no page but the host's", { origin: "https://elsewhere.test" }, 403],
  ])("%s", async (_, headers, status) => {
    const response = await ask("/daxels", headers);
    expect([response.status, response.headers.get("access-control-allow-origin")]).toEqual([status, null]);
  });

  test("no page whose name leads to this machine", async () => {
    const { port } = new URL(services.origin);
    const headers = { host: `elsewhere.test:${port}`, authorization: token };
    const [response] = await once(get({ host: "127.0.0.1", port, path: "/daxels", headers }), "response");
    // The body isn't read, and an unread response would keep its socket busy; resuming discards
    // it.
    response.resume();
    expect(response.statusCode).toBe(421);
  });

  test("a token is good until it ends or is revoked", async () => {
    // With -1 the token has ended before it is first used. The shared token is asked with right
    // after, which shows that the 401 comes from the ending and not from the request.
    const ended = await services.signIn("local-user", -1);
    expect((await ask("/daxels", { authorization: ended })).status).toBe(401);
    expect((await ask("/daxels", { authorization: token })).status).toBe(200);
  });

  test("the host's page, also with headers of its own", async () => {
    // A browser sends such a preflight without the token, so it has to be answered before anybody
    // is identified. The answer must also name the authorization header, or the browser would not
    // send the real request.
    const response = await ask("/daxels", { origin: pageOrigin }, { method: "OPTIONS" });
    expect([response.status, response.headers.get("access-control-allow-origin")]).toEqual([204, pageOrigin]);
    expect(response.headers.get("access-control-allow-headers")).toContain("authorization");
  });
});

test("a person finds the sample building, and who made it", async () => {
  const { api, hub } = createClients();
  const { daxels } = await api.searchDaxels({ filter: { searchText: "sample" } });
  expect(daxels.map(({ displayName }) => displayName)).toEqual(["Sample Project"]);
  const [building] = await take(hub.varnixs.getRepresentationList({ urlParams: { daxelId: daxels[0].id } }), 5);
  expect([building.name, (await building.getCreator())?.displayName]).toEqual(["Sample Building", "Local User"]);
  const picture = new Uint8Array(await api.getVarnixThumbnail({ varnixId: building.id }));
  expect([picture.length > 10_000, picture[0], picture[1]]).toEqual([true, 0xff, 0xd8]);
  const { downloadUrl, fileSize } = await api.getBriefcaseCheckpointBaselineFileInfo(building.id);
  // Fetched without an authorization header: the download URL has to be enough by itself. The
  // length of what arrives must equal the size that was announced.
  const file = await (await fetch(downloadUrl)).bytes();
  expect([file.length > 100_000, file.length]).toEqual([true, fileSize]);
});

test("long lists come page by page", async () => {
  const { api } = createClients();
  const pages = [];
  // The last of the three requests skips 200 of the 250 projects, so it gets the remaining 50. No
  // page size is passed, which makes the 100 the default that is being checked.
  for (let skip = 0; skip < 300; skip += 100)
    pages.push((await api.searchDaxels({ filter: { searchText: "road" }, skip })).daxels);
  expect(pages.map((page) => page.length)).toEqual([100, 100, 50]);
  // Tells the order apart from a sorting by text, in which "Road 10" would come right after "Road
  // 1".
  expect(pages[0][1].displayName).toBe("Road 2");
  // All 250 matches fit into this one page, so there must be no link to a next one, even though
  // the page is exactly full.
  const all = await api.queryCorvaneApi<{ _links: object }>("/daxels?$search=road&$top=250");
  expect(all._links).toEqual({});
});

test("people find their favourites and what they had open again", async () => {
  const { send, api } = createClients();
  const projects = new MarksClient(send, "daxels");
  const models = new MarksClient(send, "varnixs");
  const { daxels } = await api.searchDaxels({ filter: { searchText: "road 1" }, top: 2 });
  // The loop's order matters: the second project is opened last, so it has to come first among the
  // recent ones. Taking the first from the favourites again leaves just the second there, without
  // touching the recent ones.
  for (const { id } of daxels) {
    await projects.addFavorite(id);
    await projects.addRecent(id);
  }
  await projects.removeFavorite(daxels[0].id);
  expect(await projects.listFavorites()).toEqual([daxels[1].id]);
  const recents = await api.queryCorvaneApi<{ daxels: { id: string }[] }>("/daxels/recents?subClass=");
  expect(recents.daxels.map(({ id }) => id)).toEqual([daxels[1].id, daxels[0].id]);
  // An unknown id is treated in two ways: marking it fails with 404, while fetching a project by
  // it resolves to undefined.
  await expect(models.addFavorite(Guid.createValue())).rejects.toMatchObject({ status: 404 });
  expect(await api.fetchDaxel(Guid.createValue())).toBeUndefined();
  expect(await api.fetchAccountDaxel(sampleDaxelId)).toMatchObject({ name: "Sample Organization" });
});

test("people make, rename and delete models, and hear what is wrong with them", async () => {
  const { hub } = createClients();
  const extent = { west: 11, south: 48, east: 11.1, north: 48.1 };
  // The ampersand in the name has to survive the way to the services and back, as the match
  // against these same props shows.
  const props = { daxelId: sampleDaxelId, name: "Bridge & Co", extent };
  const made = await hub.varnixs.createEmpty({ varnixProperties: props });
  expect(made).toMatchObject(props);
  // A name can be used once within a project; the second attempt with the same props is a
  // conflict.
  await expect(hub.varnixs.createEmpty({ varnixProperties: props })).rejects.toMatchObject({ statusCode: 409 });
  const update = (varnixProperties: { name?: string; description?: string }) =>
    hub.varnixs.update({ varnixId: made.id, varnixProperties });
  // A blank name, texts of 256 characters and a value that isn't text are each refused. The match
  // expects exactly one detail, so an error must name the field at fault and no other. The cast
  // gets the number past the type check, since a request can hold anything.
  for (const [target, wrong] of [
    ["name", " "],
    ["name", "a".repeat(256)],
    ["description", "a".repeat(256)],
    ["description", 5 as unknown as string],
  ] as const)
    await expect(update({ [target]: wrong })).rejects.toMatchObject({ details: [{ target }] });
  await update({ name: "Viaduct" });
  // Only the description is sent, and the name from the update before must still be there: fields
  // left out of an update keep their values.
  expect(await update({ description: "Of steel" })).toMatchObject({ name: "Viaduct", description: "Of steel" });
  const find = ($search: string) =>
    take(hub.varnixs.getMinimalList({ urlParams: { daxelId: sampleDaxelId, $search } }), 9);
  // The model is called "Viaduct" by now. If the ampersand weren't encoded, the search would be
  // cut to "A", which that name contains, and the first count wouldn't be 0. The second search
  // shows that case doesn't matter.
  expect([(await find("A&B")).length, (await find("viad")).length]).toEqual([0, 1]);
  const version = { varnixId: made.id, namedVersionProperties: { name: "Tender", state: "hidden" } };
  const { id: namedVersionId } = await hub.namedVersions.create(version);
  // Sends the version's own name once more, which must not count as a clash with itself.
  await hub.namedVersions.update({ ...version, namedVersionId });
  const remove = async () => (await ask(`/varnixs/${made.id}`, { authorization: token }, { method: "DELETE" })).status;
  const copies = new HttpHub(`${services.origin}/hub`, async () => token);
  // A briefcase that somebody holds blocks the deletion with 409. Once it is released the same
  // request succeeds with 204.
  const briefcaseId = await copies.acquireNewBriefcaseId({ varnixId: made.id });
  expect(await remove(), "somebody has a copy").toBe(409);
  await copies.releaseBriefcaseId({ varnixId: made.id, briefcaseId });
  expect(await remove()).toBe(204);
  expect(await find("viad")).toEqual([]);
  // Reads the whole tables, not just this model's rows, to show that deleting a model takes its
  // versions along. This works only while no earlier test has left a named version, so the test
  // must stay ahead of the one that names states of a model and keeps them.
  for (const table of ["namedVersions", "hiddenVersions"])
    expect(services.db.readRows(`SELECT * FROM ${table}`), table).toEqual([]);
});

test("people make models from others, with all that is in them", async () => {
  const { api, hub } = createClients();
  const [building] = await take(
    hub.varnixs.getMinimalList({ urlParams: { daxelId: sampleDaxelId, name: "Sample Building" } }),
    1,
  );
  const { id: varnixId } = building;
  const daxelId = sampleDaxelId;
  // The awaits stand inside the array, so the three models are made one after the other, in the
  // order the names are then compared in.
  const made = [
    await hub.varnixs.createFromTemplate({ varnixProperties: { daxelId, name: "From it", template: { varnixId } } }),
    await hub.varnixs.clone({ varnixProperties: { varnixId, daxelId, name: "Clone", changesetIndex: 0 } }),
    await hub.varnixs.fork({ varnixProperties: { varnixId, daxelId, name: "Fork" } }),
  ];
  expect(made.map(({ name }) => name)).toEqual(["From it", "Clone", "Fork"]);
  // The id has the form of a changeset's but belongs to none in this model, so there is no such
  // state to clone.
  const unknownState = { varnixId, daxelId, name: "Earlier", changesetId: "f".repeat(40) };
  await expect(hub.varnixs.clone({ varnixProperties: unknownState })).rejects.toThrow();
  // Only a model with views has a picture.
  for (const { id } of made)
    expect((await api.getVarnixThumbnail({ varnixId: id })).byteLength).toBeGreaterThan(10_000);
});

test("people name a state of a model, and hide it again", async () => {
  const { hub } = createClients();
  const [{ id: varnixId }] = await take(hub.varnixs.getMinimalList({ urlParams: { daxelId: sampleDaxelId } }), 1);
  const create = (name: string) => hub.namedVersions.create({ varnixId, namedVersionProperties: { name } });
  const { id: namedVersionId } = await create("Tender");
  await create("As built");
  const update = (namedVersionProperties: { name?: string; state?: string }) =>
    hub.namedVersions.update({ varnixId, namedVersionId, namedVersionProperties });
  await update({ state: "hidden" });
  // Renaming a hidden version must not show it again, and showing it must not bring back the old
  // name: each update changes only the field it is given.
  expect(await update({ name: "Offer" })).toMatchObject({ name: "Offer", state: "hidden" });
  expect(await update({ state: "visible" })).toMatchObject({ name: "Offer", state: "visible" });
  // The second version already has this name, so the rename conflicts. An unknown state, in
  // contrast, is reported as a wrong value with the field's name.
  await expect(update({ name: "As built" })).rejects.toMatchObject({ statusCode: 409 });
  await expect(update({ state: "gone" })).rejects.toMatchObject({ details: [{ target: "state" }] });
});

describe("the hub", () => {
  test("lets people see their projects' models, and speak for their own copies only", async () => {
    const rights = new Rights(services.db);
    // Each hub speaks for one user, through a token signed in for that user. The rest of the test
    // compares what the four may do with the same model.
    const getHub = async (user: string) => {
      const accessToken = await services.signIn(user);
      return new HttpHub(`${services.origin}/hub`, async () => accessToken);
    };
    // The stranger gets a record like the others but no right in the project, which separates
    // being known from being allowed in.
    for (const id of ["reader", "writer", "stranger"])
      services.db.write("can't add", "INSERT INTO users(id,displayName) VALUES(?,?)", id, id);
    rights.grant("reader", sampleDaxelId, ["daxels_read", "varnixs_read"]);
    rights.grant("writer", sampleDaxelId, ["daxels_read", "varnixs_read", "varnixs_write"]);
    const [owner, reader, writer, stranger] = await Promise.all(
      ["local-user", "reader", "writer", "stranger"].map(getHub),
    );
    const [{ varnixId }] = await reader.queryVarnixs({ daxelId: sampleDaxelId });
    const briefcaseId = await owner.acquireNewBriefcaseId({ varnixId });
    // Two refusals are told apart: BadRequest when the user lacks the right for the operation,
    // ForeignBriefcase when the right is there but the copy belongs to somebody else.
    const refused = { errorNumber: VarnixStatus.BadRequest };
    await expect(reader.acquireNewBriefcaseId({ varnixId })).rejects.toMatchObject(refused);
    const foreign = { errorNumber: VarnixHubStatus.ForeignBriefcase };
    await expect(writer.abandonAllLocks({ varnixId, briefcaseId })).rejects.toMatchObject(foreign);
    // Writing models isn't enough to revoke locks: the writer is refused here, while the local
    // user does it in a later test.
    await expect(writer.revokeLocks({ varnixId, briefcaseId })).rejects.toMatchObject(refused);
    // Any readable path will do, because the push has to fail over the briefcase's owner. The cast
    // stands in for the fields that are left out.
    const changeset = { briefcaseId, pathname: import.meta.filename } as Parameters<
      HttpHub["pushChangeset"]
    >[0]["changeset"];
    await expect(writer.pushChangeset({ varnixId, changeset })).rejects.toMatchObject(foreign);
    await expect(writer.restoreBriefcase({ varnixId, briefcaseId })).rejects.toMatchObject(foreign);
    // The hub has lost its record of this one.
    await writer.restoreBriefcase({ varnixId, briefcaseId: briefcaseId + 1 });
    // Releases what was just restored, so that no copy stays with the writer. The next id, two
    // above the owner's, is never given out here: the reader's attempt to restore it is refused,
    // and so asking for locks with it finds no briefcase.
    await writer.releaseBriefcaseId({ varnixId, briefcaseId: briefcaseId + 1 });
    await expect(reader.restoreBriefcase({ varnixId, briefcaseId: briefcaseId + 2 })).rejects.toMatchObject(refused);
    await expect(writer.restoreBriefcase({ varnixId, briefcaseId: 2 ** 24 })).rejects.toThrow("can't be the id");
    const unknown = { varnixId, briefcaseId: briefcaseId + 2, changeset: { id: "", index: 0 } };
    await expect(writer.acquireLocks(unknown, new Map())).rejects.toThrow("no briefcase with that id");
    expect(await reader.queryLostChangesets({ varnixId })).toEqual([]);
    const targetFile = join(services.folder, "checkpoint");
    // Returning Continue keeps the download going. The last call must report the full size as both
    // loaded and total, so that a progress display ends at its full length.
    const onProgress = vi.fn(() => ProgressStatus.Continue);
    await reader.downloadCheckpoint({ varnixId, changeset: { id: "", index: 0 }, targetFile, onProgress });
    const { size } = statSync(targetFile);
    expect(size).toBeGreaterThan(0);
    expect(onProgress).toHaveBeenLastCalledWith(size, size);
    // Somebody without rights in the project is told that the model isn't found, not that access
    // is denied, so the answer doesn't give away that it exists.
    await expect(stranger.getVarnix({ varnixId })).rejects.toMatchObject({ errorNumber: VarnixStatus.NotFound });
    await owner.releaseBriefcaseId({ varnixId, briefcaseId });
  });

  test("takes changesets back that it has lost, and copies them for a fork that keeps its history", async () => {
    const hub = new HttpHub(`${services.origin}/hub`, async () => token);
    const model = { daxelId: sampleDaxelId, varnixName: "Without locks", usesLocks: false, version0: copySample() };
    const varnixId = await hub.createVarnix(model);
    const { id: parentId, index } = await hub.getLatestChangeset({ varnixId });
    const folder = mkdtempSync(join(tmpdir(), "changeset-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const pathname = join(folder, "lost");
    // The hub has never given out briefcase 500. A normal push is therefore refused, and only
    // returning the changeset gets it in.
    const header = { parentId, changesType: 0, description: "Lost", briefcaseId: 500 } as const;
    // Larger than the files that the services read at once.
    const db = new DatabaseSync(model.version0);
    // The session has to exist before the update, because it records only changes made after it
    // was created. Its changeset is then taken before the database closes, which would end the
    // session.
    const session = db.createSession();
    // 2 ** 21 random bytes become 4,194,304 hexadecimal characters, and being random they can't be
    // compressed to a trifle.
    db.prepare("UPDATE fundo_Element SET UserLabel=? WHERE Id=1").run(randomBytes(2 ** 21).toString("hex"));
    const written = writeChangesetFile(pathname, { ...header, tableChanges: [] }, session.changeset());
    db.close();
    const changeset = { ...header, ...written, pathname, pushDate: "", userCreated: "" };
    await expect(hub.pushChangeset({ varnixId, changeset })).rejects.toThrow("no briefcase with that id");
    services.db.write("can't add", "INSERT INTO users(id,displayName) VALUES('cleo','Cleo')");
    new Rights(services.db).grant("cleo", sampleDaxelId, ["daxels_read", "varnixs_read", "varnixs_write"]);
    const tokenOfCleo = await services.signIn("cleo");
    const hubOfCleo = new HttpHub(`${services.origin}/hub`, async () => tokenOfCleo);
    // Cleo returns a changeset whose briefcase isn't hers, which needs no more than the rights
    // granted above. It is appended behind the latest one, hence the index + 1, and counts as her
    // change when the newest models are listed below.
    expect(await hubOfCleo.returnChangeset({ varnixId, changeset })).toBe(index + 1);
    expect(await hub.getLatestChangeset({ varnixId })).toMatchObject({ id: written.id, description: "Lost" });
    // The range has no end, so it covers everything from the new changeset on, which is that one
    // alone. The download must match the written changeset byte for byte.
    const [got] = await hub.downloadChangesets({ varnixId, range: { first: index + 1 }, targetDir: folder });
    expect(readFileSync(got.pathname).equals(readFileSync(pathname))).toBe(true);
    const varnixProperties = { varnixId, daxelId: sampleDaxelId, name: "Fork with history", preserveHistory: true };
    const fork = await createClients().hub.varnixs.fork({ varnixProperties });
    expect(await hub.queryChangesets({ varnixId: fork.id })).toEqual(await hub.queryChangesets({ varnixId }));
    expect((await hub.getVarnix({ varnixId: fork.id })).usesLocks).toBe(false);
    // Without all of the history there is no copy.
    const modelFolder = join(services.folder, "hub", varnixId);
    // The changeset is kept in two folders under its id. Both are overwritten, so that no intact
    // one is left to fall back on.
    for (const name of ["changesets", "copies"]) writeFileSync(join(modelFolder, name, written.id), "rubbish");
    const half = { ...varnixProperties, name: "Half a fork" };
    await expect(createClients().hub.varnixs.fork({ varnixProperties: half })).rejects.toThrow();
    const latestFirst = { property: "lastChangedDateTime", operator: OrderByOperator.Descending };
    // One model per page, but two are taken, so the list has to go on to a second page in the same
    // order. "Half a fork" would be the newest; that it doesn't appear shows that a failed fork
    // leaves no model behind.
    const urlParams = { daxelId: sampleDaxelId, $top: 1, $orderBy: latestFirst };
    const latest = await take(createClients().hub.varnixs.getRepresentationList({ urlParams }), 2);
    expect(latest.map(({ name }) => name)).toEqual(["Fork with history", "Without locks"]);
    expect(latest[1]).toMatchObject({ lastChangedBy: "Cleo" });
    await hub.returnChangeset({ varnixId, changeset });
    // Nothing stays of what was sent.
    await vi.waitUntil(() => readdirSync(join(services.folder, "services", "requests")).length === 0);
  });

  test("tells who has a lock, and takes any number of them", async () => {
    const hub = new HttpHub(`${services.origin}/hub`, async () => token);
    const [{ varnixId }] = await hub.queryVarnixs({ daxelId: sampleDaxelId });
    const changeset = { id: "", index: 0 };
    const [first, second] = [
      await hub.acquireNewBriefcaseId({ varnixId }),
      await hub.acquireNewBriefcaseId({ varnixId }),
    ];
    // The ids run from 0x10 for i = 0 to 0x1397 for i = 4999. The same map serves both briefcases,
    // so every lock the second one asks for is already held by the first.
    const locks = new Map(Array.from({ length: 5000 }, (_, i) => [`0x${(i + 16).toString(16)}`, LockState.Exclusive]));
    await hub.acquireLocks({ varnixId, briefcaseId: first, changeset }, locks);
    expect((await hub.queryAllLocks({ varnixId, briefcaseId: first })).size).toBe(5000);
    // The message has to name the holder and the briefcase, since one person can have several
    // copies, as here.
    await expect(hub.acquireLocks({ varnixId, briefcaseId: second, changeset }, locks)).rejects.toThrow(
      `Locked by Local User (${first})`,
    );
    // As when the first one was on a computer that is lost.
    await hub.revokeLocks({ varnixId, briefcaseId: first });
    await hub.acquireLocks({ varnixId, briefcaseId: second, changeset }, locks);
  });
});

describe("the settings of a project", () => {
  const settings = { "bridges/clearance": 4.5 };

  /** A backend of its own for whoever has the token. */
  function startBackend(accessToken: string): Disposable {
    // Everything below is set on objects shared by the whole process, so only one backend can be
    // active at a time. Start it with "using", so that it is taken down even when an expectation
    // fails.
    const folder = mkdtempSync(join(tmpdir(), "profile-"));
    hostState.profileDir = folder;
    hostState.settingsSchemas = constructSettingsSchemas();
    hostState.configuration = { authorizationClient: { getAccessToken: async () => accessToken } };
    BlobContainer.service = new HttpBlobService(`${services.origin}/containers`);
    return {
      [Symbol.dispose]: () => {
        // The caches go first, while the service and the profile folder are still there; the
        // folder is deleted last.
        CloudCaches.destroy();
        BlobContainer.service = undefined;
        hostState.configuration = undefined;
        hostState.settingsSchemas = undefined;
        rmSync(folder, { recursive: true });
      },
    };
  }

  test("reach the others in it, who change them only with the right to", async () => {
    {
      // The block ends this backend before Ben's begins. Without it Ann's would be disposed of at
      // the end of the test, and Ben could read from what she had cached instead of from the
      // services.
      using _ann = startBackend(token);
      await saveSettingDictionary(sampleDaxelId, "bridges", settings);
    }
    services.db.write("can't add", "INSERT INTO users(id,displayName) VALUES('ben','Ben')");
    // Ben may read settings but not write them. His workspace sees Ann's value, and his attempt to
    // save ends in the authorization error of the database layer.
    new Rights(services.db).grant("ben", sampleDaxelId, ["daxels_read", "settings_read"]);
    using _ben = startBackend(await services.signIn("ben"));
    const workspace = await getDaxelWorkspace(sampleDaxelId);
    expect(workspace.settings.getSetting("bridges/clearance")).toBe(4.5);
    workspace.close();
    await expect(saveSettingDictionary(sampleDaxelId, "bridges", {})).rejects.toMatchObject({
      errorNumber: DbResult.QO_SQLITE_AUTH,
    });
  });

  test("can be read as they were last while the network lets nobody through", async () => {
    using _ann = startBackend(token);
    const metadata = { containerType: "settings", label: "" };
    const props = await PropertyStore.CloudAccess.createNewContainer({ scope: { daxelId: sampleDaxelId }, metadata });
    // Called whenever a token is needed, so each one is requested anew, with the access level for
    // writing.
    const tokenFn = () => CloudSqlite.requestToken({ ...props, accessLevel: "write" });
    const access = new PropertyStore.CloudAccess({ ...props, writeable: true, tokenFn });
    // Has to happen while the network still works: it leaves the value that the read below must
    // find without it.
    await access.writeLocker.saveProperties({ size: 3 });
    // A lost connection is tried again for some seconds.
    vi.stubGlobal("fetch", async () => new Response("A network's own page", { status: 400 }));
    // Undoes the replacement further down as well, since it restores all stubbed globals at once.
    // It is registered before the first expectation, so a failure can't leave later tests without
    // a real fetch.
    onTestFinished(() => void vi.unstubAllGlobals());
    expect(await access.reader.getProperty("size")).toBe(3);
    await access.close();
    // This time the answer claims success, status 200, but its body is a web page. It must be
    // taken as no answer from the services and not as settings.
    vi.stubGlobal("fetch", async () => new Response("<html>Welcome to our hotel</html>"));
    await expect(getDaxelWorkspace(sampleDaxelId)).rejects.toThrow("doesn't answer");
  });

  test("are changed one by one, with the name of who did it", async () => {
    const open = async () => {
      const shared = new SharedSettings();
      await shared.setActive(sampleDaxelId);
      return shared;
    };
    using _ann = startBackend(token);
    // The rules that the refusals below rest on: units must be one of two texts, and size an
    // integer of at most 9.
    hostState.settingsSchemas?.addGroup({
      schemaPrefix: "app",
      settingDefs: { units: { type: "string", enum: ["m", "ft"] }, size: { type: "integer", maximum: 9 } },
    });
    // Both are opened before either changes anything, so the second starts without knowing of the
    // first one's change. Its own change must still keep "app/units" and Ann's name beside it,
    // instead of writing back what it had read.
    const [first, second] = [await open(), await open()];
    await first.change({ "app/units": "ft" }, "Ann");
    expect(await second.change({ "app/size": 3 }, "Cleo")).toMatchObject({
      "app/units": "ft",
      "app/size": 3,
      [SETTING_CHANGES_NAME]: { "app/units": { user: "Ann" }, "app/size": { user: "Cleo" } },
    });
    // One wrong value refuses the whole change. The removal of the size that came with it must not
    // happen either, which is why 3 is still read afterwards.
    await expect(first.change({ "app/size": null, "app/units": "yd" })).rejects.toThrow("not one of m, ft");
    await expect(first.change({ "app/size": 10 })).rejects.toThrow("outside");
    expect(await first.read()).toHaveProperty("app/size", 3);
    // Null removes a setting, and the note of who changed it goes too: only the entry for the
    // units is left.
    const { "app/size": size, [SETTING_CHANGES_NAME]: changes } = await first.change({ "app/size": null });
    expect([size, Object.keys(changes ?? {})]).toEqual([undefined, ["app/units"]]);
  });
});

test("the marketplace offers what lies in its folder, and no deprecated version as the latest", async () => {
  const folder = join(services.folder, "marketplace");
  // Made while the services are already running, so they have to look into the folder when asked
  // and not only at their start.
  mkdirSync(folder);
  // An unreadable archive must not keep the others from being offered.
  writeFileSync(join(folder, "broken.zip"), "no archive");
  // Builds an extension's archive in memory and stores it under its version. The hash it returns
  // is taken from those same bytes, so it can be compared with the checksum the marketplace
  // reports and with the download.
  const pack = async (version: string) => {
    const zip = new ZipFile();
    zip.addBuffer(Buffer.from('{"appId": "inspections"}'), "app.config.json");
    zip.addBuffer(Buffer.from(JSON.stringify({ version })), "package.json");
    zip.end();
    const bytes = await buffer(zip.outputStream);
    writeFileSync(join(folder, `${version}.zip`), bytes);
    return createHash("sha256").update(bytes).digest("hex");
  };
  // Chosen so that order by number and order by text differ: 1.10.0 is the later version, although
  // "1.9.0" sorts after it as text.
  const hashes = [await pack("1.9.0"), await pack("1.10.0")];
  const { send } = createClients();
  const read = async (path: string, options?: SendOptions) =>
    (await (await send("marketplace", path, options)).json()) as {
      readonly version: { readonly version: string; readonly archiveFile: { readonly downloadUrl: string } };
    };
  // The two versions appear as one extension, and the search ignores case. The cast in the helper
  // isn't checked at run time, so it also lets this differently shaped answer through.
  expect(await read("?search=Inspections")).toEqual({ extensions: [{ id: "inspections", name: "inspections" }] });
  const { version } = await read("/inspections/versions/latest");
  expect(version).toMatchObject({ version: "1.10.0", archiveFile: { checksum: { sha256: hashes[1] } } });
  const archive = Buffer.from(await (await fetch(version.archiveFile.downloadUrl)).arrayBuffer());
  expect(createHash("sha256").update(archive).digest("hex")).toBe(hashes[1]);
  await read("/inspections/versions/1.10.0", { method: "PATCH", body: '{"deprecated": true}' });
  // With 1.10.0 deprecated, the latest is the highest version that remains.
  expect((await read("/inspections/versions/latest")).version.version).toBe("1.9.0");
});

describe("the sign-in", () => {
  // 43 characters is the shortest verifier that PKCE allows. The challenge is its SHA-256 hash in
  // base64url; the verifier itself is sent only when the code is exchanged.
  const verifier = "v".repeat(43);
  const challenge = createHash("sha256").update(verifier).digest("base64url");
  const getAddresses = () => {
    const { issuer, clientId, redirectUris } = getLocalServiceAddresses(services.origin);
    const redirectUri = redirectUris[0].replace("127.0.0.1", new URL(services.origin).host);
    return { issuer, clientId, redirectUri };
  };
  // Starts a sign-in that is right in everything but possibly the proof, so the status depends on
  // that one value.
  const open = async (browser: PersonalBrowser, hostProof: string) => {
    const { issuer, clientId, redirectUri } = getAddresses();
    const query = new URLSearchParams({
      client_id: clientId,
      redirect_uri: redirectUri,
      response_type: "code",
      scope: "openid offline_access",
      prompt: "consent",
      code_challenge: challenge,
      code_challenge_method: "S256",
      host_proof: hostProof,
    });
    return browser.open(`${issuer}/auth?${query}`);
  };

  test("lets nobody else on the machine in as its user", async () => {
    const browser = new PersonalBrowser();
    expect(await open(browser, "guessed")).toBe(400);
    expect(browser.html).toContain("Not signed in");
  });

  test("takes its own form only, and a code once, but a refresh token as often as profiles need it", async () => {
    const { issuer, clientId, redirectUri } = getAddresses();
    // Puts a note about damaged records in place, without any damage. The sign-in page has to show
    // its path, and completing the sign-in removes it, so the user is told once.
    const note = "INSERT OR REPLACE INTO state(name,value) VALUES(?,'/aside')";
    services.db.write("can't note", note, damagedRecords);
    const browser = new PersonalBrowser();
    // The proof is an HMAC over this sign-in's challenge, so it can't be reused for a sign-in with
    // another challenge.
    expect(await open(browser, createHmac("sha256", "key").update(challenge).digest("base64url"))).toBe(200);
    expect(browser.html).toContain("/aside");
    const { url, html } = browser;
    const forged = new URLSearchParams({ user: "local-user", key: "guessed" });
    expect(await browser.open(url, { method: "POST", body: forged })).toBe(403);
    // The forged post has moved the browser to the page with the refusal. Putting the address and
    // page back lets the click use the genuine form with its own key.
    Object.assign(browser, { url, html });
    await browser.click("Local User");
    expect(services.db.readRow("SELECT value FROM state WHERE name=?", damagedRecords)).toBeUndefined();
    const askForToken = async (fields: Record<string, string>) => {
      const body = new URLSearchParams({ client_id: clientId, ...fields });
      const response = await fetch(`${issuer}/token`, { method: "POST", body });
      const answer = (await response.json()) as { refresh_token?: string; access_token?: string };
      return [response.status, answer.refresh_token, answer.access_token];
    };
    const code = new URL(browser.url).searchParams.get("code") ?? "";
    const exchange = { grant_type: "authorization_code", code, redirect_uri: redirectUri, code_verifier: verifier };
    const [, refreshToken, accessToken] = await askForToken(exchange);
    const refresh = { grant_type: "refresh_token", refresh_token: String(refreshToken) };
    // Both rounds return the very same refresh token. If it were replaced at each use, a second
    // profile holding the old one would be signed out.
    for (let i = 0; i < 2; i++) expect((await askForToken(refresh)).slice(0, 2)).toEqual([200, refreshToken]);
    const use = async () => (await ask("/daxels", { authorization: `Bearer ${accessToken}` })).status;
    expect(await use()).toBe(200);
    // Somebody else has the code: all that it gave ends.
    expect((await askForToken(exchange))[0]).toBe(400);
    expect(await use()).toBe(401);
  });
});

test("damaged records are set aside, and begin anew with a note of where they are", () => {
  const folder = mkdtempSync(join(tmpdir(), "services-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const rubbish = Buffer.alloc(8192, "rubbish");
  writeFileSync(join(folder, "services.db"), rubbish);
  // The first opening finds rubbish, moves it aside and starts a new store. The second finds that
  // store intact and must still hold the same note, so the note outlasts a restart and the rubbish
  // is kept unchanged.
  for (const opening of ["the damaged ones", "the new ones"]) {
    const db = openStore(folder);
    // Without a note the path would be undefined, and reading it below would fail the test.
    const [aside] = db.readRow("SELECT value FROM state WHERE name=?", damagedRecords) ?? [];
    db.close();
    expect(readFileSync(String(aside)).equals(rubbish), opening).toBe(true);
  }
});
