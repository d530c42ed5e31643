/*
 * Puts a toolbar, or a card with a title, content and perhaps a toolbar, into a `PlacedPopup`.
 * Both components take out what they draw themselves and spread the rest on the popup, while
 * `onItemExecuted` goes to the toolbar alone.
 */
import type { ReactNode } from "react";
import { Toolbar } from "#ui/bars/toolbar/Toolbar.tsx";
import type { ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { PlacedPopup, type PlacedPopupProps } from "./PlacedPopup.tsx";

export interface ToolbarPopupProps extends Omit<PlacedPopupProps, "children"> {
  readonly items: readonly ToolbarItem[];
  readonly onItemExecuted?: (item: ToolbarItem) => void;
}

/** A toolbar at a place of the page. */
export function ToolbarPopup({ items, onItemExecuted, ...popup }: ToolbarPopupProps) {
  return (
    <PlacedPopup {...popup} moveFocus>
      <Toolbar items={items} onItemExecuted={onItemExecuted} />
    </PlacedPopup>
  );
}

/**
 * The inherited `title` is dropped because a card's title is a node, drawn as its heading.
 */
export interface CardPopupProps extends Omit<PlacedPopupProps, "children" | "title"> {
  readonly title: ReactNode;
  readonly content: ReactNode;
  readonly items?: readonly ToolbarItem[];
  readonly onItemExecuted?: (item: ToolbarItem) => void;
}

/** What is known of something in the view, with what can be done with it. */
export function CardPopup({ title, content, items, onItemExecuted, ...popup }: CardPopupProps) {
  // Unlike `ToolbarPopup`, a card doesn't ask for `moveFocus`. An empty list of items still draws
  // a toolbar; only a missing one leaves it out.
  return (
    <PlacedPopup {...popup} layer="content-card-popup" className="uifw-popup-box">
      <div className="uifw-card">
        {title && <h2>{title}</h2>}
        <div>{content}</div>
        {items && <Toolbar items={items} onItemExecuted={onItemExecuted} />}
      </div>
    </PlacedPopup>
  );
}
