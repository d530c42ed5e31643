import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { ChangeUnifierCache } from "./ChangeCache.ts";
import type { ChangedInstance, ReadChangesOptions } from "./ChangesetEntoAdaptor.ts";
import { ChangesetReader } from "./ChangesetReader.ts";
import { PartialChangeUnifier } from "./PartialChangeUnifier.ts";

/** What one changeset does to each instance: as it is after the change, or as it was when it is gone. */
export function* readChangedInstances(
  db: VarnixDb,
  fileName: string,
  options?: ReadChangesOptions,
): Iterable<ChangedInstance> {
  const cache = ChangeUnifierCache.createSqliteBackedCache();
  try {
    using reader = ChangesetReader.openFile({ ...options, fileName, db });
    const unifier = new PartialChangeUnifier(cache);
    while (reader.step()) {
      const { inserted, deleted } = reader;
      unifier.appendFrom({ inserted, deleted: inserted ? undefined : deleted });
    }
    yield* unifier.instances;
  } finally {
    cache.dispose();
  }
}
