import { useEffect, useMemo } from "react";
import { type PropertyDescription, StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { type EditorSystem, PropertyRecordEditor } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { isEmptyValue } from "./buildPropertyFilter.ts";
import type { PropertyFilterBuilderRuleValueProps } from "./contexts.ts";
import { getSerializedRangeValue, PropertyFilterBuilderRuleRangeValue } from "./PropertyFilterBuilderRuleRangeValue.ts";
import { isRangeOperator } from "./PropertyFilterBuilderState.ts";

/** Edits the value of a rule, or both ends of its range. A date begins with today, which its editor shows. */
export function PropertyFilterBuilderRuleValue({ operator, ...props }: PropertyFilterBuilderRuleValueProps) {
  const { property, value, onChange } = props;
  useEffect(() => {
    const { DateTime, ShortDate } = StandardTypeNames;
    if (![DateTime, ShortDate].some((name) => name === property.typename.toLowerCase())) return;
    const orToday = (date: PropertyValue | undefined) => (date && !isEmptyValue(date) ? date : createToday());
    if (!isRangeOperator(operator)) {
      if (isEmptyValue(value)) onChange(createToday());
      return;
    }
    const { from, to } = PropertyFilterBuilderRuleRangeValue.parse(value);
    if (isEmptyValue(from) || isEmptyValue(to)) onChange(getSerializedRangeValue(orToday(from), orToday(to)));
  }, [property, operator, value, onChange]);
  return isRangeOperator(operator) ? (
    <RangeEditor {...props} />
  ) : (
    <FilterBuilderRulePrimitiveValueRenderer {...props} />
  );
}

interface FilterBuilderRulePrimitiveValueRendererProps {
  readonly property: PropertyDescription;
  readonly value?: PropertyValue;
  readonly onChange: (value: PropertyValue) => void;
  readonly editorSystem?: EditorSystem;
}

const emptyValue: PropertyValue = { valueFormat: PropertyValueFormat.Primitive };

/** Returns today as a day without a time. */
function createToday(): PropertyValue {
  const now = new Date();
  const value = new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()));
  return { valueFormat: PropertyValueFormat.Primitive, value };
}

/** Edits one value. It counts when people have finished it. */
export function FilterBuilderRulePrimitiveValueRenderer({
  property,
  value = emptyValue,
  onChange,
  editorSystem,
}: FilterBuilderRulePrimitiveValueRendererProps) {
  const record = useMemo(() => new PropertyRecord(value, property), [value, property]);
  return (
    <PropertyRecordEditor
      size="small"
      propertyRecord={record}
      editorSystem={editorSystem}
      onCommit={({ newValue }) => onChange(newValue)}
    />
  );
}

function RangeEditor({ property, value, onChange, editorSystem }: FilterBuilderRulePrimitiveValueRendererProps) {
  const { translate } = UiComponents.useTranslation();
  const { from, to } = useMemo(() => PropertyFilterBuilderRuleRangeValue.parse(value), [value]);
  const [first, last] = useMemo(() => {
    // Each field has a name of its own.
    const createEnd = (name: string) => ({
      ...property,
      name: `${property.name} ${name}`,
      displayLabel: `${property.displayLabel} ${name}`,
    });
    return [createEnd(translate("filterBuilder.from")), createEnd(translate("filterBuilder.to"))];
  }, [property, translate]);
  return (
    <div className="fb-range">
      <FilterBuilderRulePrimitiveValueRenderer
        property={first}
        value={from}
        onChange={(next) => onChange(getSerializedRangeValue(next, to))}
        editorSystem={editorSystem}
      />
      –
      <FilterBuilderRulePrimitiveValueRenderer
        property={last}
        value={to}
        onChange={(next) => onChange(getSerializedRangeValue(from, next))}
        editorSystem={editorSystem}
      />
    </div>
  );
}
