import type { EntityProps } from "#common/element/EntityProps.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { EntityState } from "./EntityState.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** A class whose instances represent elements or models in the page. Its constructor may take more than is listed. */
export type EntityStateClass<T extends EntityState = EntityState> = {
  readonly schemaName: string;
  readonly className: string;
  readonly classFullName: string;
  readonly name: string;
  readonly prototype: T;
};

/** A class of models: all of them are made the same way. */
export type ModelStateClass<T extends EntityState = EntityState> = EntityStateClass<T> &
  (new (
    props: EntityProps & never,
    varnix: VarnixConnection,
  ) => T);

const classes = new Map<string, EntityStateClass>();

/** Registers the class whose instances represent the entities of an Ento class, "Schema:Class". */
export function registerEntityState(classFullName: string, entityClass: EntityStateClass): void {
  const key = classFullName.toLowerCase();
  if (classes.has(key)) {
    const message = `Class ${classFullName} is already registered. Make sure static schemaName and className members are correct on class ${entityClass.name}`;
    Logger.logError(FrontendLoggerCategory.VarnixConnection, message);
    throw new Error(message);
  }
  classes.set(key, entityClass);
}

/** Finds the class registered under a name, in either letter case. */
export function lookupEntityClass(classFullName: string): EntityStateClass | undefined {
  return classes.get(classFullName.toLowerCase());
}

export function clearEntityClasses(): void {
  classes.clear();
}
