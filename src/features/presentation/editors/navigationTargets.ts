/*
 * Finds the instances that can be offered as targets of a navigation property. A ruleset built
 * from the property's target class selects them, and getItems sends that ruleset to Presentation
 * and reduces each returned item to its label and first primary key. The text filter and the batch
 * size are part of the request, so nothing is filtered or cut off here afterwards.
 */
import { ContentFlags } from "#common/presentation/DescriptorProps.ts";
import { quoteExpressionText } from "#common/presentation/quoteExpressionText.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { NavigationPropertyInfo } from "#features/presentation/content/classInfos.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** How many targets are offered at once. People type to find others. */
export const VALUE_BATCH_SIZE = 100;

/** An instance that a navigation property may lead to. */
export interface NavigationPropertyTarget {
  readonly label: string;
  readonly key: InstanceKey;
}

export function createNavigationPropertyTargetsRuleset({
  targetClassInfo,
  isTargetPolymorphic,
}: NavigationPropertyInfo): Ruleset {
  // A full class name joins schema and class with a colon: "Plant:Pump" gives the schema name
  // "Plant" and the class name "Pump".
  const [schemaName, className] = targetClassInfo.name.split(":");
  const classes = { schemaName, classNames: [className], arePolymorphic: isTargetPolymorphic };
  return {
    id: "navigation-property-targets",
    rules: [{ ruleType: "Content", specifications: [{ specType: "ContentInstancesOfSpecificClasses", classes }] }],
  };
}

/** Returns the first targets whose labels contain a text. */
export async function getItems(
  varnix: VarnixConnection,
  ruleset: Ruleset,
  filter?: string,
): Promise<NavigationPropertyTarget[]> {
  // The key set is empty because the ruleset itself names the classes to look in. An empty filter
  // is falsy and adds no expression, so the request then covers targets with any label.
  const response = await Presentation.presentation.getContentIterator({
    varnix,
    rulesetOrId: ruleset,
    keys: new KeySet(),
    descriptor: {
      contentFlags: ContentFlags.ShowLabels | ContentFlags.NoFields,
      ...(filter && { fieldsFilterExpression: `DisplayLabel ~ ${quoteExpressionText(filter)}` }),
    },
    paging: { size: VALUE_BATCH_SIZE },
  });
  // Without a response the list is empty rather than an error.
  const items = response ? await collect(response.items) : [];
  return items.map(({ label, primaryKeys: [key] }) => ({ label: label.displayValue, key }));
}
