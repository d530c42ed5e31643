import { beforeAll, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { unhandledBackendErrorChannel } from "#common/host/hostChannels.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { loadTexts } from "#product/texts.ts";
import { ModalDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ErrorBoundary } from "./ErrorBoundary.tsx";
import { isRecoverableError } from "./ErrorPage.tsx";
import { globalErrorHandler } from "./globalErrorHandler.ts";
import { offerReloadWhenOutdated } from "./offerReload.tsx";

const readTexts = async (language: string, namespace: string) =>
  (await fetch(`/locales/${language}/${namespace}.json`)).json();
/** The page's listeners to the root, by channel. */
const listeners = new Map<string, (...args: unknown[]) => void>();
/** Stands for the root process. */
const root = {
  // Answers any call with an empty success, so that messages to the root do not fail.
  invoke: async () => ({ result: undefined }),
  addListener(channel: string, listener: (...args: unknown[]) => void) {
    listeners.set(channel, listener);
    return () => listeners.delete(channel);
  },
};

// The root must be in place before `GlobalError` is imported, which is why that import waits until
// its test.
beforeAll(async () => {
  Object.assign(globalThis, { _rootProcess: root });
  await loadTexts("en", readTexts);
});

test.each([
  ["too many requests", { status: 429 }, true],
  ["the service's own code, in any case", { code: "RateLimitExceeded" }, true],
  ["another status", { status: 500 }, false],
  ["no details", undefined, false],
])("an error goes away by itself: %s", (_, metadata, expected) => {
  expect(isRecoverableError(new CorvaneError(CorvaneStatus.ERROR, "", metadata))).toBe(expected);
});

/**
 * Lets a test break and mend the component between drawings.
 */
let isBroken = false;

function Lamp() {
  if (isBroken) throw new Error("The lamp broke");
  return <p>lit</p>;
}

test("a screen that fails is replaced by its error until that is closed, or another screen is chosen", async () => {
  isBroken = true;
  const guard = (key: number) => (
    <ErrorBoundary resetKey={key}>
      <Lamp />
    </ErrorBoundary>
  );
  const screen = await render(guard(1));
  await expect.element(screen.getByText("The lamp broke")).toBeVisible();
  // Mended before the click, since closing draws the children again at once and they would fail
  // once more.
  isBroken = false;
  await screen.getByRole("button", { name: "Close" }).click();
  await expect.element(screen.getByText("lit")).toBeVisible();
  isBroken = true;
  // The new flag has no effect until something draws. Key 2 does so, and the lamp fails.
  await screen.rerender(guard(2));
  await expect.element(screen.getByRole("alert")).toBeVisible();
  isBroken = false;
  // Key 3 differs from 2 while a failure is shown, so the boundary retries without a click.
  await screen.rerender(guard(3));
  await expect.element(screen.getByText("lit")).toBeVisible();
});

test("what nothing has caught is shown above the page, whichever process it comes from", async () => {
  // A static import would run the module before `beforeAll` has set `_rootProcess`.
  const { GlobalError } = await import("./GlobalError.tsx");
  const screen = await render(<GlobalError />);
  const page = screen.getByRole("dialog");
  const resizeError = new ErrorEvent("error", { message: "ResizeObserver loop limit exceeded" });
  // This loop runs 99 times, one short of the number at which such errors are shown, so there must
  // be no dialog yet.
  for (let i = 1; i < 100; i++) globalErrorHandler(resizeError);
  const reason = "no lamp";
  // The event needs a promise, and a rejected one would raise an unhandled rejection of its own.
  // The reason is a plain string, which the page shows in quotes.
  const promise = Promise.resolve();
  expect(page.query()).toBeNull();
  globalErrorHandler(new PromiseRejectionEvent("unhandledrejection", { promise, reason }));
  await expect.element(page.getByText(/"no lamp"/)).toBeVisible();
  // `GlobalError` added this listener when it was mounted. Without it nothing would be called, and
  // the next line would fail.
  listeners.get(unhandledBackendErrorChannel)?.({ name: "Error", message: "The disk is full" });
  await expect.element(page.getByText(/The disk is full/)).toBeVisible();
  // The address in the stack has the app's id after "lumaro-app", and the shown message begins
  // with it: "lamps: no oil".
  const stack = "Error: no oil\n    at light (http://page.test/lumaro-app/lamps/dist/frontend-bundle.js:1:1)";
  globalErrorHandler(new ErrorEvent("error", { error: Object.assign(new Error("no oil"), { stack }) }));
  await expect.element(page.getByText("lamps: no oil")).toBeVisible();
  await screen.getByRole("button", { name: "Close" }).click();
  await vi.waitFor(() => expect(page.query()).toBeNull());
  // Now 100 in a row, which is enough for the dialog to come up and name the number.
  for (let i = 1; i <= 100; i++) globalErrorHandler(resizeError);
  await expect.element(page.getByText(/occurred 100 times in a row/)).toBeVisible();
});

test("whoever asks for code that is gone is offered to load the page anew, once", async () => {
  offerReloadWhenOutdated();
  const screen = await render(<ModalDialogRenderer />);
  // Vite sends this event when code that is loaded on demand can't be fetched. Two of them stand
  // for two clicks.
  for (let click = 0; click < 2; click++) window.dispatchEvent(new Event("vite:preloadError"));
  await expect.element(screen.getByRole("button", { name: "Reload" })).toBeVisible();
  await screen.getByRole("button", { name: "Later" }).click();
  // If the second event had opened an offer of its own, a dialog would still be there after
  // "Later".
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
});
