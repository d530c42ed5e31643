/*
 * Draws a group of rules as a tree: the operator at the side and a row for each item, where an
 * item is either a rule or a group that is drawn the same way again. Each level adds an id to the
 * path, and the actions use that path to find what to change. A group also keeps watch over its
 * number of items, so that the focus can go to a rule once it has been added and drawn.
 */
import { memo, type RefObject, useEffect, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Flex } from "#ui/kit/frame/Flex.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { useFilterBuilder } from "./contexts.ts";
import type { PropertyFilterRuleGroupOperator } from "./PropertyFilter.ts";
import { PropertyFilterBuilderRuleRenderer } from "./PropertyFilterBuilderRuleRenderer.tsx";
import {
  isPropertyFilterBuilderRuleGroup,
  type PropertyFilterBuilderPath,
  type PropertyFilterBuilderRuleGroup,
  type PropertyFilterBuilderRuleGroupItem,
} from "./PropertyFilterBuilderState.ts";

export interface PropertyFilterBuilderRuleGroupRendererProps {
  readonly path: PropertyFilterBuilderPath;
  readonly group: PropertyFilterBuilderRuleGroup;
  /**
   * Holds for this group alone. Nested groups don't receive it, so their operator can still be
   * changed.
   */
  readonly isGroupOperatorDisabled?: boolean;
  readonly allowLastRuleDelete?: boolean;
  readonly editorSystem?: EditorSystem;
}

/** Rules one below the other, with what joins them at their side. */
export function PropertyFilterBuilderRuleGroupRenderer({
  path,
  group,
  isGroupOperatorDisabled,
  allowLastRuleDelete,
  editorSystem,
}: PropertyFilterBuilderRuleGroupRendererProps) {
  const { actions } = useFilterBuilder();
  const { translate } = UiComponents.useTranslation();
  // Only the direct items count. A nested group has its own renderer, with its own count and its
  // own flag.
  const { groupRef, onRuleAdded } = useRulePropertyFocus(group.items.length);
  return (
    <Flex
      ref={groupRef}
      role="group"
      aria-label={translate("filterBuilder.rules")}
      className="fb-group"
      alignItems="flex-start"
      gap="0"
    >
      <PropertyFilterBuilderRuleGroupOperator
        operator={group.operator}
        onChange={(operator) => actions.setRuleGroupOperator(path, operator)}
        isGroupOperatorDisabled={isGroupOperatorDisabled}
      />
      <div className="fb-wrapper">
        {group.items.map((item) => (
          <div key={item.id} className="fb-row">
            <PropertyFilterBuilderGroupOrRule
              path={path}
              item={item}
              onRuleAdded={onRuleAdded}
              allowLastRuleDelete={allowLastRuleDelete}
              editorSystem={editorSystem}
              isLast={path.length === 0 && group.items.length === 1}
            />
          </div>
        ))}
      </div>
    </Flex>
  );
}

interface PropertyFilterBuilderGroupOrRuleProps {
  /** The path of the group that the item is in. It is another object each time that the group is drawn. */
  readonly path: PropertyFilterBuilderPath;
  readonly item: PropertyFilterBuilderRuleGroupItem;
  readonly onRuleAdded: () => void;
  readonly allowLastRuleDelete?: boolean;
  readonly editorSystem?: EditorSystem;
  /** Whether there is no other rule at all. */
  readonly isLast: boolean;
}

const PropertyFilterBuilderGroupOrRule = memo(function PropertyFilterBuilderGroupOrRule({
  path,
  item,
  onRuleAdded,
  allowLastRuleDelete,
  editorSystem,
  isLast,
}: PropertyFilterBuilderGroupOrRuleProps) {
  // The ids from the outermost group down to the item. A rule "r" in a group "g" of the outermost
  // one gets ["g", "r"], while the outermost group itself has the empty path.
  const itemPath = [...path, item.id];
  // `isLast` and `allowLastRuleDelete` matter for rules only. A rule in a nested group can be
  // deleted even when it is alone there, since `isLast` needs an empty path; if that leaves no
  // rule at all, `removeItem` puts an empty one in its place.
  return isPropertyFilterBuilderRuleGroup(item) ? (
    <PropertyFilterBuilderRuleGroupRenderer path={itemPath} group={item} editorSystem={editorSystem} />
  ) : (
    <PropertyFilterBuilderRuleRenderer
      path={itemPath}
      rule={item}
      onRuleAdded={onRuleAdded}
      canDelete={!isLast || allowLastRuleDelete === true}
      editorSystem={editorSystem}
    />
  );
});

