/*
 * Loads the sheet views of a connection and finds the one that the selected viewport shows among
 * them. The menu, the counter and the two step buttons all derive from that index, and all of them
 * change the sheet through showView. Nothing is marked as shown on a click: the new id comes back
 * through onViewIdChangedEvent, which moves the index.
 */
import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ViewSpec } from "#frontend/connection/ConnectionViews.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { SvgChevronLeft, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";
import "./SheetNavigationAid.css";

export interface SheetNavigationAidProps {
  readonly varnixConnection: VarnixConnection;
}

/** Says which sheet the selected view shows, and leads to the others of the model. */
export function SheetNavigationAid({ varnixConnection }: SheetNavigationAidProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const sheets = useSheets(varnixConnection);
  const shownId = useShownViewId(varnixConnection);
  // It is -1 while the list is loading or when the view is not a sheet. The name and the counter
  // are then empty and both step buttons are disabled.
  const index = sheets.findIndex(({ id }) => id === shownId);
  const show = (sheet: ViewSpec | undefined) => {
    if (sheet) showView(varnixConnection, sheet.id).catch(UnexpectedErrors.handle);
  };
  // Without the maximum, index 0 would ask for at(-1), which is the last sheet.
  const previous = sheets.at(Math.max(index - 1, 0));
  // Undefined after the last sheet, which disables the button: with three sheets, index 2 asks for
  // at(3). At index -1 this is the first sheet, so the button checks the index too.
  const next = sheets.at(index + 1);
  return (
    <div className="components-sheet-navigation-aid">
      <span className="title">{translate("sheetNavigation.label")}</span>
      <DropdownMenu
        placement="bottom-end"
        aria-label={translate("sheetNavigation.label")}
        menuItems={sheets.map((sheet) => (
          <MenuItem key={sheet.id} isSelected={sheet.id === shownId} onClick={() => show(sheet)}>
            {sheet.name}
          </MenuItem>
        ))}
      >
        <button type="button" className="name" title={sheets[index]?.name}>
          {sheets[index]?.name}
        </button>
      </DropdownMenu>
      <div className="steps">
        <IconButton
          size="small"
          styleType="borderless"
          label={translate("sheetNavigation.previous")}
          disabled={index <= 0}
          onClick={() => show(previous)}
        >
          <SvgChevronLeft />
        </IconButton>
        {index >= 0 && `${index + 1} / ${sheets.length}`}
        <IconButton
          size="small"
          styleType="borderless"
          label={translate("sheetNavigation.next")}
          disabled={index < 0 || !next}
          onClick={() => show(next)}
        >
          <SvgChevronRight />
        </IconButton>
      </div>
    </div>
  );
}

function useSheets(varnix: VarnixConnection): readonly ViewSpec[] {
  const [sheets, setSheets] = useState<readonly ViewSpec[]>([]);
  useEffect(() => {
    // A list that arrives after the connection has changed, or after unmounting, is dropped and
    // cannot replace the newer one.
    let isWanted = true;
    varnix.views
      .getViewList()
      .then(
        (views) => isWanted && setSheets(views.filter(({ className }) => className.endsWith("SheetViewDefinition"))),
        UnexpectedErrors.handle,
      );
    return () => {
      isWanted = false;
    };
  }, [varnix]);
  return sheets;
}

/** Returns the view that the selected viewport shows, if that is one of the model. */
function useShownViewId(varnix: VarnixConnection): Id64String | undefined {
  const [shownId, setShownId] = useState(() => getViewport(varnix)?.view.id);
  // The state's initial value is computed only once, so the id is read again for each connection.
  // The event tells of other viewports too, and only the selected one counts.
  useEffect(() => {
    setShownId(getViewport(varnix)?.view.id);
    return ViewportComponentEvents.onViewIdChangedEvent.addListener(({ viewport, newId }) => {
      if (viewport === getViewport(varnix)) setShownId(newId);
    });
  }, [varnix]);
  return shownId;
}

/**
 * The viewport is chosen before loading, so the sheet goes to the one that was selected at the
 * click, even if the selection moves meanwhile. It may be disposed by the time the view is there,
 * hence the check after the wait.
 */
async function showView(varnix: VarnixConnection, viewId: Id64String): Promise<void> {
  const viewport = getViewport(varnix);
  const view = await varnix.views.load(viewId);
  if (viewport && !viewport.isDisposed) viewport.changeView(view);
}

/**
 * A selected viewport of another connection counts as none, so that its view is neither reported
 * nor replaced.
 */
function getViewport(varnix: VarnixConnection) {
  const viewport = VarnixApp.viewManager.selectedView;
  return viewport?.varnix === varnix ? viewport : undefined;
}
