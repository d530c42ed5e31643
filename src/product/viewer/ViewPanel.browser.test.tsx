/*
 * Loses and restores a real WebGL context in a browser page and follows the panel's alert through
 * it. The alert has to be absent right after the loss, appear once a minute has passed, and go
 * when the context is back.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { System } from "#frontend/webgl/System.ts";
import { loadTexts } from "#product/texts.ts";
import { ViewPanel } from "./ViewPanel.tsx";

beforeAll(async () => {
  await loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json());
  await VarnixApp.startup();
});
afterEach(() => {
  vi.useRealTimers();
});
afterAll(() => VarnixApp.shutdown());

test("people are told when the graphics are lost and don't come back soon", async () => {
  const { renderSystem } = AppServices;
  if (!(renderSystem instanceof System)) throw new Error("The page has no WebGL");
  const { container } = await render(
    <ViewPanel varnix={undefined} viewState={undefined} viewportRef={() => {}} failure={undefined} />,
  );
  const findAlert = () => container.querySelector('[role="alert"]');
  // Faked before the loss, so that a timeout which the loss starts is one that the test can
  // advance. Promises stay real, and the context events can be awaited.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const extension = renderSystem.context.gl.getExtension("WEBGL_lose_context");
  // Listens before the context is lost, or the event could pass unheard and the wait would never
  // end.
  const isLost = new Promise<void>((resolve) => renderSystem.onContextLost.addOnce(resolve));
  extension?.loseContext();
  await isLost;
  expect(findAlert()).toBeNull();
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(findAlert()).not.toBeNull());
  const isRestored = new Promise<void>((resolve) => renderSystem.onContextRestored.addOnce(resolve));
  extension?.restoreContext();
  await isRestored;
  await vi.waitFor(() => expect(findAlert()).toBeNull());
});
