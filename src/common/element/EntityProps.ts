import type { Id64String } from "#core/ids/Id64.ts";

/** What all records of instances have in common: elements, models, aspects and relationships. */
export interface EntityProps {
  /** "Schema:Class"; a point in place of the colon is read too. */
  classFullName: string;
  /** None before the instance is stored. */
  id?: Id64String;
  jsonProperties?: { [name: string]: unknown };
}
