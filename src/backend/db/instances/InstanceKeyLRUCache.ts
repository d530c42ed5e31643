import type { Id64String } from "#core/ids/Id64.ts";
import type { InstanceKey, InstanceKeyArg, NativeQvfDb } from "#native/VarnixNative.ts";
import { aliasesOf } from "./elementNames.ts";
import { InstanceCache } from "./InstanceCache.ts";

/** What instances were found to be, by whatever names them. */
export class InstanceKeyLRUCache {
  private readonly keys: InstanceCache<{ readonly key: InstanceKey; readonly aliases: readonly string[] }>;

  /** @param limit how many keys are kept in memory */
  constructor(limit = 10_000) {
    this.keys = new InstanceCache(limit);
  }

  private get(arg: InstanceKeyArg): InstanceKey | undefined {
    const id = "partialKey" in arg ? arg.partialKey.id : this.keys.idOf(aliasesOf(arg as AliasArg)[0] ?? "");
    return id === undefined ? undefined : this.keys.get(id)?.key;
  }

  private set(arg: InstanceKeyArg, key: InstanceKey): void {
    const known = this.keys.get(key.id)?.aliases ?? [];
    const aliases = "partialKey" in arg ? known : [...new Set([...known, ...aliasesOf(arg as AliasArg)])];
    this.keys.set(key.id, { key, aliases }, aliases);
  }

  /** The key of an instance, which is looked for in the file when it isn't known yet. */
  resolve(arg: InstanceKeyArg, nativeDb: NativeQvfDb): InstanceKey {
    let key = this.get(arg);
    if (!key) {
      key = nativeDb.instances.resolveKey(arg);
      this.set(arg, key);
    }
    return key;
  }

  deleteById(id: Id64String): void {
    this.keys.delete(id);
  }

  /** Forgets the instances that were found by a federation GUID or a code. */
  delete(names: AliasArg): void {
    for (const alias of aliasesOf(names)) {
      const id = this.keys.idOf(alias);
      if (id !== undefined) this.keys.delete(id);
    }
  }

  clear(): void {
    this.keys.clear();
  }
}

type AliasArg = Parameters<typeof aliasesOf>[0];
