/*
 * Draws the top line of a header: an optional title part, and an optional toolbar with a search
 * field and icon buttons. `Header` puts the title part together and hands the tools on to
 * `HeaderTopBar`, which also works alone with other content. Whether the search is open is state
 * of the top bar, which passes it to the search box and shows it in a data attribute.
 */
import { type ComponentPropsWithRef, type ReactNode, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { type ButtonSize, IconButton } from "#ui/kit/input/Button.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./Header.css";

/** A button of a header, or a line between groups of them. */
export type HeaderIcon =
  | {
      readonly type: "button";
      /**
       * Names the button and is its React key too, so the buttons of one header need different
       * labels.
       */
      readonly label: string;
      readonly icon: ReactNode;
      readonly onClick: () => void;
      /** Draws the button as a switch. */
      readonly isActive?: boolean;
      readonly isDisabled?: boolean;
    }
  | { readonly type: "divider" };

interface HeaderTools {
  readonly icons?: readonly HeaderIcon[];
  /** Called with what people look for. The header has a field for it only with this. */
  readonly onSearch?: (text: string) => void;
  /**
   * Matters only together with `onSearch`: the field is still drawn, but disabled.
   */
  readonly disableSearch?: boolean;
  /**
   * Applies to the search field and the icon buttons alike.
   */
  readonly iconSize?: ButtonSize;
}

/**
 * The `title` attribute of HTML takes only a string, so it is left out to let the title be any
 * node.
 */
export interface HeaderProps extends HeaderTools, Omit<ComponentPropsWithRef<"header">, "title"> {
  /** Stands before the title, such as what folds the content. */
  readonly toggle?: ReactNode;
  readonly title?: ReactNode;
  readonly buttons?: ReactNode;
  /** Stands at the end. */
  readonly menu?: ReactNode;
}

/** The head of a panel's content: what it is, and what can be done with it. */
export function Header({
  toggle,
  title,
  buttons,
  menu,
  icons,
  onSearch,
  disableSearch,
  iconSize,
  className,
  children,
  ...attributes
}: HeaderProps) {
  // Compares with `undefined`, so `null` counts as given. With only a `menu`, the title part is
  // drawn with an empty title before it; with none of the four, it is left out.
  const hasTitle = toggle !== undefined || title !== undefined || buttons !== undefined || menu !== undefined;
  return (
    <header {...attributes} className={joinClasses("uifw-widget-header", className)}>
      <HeaderTopBar
        primaryContent={
          hasTitle && (
            <>
              {toggle}
              <span className="uifw-title">{title}</span>
              {buttons}
              {menu}
            </>
          )
        }
        icons={icons}
        onSearch={onSearch}
        disableSearch={disableSearch}
        iconSize={iconSize}
      />
      {children}
    </header>
  );
}

export interface HeaderTopBarProps extends HeaderTools {
  readonly primaryContent: ReactNode;
}

/**
 * Without `icons` the empty list stands in, so that its length and entries can be read below.
 */
export function HeaderTopBar({ primaryContent, icons = [], onSearch, disableSearch, iconSize }: HeaderTopBarProps) {
  const [isSearchExpanded, setSearchExpanded] = useState(false);
  const { translate } = useTranslation();
  const toolbar = useRef<HTMLDivElement>(null);
  const moveFocus = useRovingFocus(toolbar);
  // Without search and icons there is no toolbar at all. A divider counts as an icon: a list with
  // just one draws a toolbar that holds only a line.
  const hasTools = onSearch !== undefined || icons.length > 0;
  return (
    <div className="uifw-header-top-bar" data-search-expanded={isSearchExpanded}>
      {primaryContent && <div className="uifw-primary-content">{primaryContent}</div>}
      {hasTools && (
        <div
          ref={toolbar}
          role="toolbar"
          aria-label={translate("widget.header.tools")}
          className="uifw-icons"
          onKeyDown={moveFocus}
        >
          {onSearch && (
            <DebouncedSearchBox
              label={translate("widget.header.search")}
              size={iconSize}
              disabled={disableSearch}
              isOpened={isSearchExpanded}
              onOpen={() => setSearchExpanded(true)}
              onClose={() => setSearchExpanded(false)}
              onSearch={onSearch}
            />
          )}
          {onSearch && icons.length > 0 && <hr />}
          {icons.map((item, index) =>
            item.type === "divider" ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines have nothing else to tell them apart
              <hr key={`divider-${index}`} />
            ) : (
              <IconButton
                key={item.label}
                styleType="borderless"
                size={iconSize}
                label={item.label}
                aria-pressed={item.isActive}
                disabled={item.isDisabled}
                onClick={item.onClick}
              >
                {item.icon}
              </IconButton>
            ),
          )}
        </div>
      )}
    </div>
  );
}
