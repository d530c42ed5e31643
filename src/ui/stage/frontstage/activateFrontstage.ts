import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { frontstageEvents, getActiveFrontstageDef, replaceActiveFrontstageDef } from "./activeFrontstage.ts";
import type { FrontstageDef } from "./FrontstageDef.ts";

/** The last screen that was asked for, and the way there. */
let wanted: { readonly frontstageDef: FrontstageDef | undefined; readonly shown: Promise<void> } | undefined;
/** The screen whose `onActivated` was called, and whose `onDeactivated` was not. */
let entered: FrontstageDef | undefined;
const leaving = new Map<FrontstageDef, Promise<void>>();
/** How long a screen may take to end. Those of apps may never answer, and people want to go on. */
const leavingTimeoutMs = 5000;

/**
 * Leaves the active screen and shows another one, or none. Resolves when it is ready.
 * The last of several requests wins: the others resolve too, as soon as they notice.
 * A screen that fails rejects, and brings the one before back.
 */
export function activateFrontstage(frontstageDef: FrontstageDef | undefined): Promise<void> {
  if (wanted && wanted.frontstageDef === frontstageDef) return wanted.shown;
  const before = getActiveFrontstageDef();
  return request(frontstageDef, before === frontstageDef ? undefined : before);
}

function request(frontstageDef: FrontstageDef | undefined, fallback: FrontstageDef | undefined): Promise<void> {
  const own = { frontstageDef, shown: Promise.resolve() };
  wanted = own;
  const isWanted = () => wanted === own;
  own.shown = change(frontstageDef, isWanted).catch(async (error: unknown) => {
    if (isWanted()) await request(fallback, undefined);
    throw error;
  });
  return own.shown;
}

async function change(after: FrontstageDef | undefined, isWanted: () => boolean): Promise<void> {
  if (entered) await leave(entered);
  if (!isWanted()) return;
  entered = after;
  await after?.onActivated();
  if (!isWanted()) return;
  // Until here people see the screen before.
  replaceActiveFrontstageDef(after);
  frontstageEvents.onFrontstageActivatedEvent.emit({ activatedFrontstageDef: after });
  await after?.waitUntilReady();
  if (!after || !isWanted()) return;
  after.onFrontstageReady();
  await after.setActiveContent();
}

/** Two requests in a row leave the same screen once. One that fails to end, or doesn't answer, is left all the same. */
function leave(frontstageDef: FrontstageDef): Promise<void> {
  const running = leaving.get(frontstageDef);
  if (running) return running;
  const left = timeoutResolve(frontstageDef.onDeactivated(), leavingTimeoutMs, undefined)
    .catch(UnexpectedErrors.handle)
    .finally(() => leaving.delete(frontstageDef));
  leaving.set(frontstageDef, left);
  return left;
}
