/*
 * Plays a working day of two people with real hosts, from the first start to a restart with an
 * installed app. `Person` finds things by their visible text, waits until they rest, and clicks
 * their centre. Ann's and Ben's hosts run at the same time on one shared folder, which is how each
 * one's changes can reach the other. The steps build on each other: later counts of versions and
 * the compared view depend on what was sent and saved before.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";
import { continueAsLocalUser } from "#testing/PersonalBrowser.ts";

/**
 * All hosts here work in this folder, so what Ann leaves at the end of her first session is there
 * when she starts again.
 */
const folder = new HostFolder();
// No real browser opens, and there is a proxy behind which nothing can be reached.
const noProxy = "http://127.0.0.1:9";
const env = { BROWSER: "true", LUMARO_E2E_SERVICES: "1", HTTP_PROXY: noProxy, HTTPS_PROXY: noProxy };
const started = new DisposableStack();

beforeAll(() => HostUnderTest.build());
// Hosts stop before the folder they write to is removed.
afterAll(() => {
  started.dispose();
  folder[Symbol.dispose]();
});

/**
 * This holds for each single wait. The whole test has ten minutes, set at its end.
 */
const patience = { timeout: 60_000 };

/** Somebody at a host, who knows only what the window shows, and has a mouse and a keyboard. */
class Person {
  readonly host: HostUnderTest;

  private constructor(host: HostUnderTest) {
    this.host = host;
  }

  /**
   * `started` takes the host over, so it is stopped at the end even if the test fails halfway.
   */
  static async start(profile: string): Promise<Person> {
    return new Person(started.use(await HostUnderTest.start({ folder, env }, profile)));
  }

  /** Waits for something that begins with this text, or has it as its label, and stands still. Returns where to click it. */
  async see(text: string): Promise<[x: number, y: number]> {
    // This runs inside the page, so the text goes in as a JSON literal, which keeps quotes in it
    // from ending the string. Elements are tried from last to first, which puts inner ones before
    // those around them. `elementFromPoint` then tells whether a click at the centre would reach
    // the element: one that lies under a dialog is passed over.
    const find = `(() => {
      const says = (element) => [element.textContent, element.ariaLabel, element.placeholder]
        .some((words) => words?.trim().startsWith(${JSON.stringify(text)}));
      for (const element of [...document.querySelectorAll("body *")].reverse()) {
        // Notices have gone on some machines, and not on others.
        if (!says(element) || element.closest(".dxu-toast")) continue;
        const { x, y, width, height } = element.getBoundingClientRect();
        const center = [x + width / 2, y + height / 2];
        const top = document.elementFromPoint(...center);
        if (top && (element.contains(top) || top.contains(element))) return center;
      }
    })()`;
    let last = "";
    // A place counts once two looks in a row agree. With "10,20", "10,25", "10,25" the third look
    // returns it. While nothing is found, the looks agree on "undefined", but `place` itself is
    // falsy, so the waiting goes on.
    const findAtRest = async () => {
      const place = await this.host.page.evaluate(find);
      const isAtRest = String(place) === last;
      last = String(place);
      return isAtRest && place;
    };
    try {
      return (await vi.waitUntil(findAtRest, patience)) as [number, number];
    } catch (cause) {
      // A bare timeout would not tell what went wrong, so the error carries the text on the page,
      // or the host's output if the page can no longer answer.
      const { page, output } = this.host;
      const shown = await page.evaluate("document.body.innerText").catch(() => `a page that has ended. ${output}`);
      throw new Error(`There is no "${text}" on: ${shown}`, { cause });
    }
  }

  async click(...texts: readonly string[]): Promise<void> {
    // Each text is looked for after the click before it, so a later one may name something that
    // the earlier click brings up.
    for (const text of texts) await this.host.page.clickAt(...(await this.see(text)));
  }

  async type(text: string): Promise<void> {
    // Fields of properties come up after the click.
    const hasField = "document.activeElement.matches('input, textarea')";
    // Keys go to whatever has the focus; typed too early, they would miss the field.
    await vi.waitUntil(() => this.host.page.evaluate(hasField), patience);
    await this.host.page.type(text);
  }

  async close(): Promise<void> {
    // For windows that close without a question. If one came up, the host would not exit and this
    // would wait on.
    await this.host.page.closeWindow();
    expect(await this.host.exited).toBe(0);
  }
}

/** The view without the last digits of its numbers, which storing and reading it may change. */
const findView = `JSON.stringify(_exposedForE2eTest.VarnixApp.viewManager.selectedView.view,
  (_, value) => (typeof value === "number" ? Number(value.toFixed(6)) : value))`;

