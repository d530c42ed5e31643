/*
 * Drives whole hosts end to end, as two people, ann and ben, who share a project. The tests build
 * on each other and must run in this order: the first one starts both hosts, signs in and makes
 * the "Second building" that later ones switch to. Scripts are passed to the pages as strings and
 * reach the app through `_exposedForE2eTest`, while files under `folder` are changed directly to
 * stage damage, locks and versions. Progress is polled for, since pages and hosts work
 * asynchronously.
 */
import { existsSync, globSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { expect, test, vi } from "vitest";
import { HostUnderTest } from "#testing/HostUnderTest.ts";
import { PersonalBrowser } from "#testing/PersonalBrowser.ts";
import { provideHosts } from "#testing/provideHosts.ts";

const env = { BROWSER: "true", LUMARO_E2E_SERVICES: "1" };
/**
 * Later tests take the hosts by position, ann first and ben second, so the order of the `start`
 * calls matters.
 */
const { folder, hosts, start } = provideHosts(env);

const waitForText = (host: HostUnderTest, text: string) =>
  vi.waitFor(async () => expect(await host.page.evaluate("document.body.innerText")).toContain(text));

/** Clicks the first control in sight that begins with this text, as soon as there is one. */
const click = (host: HostUnderTest, text: string) =>
  vi.waitUntil(() =>
    host.page.evaluate(`(() => {
      const isMeant = (element) => element.checkVisibility() && element.textContent.trim().startsWith(${JSON.stringify(text)});
      const found = Array.from(document.querySelectorAll("button")).find(isMeant);
      found?.click();
      return found !== undefined;
    })()`),
  );

/**
 * Runs inside the page. The double brackets take the first column of the first row, so the model
 * needs at least one wall. The update goes through the backend and leaves one local change to
 * send.
 */
const renameWall = `(async () => {
  const { varnix } = _exposedForE2eTest.VarnixApp.viewManager.selectedView;
  const [[id]] = await varnix.createQueryReader("SELECT EntoInstanceId FROM SampleBuilding.Wall LIMIT 1").toArray();
  const backend = _exposedForE2eTest.IpcApp.makeIpcProxy("daxel-lumaro/backend");
  await backend.updateElements(varnix.key, [{ id, userLabel: "Garden wall" }]);
})()`;

test("people sign in, open the sample of their project, send a change, and others get it", async () => {
  const ann = await start("ann");
  await click(ann, "Continue in the browser");
  const browser = new PersonalBrowser();
  // The address exists only some time after the click, and `waitUntil` polls until it gets a
  // truthy value.
  await browser.open(String(await vi.waitUntil(() => ann.callRoot("getSignInAddress"))));
  await browser.click("Continue as Local User");
  await click(ann, "Sample Building");
  await waitForText(ann, "All sent");

  const ben = await start("ben");
  await click(ben, "Sample Building");
  await waitForText(ben, "Envelope");
  await waitForText(ben, "All sent");

  // `renameWall` takes `varnix` from the selected view and would throw without one.
  await vi.waitUntil(() => ann.page.evaluate("_exposedForE2eTest.VarnixApp.viewManager.selectedView !== undefined"));
  await ann.page.evaluate(renameWall);
  await click(ann, "1 change to send");
  await waitForText(ann, "Garden wall");
  // Labels are matched by how they begin, so this doesn't hit "1 change to send" again.
  await click(ann, "Send");
  await waitForText(ann, "1 change sent");

  // People come back to the window.
  await ben.page.evaluate("window.dispatchEvent(new Event('focus'))");
  await click(ben, "1 newer version");
  await click(ben, "Get them");
  await waitForText(ben, "All sent");

  // Back at home, the project has the model on this computer.
  await click(ben, "Sample Project");
  await waitForText(ben, "On this computer");

  // A copy of the building that comes with the host, with its picture.
  const daxelId = await ann.page.evaluate("_exposedForE2eTest.VarnixApp.viewManager.selectedView.varnix.daxelId");
  await ben.page.evaluate(`_exposedForE2eTest.IpcApp.makeIpcProxy("daxel-lumaro/backend")
    .copySampleToDaxel("${daxelId}", "Second building")`);
  await ben.page.reload();
  // The page doesn't open the model that he has left.
  await waitForText(ben, "Second building");
  // One picture for each of the two buildings, so the copy must have brought its own.
  await vi.waitUntil(() => ben.page.evaluate("document.querySelectorAll('.model-tile img').length === 2"));

  // Its file has the name of the first one.
  const isNamed = "document.querySelector('h1')?.textContent === 'Second building'";
  await click(ben, "Second building");
  // Wait for the title before the reload, so that the second building is the one to be reopened.
  await vi.waitUntil(() => ben.page.evaluate(isNamed));
  await ben.page.reload();
  await waitForText(ben, "Envelope");
  // One check without polling is enough here, since the text of the model is already on the page.
  expect(await ben.page.evaluate(isNamed)).toBe(true);
}, 300_000);

test("the units that somebody sets for their project hold for the others, unless they choose their own", async () => {
  const [ann, ben] = hosts;
  /** Clicks the element with a role that has this text. */
  const choose = (role: string, text: string) =>
    vi.waitUntil(() =>
      ann.page.evaluate(`(() => {
        const found = Array.from(document.querySelectorAll("[role=dialog] [role=${role}], [role=${role}]"))
          .find((element) => element.checkVisibility() && element.textContent.includes(${JSON.stringify(text)}));
        found?.click();
        return found !== undefined;
      })()`),
    );
  // The global is missing while a page reloads. `waitUntil` stops at the first exception instead
  // of trying again, so the optional chaining has to turn that moment into `false`.
  const expectUnits = (host: HostUnderTest, unitSystem: string) =>
    vi.waitUntil(() =>
      host.page.evaluate(
        `globalThis._exposedForE2eTest?.VarnixApp.quantityFormatter.activeUnitSystem === "${unitSystem}"`,
      ),
    );
  await click(ann, "Sample Project");
  await click(ann, "Settings");
  await choose("tab", "Sample Project");
  await choose("combobox", "Metric");
  await choose("option", "Imperial");
  await waitForText(ann, "Set by Local User");
  await expectUnits(ann, "imperial");
  await ben.page.reload();
  await expectUnits(ben, "imperial");

  // Ann's own choice now wins over the shared one, until she gives it up below and imperial
  // returns.
  await choose("tab", "Units");
  await ann.page.evaluate("document.querySelector('[name=uifw-unit-system]').click()");
  await expectUnits(ann, "metric");
  await choose("tab", "Sample Project");
  await click(ann, "Use the shared one");
  await expectUnits(ann, "imperial");
}, 300_000);

test("a local copy that is damaged is downloaded again when people say so", async () => {
  const [ann] = hosts;
  const getId = "globalThis._exposedForE2eTest?.VarnixApp.viewManager.selectedView?.varnix.varnixId";
  await click(ann, "Sample Project");
  await click(ann, "Sample Building");
  const varnixId = await vi.waitUntil(() => ann.page.evaluate(getId));
  await click(ann, "Sample Project");
  await click(ann, "Second building");
  // Going on while the id is still the old one or undefined would overwrite the file before the
  // other model has taken its place.
  await vi.waitUntil(async () => ![varnixId, undefined].includes(await ann.page.evaluate(getId)));
  const [copy] = globSync(join(folder.path, `**/profiles/ann/Models/${varnixId}/*.qvf`));
  // Replaces the whole content with 70,000 bytes that are no database.
  writeFileSync(copy, "rubbish".repeat(10_000));
  // A script in the page can't remove it by itself.
  const remove = `_exposedForE2eTest.IpcApp.invoke("daxel-lumaro/backend", "deleteBriefcase", "${varnixId}")`;
  // Not awaited yet: the call settles only after the question is answered, so awaiting it here
  // would block the test.
  const removal = ann.page.evaluate(remove);
  expect(await ann.page.answerQuestion("Keep")).toContain("is damaged");
  expect(JSON.stringify(await removal)).toContain("want to keep");
  expect(existsSync(copy)).toBe(true);
  await click(ann, "Sample Project");
  await click(ann, "Sample Building");
  await ann.page.answerQuestion("Download again");
  // The same id shows that the model itself came back, not another one.
  await vi.waitUntil(async () => (await ann.page.evaluate(getId)) === varnixId);
}, 300_000);

/**
 * An expression to be extended in page scripts. It gives undefined while no view is selected, and
 * a following `?.` also covers a view without a model.
 */
const state = "globalThis._exposedForE2eTest?.VarnixApp.viewManager.selectedView?.varnix";

/** Returns the id of the model that was open before. */
async function goToSecondBuilding(host: HostUnderTest): Promise<string> {
  const id = (await host.page.evaluate(`${state}.varnixId`)) as string;
  await click(host, "Sample Project");
  await click(host, "Second building");
  // Excluding undefined matters, because between two models there may be no view at all.
  await vi.waitUntil(async () => ![id, undefined].includes((await host.page.evaluate(`${state}?.varnixId`)) as string));
  return id;
}

/** The host may still be closing the file. */
const openSoon = (path: string) => new DatabaseSync(path, { timeout: 60_000 });

test("a model whose file another program holds can be looked at", async () => {
  const [ann] = hosts;
  const id = await goToSecondBuilding(ann);
  const [copy] = globSync(join(folder.path, `**/profiles/ann/Models/${id}/*.qvf`));
  const holder = openSoon(copy);
  // `BEGIN` alone takes no lock in SQLite. The read takes a shared one, which lasts until the
  // transaction ends.
  holder.exec("BEGIN; SELECT * FROM sqlite_schema");
  await click(ann, "Sample Project");
  await click(ann, "Sample Building");
  await waitForText(ann, "can only be viewed");
  // Yields the id only once the model is read-only; a writable one yields `false`, and polling
  // goes on.
  await vi.waitUntil(async () => (await ann.page.evaluate(`${state}?.isReadonly && ${state}.varnixId`)) === id);

  holder.close();
  await click(ann, "Sample Project");
  await click(ann, "Sample Building");
  // Compares with `false` strictly, since undefined only means that nothing is open yet.
  await vi.waitUntil(() => ann.page.evaluate(`${state}?.isReadonly === false && ${state}.varnixId === "${id}"`));
}, 300_000);

test("what a newer version has changed can be looked at if this one can read it, and changed after the update", async () => {
  const [ann] = hosts;
  const id = await goToSecondBuilding(ann);
  // Back at home the host can let go of the file, which `setVersion` needs to write to.
  await click(ann, "Sample Project");
  const [copy] = globSync(join(folder.path, `**/profiles/ann/Models/${id}/*.qvf`));
  const setVersion = (version: number) => {
    // `using` closes the file at the end of each call, so the host finds it free when it opens the
    // model.
    using file = openSoon(copy);
    file.exec(`PRAGMA user_version=${version}`);
  };
  setVersion(0x2_00_00);
  await click(ann, "Sample Building");
  await waitForText(ann, "Can’t be opened: A newer version of Lumaro has changed this model");
  // Three outcomes are checked in turn: 0x2_00_00 is refused, 0x1_01_00 opens read-only, and
  // 0x1_00_00 opens for changes.
  setVersion(0x1_01_00);
  await click(ann, "Sample Building");
  await vi.waitUntil(async () => (await ann.page.evaluate(`${state}?.isReadonly && ${state}.varnixId`)) === id);
  await click(ann, "Sample Project");
  setVersion(0x1_00_00);
  await click(ann, "Sample Building");
  await vi.waitUntil(() => ann.page.evaluate(`${state}?.isReadonly === false && ${state}.varnixId === "${id}"`));
}, 300_000);

test("a link to a project leads there in the host that runs already", async () => {
  const [, ben] = hosts;
  const daxelId = await vi.waitUntil(() =>
    ben.page.evaluate("globalThis._exposedForE2eTest?.VarnixApp.viewManager.selectedView?.varnix.daxelId"),
  );
  const args = ["--profile", "ben", `daxel-lumaro://open?daxelId=${daxelId}`];
  using second = new HostUnderTest({ folder, env, args });
  // With the profile of a running host, the second process ends by itself with code 0, and the
  // project shows up in Ben's first window.
  expect(await second.exited).toBe(0);
  await waitForText(ben, "Sorted by");
}, 300_000);
