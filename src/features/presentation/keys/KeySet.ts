import type { InstanceKeysProps, KeySetProps } from "#common/presentation/KeySetProps.ts";
import { assert } from "#core/assert.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { type InstanceKey, Key, type NodeKey } from "./Key.ts";

export type Keys = KeySet | readonly Key[] | Key;
export type KeyPredicate = (key: InstanceKey | NodeKey) => boolean;

/** The ids of one class. The class goes by the name that was given last. */
interface ClassEntry {
  className: string;
  ids: Set<Id64String>;
}

/**
 * Keys of instances and nodes, each of them once. The names of classes are the same with a colon and with a point, in
 * upper and lower case. Node keys are the same when they have the same members in the same order.
 */
export class KeySet {
  private readonly classes = new Map<string, ClassEntry>();
  private readonly nodeKeys = new Set<string>();
  private revision = ++latestRevision;

  constructor(keys?: Keys) {
    if (keys) this.add(keys);
  }

  static fromJSON(props: KeySetProps): KeySet {
    return new KeySet().addKeySetJSON(props);
  }

  /** Names the present state: two sets never have the same, nor has one set after its size changed. */
  get guid(): string {
    return String(this.revision);
  }

  get size(): number {
    let size = this.nodeKeys.size;
    for (const { ids } of this.classes.values()) size += ids.size;
    return size;
  }

  get isEmpty(): boolean {
    return this.size === 0;
  }

  /** Adds the keys that the predicate accepts. */
  add(value: Keys, predicate?: KeyPredicate): this {
    return this.change(() => {
      if (value instanceof KeySet) this.addKeySet(value, predicate);
      else if (isList(value)) for (const key of value) this.addKey(key, predicate);
      else this.addKey(value, predicate);
    });
  }

  /** Adds many instances of a class faster than by their keys. */
  addIds(className: string, ids: Iterable<Id64String>): this {
    return this.change(() => {
      const own = this.ensureEntry(className);
      if (CompactIdSet.isCompact(ids)) own.ids = CompactIdSet.join([own.ids, ids]);
      else for (const id of ids) own.ids.add(id);
    });
  }

  delete(value: Keys): this {
    return this.change(() => {
      if (value instanceof KeySet) this.deleteKeySet(value);
      else if (isList(value)) for (const key of value) this.deleteKey(key);
      else this.deleteKey(value);
    });
  }

  has(key: Key): boolean {
    const instanceKey = toInstanceKey(key);
    if (instanceKey) return this.findIds(instanceKey.className)?.has(instanceKey.id) ?? false;
    assert(Key.isNodeKey(key), `${JSON.stringify(key)} is no key`);
    return this.nodeKeys.has(JSON.stringify(key));
  }

  hasInstancesOf(className: string): boolean {
    return (this.findIds(className)?.size ?? 0) > 0;
  }

  /** Whether all keys of the other set are here, or at least one. */
  hasKeySet(other: KeySet, checkType: "all" | "any"): boolean {
    if (checkType === "any") return other.some((key) => this.has(key));
    return other.size <= this.size && !other.some((key) => !this.has(key));
  }

  /** Whether all keys are here, or at least one. */
  hasKeysArray(keys: readonly Key[], checkType: "all" | "any"): boolean {
    if (checkType === "any") return keys.some((key) => this.has(key));
    return keys.length <= this.size && keys.every((key) => this.has(key));
  }

  some(callback: (key: InstanceKey | NodeKey) => boolean): boolean {
    for (const key of this) if (callback(key)) return true;
    return false;
  }

  forEach(callback: (key: InstanceKey | NodeKey, index: number) => void): void {
    let index = 0;
    for (const key of this) callback(key, index++);
  }

  /** Hands the keys out in sets of `batchSize` at most. A set that is small enough is handed out itself. */
  forEachBatch(batchSize: number, callback: (batch: KeySet, index: number) => void): void {
    if (this.size > 0 && this.size <= batchSize) {
      callback(this, 0);
      return;
    }
    let index = 0;
    let batch: Key[] = [];
    const handOut = () => {
      if (batch.length > 0) callback(new KeySet(batch), index++);
      batch = [];
    };
    for (const key of this) if (batch.push(key) === batchSize) handOut();
    handOut();
  }

