/*
 * Groups nodes by the values of their properties, either one group for each formatted value or one
 * for each range. The wishes of all nodes are first gathered into distinct groupings, and those
 * that the parent groups have already applied are dropped. Each remaining one becomes a handler,
 * which picks the nodes with the same wish and asks a GroupWriter for the key and label of each.
 * Nodes whose keys have the same text share a group.
 */
import type { PropertyGroupingNodeKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import { HierarchyNodeKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import { getClass } from "#features/presentation/access/getClass.ts";
import type { PrimitiveValueType } from "#features/presentation/access/PrimitiveValue.ts";
import { createMainThreadReleaseOnTimePassedHandler } from "#features/presentation/access/releaseMainThread.ts";
import type { EntoPropertyImpl } from "#features/presentation/access/schemaMetadata.ts";
import type { PropertyGroup } from "./GroupingParams.ts";
import {
  type GroupingContext,
  type GroupingHandler,
  getClassName,
  type InstancesNode,
  type NodeGroup,
} from "./NodeGroup.ts";

/** A property by which some nodes of a level want to be grouped. */
interface PropertyGrouping {
  readonly className: string;
  /**
   * Taken from the first node with this wish. Only its property name and ranges hold for all; the
   * value has to be read from each node's own parameters.
   */
  readonly group: PropertyGroup;
  /** Its place among the groups that the nodes want. */
  readonly index: number;
}

/** Makes a handler for each property by which nodes want to be grouped and aren't yet. */
export function createPropertyGroupingHandlers(
  context: GroupingContext,
  nodes: readonly InstancesNode[],
): GroupingHandler[] {
  // A Map keeps the order of insertion, so handlers run in the order in which the nodes first name
  // their groupings.
  const groupings = new Map<string, PropertyGrouping>();
  for (const { processingParams } of nodes) {
    const { propertiesClassName: className = "", propertyGroups = [] } = processingParams?.grouping?.byProperties ?? {};
    for (const [index, group] of propertyGroups.entries()) {
      const identity = identify(className, propertyGroups, index);
      if (!groupings.has(identity)) groupings.set(identity, { className, group, index });
    }
  }
  const groupedBy = getPropertiesOfParents(context.parentNode);
  return Array.from(groupings)
    .filter(([, grouping]) => !groupedBy.some((key) => isGroupedBy(key, grouping)))
    .map(([identity, grouping]) => ({
      groupingType: "byProperties",
      group: (candidates) => groupByProperty(context, identity, grouping, candidates),
    }));
}

/** Names a grouping: nodes come together when they want the same one after the same ones before. */
function identify(className: string, groups: readonly PropertyGroup[], index: number): string {
  // Of the groups before, only the property and whether it has ranges count, not the ranges
  // themselves. Grouping by CodeValue after ranges of Storey has [["Storey",true]] here.
  const previous = groups.slice(0, index).map(({ propertyName, ranges }) => [propertyName, ranges !== undefined]);
  const { propertyName, ranges } = groups[index];
  // Sorted, so that the same ranges listed in another order give the same identity.
  const rangeTexts = ranges?.map((range) => JSON.stringify([range.fromValue, range.toValue, range.rangeLabel])).sort();
  return JSON.stringify([className, previous, propertyName, rangeTexts]);
}

/** The keys of the property groups that a level lies in, without a break. */
function getPropertiesOfParents(parentNode: GroupingContext["parentNode"]): PropertyGroupingNodeKey[] {
  const keys = parentNode ? [...parentNode.parentKeys, parentNode.key] : [];
  // For the path [model, class group, Storey group] the last other key is at index 1, so the run
  // starts at 2. If all keys are property groups, -1 + 1 takes them from the start. An instances
  // node in between breaks the run, and below it the same property can group again.
  const start = keys.findLastIndex((key) => !HierarchyNodeKey.isPropertyGrouping(key)) + 1;
  return keys.slice(start).filter(HierarchyNodeKey.isPropertyGrouping);
}

function isGroupedBy(key: PropertyGroupingNodeKey, { className, group }: PropertyGrouping): boolean {
  if (key.type !== "property-grouping:other")
    return key.propertyClassName === className && key.propertyName === group.propertyName;
  // The group for other values comes only from a grouping with ranges, so one by plain values of
  // the same property may still follow inside it.
  return (
    group.ranges !== undefined &&
    key.properties.some((other) => other.className === className && other.propertyName === group.propertyName)
  );
}

async function groupByProperty(
  context: GroupingContext,
  identity: string,
  grouping: PropertyGrouping,
  nodes: readonly InstancesNode[],
): Promise<{ grouped: NodeGroup[]; ungrouped: InstancesNode[] }> {
  const { varnixAccess } = context;
  const { className, group, index } = grouping;
  const groups = new Map<string, NodeGroup>();
  const ungrouped: InstancesNode[] = [];
  const properties = await (await getClass(varnixAccess, className)).getProperties();
  const writer = new GroupWriter(
    context,
    grouping,
    properties.find(({ name }) => name === group.propertyName),
  );
  const release = createMainThreadReleaseOnTimePassedHandler();
  for (const node of nodes) {
    await release();
    const params = node.processingParams?.grouping?.byProperties;
    // The order matters: identify reads the group at this index and would fail on a shorter list.
    // The derivation is awaited last, only for nodes with the same wish.
    const isGrouped =
      params !== undefined &&
      index < params.propertyGroups.length &&
      identify(params.propertiesClassName, params.propertyGroups, index) === identity &&
      (await varnixAccess.classDerivesFrom(getClassName(node), className));
    if (!isGrouped) {
      ungrouped.push(node);
      continue;
    }
    const { key, label } = await writer.describe(params.propertyGroups[index]);
    // A Map compares objects by reference, and each call of describe makes a new key, so the text
    // is what brings equal keys together.
    const text = HierarchyNodeKey.toText(key);
    const known = groups.get(text);
    if (known) known.nodes.push(node);
    else groups.set(text, { key, label, nodes: [node] });
  }
  return { grouped: [...groups.values()], ungrouped };
}

/** Says which group a value belongs to. */
class GroupWriter {
  private readonly context: GroupingContext;
  private readonly grouping: PropertyGrouping;
  private readonly property: EntoPropertyImpl | undefined;

  constructor(context: GroupingContext, grouping: PropertyGrouping, property: EntoPropertyImpl | undefined) {
    this.context = context;
    this.grouping = grouping;
    this.property = property;
  }

  async describe({ propertyValue, ranges }: PropertyGroup): Promise<Pick<NodeGroup, "key" | "label">> {
    const { className: propertyClassName, group } = this.grouping;
    const { propertyName } = group;
    const { other, unspecified } = this.context.localizedStrings;
    // This has to come before the ranges: Number(null) is 0, so a node without a value would
    // otherwise land in a range such as 0 to 1. The values 0 and false do count as values.
    if (propertyValue === undefined || propertyValue === null || propertyValue === "") {
      const key = {
        type: "property-grouping:value",
        propertyClassName,
        propertyName,
        formattedPropertyValue: "",
      } as const;
      return { key, label: unspecified };
    }
    if (!ranges) {
      const label = await this.format(propertyValue);
      // The formatted text is the key, so different values that are shown alike share one group.
      const key = {
        type: "property-grouping:value",
        propertyClassName,
        propertyName,
        formattedPropertyValue: label,
      } as const;
      return { key, label };
    }
    // Both ends belong to the range, and the first match wins: with 0 to 1 and 1 to 2, the value 1
    // goes to the first. What isn't a number compares as false and ends up in the group for
    // others.
    const range = ranges.find(
      ({ fromValue, toValue }) => Number(propertyValue) >= fromValue && Number(propertyValue) <= toValue,
    );
    if (!range) {
      const properties = [{ className: propertyClassName, propertyName }];
      return { key: { type: "property-grouping:other", properties }, label: other };
    }
    const { fromValue, toValue, rangeLabel } = range;
    const label = rangeLabel ?? `${await this.format(fromValue)} – ${await this.format(toValue)}`;
    return { key: { type: "property-grouping:range", propertyClassName, propertyName, fromValue, toValue }, label };
  }

  private async format(value: string | number | boolean): Promise<string> {
    const { property } = this;
    if (property?.isEnumeration()) {
      const enumerators = (await property.enumeration)?.enumerators ?? [];
      // The comparison is strict, so the text "1" doesn't find an enumerator with the number 1.
      // Without a match the raw value is shown.
      const found = enumerators.find((enumerator) => enumerator.value === value);
      return found?.label ?? found?.name ?? String(value);
    }
    // This also covers a property that the class doesn't have; its values are shown unformatted.
    if (!property?.isPrimitive()) return String(value);
    const { primitiveType, extendedTypeName } = property;
    const koqName = (await property.kindOfQuantity)?.fullName;
    return this.context.valueFormatter({
      value,
      type: primitiveType as PrimitiveValueType,
      ...(extendedTypeName && { extendedType: extendedTypeName }),
      ...(koqName && { koqName }),
    });
  }
}
