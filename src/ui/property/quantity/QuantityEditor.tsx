import { type FocusEvent, useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
import type { QuantityTypeArg } from "#frontend/quantity/QuantityType.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import type { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { TextInput } from "#ui/kit/input/Input.tsx";
import { applyNumericConstraints } from "#ui/property/edit/constraints.ts";
import { createEditorSpec } from "#ui/property/edit/createEditorSpec.tsx";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import { isNumericValue, type NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { useMergedText } from "#ui/property/edit/editors/TextEditors.tsx";
import { type FormatterParserSpecArgs, getFormatterParserSpec, type QuantitySpecs } from "./getFormatterParserSpec.ts";
import { useDelayed } from "./useDelayed.ts";
import { useFormattingChangeVersion } from "./useFormattingChangeVersion.ts";
import { useVarnixConnection } from "./VarnixConnectionContext.ts";

/** Metadata of a number that is measured. */
interface QuantityMetadata extends EditorMetadata {
  readonly quantityType: QuantityTypeArg;
}

/** A measured number in the unit that people have chosen. While it is edited, all of its decimals are shown. */
export function QuantityEditor({
  metadata,
  value = { displayValue: "" },
  onChange,
  size,
  disabled,
  id,
  label,
}: EditorProps<QuantityMetadata, NumericEditorValue>) {
  const { defaultFormatter, highPrecisionFormatter, parser } = useQuantityInfo(metadata.quantityType);
  const [isEditing, setEditing] = useState(false);
  const { minimumValue: min, maximumValue: max } = metadata.constraints ?? {};
  return (
    <QuantityInput
      id={id}
      label={label}
      disabled={disabled}
      size={size}
      value={value}
      isMerged={metadata.isMerged}
      formatter={isEditing ? highPrecisionFormatter : defaultFormatter}
      parser={parser}
      onFocus={() => setEditing(true)}
      onBlur={() => setEditing(false)}
      onChange={(next) => {
        if (next.rawValue === undefined) return onChange(next);
        onChange({ ...next, rawValue: applyNumericConstraints({ value: next.rawValue, min, max }) });
      }}
    />
  );
}

/** For all numbers with a kind or type of quantity that ask for no other editor. */
export const quantityEditorSpec = createEditorSpec({
  isMetadataSupported: (metadata): metadata is QuantityMetadata =>
    metadata.type === "number" &&
    metadata.quantityType !== undefined &&
    !("preferredEditor" in metadata && metadata.preferredEditor !== undefined),
  isValueSupported: isNumericValue,
  Editor: QuantityEditor,
});

interface QuantityInfo {
  readonly defaultFormatter?: FormatterSpec;
  readonly highPrecisionFormatter?: FormatterSpec;
  readonly parser?: ParserSpec;
}

/** Returns what writes and reads a type of quantity in the model around, as soon as it is there. */
export function useQuantityInfo(type: QuantityTypeArg): QuantityInfo {
  return useQuantityInfoOf(useVarnixConnection(), type);
}

/** Like `useQuantityInfo`, for a given model. */
export function useQuantityInfoOf(varnix: FormatterParserSpecArgs["varnix"], type: QuantityTypeArg): QuantityInfo {
  const version = useFormattingChangeVersion(type);
  const [specs, setSpecs] = useState<QuantitySpecs>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each version may have others
  useEffect(() => {
    let isWanted = true;
    getFormatterParserSpec({ varnix, type }).then((found) => isWanted && setSpecs(found));
    return () => {
      isWanted = false;
    };
  }, [varnix, type, version]);
  return {
    defaultFormatter: specs?.formatterSpec,
    highPrecisionFormatter: specs?.highPrecisionFormatterSpec,
    parser: specs?.parserSpec,
  };
}

export interface QuantityInputProps {
  readonly value: NumericEditorValue;
  readonly onChange: (value: NumericEditorValue) => void;
  /** The field can't be used until both are there. */
  readonly formatter?: FormatterSpec;
  readonly parser?: ParserSpec;
  readonly size?: "small";
  readonly disabled?: boolean;
  readonly onFocus?: () => void;
  readonly onBlur?: () => void;
  readonly isMerged?: boolean;
  readonly id?: string;
  readonly label?: string;
}

/** A field for a quantity. */
export function QuantityInput({ size, onBlur, id, label, disabled = false, ...props }: QuantityInputProps) {
  const { formatter, parser, isMerged } = props;
  const { onBlur: endTyping, ...inputProps } = useQuantityInput(props);
  // A short load never shows a field that can't be used.
  const isWaiting = useDelayed({ initial: false, current: !formatter || !parser });
  const mergedText = useMergedText({ type: "number", isMerged });
  return (
    <TextInput
      {...inputProps}
      id={id}
      aria-label={label}
      size={size}
      disabled={disabled || isWaiting}
      placeholder={mergedText ?? formatter?.unitConversions[0]?.label}
      onBlur={() => {
        endTyping();
        onBlur?.();
      }}
    />
  );
}

/** Returns the attributes of a field that shows a quantity by a formatter, and reads what is typed by a parser. */
function useQuantityInput({ value, onChange, formatter, parser, onFocus }: QuantityInputProps) {
  /** What people have typed, until they leave the field. */
  const [typed, setTyped] = useState<string>();
  const written =
    value.rawValue === undefined || !formatter ? value.displayValue : formatter.applyFormatting(value.rawValue);
  /** What people have typed before there was a parser. */
  const unread = useRef<string>(undefined);
  const read = (text: string) => {
    unread.current = parser ? undefined : text;
    const parsed = text.trim() === "" ? undefined : parser?.parseToQuantityValue(text);
    onChange({ rawValue: parsed?.ok ? parsed.value : undefined, displayValue: text });
  };
  const hasParser = parser !== undefined;
  const readLate = useEffectEvent(() => unread.current !== undefined && read(unread.current));
  useEffect(() => {
    if (hasParser) readLate();
  }, [hasParser]);
  return {
    value: typed ?? written,
    onChange: ({ target }: { readonly target: { readonly value: string } }) => {
      setTyped(target.value);
      read(target.value);
    },
    onFocus: useCallback(
      ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
        onFocus?.();
        // Once it has all its decimals.
        getWindow(currentTarget).requestAnimationFrame(() => currentTarget.select());
      },
      [onFocus],
    ),
    onBlur: () => setTyped(undefined),
  };
}
