import { Popover, type PopoverProps } from "#ui/kit/overlay/Popover.tsx";
import { ColorPicker, type ColorPickerProps } from "./ColorPicker.tsx";

export interface ColorPickerPopoverProps extends Omit<PopoverProps, "content"> {
  readonly picker: ColorPickerProps;
}

/** Chooses a colour in a box that opens beside its control. */
export function ColorPickerPopover({ picker, ...popover }: ColorPickerPopoverProps) {
  return <Popover {...popover} content={<ColorPicker {...picker} />} />;
}
