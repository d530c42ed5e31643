import { assert } from "#core/assert.ts";

export interface ClassName {
  readonly schemaName: string;
  readonly className: string;
}

/** Takes the full name of a class apart, "Schema.Class" or "Schema:Class". */
export function parseFullClassName(fullClassName: string): ClassName {
  const separator = fullClassName.indexOf(".") > 0 ? "." : ":";
  const [schemaName, className, ...rest] = fullClassName.split(separator);
  const message = `Invalid full class name: ${fullClassName}`;
  if (schemaName === "" || className === undefined) throw new Error(message);
  assert(className !== "" && rest.length === 0 && !/[.:]/.test(schemaName + className), message);
  return { schemaName, className };
}

/** Returns the full name of a class with a period between schema and class. */
export function normalizeFullClassName(fullClassName: string): string {
  const colon = fullClassName.indexOf(":");
  if (colon >= 0) return `${fullClassName.slice(0, colon)}.${fullClassName.slice(colon + 1)}`;
  assert(fullClassName.includes("."), "Invalid full class name");
  return fullClassName;
}
