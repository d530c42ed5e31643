/*
 * Splits the configured class name at a colon or a dot and looks it up in the metadata with one
 * query, which also demands that the class falls under the tree's element class. A name without
 * both parts throws before anything is queried.
 */
import type { EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { type ModelsTreeHierarchyConfig, modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";

/** Whether a model has the class of elements that the tree is to show, and these are in space. */
export async function isModelsTreeSupported(
  queryExecutor: EntoSqlQueryExecutor,
  { elementClassSpecification: specification }: Pick<ModelsTreeHierarchyConfig, "elementClassSpecification">,
): Promise<boolean> {
  const [schemaName, className] = specification.split(/[.:]/);
  if (!schemaName || !className)
    throw new Error(
      `Provided class specification ${specification} should be in format {SchemaName}:{ClassName} or {SchemaName}.{ClassName}`,
    );
  // The two names are bound as values, so they are never part of the query text.
  const query = {
    entosql: `SELECT 1 FROM meta.EntoSchemaDef s JOIN meta.EntoClassDef c ON c.Schema.Id = s.EntoInstanceId
      WHERE s.Name = ? AND c.Name = ? AND c.EntoInstanceId IS (${modelsTreeClasses.element})`,
    bindings: [schemaName, className].map((value) => ({ type: "string", value }) as const),
  };
  // The first step of the reader is enough: it is done at once if there is no such class, and
  // otherwise carries a row whose content doesn't matter.
  const { done } = await queryExecutor.createQueryReader(query, { rowFormat: "Indexes" }).next();
  return !done;
}
