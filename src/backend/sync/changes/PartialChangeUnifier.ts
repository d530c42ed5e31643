import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { ChangeCache } from "./ChangeCache.ts";
import type { ChangedInstance, ChangesetEntoAdaptor } from "./ChangesetEntoAdaptor.ts";

/** Joins the parts of changed instances that lie in several tables: one instance before the change, one after it. */
export class PartialChangeUnifier {
  private readonly cache: ChangeCache;

  constructor(cache: ChangeCache) {
    this.cache = cache;
  }

  /** Takes the change that the reader is at. */
  appendFrom({ deleted, inserted }: Pick<ChangesetEntoAdaptor, "deleted" | "inserted">): void {
    for (const part of [deleted, inserted]) if (part) this.append(part);
  }

  private append(part: ChangedInstance): void {
    const { instanceKey, stage } = part.$meta;
    const key = `${instanceKey.id} ${instanceKey.classFullName} ${stage}`;
    const known = this.cache.get(key);
    this.cache.set(key, known ? join(known, part) : part);
  }

  get instances(): Iterable<ChangedInstance> {
    return this.cache.all();
  }

  getInstanceCount(): number {
    return this.cache.count();
  }
}

function join(known: ChangedInstance, part: ChangedInstance): ChangedInstance {
  const [a, b] = [known.$meta, part.$meta];
  const names = new Set([...a.changeFetchedPropNames, ...b.changeFetchedPropNames]);
  return {
    ...known,
    ...part,
    $meta: {
      ...a,
      // An instance that came or went has such rows in all tables but, perhaps, one that followed later.
      op: a.op === b.op ? a.op : DbOpcode.Update,
      tables: [...a.tables, ...b.tables],
      changeIndexes: [...a.changeIndexes, ...b.changeIndexes],
      changeFetchedPropNames: [...names],
      isIndirectChange: a.isIndirectChange && b.isIndirectChange,
    },
  };
}
