/*
 * Follows one change to a model from the profile of one person to that of another, while the local
 * services are killed on the way. The hosts of both profiles use the same services, so a sign-in
 * and pushed changes in one are there for the other. The page downloads, opens and pushes, while
 * the test process itself edits and reads the downloaded files between those steps.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { hostState } from "#backend/state/hostState.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { HttpHub } from "#backend/sync/hub/HttpHub.ts";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { LocalBriefcaseProps } from "#common/host/FrontendToBackendMethods.ts";
import type { HostStatus } from "#common/host/HostStatus.ts";
import type { HostUnderTest } from "#testing/HostUnderTest.ts";
import { signInAsLocalUser } from "#testing/PersonalBrowser.ts";
import { provideHosts } from "#testing/provideHosts.ts";
import { sampleDaxelId } from "./addSampleData.ts";

// No real browser opens, and there is a proxy behind which nothing can be reached.
const noProxy = "http://127.0.0.1:9";
/**
 * Both spellings are set, since programs differ in which of them they read.
 */
const hosts = provideHosts({
  BROWSER: "true",
  LUMARO_E2E_SERVICES: "1",
  HTTP_PROXY: noProxy,
  http_proxy: noProxy,
  HTTPS_PROXY: noProxy,
});

async function start(profile: string): Promise<HostUnderTest> {
  const host = await hosts.start(profile);
  // The calls below go through this object, which is there only once the page has loaded its code.
  await vi.waitUntil(() => host.page.evaluate("'_exposedForE2eTest' in globalThis"));
  return host;
}

// This process opens the model files itself, in `rename` and `readLabel`, and needs the classes
// for their elements.
beforeAll(registerCoreClasses);

const getToken = async (host: HostUnderTest) => String(await host.callRoot("getAccessToken"));

/** Kills them in the middle of whatever they do. The next request starts them again. */
async function killServices(host: HostUnderTest): Promise<void> {
  // Each start of the services has another process id, so the last record of a start counts.
  // Without one, the id is undefined and `process.kill` throws, rather than the test going on with
  // nothing killed.
  const { logRecords } = (await host.callRoot("getHostStatus")) as HostStatus;
  const started = logRecords.findLast(({ message }) => message === "Local services started");
  process.kill(JSON.parse(started?.metadata ?? "{}").pid, "SIGKILL");
}

/** Asks from within the page, under its security policy. */
const fetchInPage = async (host: HostUnderTest, path: string) =>
  host.page.evaluate(`fetch(_rootProcess.initOptions.services.api + ${JSON.stringify(path)}, {
    headers: { authorization: ${JSON.stringify(await getToken(host))}, prefer: "return=representation" },
  }).then((response) => response.json())`);

/**
 * The call is put into the code as text, so its arguments have to be literals, such as those from
 * `JSON.stringify`.
 */
const callBackend = (host: HostUnderTest, call: string) =>
  host.page.evaluate(`_exposedForE2eTest.IpcApp.makeIpcProxy("daxel-lumaro/backend").${call}`);
const callLibrary = (host: HostUnderTest, call: string) =>
  host.page.evaluate(`_exposedForE2eTest.IpcApp.appFunctionIpc.${call}`);

/** Changes the local copy of a model, as an app's backend does. */
async function rename(host: HostUnderTest, { fileName }: LocalBriefcaseProps, userLabel: string): Promise<void> {
  // The lock is asked of the hub, so access to it must be set before, and the lock held before the
  // edit. The file is closed at the end, as the page opens it next. The access is state of the
  // whole process and is taken back.
  const address = String(await host.page.evaluate("_rootProcess.initOptions.services.hub"));
  hostState.hubAccess = new HttpHub(address, () => getToken(host));
  const db = BriefcaseDb.open(fileName);
  const id = BriefcaseDb.rootSubjectId;
  await db.locks.acquireLocks({ exclusive: id });
  withEditTxn(db, (txn) => txn.updateElement({ id, userLabel }));
  db.close();
  hostState.hubAccess = undefined;
}

function readLabel({ fileName }: LocalBriefcaseProps): string | undefined {
  // Reading needs no lock, and so no access to the hub.
  const db = BriefcaseDb.open(fileName, { readonly: true });
  const { userLabel } = db.elements.getElementProps(BriefcaseDb.rootSubjectId);
  db.close();
  return userLabel;
}

test("a person signs in, changes the sample and sends it, and a second profile has it, though the services die", async () => {
  const ann = await start("ann");
  expect(await getToken(ann)).toBe("");
  expect(await signInAsLocalUser(ann)).toContain("You’re signed in");
  const { varnixs } = (await fetchInPage(ann, `/varnixs?daxelId=${sampleDaxelId}`)) as { varnixs: VarnixRecord[] };
  const [{ id }] = varnixs;

  // The download has to start the services again, and they must still know who signed in.
  await killServices(ann);
  const hers = (await callBackend(ann, `downloadBriefcase("${id}")`)) as LocalBriefcaseProps;
  await rename(ann, hers, "Town hall");
  const { key } = (await callLibrary(ann, `openBriefcase(${JSON.stringify(hers)})`)) as { key: string };
  // Not awaited, so that the services die while the changes are on their way. The push must still
  // end well, and once only: the index 1 is that of the first changeset.
  const pushing = callLibrary(ann, `pushChanges(${JSON.stringify(key)}, "Name the building")`);
  await killServices(ann);
  expect(await pushing).toMatchObject({ index: 1 });

  const ben = await start("ben");
  // Nobody signed in with this profile. The user comes from the services that both share.
  expect(await ben.callRoot("getUser")).toMatchObject({ displayName: "Local User" });
  const his = (await callBackend(ben, `downloadBriefcase("${id}")`)) as LocalBriefcaseProps;
  // The label came through the hub, since the ids show that the two have different copies.
  expect([readLabel(his), his.briefcaseId === hers.briefcaseId]).toEqual(["Town hall", false]);
}, 300_000);
