/*
 * Draws the bar above a list of properties, and separately a button that opens a menu of settings.
 * The header holds one piece of state, whether its search box is open, and passes the typed text
 * straight to the caller without keeping it. The back button and the search box depend on their
 * callbacks: without a handler, neither is rendered.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgBackCircular, SvgMore } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { DropdownMenu, type DropdownMenuProps } from "#ui/kit/overlay/DropdownMenu.tsx";
import { usePropertyGridTranslation } from "./propertyGridTexts.ts";
import "./PropertyGridHeader.css";

export interface HeaderProps {
  readonly title: ReactNode;
  readonly className?: string;
  /** Buttons behind the search. */
  readonly headerTools?: ReactNode;
  /** Leads back to what was shown before. */
  readonly onBackButtonClick?: () => void;
  /**
   * Comes from a debounced box, so it is called after a pause in typing rather than with every
   * key.
   */
  readonly onSearchStringChange?: (text: string) => void;
}

/** What stands above properties: whose they are, and a search that opens below that. */
export function Header({ title, className, headerTools, onBackButtonClick, onSearchStringChange }: HeaderProps) {
  const { translate } = usePropertyGridTranslation();
  // Drives both the search box and `data-expanded`. While closed, `false || undefined` gives
  // undefined, so React leaves the attribute out, and styles can test for its mere presence.
  const [isSearching, setSearching] = useState(false);
  // Stays null when there is no `onBackButtonClick`, hence the optional call in the effect, which
  // runs once after mounting.
  const backButton = useRef<HTMLButtonElement>(null);
  // The button that led here is gone, and the focus with it.
  useEffect(() => backButton.current?.focus(), []);
  return (
    <header className={joinClasses("pg-header", className)} data-expanded={isSearching || undefined}>
      <div className="pg-header-title">
        {onBackButtonClick && (
          <IconButton
            ref={backButton}
            styleType="borderless"
            label={translate("header.back")}
            onClick={onBackButtonClick}
          >
            <SvgBackCircular />
          </IconButton>
        )}
        {title}
      </div>
      <div className="pg-header-tools">
        {onSearchStringChange && (
          <DebouncedSearchBox
            label={translate("header.search")}
            isOpened={isSearching}
            onOpen={() => setSearching(true)}
            onClose={() => setSearching(false)}
            onSearch={onSearchStringChange}
          />
        )}
        {headerTools}
      </div>
    </header>
  );
}

export function SettingsDropdownMenu({ menuItems }: Pick<DropdownMenuProps, "menuItems">) {
  const { translate } = usePropertyGridTranslation();
  return (
    <DropdownMenu placement="bottom-end" menuItems={menuItems}>
      <IconButton styleType="borderless" label={translate("settings.label")}>
        <SvgMore />
      </IconButton>
    </DropdownMenu>
  );
}
