/*
 * Builds the configuration of a side panel for properties and ties its visibility to the
 * selection. `createPropertyGrid` registers a listener first and then returns a widget that starts
 * hidden; with each change of the selection, the listener finds that widget by its id in the
 * active frontstage and opens or hides it. Listeners are kept by widget id for the whole module,
 * so two panels need different ids: with the same one, the later would end the listening of the
 * earlier.
 */
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { SvgInfo } from "#ui/kit/icons/icons.tsx";
import { getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { PropertyGridComponent, type PropertyGridComponentProps } from "./PropertyGridComponent.tsx";
import { PropertyGridManager } from "./propertyGridTexts.ts";

const propertyGridWidgetId = "property-grid-widget";

export interface CreatePropertyGridProps extends PropertyGridComponentProps {
  readonly widgetId?: string;
  readonly selectionStorage: SelectionStorage;
  /** Whether the panel is open for what is selected. It is for anything unless this says otherwise. */
  readonly shouldShow?: (selected: Selectables) => boolean;
}

/** Returns a panel with the properties of what is selected. It opens when people select something. */
export function createPropertyGrid({
  widgetId = propertyGridWidgetId,
  shouldShow = (selected) => !Selectables.isEmpty(selected),
  ...props
}: CreatePropertyGridProps): WidgetConfig {
  openWithSelection(widgetId, props.selectionStorage, shouldShow);
  return {
    id: widgetId,
    // A function, so the text is translated when the label is asked for, not when the
    // configuration is built.
    label: () => PropertyGridManager.translate("widget-label"),
    iconNode: <SvgInfo />,
    defaultState: WidgetState.Hidden,
    layouts: { standard: { location: StagePanelLocation.Right, section: StagePanelSection.End } },
    content: <PropertyGridComponent {...props} />,
  };
}

/** What ends the listening for each panel: screens ask for their panels again and again. */
const listeners = new Map<string, () => void>();

function openWithSelection(
  widgetId: string,
  selectionStorage: SelectionStorage,
  shouldShow: (selected: Selectables) => boolean,
): void {
  listeners.get(widgetId)?.();
  const removeListener = selectionStorage.selectionChangeEvent.addListener(({ varnixKey }) => {
    // Looked up with each event, because the active model and frontstage can change while the
    // listener lives on.
    const varnix = activeModel.getVarnixConnection();
    const widget = getActiveFrontstageDef()?.findWidgetDef(widgetId);
    if (!widget || !varnix || createVarnixKey(varnix) !== varnixKey) return;
    // Whatever isn't `Hidden` counts as open. Going from one wall to another changes nothing here,
    // and the panel keeps the state it has.
    const isOpen = widget.state !== WidgetState.Hidden;
    const isWanted = shouldShow(selectionStorage.getSelection({ varnixKey }));
    if (isOpen !== isWanted) widget.setWidgetState(isWanted ? WidgetState.Open : WidgetState.Hidden);
  });
  listeners.set(widgetId, removeListener);
}
