/*
 * Plays the life of one project through the real pages of two people, ann and ben, who each have a
 * host of their own. Ann makes the project, gives it a place and starts a model in it; ben reads
 * what she saved and then deletes the project while her model is open. The steps build on each
 * other, so their order matters: a wait that never comes true ends the test there. The helpers
 * send expressions as text to be evaluated in the page, and repeat them until they return
 * something truthy.
 */
import { expect, test, vi } from "vitest";
import type { HostUnderTest } from "#testing/HostUnderTest.ts";
import { signInAsLocalUser } from "#testing/PersonalBrowser.ts";
import { provideHosts } from "#testing/provideHosts.ts";

const { start } = provideHosts({ BROWSER: "true", LUMARO_E2E_SERVICES: "1" });

/**
 * Anything evaluated here runs again at each poll until it is truthy, so an expression with side
 * effects must return false as long as it has done nothing.
 */
const waitUntil = (host: HostUnderTest, expression: string) =>
  vi.waitUntil(() => host.page.evaluate(expression), { timeout: 60_000 });

/** Clicks the control in sight that begins with this text, as soon as there is one. */
const click = (host: HostUnderTest, text: string) =>
  waitUntil(
    host,
    `(() => {
      const isMeant = (element) => element.checkVisibility() && element.textContent.trim().startsWith(${JSON.stringify(text)});
      const found = Array.from(document.querySelectorAll("button, [role=option], [role=menuitem]")).findLast(isMeant);
      found?.click();
      return found !== undefined;
    })()`,
  );

/** Types into a field as people do, with the events that the page listens to. */
const type = (host: HostUnderTest, selector: string, text: string) =>
  waitUntil(
    host,
    `(() => {
      const field = document.querySelector(${JSON.stringify(selector)});
      field?.focus();
      field?.select();
      return field !== null && document.execCommand("insertText", false, ${JSON.stringify(text)});
    })()`,
  );

/**
 * The blank canvas gives a valid PNG without a file on disk. A script can fill a file input only
 * with a FileList, which DataTransfer provides, and assigning it fires no event, so the change
 * event is sent by hand.
 */
const choosePicture = `(async () => {
  const picture = await new Promise((resolve) => document.createElement("canvas").toBlob(resolve));
  const files = new DataTransfer();
  files.items.add(new File([picture], "quay.png", { type: "image/png" }));
  const input = document.querySelector("input[type=file]");
  input.files = files.files;
  input.dispatchEvent(new Event("change", { bubbles: true }));
})()`;

/**
 * Kept as source text, to be put into the expressions that compare it.
 */
const title = "document.querySelector('#project')?.textContent";

test("a project is made while its dialog is closed, gets a place and a model, and somebody else sees it", async () => {
  const ann = await start("ann");
  await signInAsLocalUser(ann);
  // She has looked into a model before, and is home again.
  await click(ann, "Sample Building");
  await waitUntil(ann, "document.body.innerText.includes('Envelope')");
  await click(ann, "Sample Project");
  await click(ann, "New project");
  // This name is taken by the project she has just clicked, so the first attempt to create must be
  // refused.
  await type(ann, "[name=name]", "Sample Project");
  await type(ann, "[name=number]", "Q-1");
  await waitUntil(ann, "document.querySelector('[name=template]')?.value");
  await ann.page.evaluate(choosePicture);
  await click(ann, "Create project");
  // The refusal has to put the focus back into the name field and mark it invalid, while the
  // number typed before stays.
  await waitUntil(ann, "document.activeElement.name === 'name' && document.activeElement.ariaInvalid === 'true'");
  expect(await ann.page.evaluate("document.querySelector('[name=number]').value")).toBe("Q-1");
  await type(ann, "[name=name]", "Quay extension");
  await click(ann, "Create project");
  await click(ann, "Go on in the background");
  await waitUntil(ann, "document.querySelector('.dxu-toast')?.textContent.includes('Quay extension is ready.')");
  await waitUntil(ann, `${title} === "Quay extension"`);
  const chosen = "[role=option][aria-selected=true]";
  // An image has a natural width only once it is loaded and decoded, so this proves that the
  // chosen file came back as the picture.
  await waitUntil(ann, `document.querySelector("${chosen} img")?.naturalWidth > 0`);
  expect(await ann.page.evaluate("document.querySelectorAll('.project-runs li').length")).toBe(0);

  await click(ann, "Project settings");
  await type(ann, "[name=position]", "47°22'N, 8°33'E");
  await type(ann, "[name=crs]", "lv95");
  await click(ann, "CH1903+ / LV95");
  // Nothing that is typed gets lost on the way to the map.
  await click(ann, "Draw on the map");
  await waitUntil(ann, "document.body.innerText.includes('Click to place the first corner.')");
  // No boundary is drawn and no location is typed: Zürich has to appear from the position alone.
  await click(ann, "Projects");
  await waitUntil(ann, "document.querySelector('.home-main .facts')?.textContent.includes('Zürich')");

  const ben = await start("ben");
  await click(ben, "Quay extension");
  await click(ben, "Project settings");
  // The fields fill after the dialog opens, so the coordinate system is awaited before all three
  // are read at once.
  await waitUntil(ben, "document.querySelector('[name=crs]')?.value");
  const read = "['location', 'position', 'crs'].map((name) => document.querySelector('[name=' + name + ']').value)";
  // The position comes back in decimal degrees: 47 + 22/60 = 47.366667 and 8 + 33/60 = 8.55.
  expect(await ben.page.evaluate(read)).toEqual(["Zürich", "47.366667, 8.55", "CH1903+ / LV95"]);
  await click(ben, "Cancel");

  await click(ann, "New model");
  await type(ann, "[data-testid=create-varnix-name]", "Annexe");
  // She looks something up, and goes on.
  await click(ann, "Projects");
  await click(ann, "New model");
  // The place of the project is within the frame.
  await waitUntil(ann, "document.querySelector('.extent-overlay > p') !== null");
  // The name is not typed again after the detour, so the form must have kept "Annexe".
  await click(ann, "Create model");
  await waitUntil(ann, "_exposedForE2eTest.VarnixApp && document.body.innerText.includes('The model is empty')");

  await click(ben, "Project settings");
  await click(ben, "Delete project");
  // Both buttons begin with the same text. Waiting for the question first lets the second click,
  // which takes the last match in the document, confirm it.
  await waitUntil(ben, "document.querySelector('[role=alertdialog]')?.textContent.includes('Delete Quay extension?')");
  await click(ben, "Delete project");
  await waitUntil(ben, `${title} === "Sample Project"`);
  // She has a model of it open, and goes back to its project.
  await click(ann, "Quay extension");
  await waitUntil(ann, `${title} === "Sample Project"`);

  await ben.page.evaluate("document.querySelector('.account-button').click()");
  await click(ben, "Sign out");
  await waitUntil(ben, "document.body.innerText.includes('Welcome to Lumaro')");
  await signInAsLocalUser(ben);
  await waitUntil(ben, `${title} === "Sample Project"`);
}, 240_000);
