import type { LumaroApiKeys } from "#common/host/LumaroApiKeys.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

let keys: LumaroApiKeys = {};
let take: (keys: LumaroApiKeys) => void = () => {};

// Heard from the first line on: the root may tell them before anybody wants them.
LumaroIpcApp.rootProcessEvents.onLumaroApiKeysChanged((changed) => {
  keys = changed;
  take(keys);
});

/** Hands over the keys of third services, now and whenever they change. There is one listener. */
export function followServiceKeys(listener: (keys: LumaroApiKeys) => void): void {
  take = listener;
  take(keys);
}
