import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";

/**
 * The sub-categories of categories. A failure ends the list early, and is logged. They are few, and views wait for them: so
 * they are read at once, and not in a thread, which may have to start first.
 */
export async function querySubCategories(db: VarnixDb, categoryIds: Iterable<Id64String>): Promise<SubCategoryProps[]> {
  const sql = `SELECT EntoInstanceId, Parent.Id, Properties FROM FundoCore.SubCategory
    WHERE InVirtualSet(:categoryIds, Parent.Id)`;
  const rows: SubCategoryProps[] = [];
  try {
    const read = (reader: Iterable<readonly unknown[]>) => {
      for (const [id, parentId, appearance] of reader)
        rows.push({ id, parentId, appearance } as unknown as SubCategoryProps);
    };
    db.withQueryReader(sql, read, new QueryBinder().bindIdSet("categoryIds", categoryIds));
  } catch (error) {
    Logger.logError(BackendLoggerCategory.VarnixDb, error);
  }
  return rows;
}

/** Returns the sub-categories of all categories that spatial elements are in. */
export async function queryAllUsedSpatialSubCategories(db: VarnixDb): Promise<SubCategoryProps[]> {
  const reader = db.createQueryReader(
    `SELECT DISTINCT Category.Id AS id FROM FundoCore.GeometricElement3d
      WHERE Category.Id IN (SELECT EntoInstanceId FROM FundoCore.SpatialCategory)`,
  );
  const categoryIds: Id64String[] = [];
  for await (const row of reader) categoryIds.push(String(row[0]));
  return querySubCategories(db, categoryIds);
}
