/*
 * Fetches the first models of a project from the hub, optionally narrowed by a search text.
 */
import { take } from "#clients/models/EntityListIterator.ts";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";

/** Up to `top` models of a project, in the hub's order. */
export function getVarnixsForDaxel(daxelId: string, search: string | undefined, top: number): Promise<VarnixRecord[]> {
  const { hub } = expectDefined(getCloudClients(), "This build has no cloud services");
  // An empty search is left undefined. `top` limits the request here and, below, what is taken
  // from the list.
  const urlParams = { daxelId, $search: search || undefined, $top: top };
  return take(hub.varnixs.getRepresentationList({ urlParams }), top);
}
