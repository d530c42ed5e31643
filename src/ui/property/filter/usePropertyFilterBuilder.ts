import { useCallback, useState } from "react";
import type { GuidString } from "#core/ids/Guid.ts";
import type { ComponentTextKey } from "#ui/property/UiComponents.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { buildPropertyFilter, isEmptyValue } from "./buildPropertyFilter.ts";
import { convertFilterToState } from "./convertFilterToState.ts";
import type { PropertyFilter } from "./PropertyFilter.ts";
import { PropertyFilterBuilderActions } from "./PropertyFilterBuilderActions.ts";
import { PropertyFilterBuilderRuleRangeValue } from "./PropertyFilterBuilderRuleRangeValue.ts";
import {
  createEmptyRuleGroup,
  isPropertyFilterBuilderRuleGroup,
  isRangeOperator,
  isUnaryPropertyFilterBuilderOperator,
  type PropertyFilterBuilderRule,
  type PropertyFilterBuilderRuleGroup,
} from "./PropertyFilterBuilderState.ts";

/** Returns what is wrong with a rule: a text, or one of the kit's keys under "filterBuilder.errorMessages". */
export type PropertyFilterBuilderRuleValidator = (rule: PropertyFilterBuilderRule) => string | undefined;

export interface UsePropertyFilterBuilderProps {
  /** Only the first value is used. */
  readonly initialFilter?: PropertyFilter;
  readonly ruleValidator?: PropertyFilterBuilderRuleValidator;
}

export interface UsePropertyFilterBuilderResult {
  readonly rootGroup: PropertyFilterBuilderRuleGroup;
  readonly actions: PropertyFilterBuilderActions;
  /** Returns nothing when a rule is wrong. What is wrong is then shown beside it, unless errors are to be ignored. */
  readonly buildFilter: (options?: { readonly ignoreErrors?: boolean }) => PropertyFilter | undefined;
}

/** Keeps the rules of a filter while people edit them. */
export function usePropertyFilterBuilder({
  initialFilter,
  ruleValidator = defaultPropertyFilterBuilderRuleValidator,
}: UsePropertyFilterBuilderProps = {}): UsePropertyFilterBuilderResult {
  const { translate } = UiComponents.useTranslation();
  const [{ rootGroup }, setState] = useState(() =>
    initialFilter ? convertFilterToState(initialFilter) : { rootGroup: createEmptyRuleGroup() },
  );
  const [actions] = useState(() => new PropertyFilterBuilderActions(setState));
  const buildFilter = useCallback<UsePropertyFilterBuilderResult["buildFilter"]>(
    ({ ignoreErrors = false } = {}) => {
      const messages = new Map<GuidString, string>();
      for (const rule of iterateRules(rootGroup)) {
        const message = ruleValidator(rule);
        if (message) messages.set(rule.id, isTextKey(message) ? translate(message) : message);
      }
      if (!ignoreErrors) actions.setRuleErrorMessages(messages);
      return messages.size > 0 ? undefined : buildPropertyFilter(rootGroup);
    },
    [rootGroup, ruleValidator, actions, translate],
  );
  return { rootGroup, actions, buildFilter };
}

const emptyValueKey: ComponentTextKey = "filterBuilder.errorMessages.emptyValue";
const invalidRangeKey: ComponentTextKey = "filterBuilder.errorMessages.invalidRange";

/** Finds values that are missing. A rule without a property or an operator isn't wrong: it is left out. */
export const defaultPropertyFilterBuilderRuleValidator: PropertyFilterBuilderRuleValidator = ({
  property,
  operator,
  value,
}) => {
  if (!property || !operator || isUnaryPropertyFilterBuilderOperator(operator)) return undefined;
  if (!isRangeOperator(operator)) return isEmptyValue(value) ? emptyValueKey : undefined;
  const range = PropertyFilterBuilderRuleRangeValue.parse(value);
  if (isEmptyValue(range.from) || isEmptyValue(range.to)) return emptyValueKey;
  return PropertyFilterBuilderRuleRangeValue.isRangeValid(range) ? undefined : invalidRangeKey;
};

function isTextKey(message: string): message is ComponentTextKey {
  return message.startsWith("filterBuilder.errorMessages");
}

function* iterateRules({ items }: PropertyFilterBuilderRuleGroup): Generator<PropertyFilterBuilderRule> {
  for (const item of items) {
    if (isPropertyFilterBuilderRuleGroup(item)) yield* iterateRules(item);
    else yield item;
  }
}
