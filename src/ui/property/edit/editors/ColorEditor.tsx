/*
 * Edits a colour held as a number by means of a button that shows it and a popover that picks it.
 * A picked colour goes to the owner through `onChange`, and the edit is committed only when the
 * popover closes, so several colours can be tried in one edit.
 */
import { type ColorEditorParams, PropertyEditorParamTypes } from "#frontend/property/PropertyDescription.ts";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ColorPalette } from "#ui/kit/input/ColorPicker.tsx";
import { ColorPickerPopover } from "#ui/kit/input/ColorPickerPopover.tsx";
import { ColorValue } from "#ui/kit/input/ColorValue.ts";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { findParams } from "#ui/property/edit/findParams.ts";

/** A colour as a number, as `ColorDef` has it. */
export function ColorEditor({
  metadata,
  value,
  onChange,
  commit,
  size,
  disabled,
  id,
  label,
}: EditorProps<EditorMetadata, NumericEditorValue>) {
  const palette = findParams<ColorEditorParams>(metadata, PropertyEditorParamTypes.ColorData)?.colorValues ?? [];
  // Without a value, the first colour of the palette is shown, or 0 if there is no palette. This
  // alone reports nothing to the owner.
  const color = ColorValue.fromTbgr(value?.rawValue ?? palette[0] ?? 0);
  return (
    <ColorPickerPopover
      aria-label={label}
      onVisibleChange={(isVisible) => !isVisible && commit?.()}
      picker={{
        selectedColor: color,
        // The raw value carries the colour, so the text can stay empty.
        onChangeComplete: (picked) => onChange({ rawValue: picked.toTbgr(), displayValue: "" }),
        children: palette.length > 0 && <ColorPalette colors={palette.map((tbgr) => ColorValue.fromTbgr(tbgr))} />,
      }}
    >
      <IconButton id={id} aria-label={label} size={size} disabled={disabled}>
        <span className="components-editor-color" style={{ background: color.toRgbString(true) }} />
      </IconButton>
    </ColorPickerPopover>
  );
}
