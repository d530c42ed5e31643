/** Whether a changeset has changes of schemas. `SchemaSync` includes the bit of `Schema`. */
export const ChangesetType = {
  Regular: 0,
  Schema: 1,
  /** Made by a model that shares its schemas through a container of their own. */
  SchemaSync: 65,
} as const;
export type ChangesetType = (typeof ChangesetType)[keyof typeof ChangesetType];

/** A place in the history of a model: the id of the last changeset in it, empty before the first. */
export interface ChangesetIdWithIndex {
  readonly id: string;
  readonly index?: number;
}

/** One step in the history of a model. */
export interface ChangesetProps {
  readonly id: string;
  /** Counts from 1. */
  readonly index: number;
  /** The id of the changeset before; empty for the first one. */
  readonly parentId: string;
  readonly changesType: ChangesetType;
  readonly description: string;
  readonly briefcaseId: number;
  /** ISO time; empty until it is pushed. */
  readonly pushDate: string;
  readonly userCreated: string;
  /** Bytes of the file. */
  readonly size: number;
  readonly uncompressedSize?: number;
}

/** A changeset with the file that has its changes. */
export interface ChangesetFileProps extends ChangesetProps {
  readonly pathname: string;
}
