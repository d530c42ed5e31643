import { hostState } from "#backend/state/hostState.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { HubAccess } from "./hub/HubAccess.ts";

/** The hub of this host. Throws while no host runs. */
export function getHub(): HubAccess {
  const { hubAccess } = hostState;
  if (!hubAccess) throw new VarnixError(VarnixStatus.BadRequest, "This host has no hub to share models through");
  return hubAccess;
}
