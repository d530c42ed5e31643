/*
 * Writes the ids held by a hierarchy node into the instance filter of a ruleset with a single
 * content rule, so that the level below the node can be described and counted as content. The
 * ruleset needs no input keys, as the filter already names the parents.
 */
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { elementDetails } from "#common/presentation/rulesets/ELEMENT_PROPERTIES_RULESET.ts";
import { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import { parseFullClassName } from "#features/presentation/access/classNames.ts";
import type { ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";

/** Returns what gives the elements right below a category or an element; `undefined` for other nodes. */
export function createChildrenRuleset(
  { elementClassSpecification }: ModelsTreeHierarchyConfig,
  node: HierarchyNode,
): Ruleset | undefined {
  if (!HierarchyNode.isInstancesNode(node) || !node.supportsFiltering) return undefined;
  const { schemaName, className } = parseFullClassName(elementClassSpecification);
  const ids = writeIds(node.key.instanceKeys.map(({ id }) => id));
  const { isCategory, modelIds } = node.extendedData ?? {};
  // A node for categories 0x1 and 0x2 in model 0x10 gives "this.Model = (0x10) AND this.Category =
  // (0x1, 0x2) AND this.Parent = NULL". The last condition leaves out parts of assemblies, which
  // belong below their parent element.
  const instanceFilter = isCategory
    ? `this.Model = ${writeIds(modelIds as readonly string[])} AND this.Category = ${ids} AND this.Parent = NULL`
    : `this.Parent = ${ids}`;
  return {
    id: "models-tree-level",
    rules: [
      {
        ruleType: "Content",
        specifications: [
          {
            specType: "ContentInstancesOfSpecificClasses",
            classes: { schemaName, classNames: [className], arePolymorphic: true },
            instanceFilter,
            relatedProperties: elementDetails,
          },
        ],
      },
    ],
  };
}

const writeIds = (ids: readonly string[]) => `(${ids.join(", ")})`;
