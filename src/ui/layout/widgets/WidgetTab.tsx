/*
 * Draws one tab with its button, an optional close button and a drop target. The tab's id and the
 * widget come from contexts, and changes go out as dispatched actions. A click and keyboard focus
 * share one `open` function, which stays quiet when there is nothing to do.
 */
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgCloseSmall } from "#ui/kit/icons/icons.tsx";
import { TabTarget } from "#ui/layout/drag/targets.tsx";
import { useDragHandle } from "#ui/layout/drag/useDrag.ts";
import {
  useLayout,
  useLayoutContext,
  useLayoutDispatch,
  useTabId,
  useTabRecord,
  useWidgetRecord,
} from "#ui/layout/LayoutContext.ts";
import { usePreviewFeatures } from "#ui/layout/previewFeatures.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { getTabElementId, getTabPanelId } from "./tabIds.ts";

/** A tab in the row of its widget. It opens by a click, and moves by dragging. */
export function WidgetTab() {
  const { tabBadge } = useLayoutContext();
  const dispatch = useLayoutDispatch();
  const { widgetTabActions } = usePreviewFeatures();
  const id = useTabId();
  const tab = useTabRecord();
  const widget = useWidgetRecord();
  const isDragged = useLayout(({ draggedTab }) => draggedTab?.tabId === id);
  const startDragging = useDragHandle({ type: "tab", id });
  // The tab or the widget may have no record in the state; nothing is drawn then.
  if (!tab || !widget) return null;
  const isActive = widget.activeTabId === id;
  const open = () => {
    // The active tab still needs opening when its widget is minimized or its content unloaded.
    // Otherwise a second call changes nothing, such as a click on a tab that focus has already
    // opened. Focus counts only with `:focus-visible`, so a press that starts a drag needn't open
    // the tab.
    if (!isActive || widget.minimized || tab.unloaded) dispatch({ type: "WIDGET_TAB_OPEN", id });
  };
  return (
    <span className={joinClasses("nz-tab-slot", isDragged && "nz-dragged")}>
      <button
        type="button"
        role="tab"
        id={getTabElementId(id)}
        aria-selected={isActive}
        aria-controls={isActive && !widget.minimized ? getTabPanelId(id) : undefined}
        className="nz-tab"
        onClick={open}
        onFocus={({ currentTarget }) => currentTarget.matches(":focus-visible") && open()}
        onPointerDown={startDragging}
      >
        {tab.label}
        {tabBadge}
      </button>
      {widgetTabActions && <CloseTabDecoration label={tab.label} />}
      <TabTarget />
    </span>
  );
}

/** Closes a tab by the pointer. The actions of its widget do so by the keyboard. */
function CloseTabDecoration({ label }: { readonly label: string }) {
  // Stands beside the tab's button, since buttons can't be nested, and stays out of the tab order
  // and the accessibility tree.
  const dispatch = useLayoutDispatch();
  const id = useTabId();
  const { translate } = useTranslation();
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      title={`${translate("dialog.close")} ${label}`}
      className="nz-close-tab"
      onClick={() => dispatch({ type: "WIDGET_TAB_HIDE", id })}
    >
      <SvgCloseSmall />
    </button>
  );
}
