import type { GuidString } from "#core/ids/Guid.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";
import type { PropertyFilterRuleGroupOperator } from "./PropertyFilter.ts";
import {
  createEmptyRule,
  isEqualityOperator,
  isPropertyFilterBuilderRuleGroup,
  isRangeOperator,
  type PropertyFilterBuilderPath,
  type PropertyFilterBuilderRule,
  type PropertyFilterBuilderRuleGroup,
  type PropertyFilterBuilderRuleGroupItem,
  type PropertyFilterBuilderRuleOperator,
  type PropertyFilterBuilderState,
} from "./PropertyFilterBuilderState.ts";

/** Changes the rules that people edit. What a path doesn't lead to stays the same object. */
export class PropertyFilterBuilderActions {
  private readonly setState: (update: (state: PropertyFilterBuilderState) => PropertyFilterBuilderState) => void;

  constructor(setState: PropertyFilterBuilderActions["setState"]) {
    this.setState = setState;
  }

  setRuleGroupOperator(path: PropertyFilterBuilderPath, operator: PropertyFilterRuleGroupOperator): void {
    this.changeGroup(path, (group) => ({ ...group, operator }));
  }

  /** Gives each rule the message with its id, or none. */
  setRuleErrorMessages(messages: ReadonlyMap<GuidString, string>): void {
    const setMessages = (group: PropertyFilterBuilderRuleGroup): PropertyFilterBuilderRuleGroup => {
      const items = group.items.map((item) => {
        if (isPropertyFilterBuilderRuleGroup(item)) return setMessages(item);
        const errorMessage = messages.get(item.id);
        return errorMessage === item.errorMessage ? item : { ...item, errorMessage };
      });
      return items.every((item, index) => item === group.items[index]) ? group : { ...group, items };
    };
    this.changeGroup([], setMessages);
  }

  removeAllItems(): void {
    this.changeGroup([], (group) => ({ ...group, items: [createEmptyRule(group.id)] }));
  }

  addItem(path: PropertyFilterBuilderPath): void {
    this.changeGroup(path, (group) => ({ ...group, items: [...group.items, createEmptyRule(group.id)] }));
  }

  /** Groups that are left without items go, too. In place of the last rule of all there is an empty one. */
  removeItem(path: PropertyFilterBuilderPath): void {
    this.changeItem(path, () => undefined);
  }

  /** A value stays only where the new property has the same type. */
  setRuleProperty(path: PropertyFilterBuilderPath, property: PropertyDescription | undefined): void {
    this.changeRule(path, (rule) => ({
      ...rule,
      property,
      value: property?.typename === rule.property?.typename ? rule.value : undefined,
      errorMessage: undefined,
    }));
  }

  /** A value, a range and several chosen values can't replace each other. */
  setRuleOperator(path: PropertyFilterBuilderPath, operator: PropertyFilterBuilderRuleOperator): void {
    this.changeRule(path, (rule) => {
      const staysAlike = [isRangeOperator, isEqualityOperator].every((is) => is(operator) === is(rule.operator));
      return { ...rule, operator, value: staysAlike ? rule.value : undefined, errorMessage: undefined };
    });
  }

  setRuleValue(path: PropertyFilterBuilderPath, value: PropertyValue | undefined): void {
    this.changeRule(path, (rule) => ({ ...rule, value }));
  }

  private changeRule(
    path: PropertyFilterBuilderPath,
    change: (rule: PropertyFilterBuilderRule) => PropertyFilterBuilderRule,
  ): void {
    this.changeItem(path, (item) => (isPropertyFilterBuilderRuleGroup(item) ? item : change(item)));
  }

  private changeGroup(
    path: PropertyFilterBuilderPath,
    change: (group: PropertyFilterBuilderRuleGroup) => PropertyFilterBuilderRuleGroup,
  ): void {
    if (path.length > 0) {
      this.changeItem(path, (item) => (isPropertyFilterBuilderRuleGroup(item) ? change(item) : item));
      return;
    }
    this.setState((state) => {
      const rootGroup = change(state.rootGroup);
      return rootGroup === state.rootGroup ? state : { rootGroup };
    });
  }

  private changeItem(path: PropertyFilterBuilderPath, change: ChangeItem): void {
    this.changeGroup(
      [],
      (rootGroup) => changeItemOf(rootGroup, path, change) ?? { ...rootGroup, items: [createEmptyRule(rootGroup.id)] },
    );
  }
}

/** Returns nothing to remove the item. */
type ChangeItem = (item: PropertyFilterBuilderRuleGroupItem) => PropertyFilterBuilderRuleGroupItem | undefined;

/** Returns the group with the item that a path leads to changed; nothing when that leaves it empty. */
function changeItemOf(
  group: PropertyFilterBuilderRuleGroup,
  path: PropertyFilterBuilderPath,
  change: ChangeItem,
): PropertyFilterBuilderRuleGroup | undefined {
  const [id, ...rest] = path;
  const index = group.items.findIndex((item) => item.id === id);
  if (index < 0) return group;
  const item = group.items[index];
  const next =
    rest.length === 0 ? change(item) : isPropertyFilterBuilderRuleGroup(item) ? changeItemOf(item, rest, change) : item;
  if (next === item) return group;
  const items = next ? group.items.with(index, next) : group.items.toSpliced(index, 1);
  return items.length > 0 ? { ...group, items } : undefined;
}
