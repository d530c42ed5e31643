import type { ElementReservations } from "#backend/db/access/ElementReservations.ts";
import { SchemaSync } from "#backend/db/schemas/SchemaSync.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";

/**
 * Keeps two copies of a model from making the same element, such as one that comes with a schema: reservations lie beside
 * the schemas that the copies share.
 */
export class SchemaSyncReservations implements ElementReservations {
  readonly isServerBased = true;
  readonly needsElementReservation = true;
  private readonly briefcase: BriefcaseDb;
  /** The reservations of other copies, as far as this one has come across them. */
  private readonly taken = new Set<GuidString>();

  constructor(briefcase: BriefcaseDb) {
    this.briefcase = briefcase;
  }

  async reserveElements(federationGuids: Iterable<GuidString>): Promise<void> {
    const guids = Array.from(federationGuids, (guid) => guid.toLowerCase());
    if (guids.length === 0) return;
    const access = SchemaSync.getCloudAccess(this.briefcase);
    try {
      const taken = await access.writeLocker.reserveElements(this.briefcase.briefcaseId, guids);
      for (const guid of taken) this.taken.add(guid);
      if (taken.length > 0) throw refusal(taken);
    } finally {
      await SchemaSync.releaseCloudAccess(access);
    }
  }

  _onReservedElementInsert({ props }: { readonly props: { readonly federationGuid?: GuidString } }): void {
    const guid = props.federationGuid?.toLowerCase();
    if (guid !== undefined && this.taken.has(guid)) throw refusal([guid]);
  }

  _close(): void {
    this.taken.clear();
  }
}

function refusal(guids: readonly GuidString[]): VarnixError {
  const message = `Another copy of the model makes these elements: ${guids.join(", ")}. Pull its changes`;
  return new VarnixError(VarnixStatus.DuplicateName, message);
}
