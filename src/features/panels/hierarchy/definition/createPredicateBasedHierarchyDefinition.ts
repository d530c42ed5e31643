/*
 * Builds a hierarchy definition from a function for the root level and a list of rules for child
 * levels. For a parent node, each rule of the matching kind is asked whether it applies, and the
 * definitions of those that do are joined in the order of the list. A node of instances goes
 * through this once for each class among its instances, so a rule may run several times for one
 * level. The hooks for parsing and processing nodes are passed on unchanged.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import { HierarchyNode, type ParentHierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import {
  type GenericNodeKey,
  groupInstanceIdsByClass,
  type InstancesNodeKey,
} from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import type {
  DefineHierarchyLevelProps,
  HierarchyDefinition,
  HierarchyLevelDefinition,
  HierarchyNodesDefinition,
} from "./HierarchyDefinition.ts";

export type DefineRootHierarchyLevelProps = Omit<DefineHierarchyLevelProps, "parentNode">;

export interface DefineInstanceNodeChildrenProps extends DefineRootHierarchyLevelProps {
  readonly parentNode: ParentHierarchyNode & { readonly key: InstancesNodeKey };
  /** The class of the instances; a node of instances of several classes asks once for each. */
  readonly parentNodeClassName: string;
  /**
   * Only the ids of the instances of `parentNodeClassName`, not all that the node represents.
   */
  readonly parentNodeInstanceIds: readonly Id64String[];
}

export interface DefineGenericNodeChildrenProps extends DefineRootHierarchyLevelProps {
  readonly parentNode: ParentHierarchyNode & { readonly key: GenericNodeKey };
}

/** The nodes below those of some instances. */
export interface InstancesNodeChildHierarchyLevelDefinition {
  /** The class of the instances, "Schema.Class", or a test for the key of the node. */
  readonly parentInstancesNodePredicate: string | ((key: InstancesNodeKey) => boolean | Promise<boolean>);
  /**
   * Declared as absent so that testing one predicate for undefined tells the two kinds of rules
   * apart, for the compiler as well as at run time.
   */
  readonly parentGenericNodePredicate?: undefined;
  /** Whether this counts only when nothing before it does. */
  readonly onlyIfNotHandled?: boolean;
  definitions(props: DefineInstanceNodeChildrenProps): Promise<HierarchyLevelDefinition>;
}

/** The nodes below those that definitions make without a query. */
export interface GenericNodeChildHierarchyLevelDefinition {
  readonly parentGenericNodePredicate: (key: GenericNodeKey) => boolean | Promise<boolean>;
  readonly parentInstancesNodePredicate?: undefined;
  readonly onlyIfNotHandled?: boolean;
  definitions(props: DefineGenericNodeChildrenProps): Promise<HierarchyLevelDefinition>;
}

export interface PredicateBasedHierarchyDefinitionProps
  extends Pick<HierarchyDefinition, "parseNode" | "preProcessNode" | "postProcessNode"> {
  readonly classHierarchyInspector: EntoClassHierarchyInspector;
  readonly hierarchy: {
    rootNodes(props: DefineRootHierarchyLevelProps): Promise<HierarchyLevelDefinition>;
    readonly childNodes: readonly (
      | InstancesNodeChildHierarchyLevelDefinition
      | GenericNodeChildHierarchyLevelDefinition
    )[];
  };
}

/** Defines a tree by what lies below which nodes. */
export function createPredicateBasedHierarchyDefinition({
  classHierarchyInspector,
  hierarchy: { rootNodes, childNodes },
  ...hooks
}: PredicateBasedHierarchyDefinitionProps): HierarchyDefinition {
  return {
    ...hooks,
    async defineHierarchyLevel({ parentNode, ...props }) {
      if (!parentNode) return rootNodes(props);
      if (HierarchyNode.isGeneric(parentNode)) {
        // Filtered before the predicates run: the answers are matched to the levels by index, so
        // both lists must come from the same filtered array.
        const levels = childNodes.filter((level) => level.parentGenericNodePredicate !== undefined);
        const applies = levels.map((level) => level.parentGenericNodePredicate(parentNode.key));
        return createHierarchyLevelDefinitions(levels, applies, { ...props, parentNode });
      }
      // A parent that is neither generic nor made of instances has no level defined here, so the
      // result is empty rather than an error.
      if (!HierarchyNode.isInstancesNode(parentNode)) return [];
      const levels = childNodes.filter((level) => level.parentInstancesNodePredicate !== undefined);
      // A node with two instances of class A and one of class B leads to two rounds: one for A
      // with two ids, one for B with one id.
      const classes = groupInstanceIdsByClass(parentNode.key.instanceKeys);
      const ofClasses = await Promise.all(
        Array.from(classes, ([parentNodeClassName, parentNodeInstanceIds]) => {
          // A class name is tested against the class of the current round and also accepts derived
          // classes. A function gets the key of the whole node, with the instances of all its
          // classes, so it can't tell the rounds apart by its argument.
          const applies = levels.map(({ parentInstancesNodePredicate: predicate }) =>
            typeof predicate === "string"
              ? classHierarchyInspector.classDerivesFrom(parentNodeClassName, predicate)
              : predicate(parentNode.key),
          );
          const childProps = { ...props, parentNode, parentNodeClassName, parentNodeInstanceIds };
          return createHierarchyLevelDefinitions(levels, applies, childProps);
        }),
      );
      // `Promise.all` keeps the order of its input, so the definitions of the first class come
      // first, however long each round took.
      return ofClasses.flat();
    },
  };
}

/** Joins the definitions of all levels that apply, in their order. */
async function createHierarchyLevelDefinitions<Props>(
  levels: readonly {
    readonly onlyIfNotHandled?: boolean;
    definitions(props: Props): Promise<HierarchyLevelDefinition>;
  }[],
  applies: readonly (boolean | Promise<boolean>)[],
  props: Props,
): Promise<HierarchyNodesDefinition[]> {
  // All predicates are evaluated, even those of levels that `onlyIfNotHandled` drops afterwards.
  const answers = await Promise.all(applies);
  // The order of the two filters matters: the second index counts only levels that apply. If the
  // first level doesn't apply and the next two do, both with `onlyIfNotHandled`, the second level
  // is now at index 0 and stays, while the third is dropped. A level counts as handled once a
  // predicate matches, even if its definitions turn out empty.
  const kept = levels
    .filter((_, index) => answers[index])
    .filter(({ onlyIfNotHandled }, index) => index === 0 || !onlyIfNotHandled);
  return (await Promise.all(kept.map((level) => level.definitions(props)))).flat();
}