interface PropertyFilterBuilderRuleGroupOperatorProps {
  readonly operator: PropertyFilterRuleGroupOperator;
  readonly onChange: (operator: PropertyFilterRuleGroupOperator) => void;
  readonly isGroupOperatorDisabled?: boolean;
}

function PropertyFilterBuilderRuleGroupOperator({
  operator,
  onChange,
  isGroupOperatorDisabled,
}: PropertyFilterBuilderRuleGroupOperatorProps) {
  return (
    <PropertyFilterBuilderLogicalOperator
      className="fb-group-operator"
      operator={operator}
      onOperatorChange={onChange}
      isDisabled={isGroupOperatorDisabled}
    />
  );
}

/**
 * Knows nothing of groups or paths: it shows the operator it is given and reports the other one on
 * a click. The caller has to pass the new operator back in for the text to change.
 */
export interface PropertyFilterBuilderLogicalOperatorProps {
  readonly operator: PropertyFilterRuleGroupOperator;
  readonly onOperatorChange: (operator: PropertyFilterRuleGroupOperator) => void;
  readonly isDisabled?: boolean;
  readonly className?: string;
}

/** "and" or "or". A click changes one into the other. */
export function PropertyFilterBuilderLogicalOperator({
  operator,
  onOperatorChange,
  isDisabled = false,
  className,
}: PropertyFilterBuilderLogicalOperatorProps) {
  const { translate } = UiComponents.useTranslation();
  const text = translate(operator === "and" ? "filterBuilder.operators.and" : "filterBuilder.operators.or");
  // When disabled, the bare text is drawn, with nothing to click or focus. Otherwise the label
  // names the present operator as well, because `aria-label` replaces the visible text for screen
  // readers.
  return (
    <div className={joinClasses("fb-logical-operator", className)}>
      {isDisabled ? (
        text
      ) : (
        <Anchor
          className="fb-logical-operator-toggle"
          aria-label={translate("filterBuilder.changeGroupOperator", { operator: text })}
          onClick={() => onOperatorChange(operator === "and" ? "or" : "and")}
        >
          {text}
        </Anchor>
      )}
    </div>
  );
}

/** Brings the focus to the property of a rule that was just added. */
function useRulePropertyFocus(itemCount: number): {
  readonly groupRef: RefObject<HTMLDivElement | null>;
  readonly onRuleAdded: () => void;
} {
  const groupRef = useRef<HTMLDivElement>(null);
  // The number of items at the last run of the effect. It starts at 0, so the first drawing looks
  // like growth too, and only the flag below keeps it from taking the focus.
  const lastCount = useRef(0);
  // A ref and not a state, since setting it need not draw anything: the added rule does that by
  // changing the count.
  const isAdded = useRef(false);
  // The field of a new rule exists only after the drawing, so the focus has to wait for an effect.
  // With two rules, `onRuleAdded` sets the flag, the count becomes 3, and as 3 > 2 the third rule
  // gets the focus.
  useEffect(() => {
    if (isAdded.current && itemCount > lastCount.current) {
      // A new rule is the last one.
      const fields = groupRef.current?.querySelectorAll<HTMLInputElement>(".fb-property-name input");
      // The fields come in document order, those of nested groups included, so the last one
      // belongs to the last rule. Where there is no field, nothing is focused.
      fields?.[fields.length - 1]?.focus();
      isAdded.current = false;
    }
    // Must come after the comparison, and is also needed when items are removed: after going from
    // 3 to 2, the next addition has to count as growth from 2.
    lastCount.current = itemCount;
  }, [itemCount]);
  return {
    groupRef,
    onRuleAdded: () => {
      isAdded.current = true;
    },
  };
}
