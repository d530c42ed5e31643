/** One part of a list. The last one has no `next`. */
export interface EntityCollectionPage<T> {
  readonly entities: readonly T[];
  readonly next?: () => Promise<EntityCollectionPage<T>>;
}

type FetchPage<T> = () => Promise<EntityCollectionPage<T>>;

/** Gives single records, and asks for each page only when it is needed. One caller can read it. */
export interface EntityListIterator<T> extends AsyncIterable<T> {
  byPage(): EntityPageListIterator<T>;
}

export class EntityPageListIterator<T> implements AsyncIterable<readonly T[]> {
  private fetchNext: FetchPage<T> | undefined;

  constructor(fetchFirst: FetchPage<T>) {
    this.fetchNext = fetchFirst;
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<readonly T[], void> {
    while (this.fetchNext) {
      const { entities, next } = await this.fetchNext();
      this.fetchNext = next;
      yield entities;
    }
  }
}

export class EntityListIteratorImpl<T> implements EntityListIterator<T> {
  private readonly pages: EntityPageListIterator<T>;

  constructor(fetchFirst: FetchPage<T>) {
    this.pages = new EntityPageListIterator(fetchFirst);
  }

  byPage(): EntityPageListIterator<T> {
    return this.pages;
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<T, void> {
    for await (const entities of this.pages) yield* entities;
  }
}

/** Returns up to `count` records of a list. */
export async function take<T>(list: AsyncIterable<T>, count: number): Promise<T[]> {
  const taken: T[] = [];
  if (count <= 0) return taken;
  for await (const entity of list) if (taken.push(entity) >= count) break;
  return taken;
}
