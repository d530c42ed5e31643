/*
 * Draws a list and its rows with their ARIA roles, and hands the states of a row to the stylesheet
 * as data attributes. The parts of a row hang on `ListItem` as properties and are put inside it by
 * the caller.
 */
import type { ComponentPropsWithRef, ElementType } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./List.css";

export interface ListProps extends ComponentPropsWithRef<"div"> {
  readonly as?: ElementType;
}

export function List({ as: Root = "div", className, ...attributes }: ListProps) {
  // The role stands before the spread, so a caller can replace it; the class stands behind it
  // because it already contains the caller's.
  return <Root role="list" {...attributes} className={joinClasses("dxu-list", className)} />;
}

export interface ListItemProps extends ComponentPropsWithRef<"div"> {
  /** Whether something happens when it is pressed. */
  readonly actionable?: boolean;
  readonly active?: boolean;
  readonly disabled?: boolean;
  readonly size?: "default" | "large";
  readonly as?: ElementType;
}

export function ListItem({
  actionable,
  active,
  disabled,
  size = "default",
  as: Root = "div",
  className,
  ...attributes
}: ListItemProps) {
  // `|| undefined` leaves an attribute out when its state is false. React would otherwise write
  // "false", which a selector for the mere presence of the attribute also matches.
  return (
    <Root
      role="listitem"
      aria-disabled={disabled || undefined}
      {...attributes}
      className={joinClasses("dxu-list-item", className)}
      data-dxu-active={active || undefined}
      data-dxu-actionable={actionable || undefined}
      data-dxu-size={size}
    />
  );
}

ListItem.Icon = function ListItemIcon({ className, ...attributes }: ComponentPropsWithRef<"span">) {
  return <span {...attributes} className={joinClasses("dxu-icon dxu-list-item-icon", className)} />;
};

ListItem.Content = function ListItemContent({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-list-item-content", className)} />;
};

ListItem.Description = function ListItemDescription({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-menu-description", className)} />;
};
