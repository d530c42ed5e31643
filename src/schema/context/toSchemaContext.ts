import { SchemaContext } from "./SchemaContext.ts";
import type { ISchemaLocater } from "./SchemaLocater.ts";

/** The context itself, or a new one that asks the locater. */
export function toSchemaContext(contextOrLocater: ISchemaLocater): SchemaContext {
  if (contextOrLocater instanceof SchemaContext) return contextOrLocater;
  const context = new SchemaContext();
  context.addLocater(contextOrLocater);
  return context;
}
