/*
 * Draws the way to a place as an ordered list inside a `nav`, with a separator before each item
 * but the first. `Breadcrumbs` flattens its children, sends each one through `convertPlainItem`
 * and then `markCurrent`, and wraps the result in a list item. `HeaderBreadcrumbs` takes an array
 * of elements and does neither step, so its caller has to mark the current place.
 * `HeaderDropdownButton` stands apart from both lists: it ties a button to a menu and keeps the
 * open state between them.
 */
import {
  Children,
  type ComponentPropsWithRef,
  cloneElement,
  type ElementType,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { warnOnce } from "#ui/kit/foundation/warnOnce.ts";
import { SvgCaretDownSmall, SvgCaretUpSmall, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { Button, type ButtonProps } from "#ui/kit/input/Button.tsx";
import { DropdownMenu, type DropdownMenuProps } from "#ui/kit/overlay/DropdownMenu.tsx";
import "./Breadcrumbs.css";

export interface BreadcrumbsItemProps extends ComponentPropsWithRef<"a"> {
  /** A link with an address, a button with a handler and a plain text otherwise, when absent. */
  readonly as?: ElementType;
}

/** One place on the way. */
export function BreadcrumbsItem({ as, className, ...attributes }: BreadcrumbsItemProps) {
  // An address wins over a handler: with both `href` and `onClick` this is still an `a`, and the
  // handler goes along with the other attributes. An empty `href` counts as absent.
  const Item = as ?? (attributes.href ? "a" : attributes.onClick ? "button" : "span");
  // Without a type, a button inside a form would submit it. The default stands before the
  // attributes, so a caller's own `type` replaces it.
  return (
    <Item
      {...(Item === "button" && { type: "button" })}
      {...attributes}
      className={joinClasses("dxu-breadcrumbs-content", className)}
    />
  );
}

export interface BreadcrumbsProps extends ComponentPropsWithRef<"nav"> {
  /** The last one when absent. */
  readonly currentIndex?: number;
  readonly separator?: ReactNode;
}

/** The way to the place that is shown. */
export function Breadcrumbs({ currentIndex, separator, className, children, ...attributes }: BreadcrumbsProps) {
  const { translate } = useTranslation();
  // `toArray` drops null, undefined and booleans and gives the elements keys. Indexes therefore
  // count what is left: of `[a, false, b]`, `b` has index 1.
  const items = Children.toArray(children);
  // Without children this is -1, which matches no item.
  const current = currentIndex ?? items.length - 1;
  return (
    <nav
      aria-label={translate("general.breadcrumbs")}
      {...attributes}
      className={joinClasses("dxu-breadcrumbs", className)}
    >
      <ol className="dxu-breadcrumbs-list">
        {items.flatMap((item, index) => {
          // Texts have no key of their own, so their index stands in.
          const key = isValidElement(item) ? item.key : index;
          const listItem = (
            <li key={key} className="dxu-breadcrumbs-item">
              {markCurrent(convertPlainItem(item), index === current)}
            </li>
          );
          // The separator is a list item beside its place, not inside it. The prefix keeps its key
          // apart from that of the place it precedes.
          return index === 0 ? listItem : [<Separator key={`before-${key}`}>{separator}</Separator>, listItem];
        })}
      </ol>
    </nav>
  );
}

Breadcrumbs.Item = BreadcrumbsItem;

/** Draws an element of the older form as an item. */
function convertPlainItem(item: ReactNode): ReactNode {
  // Texts pass through as they are, and so do elements of other types, `BreadcrumbsItem` among
  // them.
  if (!isValidElement<Record<string, unknown>>(item)) return item;
  if (item.type !== "span" && item.type !== "a" && item.type !== Button) return item;
  warnOnce(
    "Directly using Button/a/span as Breadcrumbs children is deprecated, please use `Breadcrumbs.Item` instead.",
  );
  // `as` comes after the copied props, so the element keeps its kind even where `href` or
  // `onClick` would choose another. The key isn't among the props, but the list item around it
  // carries that.
  return <BreadcrumbsItem {...item.props} as={item.type === Button ? "button" : item.type} />;
}

/**
 * A plain text can't carry an attribute, so it stays unmarked even when it is the current item. A
 * value of `aria-current` that the caller has set is kept.
 */
function markCurrent(item: ReactNode, isCurrent: boolean): ReactNode {
  if (!isCurrent || !isValidElement(item)) return item;
  const element = item as ReactElement<{ "aria-current"?: string }>;
  return cloneElement(element, { "aria-current": element.props["aria-current"] ?? "location" });
}

function Separator({ children }: { readonly children?: ReactNode }) {
  return (
    <li className="dxu-breadcrumbs-separator" aria-hidden>
      {children ?? <SvgChevronRight className="dxu-chevron" />}
    </li>
  );
}

export interface HeaderBreadcrumbsProps extends ComponentPropsWithRef<"nav"> {
  readonly items: readonly ReactElement[];
}

/** The way to the place that is shown, in the header of the page. */
export function HeaderBreadcrumbs({ items, className, ...attributes }: HeaderBreadcrumbsProps) {
  const { translate } = useTranslation();
  return (
    <nav
      aria-label={translate("general.breadcrumbs")}
      {...attributes}
      className={joinClasses("dxu-breadcrumbs dxu-header-breadcrumbs", className)}
    >
      <ol className="dxu-breadcrumbs-list dxu-header-breadcrumbs-list">
        {items.flatMap((item, index) => {
          const key = item.key ?? index;
          const listItem = (
            <li key={key} className="dxu-breadcrumbs-item">
              {item}
            </li>
          );
          return index === 0 ? listItem : [<Separator key={`before-${key}`} />, listItem];
        })}
      </ol>
    </nav>
  );
}

export interface HeaderDropdownButtonProps extends ButtonProps {
  readonly menuItems: DropdownMenuProps["menuItems"];
}

/** Opens a menu of the places beside this one. */
export function HeaderDropdownButton({ menuItems, children, ...button }: HeaderDropdownButtonProps) {
  const [isOpen, setOpen] = useControlledState(false, undefined);
  const { translate } = useTranslation();
  const Caret = isOpen ? SvgCaretUpSmall : SvgCaretDownSmall;
  const element = useRef<HTMLButtonElement>(null);
  // Keeps the menu at least as wide as the button. It is measured in a layout effect, after the
  // button is in the document and before the browser paints.
  const [minInlineSize, setMinSize] = useState<number>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text makes another width
  useLayoutEffect(() => setMinSize(element.current?.offsetWidth), [children]);
  // `ref` and `endIcon` follow the spread props: the caller's ref is joined with the one used for
  // measuring, and the caret replaces any `endIcon` passed in.
  return (
    <DropdownMenu
      menuItems={menuItems}
      visible={isOpen}
      onVisibleChange={setOpen}
      aria-label={translate("general.more")}
      style={{ minInlineSize }}
    >
      <Button
        styleType="borderless"
        aria-label={children ? undefined : translate("general.more")}
        {...button}
        ref={useRefs(element, button.ref)}
        endIcon={<Caret className="dxu-header-breadcrumb-button-dropdown-icon" />}
      >
        {children}
      </Button>
    </DropdownMenu>
  );
}
