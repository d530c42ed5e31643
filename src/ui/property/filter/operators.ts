import { useCallback } from "react";
import { type PropertyDescription, StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import type { ComponentTextKey } from "#ui/property/UiComponents.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import type { PropertyFilterBuilderRuleOperator } from "./PropertyFilterBuilderState.ts";

type Operators = readonly PropertyFilterBuilderRuleOperator[];

const booleanOperators: Operators = ["is-true", "is-false"];
const otherOperators: Operators = ["is-equal", "is-not-equal", "is-null", "is-not-null"];
const textOperators: Operators = ["like", ...otherOperators];
const orderedOperators: Operators = [
  ...otherOperators,
  "greater",
  "greater-or-equal",
  "less",
  "less-or-equal",
  "between",
  "not-between",
];

const operatorsByType = new Map<string, Operators>([
  [StandardTypeNames.Bool, booleanOperators],
  [StandardTypeNames.Boolean, booleanOperators],
  [StandardTypeNames.String, textOperators],
  [StandardTypeNames.Text, textOperators],
  ...[
    StandardTypeNames.Number,
    StandardTypeNames.Int,
    StandardTypeNames.Integer,
    StandardTypeNames.Double,
    StandardTypeNames.Float,
    StandardTypeNames.Hex,
    StandardTypeNames.Hexadecimal,
    StandardTypeNames.ShortDate,
    StandardTypeNames.DateTime,
  ].map((typename) => [typename, orderedOperators] as const),
]);

/** Returns how the values of a property can be compared. */
export function getPropertyFilterBuilderOperators({ typename }: PropertyDescription): Operators {
  return operatorsByType.get(typename) ?? otherOperators;
}

/** Signs say the same in all languages. */
const signs: Partial<Record<PropertyFilterBuilderRuleOperator, string>> = {
  greater: ">",
  "greater-or-equal": ">=",
  less: "<",
  "less-or-equal": "<=",
};
const labelKeys: Partial<Record<PropertyFilterBuilderRuleOperator, ComponentTextKey>> = {
  "is-true": "filterBuilder.operators.isTrue",
  "is-false": "filterBuilder.operators.isFalse",
  "is-equal": "filterBuilder.operators.equal",
  "is-not-equal": "filterBuilder.operators.notEqual",
  like: "filterBuilder.operators.contains",
  "is-null": "filterBuilder.operators.isNull",
  "is-not-null": "filterBuilder.operators.isNotNull",
  between: "filterBuilder.operators.between",
  "not-between": "filterBuilder.operators.notBetween",
};

/** Returns what gives the text of an operator. */
export function usePropertyFilterBuilderOperatorLabels(): (operator: PropertyFilterBuilderRuleOperator) => string {
  const { translate } = UiComponents.useTranslation();
  return useCallback(
    (operator) => {
      const key = labelKeys[operator];
      return key ? translate(key) : (signs[operator] ?? operator);
    },
    [translate],
  );
}