  /** The instance keys by class, then the node keys. */
  *[Symbol.iterator](): Generator<InstanceKey | NodeKey, void, undefined> {
    for (const { className, ids } of this.classes.values()) for (const id of ids) yield { className, id };
    for (const text of this.nodeKeys) yield JSON.parse(text) as NodeKey;
  }

  toJSON(): KeySetProps {
    const instanceKeys: InstanceKeysProps[] = [];
    for (const { className, ids } of this.classes.values())
      if (ids.size > 0) instanceKeys.push([className, CompactIdSet.compress(ids) || Id64.invalid]);
    return { instanceKeys, nodeKeys: Array.from(this.nodeKeys, (text) => JSON.parse(text) as NodeKey) };
  }

  private addKeySetJSON({ instanceKeys, nodeKeys }: KeySetProps): this {
    for (const key of nodeKeys) this.nodeKeys.add(JSON.stringify(key));
    for (const [name, props] of instanceKeys) {
      const className = normalizeClassName(name);
      const isCompressed = typeof props === "string" && props !== Id64.invalid;
      const ids = isCompressed ? new CompactIdSet(props) : new Set([props].flat());
      this.classes.set(className.toLowerCase(), { className, ids });
    }
    return this;
  }

  private addKeySet(other: KeySet, accepts: KeyPredicate | undefined): void {
    for (const text of other.nodeKeys) if (!accepts || accepts(JSON.parse(text) as NodeKey)) this.nodeKeys.add(text);
    for (const { className, ids } of other.classes.values()) {
      const own = this.ensureEntry(className);
      if (!accepts) own.ids = CompactIdSet.join([own.ids, ids]);
      else for (const id of ids) if (accepts({ className, id })) own.ids.add(id);
    }
  }

  private deleteKeySet(other: KeySet): void {
    for (const text of other.nodeKeys) this.nodeKeys.delete(text);
    for (const [name, { ids }] of other.classes) {
      const own = this.classes.get(name)?.ids;
      for (const id of ids) own?.delete(id);
    }
  }

  private addKey(key: Key, accepts: KeyPredicate = () => true): void {
    const instanceKey = toInstanceKey(key);
    if (instanceKey) {
      if (!accepts(instanceKey)) return;
      const entry = this.ensureEntry(instanceKey.className);
      entry.className = normalizeClassName(instanceKey.className);
      entry.ids.add(instanceKey.id);
    } else if (Key.isNodeKey(key) && accepts(key)) this.nodeKeys.add(JSON.stringify(key));
  }

  private deleteKey(key: Key): void {
    const instanceKey = toInstanceKey(key);
    if (instanceKey) this.findIds(instanceKey.className)?.delete(instanceKey.id);
    else this.nodeKeys.delete(JSON.stringify(key));
  }

  private findIds(className: string): Set<Id64String> | undefined {
    return this.classes.get(normalizeClassName(className).toLowerCase())?.ids;
  }

  private ensureEntry(name: string): ClassEntry {
    const className = normalizeClassName(name);
    const key = className.toLowerCase();
    let entry = this.classes.get(key);
    if (!entry) {
      entry = { className, ids: new Set() };
      this.classes.set(key, entry);
    }
    return entry;
  }

  private change(action: () => void): this {
    const { size } = this;
    action();
    if (this.size !== size) this.revision = ++latestRevision;
    return this;
  }
}

let latestRevision = 0;

function isList(value: readonly Key[] | Key): value is readonly Key[] {
  return Array.isArray(value);
}

/** The instance that a key names; `undefined` for other keys. */
function toInstanceKey(key: Key): InstanceKey | undefined {
  if (Key.isEntityProps(key)) return { className: key.classFullName, id: Id64.fromJSON(key.id) };
  return Key.isInstanceKey(key) ? key : undefined;
}

function normalizeClassName(className: string): string {
  return className.replace(":", ".");
}
