import { parseFullClassName } from "#features/presentation/access/classNames.ts";

/** Writes the name of a class for a query, "[Schema].[Class]". Fails for what can't be one. */
export function quoteClassName(fullClassName: string): string {
  const { schemaName, className } = parseFullClassName(fullClassName);
  return `${quoteName(schemaName)}.${quoteName(className)}`;
}

/** Writes the name of a schema, class or property for a query. Fails for what can't be one. */
export function quoteName(name: string): string {
  if (!/^\w+$/.test(name)) throw new Error(`"${name}" can't be the name of a class or property`);
  return `[${name}]`;
}