test("a day with a model: find, change, measure, cut, mark up and send, and somebody else answers", async () => {
  const ann = await Person.start("ann");
  const { page } = ann.host;
  await ann.click("Continue in the browser");
  await continueAsLocalUser(ann.host);
  await ann.click("Sample Building");

  await ann.click("Find in the model");
  await ann.type("Wall 2.2");
  // The second text is the wall's present fire rating; clicking it opens the choice from which the
  // next line takes another. That is the one change sent later.
  await ann.click("Wall 2.2", "90 minutes");
  await ann.click("30 minutes");
  await ann.click("Isolate the selected", "The selected elements");
  await ann.see("Wall 2.2 isolated");
  await ann.click("Show all");
  await ann.see("1 change to send");

  await ann.click("Measure", "Measure distance");
  await ann.see("Choose the first point");
  // The model is a drawn picture without elements to find by text, so points in it are clicked by
  // their position in the window.
  await page.clickAt(500, 500);
  await ann.see("Next point");
  await page.clickAt(700, 450);

  await ann.click("Cut the model", "Cut by a plane");
  await ann.see("Click a face");
  await page.clickAt(400, 400);
  // The finished cut is not announced by a text here, so the view itself is asked until it has a
  // clip.
  const isCut = "_exposedForE2eTest.VarnixApp.viewManager.selectedView.view.getViewClip() !== undefined";
  await vi.waitUntil(() => page.evaluate(isCut), patience);

  await ann.click("Mark up the view", "Rectangle");
  await ann.see("Choose a corner");
  await page.clickAt(350, 350);
  await ann.see("Choose the opposite corner");
  await page.clickAt(450, 470);
  await ann.click("Done");
  await ann.see("Marked-up view");
  await ann.click("Close", "Yes");

  // Ben opens the model before Ann sends anything. He therefore holds the older state, and her
  // change can reach him as "1 newer version".
  const ben = await Person.start("ben");
  await ben.click("Sample Building");
  await ben.see("Envelope");

  await ann.click("On the map", "Top", "1 change to send", "What did you change?");
  await ann.type("Less fire rating");
  await ann.click("Send");
  await ann.see("All sent");
  // Kept for the comparison after Ann's restart, so it is read after the last step that moves the
  // view.
  const view = await page.evaluate(findView);
  await ann.close();

  // People come back to the window.
  await ben.host.page.evaluate("window.dispatchEvent(new Event('focus'))");
  await ben.click("1 newer version");
  await ben.see("Local User: Less fire rating");
  await ben.click("Get them");
  await ben.see("Changed by others");
  // Clicking the changed wall should move the view, which can be seen only against the view from
  // before the click.
  const before = await ben.host.page.evaluate(findView);
  await ben.click("Wall 2.2");
  // The view goes there.
  await vi.waitUntil(async () => (await ben.host.page.evaluate(findView)) !== before, patience);
  await ben.click("Find in the model");
  await ben.type("Wall 2.2");
  await ben.click("Wall 2.2");
  await ben.click("30 minutes");
  await ben.click("90 minutes", "1 change to send", "What did you change?");
  await ben.type("It must hold for 90");
  await ben.click("Send");
  await ben.see("All sent");
  // Ben closes the window before he has pressed Enter.
  await ben.click("300 mm");
  await ben.type("320");
  // Not `close()`, which would wait for the exit at once, while the window first asks about the
  // change that is not sent.
  await ben.host.page.closeWindow();
  await ben.click("Send and close");
  expect(await ben.host.exited).toBe(0);

  // The installation runs as a process of its own on Ann's profile, after her window has closed,
  // and must end by itself with code 0.
  const install = new HostUnderTest({ folder, env, args: ["--profile", "ann", "install", "inspections"] });
  expect([await install.exited, install.output]).toEqual([0, expect.stringContaining("is installed")]);

  const again = await Person.start("ann");
  await again.click("Sample Building");
  await again.see("Envelope");
  // The view must have come back from storage. Both sides are rounded to six decimals, so
  // 1.0000004 and 1 count as equal.
  expect(await again.host.page.evaluate(findView)).toBe(view);
  // Two versions, because Ben sent twice: the rating by hand, and the 320 mm when he closed. This
  // shows that his unfinished entry was not lost.
  await again.click("2 newer versions");
  await again.see("Local User: It must hold for 90");
  await again.click("Get them", "Inspections");
  await again.see("There are no notes yet");
  await again.close();
}, 600_000);
