import type { GuidString } from "#core/ids/Guid.ts";

/** Sets federation GUIDs aside, where several copies of a model get the same elements at once. */
export interface ElementReservations {
  readonly isServerBased: boolean;
  /** Whether elements that bring their GUID along should be reserved before they are inserted. */
  readonly needsElementReservation: boolean;
  /** Reserves GUIDs for this copy of the model, all or none. Throws when another copy has one of them. */
  reserveElements(federationGuids: Iterable<GuidString>): Promise<void>;
  /** Called for the insert of each element that brings its GUID along; throwing refuses it. */
  _onReservedElementInsert(arg: { readonly props: { readonly federationGuid?: GuidString } }): void;
  _close(): void;
}

/** For models whose elements need no reservation. */
export class NoReservations implements ElementReservations {
  readonly isServerBased = false;
  readonly needsElementReservation = false;

  async reserveElements(): Promise<void> {}
  _onReservedElementInsert(): void {}
  _close(): void {}
}
