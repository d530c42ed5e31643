/*
 * Edits a number with a unit, showing it through a formatter and reading it back through a parser,
 * both from the quantity info of the property. Until people type, the record's value is shown;
 * after that, what they typed. On blur `read` turns the typed entry into a property value with its
 * rounding error, or into nothing if it can't be understood, in which case no commit follows.
 */
import { useRef, useState } from "react";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import type { PropertyEditorProps, PropertyRecordEditorProps } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { useFieldEditor } from "#ui/property/edit/legacy/useFieldEditor.ts";
import { QuantityInput, useQuantityInfoOf } from "#ui/property/quantity/QuantityEditor.tsx";
import { getPersistenceUnitRoundingError } from "./roundingError.ts";
import { useSchemaMetadataContext } from "./SchemaMetadataContext.tsx";

/** Edits measured numbers in the unit that people have chosen. It stands in a `SchemaMetadataContextProvider`. */
export function QuantityPropertyEditor(props: PropertyEditorProps) {
  return props.propertyRecord ? <QuantityPropertyEditorInput {...props} propertyRecord={props.propertyRecord} /> : null;
}

/** Commits when people leave it. */
function QuantityPropertyEditorInput(props: PropertyRecordEditorProps) {
  const { propertyRecord, onCommit, onBlur, className, style } = props;
  const { value, property, isMerged, isReadonly, isDisabled } = propertyRecord;
  const { highPrecisionFormatter, defaultFormatter, parser } = useQuantityInfoOf(
    useSchemaMetadataContext(),
    property.kindOfQuantityName ?? "",
  );
  // While the field has focus the number is written with high precision, so that people don't edit
  // a shortened one.
  const [isEditing, setEditing] = useState(false);
  const [typed, setTyped] = useState<NumericEditorValue>();
  // Holds the same as `typed`, but can be read before the next render.
  const latest = useRef(typed);
  const read = (): PropertyValue | undefined => {
    // Nothing typed: the record's value goes back unchanged, and leaving the field commits just
    // that.
    if (!latest.current) return value;
    const { rawValue, displayValue } = latest.current;
    // Must come before the check of `rawValue`: an emptied field has no number either, yet it is
    // to take the value away instead of being ignored.
    if (displayValue.trim() === "") return { valueFormat: PropertyValueFormat.Primitive };
    if (rawValue === undefined || !parser) return undefined;
    // The error depends on how the text was typed, not on the number alone: "250.5 cm" is 2.505 m,
    // exact to half of 0.1 cm, which is 0.0005 m.
    const roundingError = getPersistenceUnitRoundingError(displayValue, parser);
    return { valueFormat: PropertyValueFormat.Primitive, value: rawValue, displayValue, roundingError };
  };
  const field = useFieldEditor<HTMLDivElement>(props, read);
  return (
    <div ref={field} className={className} style={style}>
      <QuantityInput
        id={property.name}
        label={property.displayLabel}
        size="small"
        disabled={isReadonly || isDisabled}
        isMerged={isMerged}
        formatter={isEditing ? highPrecisionFormatter : defaultFormatter}
        parser={parser}
        value={typed ?? toEditorValue(value)}
        onChange={(next) => {
          latest.current = next;
          setTyped(next);
        }}
        onFocus={() => setEditing(true)}
        onBlur={() => {
          const newValue = read();
          if (newValue) onCommit?.({ propertyRecord, newValue });
          setEditing(false);
          onBlur?.();
        }}
      />
    </div>
  );
}

/**
 * A value that isn't a number keeps its text but gets no `rawValue`; one that isn't primitive
 * shows as empty.
 */
function toEditorValue(value: PropertyValue): NumericEditorValue {
  if (!isPrimitiveValue(value)) return { displayValue: "" };
  const { value: rawValue, displayValue = "" } = value;
  return typeof rawValue === "number" ? { rawValue, displayValue } : { displayValue };
}
