/** Ids by their positions, of which some may be empty: a long list that is loaded page by page. */
export class SparseArray implements Iterable<string | undefined> {
  private readonly ids: (string | undefined)[] = [];

  get length(): number {
    return this.ids.length;
  }

  /** What lies behind a smaller length is gone. */
  set length(length: number) {
    this.ids.length = length;
  }

  get(index: number): string | undefined {
    return this.ids[index];
  }

  set(index: number, id: string | undefined): void {
    this.ids[index] = id;
  }

  /** Moves what follows one position on. */
  insert(index: number, id: string): void {
    if (index < this.ids.length) this.ids.splice(index, 0, id);
    else this.ids[index] = id;
  }

  /** Returns the position of an id, -1 for none. It is looked for near `hint` first. */
  indexOf(id: string, hint = 0): number {
    return this.ids[hint] === id ? hint : this.ids.indexOf(id);
  }

  /** All positions in order, the empty ones too. */
  [Symbol.iterator](): Iterator<string | undefined> {
    return this.ids.values();
  }

  /** The filled positions alone: each id with its position. */
  *iterateValues(): Iterable<[id: string, index: number]> {
    for (let index = 0; index < this.ids.length; index++) {
      const id = this.ids[index];
      if (id !== undefined) yield [id, index];
    }
  }
}
