import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { RelationshipProps } from "#common/element/RelationshipProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";

// Aspects and relationships have no locks of their own: those of their elements protect them. Both throw without the lock.

/** Does nothing when there is no such aspect. */
export function checkAspectLock(varnix: VarnixDb, aspectId: Id64String | undefined, operation: string): void {
  if (aspectId === undefined || !varnix.locks.isServerBased) return;
  const sql = "SELECT ElementId FROM fundo_ElementAspect WHERE Id=?";
  const element = varnix.withPreparedSqliteStatement(sql, (statement) => {
    statement.bindId(1, aspectId);
    return statement.nextRow() ? statement.getValueId(0) : undefined;
  });
  if (element !== undefined) varnix.locks.checkExclusiveLock(element, "element", operation);
}

/** The lock of either element will do: people refer to what others work on. */
export function checkRelationshipLock({ locks }: VarnixDb, { sourceId, targetId }: RelationshipProps): void {
  if (locks.isServerBased && !locks.holdsExclusiveLock(targetId))
    locks.checkExclusiveLock(sourceId, "element", "relate");
}
