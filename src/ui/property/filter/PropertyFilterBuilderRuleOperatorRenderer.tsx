/*
 * Shows a select with the operators that fit the property, and makes sure that the rule holds the
 * one on display. If the given operator is absent or doesn't fit, the first one is shown and
 * reported through `onChange`, without anybody having chosen it.
 */
import { useEffect, useMemo } from "react";
import { Select } from "#ui/kit/input/Select.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import type { PropertyFilterBuilderRuleOperatorProps } from "./contexts.ts";
import { getPropertyFilterBuilderOperators, usePropertyFilterBuilderOperatorLabels } from "./operators.ts";

/** Offers the comparisons that a property has. Until people choose one, it is the first. */
export function PropertyFilterBuilderRuleOperatorRenderer({
  operator,
  property,
  onChange,
}: PropertyFilterBuilderRuleOperatorProps) {
  const { translate } = UiComponents.useTranslation();
  const getLabel = usePropertyFilterBuilderOperatorLabels();
  const operators = useMemo(() => getPropertyFilterBuilderOperators(property), [property]);
  const options = useMemo(() => operators.map((value) => ({ value, label: getLabel(value) })), [operators, getLabel]);
  // `setRuleProperty` keeps the operator, so after a change of property it may be one that the new
  // property doesn't offer.
  const selected = operator && operators.includes(operator) ? operator : operators[0];
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new function changes nothing
  useEffect(() => {
    // Reports only a difference, so an operator that fits causes no change of the rule.
    if (selected !== operator) onChange(selected);
  }, [selected]);
  return (
    <div className="fb-row-condition">
      <Select
        size="small"
        aria-label={translate("filterBuilder.operator")}
        options={options}
        value={selected}
        onChange={onChange}
      />
    </div>
  );
}
