import type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";

/** Leads to another record or file. */
export interface Link {
  readonly href: string;
}

/** A part of the earth, in degrees. */
export interface ExtentRecord {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

/** A shared model. */
export interface VarnixRecord {
  readonly id: string;
  readonly name: string;
  readonly description?: string | null;
  readonly daxelId: string;
  /** "initialized" once it can be used. */
  readonly state: string;
  readonly createdDateTime: string;
  readonly extent?: ExtentRecord | null;
  readonly _links?: { readonly creator?: Link | null };
  // What only some hubs tell, so that lists needn't ask for each model:
  /** How many changesets there are. */
  readonly latestChangesetIndex?: number;
  readonly lastChangedDateTime?: string;
  /** The name of who has changed it last, or made it. */
  readonly lastChangedBy?: string;
  /** The size of the file with which a new copy begins, in bytes. */
  readonly size?: number;
}

/** With what an empty model is created. */
export interface NewVarnixRecord {
  readonly daxelId: string;
  readonly name: string;
  readonly description?: string;
  readonly extent?: ExtentRecord;
  readonly containersEnabled?: number;
  /** "empty" with a coordinate system, which is ignored otherwise. */
  readonly creationMode?: string;
  readonly geographicCoordinateSystem?: GeographicCRSProps;
}

/** Changes of a model that were sent together. */
export interface ChangesetRecord {
  readonly id: string;
  readonly index: number;
  readonly description?: string | null;
  readonly pushDateTime: string;
  readonly _links?: { readonly creator?: Link | null };
}

/** A state of a model that somebody has given a name. */
export interface NamedVersionRecord {
  readonly id: string;
  readonly name: string;
  readonly description?: string | null;
  readonly state?: string;
  readonly changesetId?: string | null;
  readonly changesetIndex?: number | null;
  readonly createdDateTime?: string;
  readonly _links?: { readonly creator?: Link | null; readonly changeset?: Link | null };
}

/** Somebody who works with a model. */
export interface UserRecord {
  readonly id: string;
  readonly displayName: string;
  readonly givenName?: string;
  readonly surname?: string;
  readonly email?: string;
}

/** A file with a whole model, as it was after one of its changesets. */
export interface CheckpointRecord {
  readonly changesetId?: string;
  readonly changesetIndex: number;
  readonly _links?: { readonly download?: Link | null };
}
