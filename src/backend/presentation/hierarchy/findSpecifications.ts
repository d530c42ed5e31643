import { replaceVariables } from "#backend/presentation/expressions/replaceVariables.ts";
import { findRules, type RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import type { Classes, NodeSpecification, NodesRule } from "#common/presentation/Ruleset.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";

/** A specification of nodes that applies to a request. */
export interface NumberedSpecification {
  /** Unique in the ruleset, whatever the values of variables are. */
  readonly number: number;
  readonly parent: NodesRule["parent"];
  /** Its variables are replaced. */
  readonly specification: NodeSpecification;
}

/** What nodes can be below: the root, a fixed node, or an instance of a class. */
export type ParentNode = "root" | { readonly nodeId: string } | SchemaViewClass;

/** All specifications of nodes whose rules apply. */
export function findSpecifications(context: RulesetContext): NumberedSpecification[] {
  const numbers = new Map<NodeSpecification, number>();
  for (const rule of context.ruleset.rules)
    if (rule.ruleType === "Nodes") for (const entry of rule.specifications) numbers.set(entry, numbers.size);
  return findRules(context, "Nodes").flatMap(({ parent, specifications }) =>
    specifications.map((entry) => {
      const filter = "instanceFilter" in entry ? entry.instanceFilter : undefined;
      const specification = filter ? { ...entry, instanceFilter: replaceVariables(filter, context.variables) } : entry;
      return { number: numbers.get(entry) ?? 0, parent, specification };
    }),
  );
}

/** Whether nodes of a specification are below a node. */
export function isBelow({ parent }: NumberedSpecification, schemas: SchemaView, node: ParentNode): boolean {
  if (parent === undefined || node === "root") return parent === undefined && node === "root";
  if ("nodeId" in parent) return "nodeId" in node && parent.nodeId === node.nodeId;
  return !("nodeId" in node) && isOneOf(parent, schemas, node);
}

function isOneOf(classes: Classes, schemas: SchemaView, entoClass: SchemaViewClass): boolean {
  return [classes].flat().some(({ schemaName, classNames, arePolymorphic }) =>
    classNames.some((className) => {
      const found = schemas.findClass(`${schemaName}:${className}`);
      return found !== undefined && (arePolymorphic ? entoClass.is(found) : entoClass.idx === found.idx);
    }),
  );
}
