/*
 * Checks the search by label against a real backend, with a model made for it. The backend must be
 * started before the frontend connects through its IPC.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createSubjects } from "#testing/createSubjects.ts";
import { findInstancesByLabel, maxFilteringPaths } from "./findInstancesByLabel.ts";

const backend = new BackendUnderTest();
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
});
afterAll(() => backend.dispose());

test("finds an element by its name though a thousand others contain that", async () => {
  mkdirSync(backend.modelFolder, { recursive: true });
  // One more than the limit, from "Pump 70" to "Pump 71000" for a limit of 1000, so the first
  // search, for labels containing the text, finds too many.
  const others = Array.from({ length: maxFilteringPaths + 1 }, (_, index) => `Pump 7${index}`);
  const ids = createSubjects(join(backend.modelFolder, "Pumps.qvf"), [...others, "Pump 7"]);
  const varnixAccess = createVarnixAccess({ varnix: await VarnixConnection.openSnapshot("Pumps.qvf") });
  const found = await findInstancesByLabel(varnixAccess, "FundoCore.Element", "pump 7");
  // The wanted subject was created last, so its id is the last one.
  expect(found.map(({ id }) => id)).toEqual(ids.slice(-1));
});
