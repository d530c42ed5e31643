/*
 * Lets people pick the values of an equality rule from those that instances have. The rule's
 * serialized value is the only record of the choice: it is parsed into a list, shown in the
 * select, and written back as a whole on each change. The offered values are loaded separately and
 * merged with the chosen ones. Display values identify entries throughout, while raw values go
 * along unseen.
 */
import { useMemo } from "react";
import { findField } from "#features/presentation/content/records/findField.ts";
import { readUniqueValues } from "#features/presentation/filter/convert/toGenericInstanceFilter.ts";
import { loadUniqueValues, type UniqueValuesSource } from "#features/presentation/filter/loadUniqueValues.ts";
import { formatOptionLabel } from "#features/presentation/filter/properties/formatOptionLabel.ts";
import { getInstanceFilterFieldName } from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { serializeUniqueValues } from "#features/presentation/filter/uniqueValues.ts";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import { isPrimitiveValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { Select } from "#ui/kit/input/Select.tsx";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { PropertyFilterBuilderRuleValueProps } from "#ui/property/filter/contexts.ts";

export interface UniquePropertyValuesSelectorProps extends PropertyFilterBuilderRuleValueProps, UniqueValuesSource {}

/** Offers the values that a property has, to choose one or several of them. */
export function UniquePropertyValuesSelector({
  property,
  operator,
  value,
  onChange,
  varnix,
  descriptor,
  descriptorInputKeys,
  selectedClasses,
}: UniquePropertyValuesSelectorProps) {
  const { translate } = usePresentationTranslation();
  // No value, a value that isn't primitive, or one that can't be read all count as nothing chosen.
  // The memo also keeps the empty list the same between renders, on which the memos below depend.
  const chosen = useMemo(
    () => (value && isPrimitiveValue(value) && readUniqueValues({ operator, value })) || [],
    [operator, value],
  );
  // Yields a loader only if the descriptor has a properties field for this property; otherwise
  // nothing is loaded and just the chosen values are offered.
  const load = useMemo(() => {
    const field = findField(descriptor, getInstanceFilterFieldName(property));
    const source = { varnix, descriptor, descriptorInputKeys, selectedClasses };
    return field?.isPropertiesField() ? () => loadUniqueValues(field, source) : undefined;
  }, [property, varnix, descriptor, descriptorInputKeys, selectedClasses]);
  const { value: loaded } = useDebouncedAsyncValue(load);
  // Chosen values that weren't loaded come first. With "A" chosen and "B" and "C" loaded, the
  // options are A, B, C; before loading ends, only A is there, so the select can still show it.
  const values = useMemo(() => {
    const offered = new Set(loaded?.map(({ displayValue }) => displayValue));
    // Values that were chosen before may be gone from the model.
    return [...chosen.filter(({ displayValue }) => !offered.has(displayValue)), ...(loaded ?? [])];
  }, [chosen, loaded]);
  const options = useMemo(
    () =>
      values.map(({ displayValue }) => ({
        value: displayValue,
        label: formatOptionLabel(displayValue, property.typename),
      })),
    [values, property.typename],
  );
  const change = (displayValue: string, event: "added" | "removed") => {
    const others = chosen.filter((other) => other.displayValue !== displayValue);
    // The select hands back only the display value, so the entry is looked up again to regain its
    // raw values.
    const added = event === "added" ? values.filter((other) => other.displayValue === displayValue) : [];
    const next = [...others, ...added];
    const { displayValues, groupedRawValues } = serializeUniqueValues(next);
    // Removing the last value leaves out both keys, so the rule has no value at all, not a
    // serialized empty list.
    onChange({
      valueFormat: PropertyValueFormat.Primitive,
      ...(next.length > 0 && { displayValue: displayValues, value: groupedRawValues }),
    });
  };
  return (
    <Select
      multiple
      size="small"
      aria-label={property.displayLabel}
      placeholder={translate("unique-values-property-editor.select-values")}
      options={options}
      value={chosen.map(({ displayValue }) => displayValue)}
      onChange={change}
    />
  );
}
