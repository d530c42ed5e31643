import type { ReactNode } from "react";
import { ContextSubMenu } from "./ContextMenu.tsx";
import { PlainMenuItem, type PlainMenuItemProps } from "./Menu.tsx";

export interface MenuItemProps extends PlainMenuItemProps {
  /** The items of a menu that opens beside this one. */
  readonly subMenuItems?: ReactNode;
}

/** One command of a menu, or what opens a further menu. A tilde in its text marks the key that chooses it. */
export function MenuItem({ subMenuItems, startIcon, endIcon, children, ...item }: MenuItemProps) {
  return subMenuItems ? (
    <ContextSubMenu {...item} icon={startIcon} label={children}>
      {subMenuItems}
    </ContextSubMenu>
  ) : (
    <PlainMenuItem {...item} startIcon={startIcon} endIcon={endIcon}>
      {children}
    </PlainMenuItem>
  );
}
