import { PropertyFilterBuilderRuleValue } from "#ui/property/filter/PropertyFilterBuilderRuleValue.tsx";
import { isEqualityOperator } from "#ui/property/filter/PropertyFilterBuilderState.ts";
import {
  UniquePropertyValuesSelector,
  type UniquePropertyValuesSelectorProps,
} from "./UniquePropertyValuesSelector.tsx";

/** Edits what a rule compares with. What it has to be equal to is chosen among the values that there are. */
export function PresentationFilterBuilderValueRenderer(props: UniquePropertyValuesSelectorProps) {
  const { varnix, descriptor, descriptorInputKeys, selectedClasses, ...valueProps } = props;
  return isEqualityOperator(props.operator) ? (
    <UniquePropertyValuesSelector {...props} />
  ) : (
    <PropertyFilterBuilderRuleValue {...valueProps} />
  );
}
