import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";

export type EntityChangeType = "inserted" | "deleted" | "updated";
const changeTypes: readonly EntityChangeType[] = ["inserted", "deleted", "updated"];

/** What the backend tells of changed elements or models. */
export type EntityChangesProps = { readonly [type in EntityChangeType]?: CompressedId64Set } & {
  /** For each id of a kind, in the order of the set, the index of its class in `meta`. */
  readonly [type in `${EntityChangeType}Meta`]?: readonly number[];
} & {
  /** The classes, each with the indices of its base classes. */
  readonly meta: readonly { readonly name: string; readonly bases: readonly number[] }[];
  /** What people knew deleted elements by, in the order of the set; `null` for those without a name. */
  readonly deletedLabels?: readonly (string | null)[];
};

/** A class as far as changes tell of it. */
export interface ChangedEntityClass {
  /** "Schema:Class". */
  readonly name: string;
  readonly baseClasses: readonly ChangedEntityClass[];
  /** Whether the class is the named one or derives from it. */
  is(name: string): boolean;
}

export interface EntityChange {
  readonly type: EntityChangeType;
  readonly id: Id64String;
  readonly metadata: ChangedEntityClass;
  /** What people knew a deleted element by. */
  readonly label?: string;
}

export interface EntityChangeFilter {
  readonly includeTypes?: readonly EntityChangeType[];
  readonly includeMetadata?: (metadata: ChangedEntityClass) => boolean;
}

/** The elements or models that a transaction has changed. */
export class EntityChanges implements Iterable<EntityChange> {
  readonly metadata: readonly ChangedEntityClass[];
  private readonly props: EntityChangesProps;

  constructor(props: EntityChangesProps) {
    this.props = props;
    const classes = props.meta.map(({ name }) => ({
      name,
      baseClasses: [] as ChangedEntityClass[],
      is(wanted: string): boolean {
        return name === wanted || this.baseClasses.some((base) => base.is(wanted));
      },
    }));
    for (const [index, { bases }] of props.meta.entries())
      classes[index].baseClasses.push(...bases.map((base) => classes[base]));
    this.metadata = classes;
  }

  get inserted(): CompressedId64Set {
    return this.props.inserted ?? "";
  }

  get deleted(): CompressedId64Set {
    return this.props.deleted ?? "";
  }

  get updated(): CompressedId64Set {
    return this.props.updated ?? "";
  }

  [Symbol.iterator](): Iterator<EntityChange> {
    return this.filter({})[Symbol.iterator]();
  }

  /** The changes of some kinds or classes, in the order inserted, deleted, updated. */
  filter({ includeTypes, includeMetadata }: EntityChangeFilter): Iterable<EntityChange> {
    const { props, metadata } = this;
    return {
      *[Symbol.iterator]() {
        const isIncluded = metadata.map((entityClass) => includeMetadata?.(entityClass) ?? true);
        for (const type of changeTypes) {
          const ids = props[type];
          if (!ids || includeTypes?.includes(type) === false) continue;
          const classIndices = props[`${type}Meta`] ?? [];
          let position = 0;
          for (const id of CompressedId64Set.iterable(ids)) {
            const label = type === "deleted" ? props.deletedLabels?.[position] : undefined;
            const index = classIndices[position++];
            if (isIncluded[index]) yield { type, id, metadata: metadata[index], ...(label && { label }) };
          }
        }
      },
    };
  }
}
