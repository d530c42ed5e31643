import { type ReactNode, useCallback, useRef, useState, useSyncExternalStore } from "react";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { MarkupApp } from "#frontend/markup/MarkupApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { SvgDrawing, SvgItem, SvgModel, SvgSheet } from "#ui/kit/icons/icons.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { getActiveViewport, useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { type ListGroup, type ListItem, ListPicker, type ListPickerProps } from "./ListPicker.tsx";
import { useViewList } from "./useViewList.ts";

export interface ViewSelectorProps
  extends Omit<Partial<ListPickerProps>, "items" | "setEnabled" | "onSearchValueChange" | "isExpanded" | "onExpanded"> {
  /** The open model whose views are listed. */
  readonly varnix: VarnixConnection | undefined;
  readonly showSpatials?: boolean;
  readonly showDrawings?: boolean;
  readonly showSheets?: boolean;
  /** Views of other kinds. */
  readonly showUnknown?: boolean;
}

/** In the order of the list. */
const kinds = [
  { key: "spatial", className: /SpatialViewDefinition|OrthographicViewDefinition/, Icon: SvgItem },
  { key: "drawing", className: /DrawingViewDefinition/, Icon: SvgDrawing },
  { key: "sheet", className: /SheetViewDefinition/, Icon: SvgSheet },
  { key: "unknown", className: /./, Icon: SvgModel },
] as const;

/** Lists the saved views of a model, and shows the one that people choose in the viewport that they work in. */
export function ViewSelector({
  varnix,
  showSpatials = true,
  showDrawings = true,
  showSheets = true,
  showUnknown = true,
  searchBox = true,
  ...listPicker
}: ViewSelectorProps) {
  const { translate } = useTranslation();
  const [isExpanded, setExpanded] = useState(false);
  const [search, setSearch] = useState("");
  const views = useViewList(varnix);
  const shown = useShownView();
  const showView = useShowView(varnix);
  const isWanted = { spatial: showSpatials, drawing: showDrawings, sheet: showSheets, unknown: showUnknown };

  const groups = new Map<string, { readonly icon: ReactNode; readonly children: ListItem[] }>();
  for (const { key, Icon } of kinds) groups.set(key, { icon: <Icon />, children: [] });
  for (const { id, name, className } of views ?? []) {
    const kind = kinds.find((other) => other.className.test(className));
    const group = kind && isWanted[kind.key] && groups.get(kind.key);
    if (!group || !name.toLocaleLowerCase().includes(search.toLocaleLowerCase())) continue;
    group.children.push({ key: id, name, icon: group.icon, enabled: id === shown });
  }
  const items: ListGroup[] = kinds.map(({ key }) => ({
    key,
    name: translate(`viewTypes.${key}`),
    children: groups.get(key)?.children ?? [],
  }));
  return (
    <ListPicker
      title={translate("viewTypes.views")}
      iconSpec={<SvgModel />}
      // Nothing is said before the views are known.
      emptyText={views ? translate(search ? "listPicker.empty" : "viewTypes.none") : ""}
      {...listPicker}
      items={items}
      // People who have moved on from a view come back to it.
      setEnabled={({ key }) => showView(key)}
      searchBox={searchBox}
      onSearchValueChange={(text) => {
        setSearch(text);
        if (text !== "") setExpanded(true);
      }}
      isExpanded={isExpanded}
      onExpanded={(willExpand) => {
        setExpanded(willExpand);
        // Its field is empty when the list opens again.
        if (!willExpand) setSearch("");
      }}
    />
  );
}

/** Returns what shows a saved view in the viewport that people work in. Of several in a row the last one is shown. */
function useShowView(varnix: VarnixConnection | undefined): (viewId: Id64String) => void {
  const { translate } = useTranslation();
  const wanted = useRef<Id64String>(undefined);
  return (viewId) => {
    if (MarkupApp.markup) {
      const message = new NotifyMessageDetails(OutputMessagePriority.Info, translate("viewTypes.markup"));
      VarnixApp.notifications.outputMessage(message);
      return;
    }
    wanted.current = viewId;
    varnix?.views.load(viewId).then(
      (view) => {
        const viewport = getActiveViewport();
        if (wanted.current === viewId && viewport?.varnix === varnix) viewport.changeView(view);
      },
      (error: unknown) => {
        UnexpectedErrors.handle(error);
        const message = translate("viewTypes.failed", { reason: CorvaneError.getErrorMessage(error) });
        VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, message));
      },
    );
  };
}

/** Returns the saved view that people see; `undefined` once they have stepped back from it. */
function useShownView(): Id64String | undefined {
  const viewport = useActiveViewport();
  const subscribe = useCallback(
    (onChange: () => void) => viewport?.onRender.addListener(onChange) ?? (() => {}),
    [viewport],
  );
  return useSyncExternalStore(subscribe, () =>
    viewport?.isDisposed === false && !viewport.isAtEarlierView ? viewport.view.id : undefined,
  );
}
