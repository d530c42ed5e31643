import type { Placement } from "@floating-ui/react";
import { type ReactNode, useMemo, useRef } from "react";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { SvgCaretDownSmall } from "#ui/kit/icons/icons.tsx";
import { Button, type ButtonProps } from "#ui/kit/input/Button.tsx";
import { Menu } from "./Menu.tsx";
import { Popover } from "./Popover.tsx";

type MenuItems = ReactNode | ((close: () => void) => ReactNode);

export interface DropdownMenuProps {
  /** The items, or a function that makes them and is given what closes the menu. */
  readonly menuItems: MenuItems;
  readonly visible?: boolean;
  readonly onVisibleChange?: (isVisible: boolean) => void;
  readonly placement?: Placement;
  /** The pixels between the button and the menu. */
  readonly middleware?: { readonly offset?: number };
  /** `false` leaves the menu open when something was chosen. */
  readonly closeOnItemClick?: boolean;
  readonly "aria-label"?: string;
  readonly className?: string;
  readonly style?: React.CSSProperties;
  /** The button that opens the menu. */
  readonly children: ReactNode;
}

/** A menu below a button. */
export function DropdownMenu({
  menuItems,
  visible,
  onVisibleChange,
  closeOnItemClick = true,
  "aria-label": label,
  ...popover
}: DropdownMenuProps) {
  const [isVisible, setVisible] = useControlledState(false, visible, onVisibleChange);
  const close = useMemo(() => () => setVisible(false), [setVisible]);
  return (
    <Popover
      {...popover}
      visible={isVisible}
      onVisibleChange={setVisible}
      role="menu"
      content={
        <Menu aria-label={label} selectedIndex={0} onChosen={closeOnItemClick ? close : undefined}>
          {typeof menuItems === "function" ? menuItems(close) : menuItems}
        </Menu>
      }
    />
  );
}

export interface DropdownButtonProps extends ButtonProps {
  readonly menuItems: MenuItems;
  readonly dropdownMenuProps?: Omit<DropdownMenuProps, "menuItems" | "children">;
}

/** A button with a text and a menu, which is at least as wide as the button. */
export function DropdownButton({ menuItems, dropdownMenuProps, children, ...button }: DropdownButtonProps) {
  const element = useRef<HTMLButtonElement>(null);
  const minWidth = element.current?.offsetWidth;
  return (
    <DropdownMenu {...dropdownMenuProps} menuItems={menuItems} style={{ minWidth, ...dropdownMenuProps?.style }}>
      <Button ref={element} endIcon={<SvgCaretDownSmall />} {...button}>
        {children}
      </Button>
    </DropdownMenu>
  );
}
