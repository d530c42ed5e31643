/*
 * Picks a line weight from a list that opens under a button showing the current one. WeightEditor
 * adapts the button to the editor props, and weightEditorSpec says which properties it serves.
 * WeightPickerButton owns the open state and passes a pick upwards; WeightList draws the rows. The
 * chosen weight is not stored here: it comes back in as activeWeight once the owner has taken it.
 */
import { useRef, useState } from "react";
import { StandardEditorNames } from "#frontend/property/PropertyDescription.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { Button, type ButtonProps } from "#ui/kit/input/Button.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { createEditorSpec } from "#ui/property/edit/createEditorSpec.tsx";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import { isNumericValue, type NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import "#ui/property/edit/editors.css";

/** Edits how thick a line is. What people pick counts at once. */
export function WeightEditor({
  value,
  onChange,
  commit,
  size,
  disabled,
  id,
  label,
}: EditorProps<EditorMetadata, NumericEditorValue>) {
  return (
    <WeightPickerButton
      id={id}
      aria-label={label}
      size={size}
      disabled={disabled}
      activeWeight={value?.rawValue ?? 0}
      onLineWeightPick={(weight) => {
        // The number has to reach the owner before the commit that follows. The text is left
        // empty, since the swatch draws from rawValue alone.
        onChange({ rawValue: weight, displayValue: "" });
        commit?.();
      }}
    />
  );
}

export const weightEditorSpec = createEditorSpec({
  // A numeric type is not enough: the property must also ask for the line weight picker by name,
  // so plain numbers are not claimed by this editor.
  isMetadataSupported: (metadata): metadata is EditorMetadata =>
    metadata.type === "number" &&
    "preferredEditor" in metadata &&
    metadata.preferredEditor === StandardEditorNames.LineWeightPicker,
  isValueSupported: isNumericValue,
  Editor: WeightEditor,
});

/**
 * The weights on offer are 0 to 15. An active weight beyond them, such as 20, still shows on the
 * button, but no row is marked as selected.
 */
const weights = Array.from({ length: 16 }, (_, weight) => weight);

export interface WeightPickerButtonProps extends Omit<ButtonProps, "onClick" | "children"> {
  /**
   * Decides both the swatch on the button and the row marked in the list.
   */
  readonly activeWeight: number;
  readonly onLineWeightPick: (weight: number) => void;
}

/** Shows a line of a weight, and offers all others. */
export function WeightPickerButton({ activeWeight, onLineWeightPick, className, ...button }: WeightPickerButtonProps) {
  // Held here rather than in the popover, so that a pick can close the list.
  const [isOpen, setOpen] = useState(false);
  return (
    <Popover
      aria-label={button["aria-label"]}
      role="listbox"
      visible={isOpen}
      onVisibleChange={setOpen}
      content={
        <WeightList
          activeWeight={activeWeight}
          onPick={(weight) => {
            // A pick does not close the popover by itself, as its visibility is controlled from
            // here.
            setOpen(false);
            onLineWeightPick(weight);
          }}
        />
      }
    >
      <Button {...button} className={joinClasses("components-weightpicker-button", className)}>
        <LineWeightSwatch weight={activeWeight} />
      </Button>
    </Popover>
  );
}

function WeightList({
  activeWeight,
  onPick,
}: {
  readonly activeWeight: number;
  readonly onPick: (weight: number) => void;
}) {
  const list = useRef<HTMLDivElement>(null);
  // One key handler on the container serves all rows, and finds them through the ref.
  const moveFocus = useRovingFocus(list, { orientation: "vertical" });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it moves the focus among its buttons
    <div ref={list} className="components-weightpicker-popup" role="presentation" onKeyDown={moveFocus}>
      {weights.map((weight) => (
        <button
          key={weight}
          type="button"
          role="option"
          aria-selected={weight === activeWeight}
          className={joinClasses("components-weightpicker-swatch", weight === activeWeight && "active")}
          onClick={() => onPick(weight)}
        >
          <LineWeightSwatch weight={weight} />
        </button>
      ))}
    </div>
  );
}

/**
 * Draws the weight as a number beside a line of that many pixels. Weight 0 gets a line of 1 pixel,
 * as it would be invisible otherwise, so only the number tells it from weight 1.
 */
function LineWeightSwatch({ weight }: { readonly weight: number }) {
  return (
    <span className="components-lineweight-swatch">
      <span>{weight}</span>
      <span className="line" style={{ height: Math.max(weight, 1) }} />
    </span>
  );
}
