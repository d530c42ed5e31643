import { useMemo } from "react";
import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { findField } from "#features/presentation/content/records/findField.ts";
import { readUniqueValues } from "#features/presentation/filter/convert/toGenericInstanceFilter.ts";
import { createFilterClassExpression } from "#features/presentation/filter/definition/writeFilterExpression.ts";
import { formatOptionLabel } from "#features/presentation/filter/properties/formatOptionLabel.ts";
import { getInstanceFilterFieldName } from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { serializeUniqueValues, type UniqueValue } from "#features/presentation/filter/uniqueValues.ts";
import type { Key } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { isPrimitiveValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { Select } from "#ui/kit/input/Select.tsx";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { PropertyFilterBuilderRuleValueProps } from "#ui/property/filter/contexts.ts";

/** More values than this are no longer a choice: people then ask for a part of the text. */
const maxValues = 5000;

export interface UniquePropertyValuesSelectorProps extends PropertyFilterBuilderRuleValueProps {
  readonly varnix: VarnixConnection;
  readonly descriptor: Descriptor;
  /** What the descriptor was made for. */
  readonly descriptorInputKeys?: readonly Key[] | undefined;
  /** Only values of their instances are offered. */
  readonly selectedClasses?: readonly ClassInfo[] | undefined;
}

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
  const chosen = useMemo(
    () => (value && isPrimitiveValue(value) && readUniqueValues({ operator, value })) || [],
    [operator, value],
  );
  const load = useMemo(
    () => () => loadValues({ property, varnix, descriptor, descriptorInputKeys, selectedClasses }),
    [property, varnix, descriptor, descriptorInputKeys, selectedClasses],
  );
  const { value: loaded } = useDebouncedAsyncValue(load);
  const values = useMemo(() => {
    const offered = new Set(loaded?.map(({ displayValue }) => displayValue));
    // Those that were chosen before may be gone from the model.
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
    const added = event === "added" ? values.filter((other) => other.displayValue === displayValue) : [];
    const next = [...others, ...added];
    const { displayValues, groupedRawValues } = serializeUniqueValues(next);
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

type ValuesSource = Pick<
  UniquePropertyValuesSelectorProps,
  "varnix" | "descriptor" | "descriptorInputKeys" | "selectedClasses"
> & { readonly property: PropertyDescription };

async function loadValues({
  property,
  varnix,
  descriptor,
  descriptorInputKeys = [],
  selectedClasses = [],
}: ValuesSource): Promise<UniqueValue[]> {
  const field = findField(descriptor, getInstanceFilterFieldName(property));
  if (!field?.isPropertiesField() || !descriptor.ruleset) return [];
  const { items } = await Presentation.presentation.getDistinctValuesIterator({
    varnix,
    rulesetOrId: descriptor.ruleset,
    keys: new KeySet(descriptorInputKeys),
    fieldDescriptor: field.getFieldDescriptor(),
    descriptor: {
      ...(selectedClasses.length > 0 && {
        instanceFilter: {
          expression: createFilterClassExpression(selectedClasses.map(({ name }) => name)),
          selectClassName: "",
        },
      }),
    },
    paging: { size: maxValues },
  });
  return collect(items);
}
