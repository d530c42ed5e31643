/*
 * Checks that a selection in a storage reaches the callback as keys or as a count, and that
 * neither a late load nor a change after the stop is reported. Both tests share one storage, one
 * listener and the list `reported`. The second test ends the listener, so tests that need it must
 * come before.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import type { Selectable } from "#features/presentation/selection/Selectables.ts";
import { createStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { initUnifiedSelectionFromStorage } from "./followSelection.ts";

const walls = ["0x1", "0x2", "0x3"].map((id): InstanceKey => ({ className: "Plant.Wall", id }));
const varnix = BlankConnection.create({ name: "Plant" });
const selectionStorage = createStorage();
const select = (selectables: Selectable[]) =>
  selectionStorage.replaceSelection({ varnixKey: createVarnixKey(varnix), source: "test", selectables });

const reported: unknown[] = [];
/**
 * With a limit of 2, two walls are reported as keys and three as the number 3.
 */
const stop = initUnifiedSelectionFromStorage({
  varnix,
  selectionStorage,
  limit: 2,
  onError: (error) => reported.push(error),
  onSelectionChanged: (selection) =>
    reported.push(typeof selection === "number" ? selection : walls.filter((key) => selection.has(key))),
});
afterEach(() => reported.splice(0));

test("it reports keys, and only how many there are when they are too many", async () => {
  select(walls.slice(0, 2));
  await vi.waitFor(() => expect(reported).toEqual([walls.slice(0, 2)]));
  select(walls);
  await vi.waitFor(() => expect(reported).toEqual([walls.slice(0, 2), 3]));
});

test("what loads slowly doesn't take the place of a newer selection", async () => {
  const loaded = Promise.withResolvers<void>();
  // Held open until `loaded` resolves, so this older selection gets its key only after the newer
  // one has been reported.
  async function* loadInstanceKeys() {
    await loaded.promise;
    yield walls[2];
  }
  select([{ identifier: "group", data: undefined, loadInstanceKeys }]);
  select([walls[0]]);
  await vi.waitFor(() => expect(reported).toEqual([[walls[0]]]));
  loaded.resolve();
  // Gives the released load a turn to finish; the third wall would show up in `reported` if it
  // were passed on.
  await new Promise((resolve) => setTimeout(resolve));
  stop();
  select([walls[1]]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(reported).toEqual([[walls[0]]]);
});
