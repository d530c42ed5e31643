/** Keeps objects that are expensive to make for their next use. Whoever grabs one owns it until dropping it. */
export abstract class ReusableObjectCache<T> {
  private readonly idle: T[] = [];

  protected abstract createForCache(): T;
  /** Empties an object that was dropped. */
  protected abstract clearForCache(object: T): void;

  /** An empty object, new only when none is idle. */
  grabFromCache(): T {
    return this.idle.pop() ?? this.createForCache();
  }

  /** Takes an object back. The caller must not use it any more. */
  dropToCache(object: T): void {
    this.clearForCache(object);
    this.idle.push(object);
  }

  /** Takes all objects of the list back and leaves the list empty. */
  dropAllToCache(objects: T[]): void {
    for (const object of objects) this.dropToCache(object);
    objects.length = 0;
  }
}
