import { type KeyboardEvent, type ReactNode, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SvgLayers } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./ListPicker.css";

/** One entry of a list picker. */
export interface ListItem {
  readonly key: string;
  readonly name: string;
  readonly icon?: ReactNode;
  /** Whether it is the one in use. */
  readonly enabled: boolean;
}

/** Entries that belong together. */
export interface ListGroup {
  readonly key: string;
  readonly name: string;
  readonly children: readonly ListItem[];
}

export interface ListPickerProps {
  readonly title: string;
  readonly items: readonly ListGroup[];
  /** Called with an entry that people choose. */
  readonly setEnabled: (item: ListItem, enabled: boolean) => void;
  readonly iconSpec?: IconSpec;
  readonly searchBox?: boolean;
  readonly onSearchValueChange?: (text: string) => void;
  /** Shows the list itself, and not a button that opens it. */
  readonly panelOnly?: boolean;
  readonly isExpanded?: boolean;
  readonly onExpanded?: (isExpanded: boolean) => void;
  /** Stands in place of a list without entries. */
  readonly emptyText?: string;
  readonly className?: string;
}

/** A list of things of which one or some are in use. */
export function ListPicker({ searchBox = false, onSearchValueChange, ...props }: ListPickerProps) {
  const { translate } = useTranslation();
  const panel = (
    <div className={joinClasses("uifw-list-picker", props.className)}>
      {searchBox && (
        <DebouncedSearchBox
          label={translate("listPicker.search")}
          onSearch={(text) => onSearchValueChange?.(text)}
          className="uifw-list-picker-search"
        />
      )}
      <PickerList {...props} />
    </div>
  );
  return <ListPickerPopupItem {...props} panel={panel} />;
}

export interface ListPickerPopupItemProps
  extends Pick<ListPickerProps, "title" | "iconSpec" | "panelOnly" | "isExpanded" | "onExpanded"> {
  /** Wins over `iconSpec`. */
  readonly icon?: ReactNode;
  readonly panel: ReactNode;
}

/** A button that opens a list, or with `panelOnly` the list itself. */
export function ListPickerPopupItem({
  icon,
  iconSpec = <SvgLayers />,
  title,
  panelOnly = false,
  isExpanded,
  onExpanded,
  panel,
}: ListPickerPopupItemProps) {
  if (panelOnly) return panel;
  return (
    <Popover content={panel} applyBackground placement="bottom-start" visible={isExpanded} onVisibleChange={onExpanded}>
      <IconButton styleType="borderless" label={title}>
        {icon ?? <SpecIcon iconSpec={iconSpec} />}
      </IconButton>
    </Popover>
  );
}

/** The entries by their groups: for the keyboard they are one stop. */
function PickerList({
  title,
  items,
  setEnabled,
  emptyText,
}: Pick<ListPickerProps, "title" | "items" | "setEnabled" | "emptyText">) {
  const { translate } = useTranslation();
  const element = useRef<HTMLDivElement>(null);
  const moveFocus = useRovingFocus(element, { orientation: "vertical" });
  const groups = items.filter(({ children }) => children.length > 0);
  if (groups.length === 0)
    return <p className="uifw-list-picker-empty">{emptyText ?? translate("listPicker.empty")}</p>;
  return (
    // biome-ignore lint/a11y/useSemanticElements: fields of a form are grouped otherwise
    <div
      ref={element}
      role="group"
      aria-label={title}
      onKeyDown={(event: KeyboardEvent<HTMLElement>) => moveFocus(event)}
    >
      {groups.map(({ key, name, children }) => (
        <ul key={key} aria-label={name}>
          {children.map((item) => (
            <li key={item.key}>
              <ListPickerItem
                label={item.name}
                icon={item.icon}
                isActive={item.enabled}
                onClick={() => setEnabled(item, !item.enabled)}
              />
            </li>
          ))}
        </ul>
      ))}
    </div>
  );
}

export interface ListPickerItemProps {
  readonly label: string;
  readonly icon?: ReactNode;
  readonly isActive?: boolean;
  readonly isFocused?: boolean;
  readonly className?: string;
  readonly onClick: () => void;
}

/** Longer texts may be cut off: their tooltip has them whole. */
const maxLength = 25;

export function ListPickerItem({
  label,
  icon,
  isActive = false,
  isFocused = false,
  className,
  onClick,
}: ListPickerItemProps) {
  return (
    <button
      type="button"
      title={label.length > maxLength ? label : undefined}
      aria-current={isActive}
      className={joinClasses("uifw-list-picker-item", isFocused && "uifw-focused", className)}
      onClick={onClick}
    >
      {icon}
      <span>{label}</span>
    </button>
  );
}
