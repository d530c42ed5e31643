/*
 * Draws the button that docks the floating widget around it. While the pointer is on the button,
 * the widget's id is in a shared store, from which useSendBackHome works out where it would land.
 */
import { useLayout, useLayoutDispatch, useWidgetId, useWidgetRecord } from "#ui/layout/LayoutContext.ts";
import { focusTab } from "#ui/layout/widgets/focusTab.ts";
import { WidgetAction } from "#ui/layout/widgets/WidgetAction.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { useActiveSendBackWidgetIdStore } from "./activeSendBackWidgetId.ts";
import { getDockIcon } from "./getDockIcon.tsx";

/** Sends a floating widget back to its panel. */
export function SendBack() {
  const dispatch = useLayoutDispatch();
  const { translate } = useTranslation();
  const id = useWidgetId();
  const tabId = useWidgetRecord()?.activeTabId;
  const side = useLayout(({ floatingWidgets }) => floatingWidgets.byId[id]?.home.side ?? "bottom");
  const setActiveId = useActiveSendBackWidgetIdStore((state) => state.setId);
  return (
    <WidgetAction
      label={translate("widget.tooltips.sendHome")}
      icon={getDockIcon(side)}
      onPointed={(isPointed) => setActiveId(isPointed ? id : undefined)}
      onClick={() => {
        // Cleared before the widget moves, without waiting for onPointed(false), which may not
        // come once the button is gone.
        setActiveId(undefined);
        dispatch({ type: "FLOATING_WIDGET_SEND_BACK", id });
        if (tabId) focusTab(tabId);
      }}
    />
  );
}
