/*
 * Checks that opening a briefcase doesn't wait for the hub's answer about locks.
 */
import { dirname } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { hostState } from "#backend/state/hostState.ts";
import type { HubAccess } from "#backend/sync/hub/HubAccess.ts";
import { SharedSample } from "#backend/sync/testing/SharedSample.ts";
import { IpcAppHandler } from "./IpcAppHandler.ts";
import { ModelFiles } from "./ModelFiles.ts";

test("people open their copy of a shared model although the hub doesn't answer", async () => {
  const shared = new SharedSample();
  await shared.create();
  const { pathName } = await shared.openBriefcase("Ann");
  const { snapshotFileNameResolver } = hostState;
  onTestFinished(() => {
    hostState.snapshotFileNameResolver = snapshotFileNameResolver;
    shared.dispose();
  });
  hostState.snapshotFileNameResolver = new ModelFiles(dirname(pathName));
  // It never settles, like a hub that takes the question and stays silent.
  const { promise: never } = Promise.withResolvers<never>();
  // The other methods are inherited from the shared hub, which itself stays unchanged.
  hostState.hubAccess = Object.assign(Object.create(shared.hub) as HubAccess, { queryAllLocks: () => never });
  // If opening waited for the locks, this would end in a timeout.
  expect(await new IpcAppHandler().openBriefcase({ fileName: pathName })).toHaveProperty("key");
});
