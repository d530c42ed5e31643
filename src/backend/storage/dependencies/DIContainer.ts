/** Names an implementation in a container. `Symbol.for` keeps it unique in the process. */
export type DependencyKey = symbol;

/** Keeps implementations by key, and by name where there are several of one kind. */
export abstract class DIContainer {
  /** Returns a container whose own bindings nobody else sees. It also knows those of this one. */
  abstract createChild(): DIContainer;

  /** Binds an implementation, which is made when it is first asked for. */
  abstract bind<T>(key: DependencyKey, create: () => T, name?: string): void;

  /** Throws when nothing is bound. */
  abstract resolve<T>(key: DependencyKey, name?: string): T;
}

/** A container that keeps its bindings in memory. */
export class MemoryContainer extends DIContainer {
  private readonly parent: MemoryContainer | undefined;
  private readonly bindings = new Map<DependencyKey, Map<string | undefined, () => unknown>>();

  constructor(parent?: MemoryContainer) {
    super();
    this.parent = parent;
  }

  createChild(): MemoryContainer {
    return new MemoryContainer(this);
  }

  bind<T>(key: DependencyKey, create: () => T, name?: string): void {
    let made: { readonly value: T } | undefined;
    const named = this.bindings.get(key) ?? new Map<string | undefined, () => unknown>();
    this.bindings.set(
      key,
      named.set(name, () => {
        made ??= { value: create() };
        return made.value;
      }),
    );
  }

  resolve<T>(key: DependencyKey, name?: string): T {
    const create = this.bindings.get(key)?.get(name);
    // The type is decided where the key is bound.
    if (create) return create() as T;
    if (this.parent) return this.parent.resolve(key, name);
    const label = name === undefined ? "" : ` with the name "${name}"`;
    throw new Error(`Nothing is bound to "${key.description}"${label}`);
  }
}
