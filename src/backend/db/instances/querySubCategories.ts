import { BackendLoggerCategory } from "#backend/db/BackendLoggerCategory.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import type { SubCategoryProps } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";

const rowFormat = QueryRowFormat.UseEntoSqlPropertyNames;

/** The sub-categories of categories. A failure ends the list early, and is logged. */
export async function querySubCategories(db: VarnixDb, categoryIds: Iterable<Id64String>): Promise<SubCategoryProps[]> {
  const rows: SubCategoryProps[] = [];
  const reader: EntoSqlReader = db.createQueryReader(
    `SELECT EntoInstanceId AS id, Parent.Id AS parentId, Properties AS appearance
      FROM FundoCore.SubCategory WHERE InVirtualSet(:categoryIds, Parent.Id)`,
    new QueryBinder().bindIdSet("categoryIds", categoryIds),
    { rowFormat },
  );
  try {
    for await (const row of reader) rows.push(row.toRow() as unknown as SubCategoryProps);
  } catch (error) {
    Logger.logError(BackendLoggerCategory.VarnixDb, error);
  }
  return rows;
}

/** Those of all categories that spatial elements are in. */
export async function queryAllUsedSpatialSubCategories(db: VarnixDb): Promise<SubCategoryProps[]> {
  const reader = db.createQueryReader(
    `SELECT DISTINCT Category.Id AS id FROM FundoCore.GeometricElement3d
      WHERE Category.Id IN (SELECT EntoInstanceId FROM FundoCore.SpatialCategory)`,
  );
  const categoryIds: Id64String[] = [];
  for await (const row of reader) categoryIds.push(String(row[0]));
  return querySubCategories(db, categoryIds);
}
