/*
 * Renders the dialog on a made-up store and takes a download through its stages, to check when the
 * button for cancelling can be used.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createStore } from "zustand/vanilla";
import { loadTexts } from "#product/texts.ts";
import type { ChangesState, ModelChanges } from "./ModelChanges.ts";

beforeAll(() =>
  loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json()),
);

test("newer versions can be refused until they have come", async () => {
  // The global has to exist before the dialog's modules load, which is why the dialog is imported
  // here and not at the top.
  Object.assign(globalThis, { _rootProcess: { initOptions: { env: {} }, addListener: () => () => {} } });
  const { ChangesDialog } = await import("./ChangesDialog.tsx");
  const store = createStore<Partial<ChangesState>>(() => ({ activity: { kind: "getting" } }));
  const changes: Partial<ModelChanges> = { store: store as ModelChanges["store"], findNewer: vi.fn() };
  await render(<ChangesDialog changes={changes as ModelChanges} />);
  const cancel = page.getByRole("button", { name: "Cancel" });
  // No progress yet and 3 of 5 leave the button enabled. With 5 of 5 everything has come and the
  // merge runs, so it is disabled.
  for (const loaded of [undefined, 3, 5]) {
    store.setState({ activity: { kind: "getting", progress: loaded ? { loaded, total: 5 } : undefined } });
    await (loaded === 5 ? expect.element(cancel).toBeDisabled() : expect.element(cancel).toBeEnabled());
  }
});
