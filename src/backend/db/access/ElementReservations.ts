/** Sets federation GUIDs aside, where several copies of a model get the same elements at once. */
export interface ElementReservations {
  readonly isServerBased: boolean;
  readonly needsElementReservation: boolean;
  /** Told of the insert of each element that brings its GUID along; throwing refuses it. */
  _onReservedElementInsert(arg: object): void;
  _close(): void;
}

/** For models whose elements need no reservation. */
export class NoReservations implements ElementReservations {
  readonly isServerBased = false;
  readonly needsElementReservation = false;

  _onReservedElementInsert(): void {}
  _close(): void {}
}
