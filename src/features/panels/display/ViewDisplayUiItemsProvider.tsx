/*
 * Contributes one custom item to the right section of the status bar, with the view display widget
 * as its content. The props given to the constructor are kept and spread into a new widget element
 * whenever the items are requested.
 */
import { type StatusBarItem, StatusBarItemUtilities, StatusBarSection } from "#ui/stage/items/StatusBarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { ViewDisplayWidget, type ViewDisplayWidgetProps } from "./ViewDisplayWidget.tsx";

/** Adds the looks of views to the status bar. */
export class ViewDisplayUiItemsProvider implements UiItemsProvider {
  static readonly providerId = "ViewDisplayUiItemsProvider";
  readonly id = ViewDisplayUiItemsProvider.providerId;
  readonly props: ViewDisplayWidgetProps;

  constructor(props: ViewDisplayWidgetProps = {}) {
    this.props = props;
  }

  getStatusBarItems(): readonly StatusBarItem[] {
    const content = <ViewDisplayWidget {...this.props} />;
    return [StatusBarItemUtilities.createCustomItem("ViewDisplay", StatusBarSection.Right, 40, content)];
  }
}
