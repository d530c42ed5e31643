import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { standardSchemas } from "#schema/standard/standardSchemas.ts";
import coreCustomAttributes from "./CoreCustomAttributes.json" with { type: "json" };
import entoDbMeta from "./EntoDbMeta.json" with { type: "json" };
import functional from "./Functional.json" with { type: "json" };
import fundoCore from "./FundoCore.json" with { type: "json" };
import generic from "./Generic.json" with { type: "json" };
import changeSchema from "./VarnixChange.json" with { type: "json" };

/** The schemas that every file has, each after those that it refers to. */
export const metaSchemas: readonly SchemaProps[] = [coreCustomAttributes, entoDbMeta];

/** The schemas that every model file has, so that others find their units and base classes there. */
export const modelSchemas: readonly SchemaProps[] = [
  ...metaSchemas,
  ...standardSchemas,
  fundoCore,
  functional,
  generic,
];

/** Tells in a change cache which changeset each summary belongs to. */
export const varnixChange: SchemaProps = changeSchema;
