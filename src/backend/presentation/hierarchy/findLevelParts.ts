import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import type { InstanceFilterDefinition } from "#common/presentation/InstanceFilterDefinition.ts";
import type { LevelProps, NodeKeyProps } from "#common/presentation/NodeProps.ts";
import type { FixedNodeSpecification, InstanceNodeSpecification } from "#common/presentation/Ruleset.ts";
import type { NodePlace } from "./createNode.ts";
import { findSpecifications, isBelow, type ParentNode } from "./findSpecifications.ts";

/** What one specification gives below a node: a fixed node, or the instances of a level. */
export type LevelPart = { readonly place: NodePlace } & (
  | { readonly fixed: FixedNodeSpecification; readonly level?: undefined }
  | { readonly fixed?: undefined; readonly level: LevelProps }
);

/** Finds what is below a node, or at the root. */
export function findLevelParts(
  context: RulesetContext,
  parentKey?: NodeKeyProps,
  filter?: InstanceFilterDefinition,
): LevelPart[] {
  const parentPath = parentKey?.pathFromRoot ?? [];
  const filters = filter ? [filter] : [];
  if (parentKey && "level" in parentKey) {
    const { level } = parentKey;
    // The page sends the filters of the levels above again.
    const known = level.filters.some((other) => JSON.stringify(other) === JSON.stringify(filter));
    const number = Number.parseInt(parentPath.at(-1) ?? "0", 10);
    return [
      { place: { parentPath, number }, level: { ...level, filters: [...level.filters, ...(known ? [] : filters)] } },
    ];
  }
  const parent = parentKey && "instanceKeys" in parentKey ? parentKey.instanceKeys[0] : undefined;
  const node = findParentNode(context, parentKey);
  const before: InstanceNodeSpecification[] = [];
  return findSpecifications(context)
    .filter((entry) => node !== undefined && isBelow(entry, context.model.schemas, node))
    .map(({ number, specification }) => {
      const place = { parentPath, number };
      if (specification.specType === "FixedNode") return { place, fixed: specification };
      const except = before.length > 0 && { except: [...before] };
      before.push(specification);
      return { place, level: { specification, ...(parent && { parent }), ...except, filters, groups: [] } };
    });
}

/** `undefined` for an instance of a class that the model doesn't have. */
function findParentNode({ model }: RulesetContext, key: NodeKeyProps | undefined): ParentNode | undefined {
  if (!key) return "root";
  if ("nodeId" in key) return key;
  return "instanceKeys" in key ? model.schemas.findClass(key.instanceKeys[0].className) : undefined;
}
