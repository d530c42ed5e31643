import { createContext, type ReactNode, useContext } from "react";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";

/** Whether the actions of a widget stand in a menu, and not beside its tabs. */
export const WidgetMenuContext = createContext(false);

export interface WidgetActionProps {
  readonly label: string;
  readonly icon: ReactNode;
  readonly onClick: () => void;
  /** Called when the pointer or the focus comes, and when it goes. */
  readonly onPointed?: (isPointed: boolean) => void;
}

/** Something that can be done with a widget: a button beside its tabs, or an item of its menu. */
export function WidgetAction({ label, icon, onClick, onPointed }: WidgetActionProps) {
  const handlers = onPointed && {
    onPointerOver: () => onPointed(true),
    onPointerOut: () => onPointed(false),
    onFocus: () => onPointed(true),
    onBlur: () => onPointed(false),
  };
  if (useContext(WidgetMenuContext))
    return (
      <MenuItem startIcon={icon} onClick={onClick} {...handlers}>
        {label}
      </MenuItem>
    );
  return (
    <IconButton styleType="borderless" size="small" label={label} onClick={onClick} {...handlers}>
      {icon}
    </IconButton>
  );
}

export interface WidgetMenuActionProps {
  readonly label: string;
  readonly icon: ReactNode;
  readonly menuItems: ReactNode;
}

/** An action that asks what exactly is meant. */
export function WidgetMenuAction({ label, icon, menuItems }: WidgetMenuActionProps) {
  if (useContext(WidgetMenuContext))
    return (
      <MenuItem startIcon={icon} subMenuItems={menuItems}>
        {label}
      </MenuItem>
    );
  return (
    <DropdownMenu aria-label={label} menuItems={menuItems} placement="bottom-end">
      <IconButton styleType="borderless" size="small" label={label}>
        {icon}
      </IconButton>
    </DropdownMenu>
  );
}
