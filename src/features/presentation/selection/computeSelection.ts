/*
 * Turns the ids of picked elements into the instances that a selection scope makes of them. Ids of
 * transient elements are split off and need no query; for the rest, the scope decides on a query,
 * which is then wrapped to give one row a class. `computeSelection` flattens these groups into
 * single keys. The query builders keep to one contract: their columns are `id` and `classId`, and
 * bindings are pushed in the order in which the placeholders stand in the text.
 */
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { compressDecimals } from "#core/ids/compressDecimals.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import type {
  EntoSqlBinding,
  EntoSqlQueryDef,
  EntoSqlQueryExecutor,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import type { SelectionScope, SelectionScopeProps } from "./SelectionScope.ts";
import { parseElementIds, TRANSIENT_ELEMENT_CLASSNAME } from "./transientElements.ts";

export interface ComputeSelectionProps {
  readonly queryExecutor: EntoSqlQueryExecutor;
  readonly elementIds: Id64Arg;
  readonly scope: SelectionScopeProps;
  /** Names the caller in the queries. */
  readonly componentId?: string;
}

/** Instances of one class. */
interface ClassInstances {
  readonly className: string;
  readonly ids: ReadonlySet<Id64String>;
}

/** Finds what a pick of elements selects: first those that exist in views alone, which are selected as they are. */
export async function* computeSelection(props: ComputeSelectionProps): AsyncGenerator<InstanceKey, void, undefined> {
  for await (const { className, ids } of computeSelectedClasses(props)) for (const id of ids) yield { className, id };
}

/** The same as `computeSelection`, and faster for many elements. */
export async function* computeSelectedClasses({
  queryExecutor,
  elementIds,
  scope: scopeProps,
  componentId = Guid.createValue(),
}: ComputeSelectionProps): AsyncGenerator<ClassInstances, void, undefined> {
  // A bare string has no `ancestorLevel`, so the picked elements are selected without a step up.
  const scope = typeof scopeProps === "string" ? { id: scopeProps } : scopeProps;
  const { persistent, transient } = parseElementIds(elementIds);
  if (Id64.sizeOf(transient) > 0) yield { className: TRANSIENT_ELEMENT_CLASSNAME, ids: Id64.toIdSet(transient) };
  if (Id64.sizeOf(persistent) === 0) return;
  const query = createQuery(scope, persistent);
  if (!query) return;
  yield* genericExecuteQuery({
    queryExecutor,
    // One row a class is read much faster than one an instance.
    query: {
      ...query,
      entosql: `SELECT ento_classname(classId, 's.c'), group_concat(id) FROM (${query.entosql}) GROUP BY classId`,
    },
    config: { restartToken: `computeSelection/${componentId}/${scope.id}/${Guid.createValue()}`, rowFormat: "Indexes" },
    // Rows are read by position: 0 is the class name, 1 the ids that `group_concat` has joined.
    // This must follow the order of columns in the query above.
    parseQueryRow: (row) => ({ className: String(row[0]), ids: new CompactIdSet(compressDecimals(String(row[1]))) }),
  });
}

/**
 * The wrapping query in `computeSelectedClasses` groups by `classId` and joins `id`, so it depends
 * on these two names.
 */
const columns = (alias: string) => `${alias}.EntoInstanceId id, ${alias}.EntoClassId classId`;

function createQuery(scope: SelectionScope, ids: Id64Arg): EntoSqlQueryDef | undefined {
  switch (scope.id) {
    case "element":
      return createAncestorsQuery(scope.ancestorLevel, (bindings) => ({
        from: "FundoCore.Element e",
        where: formIdBindings("e.EntoInstanceId", ids, bindings),
      }));
    case "functional":
      return createAncestorsQuery(scope.ancestorLevel, (bindings) => ({
        // A functional element that is picked is selected itself.
        from: "Functional.FunctionalElement e",
        where: `e.EntoInstanceId IN (
          SELECT r.TargetEntoInstanceId FROM Functional.PhysicalElementFulfillsFunction r
          WHERE ${formIdBindings("r.SourceEntoInstanceId", ids, bindings)}
        ) OR ${formIdBindings("e.EntoInstanceId", ids, bindings)}`,
      }));
    case "category":
      return createCategoriesQuery(ids);
    case "model":
      return createModelsQuery(ids);
    // An unknown scope selects no persistent elements; it doesn't fail.
    default:
      return undefined;
  }
}

/** Goes up from some elements, `level` steps or as far as there are any. */
function createAncestorsQuery(
  level = 0,
  createSource: (bindings: EntoSqlBinding[]) => { readonly from: string; readonly where: string },
): EntoSqlQueryDef {
  // The level comes first because the `?` for the starting depth stands before the placeholders of
  // `where`.
  const bindings: EntoSqlBinding[] = [{ type: "int", value: level }];
  const { from, where } = createSource(bindings);
  // Without a step up there is no depth to bind. If the level stayed in, it would shift the other
  // bindings by one.
  if (level === 0)
    return { entosql: `SELECT ${columns("e")} FROM ${from} WHERE ${where}`, bindings: bindings.slice(1) };
  // Depth counts down from `level`, and a row is kept at 0 or where no parent is left. With level
  // 1, a window starts at 1 and its wall gets 0, so only the wall is kept. If that wall is picked
  // too, it starts at 1 and is kept for want of a parent; DISTINCT makes one of both. A negative
  // level drops the checks of depth, so just the topmost ancestors remain.
  return {
    ctes: [
      `AncestorElements(EntoInstanceId, EntoClassId, Depth, ParentId) AS (
        SELECT e.EntoInstanceId, e.EntoClassId, ?, e.Parent.Id FROM ${from} WHERE ${where}
        UNION ALL
        SELECT p.EntoInstanceId, p.EntoClassId, c.Depth - 1, p.Parent.Id
        FROM AncestorElements c
        JOIN FundoCore.Element p ON p.EntoInstanceId = c.ParentId
        WHERE c.ParentId IS NOT NULL ${level < 0 ? "" : "AND c.Depth > 0"}
      )`,
    ],
    entosql: `
      SELECT DISTINCT ${columns("a")} FROM AncestorElements a
      WHERE ${level < 0 ? "" : "a.Depth = 0 OR"} a.ParentId IS NULL`,
    bindings,
  };
}

function createCategoriesQuery(ids: Id64Arg): EntoSqlQueryDef {
  const bindings: EntoSqlBinding[] = [];
  // Both halves push the ids to the same `bindings`, 2d before 3d, just as UNION ALL joins them.
  const selects = ["FundoCore.GeometricElement2d", "FundoCore.GeometricElement3d"].map(
    (elementClass) => `
      SELECT DISTINCT ${columns("c")}
      FROM FundoCore.Category c
      JOIN ${elementClass} ge ON ge.Category.Id = c.EntoInstanceId
      WHERE ${formIdBindings("ge.EntoInstanceId", ids, bindings)}`,
  );
  return { entosql: selects.join(" UNION ALL "), bindings };
}

function createModelsQuery(ids: Id64Arg): EntoSqlQueryDef {
  const bindings: EntoSqlBinding[] = [];
  return {
    entosql: `
      SELECT DISTINCT ${columns("m")}
      FROM FundoCore.Model m
      JOIN FundoCore.Element e ON e.Model.Id = m.EntoInstanceId
      WHERE ${formIdBindings("e.EntoInstanceId", ids, bindings)}`,
    bindings,
  };
}
