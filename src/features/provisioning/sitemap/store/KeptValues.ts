/** Keeps small values of one map for the next time, as JSON. */
export class KeptValues {
  private readonly storage: Pick<Storage, "getItem" | "setItem" | "removeItem">;
  private readonly prefix: string;

  constructor(storage: Pick<Storage, "getItem" | "setItem" | "removeItem">, prefix: string) {
    this.storage = storage;
    this.prefix = prefix;
  }

  /** `undefined` for what isn't there, or can't be read. */
  read<T>(name: string): T | undefined {
    try {
      return JSON.parse(this.storage.getItem(`${this.prefix}:${name}`) ?? "null") ?? undefined;
    } catch {
      return undefined;
    }
  }

  /** Forgets the value when it is `undefined`. */
  save(name: string, value: unknown): void {
    if (value === undefined) this.storage.removeItem(`${this.prefix}:${name}`);
    else this.storage.setItem(`${this.prefix}:${name}`, JSON.stringify(value));
  }
}
