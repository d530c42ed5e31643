/*
 * Draws the bar above a tree: a search box, buttons, a menu for further actions and, once a result
 * count is known, a stepper through the results. The bar keeps no state of its own: text, count
 * and selected index come in through the props, and changes go out through the callbacks. Typed
 * text leads to a start or a clear of the filter, and the owner answers with new props. Buttons
 * and menu items share one handler, which reports the use and then runs the action.
 */
import type { ReactNode } from "react";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { SvgChevronDown, SvgChevronUp, SvgMore } from "#ui/kit/icons/icons.tsx";
import { type ButtonSize, IconButton } from "#ui/kit/input/Button.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { formatNumber } from "./formatNumber.ts";
import { useTelemetryContext } from "./widget/TelemetryContext.tsx";
import type { TreeDensity } from "./widget/TreeDefinition.ts";
import "./TreeHeader.css";

/**
 * The same shape serves for buttons and menu items, so an action can move from one list to the
 * other unchanged.
 */
export interface TreeHeaderButton {
  /**
   * Used as the React key, so it must be unique within its list.
   */
  readonly id: string;
  readonly label: string;
  /**
   * Stands alone in a button, where the label is passed separately, but before the label in a menu
   * item.
   */
  readonly icon: ReactNode;
  readonly isDisabled?: boolean;
  /** Under which its use is reported. */
  readonly featureId?: string;
  /** For a switch, whether it is on. */
  readonly isPressed?: boolean;
  readonly onClick: () => void;
}

export interface HeaderFilteringProps {
  readonly label: string;
  /** What is looked for already. */
  readonly text?: string;
  /**
   * Gets the text as typed, with any spaces around it. Text that is empty or only spaces goes to
   * onFilterClear instead.
   */
  readonly onFilterStart: (text: string) => void;
  readonly onFilterClear: () => void;
  /**
   * Called by the search box and by the stepper. The stepper passes only numbers from 1 to
   * resultCount.
   */
  readonly onSelectedChanged?: (index: number) => void;
  /** Gives the keyboard to the result that people have reached. */
  readonly onGoToResult?: () => void;
  /** `undefined` while nobody searches. */
  readonly resultCount?: number;
  /** Counted from 1. */
  readonly selectedIndex?: number;
  /** Whether the results are still those of an earlier text. */
  readonly isSearching?: boolean;
  /**
   * Part of the key of the search box, so a change mounts a new box that starts from `text` again.
   * `undefined` and `false` make different keys too, so an owner should keep to one of them.
   */
  readonly isDisabled?: boolean;
}

export interface TreeHeaderProps {
  /**
   * Without it there is neither a search box nor a stepper.
   */
  readonly filteringProps?: HeaderFilteringProps;
  /** The actions that are shown as buttons. */
  readonly buttons?: readonly TreeHeaderButton[];
  /** The actions that are in a menu. */
  readonly menu?: readonly TreeHeaderButton[];
  readonly density?: TreeDensity;
}

/** What stands above a tree: a search, and buttons. */
export function TreeHeader({ filteringProps, buttons = [], menu = [], density }: TreeHeaderProps) {
  const { translate } = useTreeWidgetTranslation();
  const { onFeatureUsed } = useTelemetryContext();
  // Only "enlarged" sets a size. Otherwise it stays `undefined`, which lets the default of each
  // control apply, such as "small" in the stepper.
  const size = density === "enlarged" ? "large" : undefined;
  // The report comes first, so it is made even if the action throws or removes the header. It is
  // also made for an action without a featureId, which is then `undefined`.
  const press = ({ featureId, onClick }: TreeHeaderButton) => {
    onFeatureUsed({ featureId });
    onClick();
  };
  return (
    <div className="tw-header">
      <div className="tw-header-row">
        {filteringProps && (
          <DebouncedSearchBox
            // A search ends when others take its place.
            key={String(filteringProps.isDisabled)}
            label={filteringProps.label}
            initialText={filteringProps.text}
            size={size}
            delay={500}
            disabled={filteringProps.isDisabled}
            className="tw-search"
            resultCount={filteringProps.resultCount}
            resultIndex={filteringProps.selectedIndex}
            isSearching={filteringProps.isSearching}
            onResultIndexChange={filteringProps.onSelectedChanged}
            onGoToResult={filteringProps.onGoToResult}
            hidesResults
            onSearch={(text) => (text.trim() ? filteringProps.onFilterStart(text) : filteringProps.onFilterClear())}
          />
        )}
        {buttons.map((button) => (
          <IconButton
            key={button.id}
            styleType="borderless"
            size={size}
            label={button.label}
            disabled={button.isDisabled}
            aria-pressed={button.isPressed}
            onClick={() => press(button)}
          >
            {button.icon}
          </IconButton>
        ))}
        {menu.length > 0 && (
          <DropdownMenu
            placement="bottom-end"
            menuItems={menu.map((item) => (
              <MenuItem
                key={item.id}
                startIcon={item.icon}
                disabled={item.isDisabled}
                isSelected={item.isPressed}
                onClick={() => press(item)}
              >
                {item.label}
              </MenuItem>
            ))}
          >
            <IconButton styleType="borderless" size={size} label={translate("header.dropdownMore")}>
              <SvgMore />
            </IconButton>
          </DropdownMenu>
        )}
      </div>
      {filteringProps?.resultCount !== undefined && (
        <SearchResultStepper
          selectedIndex={filteringProps.selectedIndex}
          total={filteringProps.resultCount}
          onStep={filteringProps.onSelectedChanged}
          size={size}
        />
      )}
    </div>
  );
}

export interface SearchResultStepperProps {
  /** Counted from 1. */
  readonly selectedIndex?: number;
  /**
   * With 0 the stepper draws nothing, while the header leaves it out only for an `undefined`
   * count.
   */
  readonly total: number;
  readonly onStep?: (index: number) => void;
  readonly size?: ButtonSize;
}

/** Says how much was found, and leads from one result to the next. */
export function SearchResultStepper({ selectedIndex = 1, total, onStep, size = "small" }: SearchResultStepperProps) {
  const { translate } = useTreeWidgetTranslation();
  // Stands after the hook, since React needs the same hooks to run in each render, whatever the
  // total is.
  if (total === 0) return null;
  // The buttons at the ends are only marked with aria-disabled, which keeps them focusable but
  // doesn't itself stop clicks, so the range is checked here. With 5 results and the 5th selected,
  // "next" asks for 6 and nothing is called.
  const step = (index: number) => index >= 1 && index <= total && onStep?.(index);
  // The status role has screen readers announce the new position after a step, without moving the
  // focus.
  return (
    <div className="tw-stepper">
      <span role="status">
        {translate("header.searchBox.results", { index: formatNumber(selectedIndex), total: formatNumber(total) })}
      </span>
      <IconButton
        styleType="borderless"
        size={size}
        label={translate("header.searchBox.previous")}
        aria-disabled={selectedIndex <= 1 || undefined}
        onClick={() => step(selectedIndex - 1)}
      >
        <SvgChevronUp />
      </IconButton>
      <IconButton
        styleType="borderless"
        size={size}
        label={translate("header.searchBox.next")}
        aria-disabled={selectedIndex >= total || undefined}
        onClick={() => step(selectedIndex + 1)}
      >
        <SvgChevronDown />
      </IconButton>
    </div>
  );
}
