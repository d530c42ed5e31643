/*
 * Draws the active screen and connects its definition, which holds the layout, with the store that
 * components read and the storage that keeps layouts between visits. Actions go to the definition,
 * whose change event then updates the store. A screen without a layout gets the saved one, or a
 * first one when none fits; until then the default layout shows. When items providers come or go,
 * tabs are added and removed to match.
 */
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useSyncExternalStore } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { UiStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";
import { createLayoutStore, type LayoutDispatch, type LayoutStore } from "#ui/layout/LayoutContext.ts";
import { NineZone } from "#ui/layout/NineZone.tsx";
import { PreviewHorizontalPanelAlignFeatureProvider } from "#ui/layout/panels/horizontalAlignment.tsx";
import { usePreviewFeatures } from "#ui/layout/previewFeatures.ts";
import { StandardLayout, type StandardLayoutProps } from "#ui/layout/StandardLayout.tsx";
import { WidgetPanelsFrontstageContent } from "#ui/stage/content/ContentLayout.tsx";
import { frontstageEvents } from "#ui/stage/frontstage/activeFrontstage.ts";
import { useConfigurableUi } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";
import { readLayout } from "./savedLayout.ts";
import {
  addFrontstageWidgetDefs,
  defaultNineZone,
  hideWidgetDefs,
  initializeNineZoneState,
  type LayoutSetUpArgs,
  removeMissingWidgets,
  updateSize,
} from "./setUpLayout.ts";
import { useSaveFrontstageSettings } from "./useSaveFrontstageSettings.ts";
import { WidgetContent } from "./WidgetContent.tsx";
import { WidgetTabBadge, WidgetTabIcon } from "./WidgetTabIcon.tsx";

/** The same elements each time, so that no tab is drawn again with the screen. */
const widgetContent = <WidgetContent />;
const tabIcon = <WidgetTabIcon />;
const tabBadge = <WidgetTabBadge />;

export interface WidgetPanelsFrontstageProps extends Omit<StandardLayoutProps, "children" | "contentRef"> {
  /** Where layouts are kept. */
  readonly storage?: UiStateStorage;
  /** The settings of the active tool, while they are a tab in a panel. */
  readonly toolSettingsContent?: ReactNode;
  /**
   * Counts when a layout is built from the definition, at first or on a restore; a saved layout
   * ignores it. Pass the same object each time: a new one makes the effects run again and, while
   * there is no layout, read the storage again.
   */
  readonly setUp?: LayoutSetUpArgs;
}

/** Shows the active screen: its contents with its panels around. */
export function WidgetPanelsFrontstage(props: WidgetPanelsFrontstageProps) {
  const frontstageDef = useActiveFrontstageDef();
  useEffect(() => {
    const close = () => frontstageDef?.setIsApplicationClosing(true);
    addEventListener("pagehide", close);
    return () => removeEventListener("pagehide", close);
  }, [frontstageDef]);
  const { horizontalPanelAlignment } = usePreviewFeatures();
  // Nothing is drawn without an active screen. The key mounts ActiveFrontstage anew for another
  // id, so no component state passes from one screen to the next.
  return (
    frontstageDef && (
      <PreviewHorizontalPanelAlignFeatureProvider enabled={horizontalPanelAlignment}>
        <ActiveFrontstage key={frontstageDef.id} {...props} frontstageDef={frontstageDef} />
      </PreviewHorizontalPanelAlignFeatureProvider>
    )
  );
}

interface ActiveFrontstageProps extends WidgetPanelsFrontstageProps {
  readonly frontstageDef: FrontstageDef;
}

function ActiveFrontstage({
  frontstageDef,
  storage = getUiStateStorage(),
  toolSettingsContent,
  setUp,
  ...regions
}: ActiveFrontstageProps) {
  const { widgetActions, contentElementRef } = useConfigurableUi();
  const layout = useLayoutStore(frontstageDef);
  const dispatch = useNineZoneDispatch(frontstageDef);
  useLayoutOfFrontstage(frontstageDef, storage, setUp);
  useItemsManager(frontstageDef);
  useSaveFrontstageSettings(frontstageDef, layout, storage);
  return (
    <NineZone
      layout={layout}
      dispatch={dispatch}
      widgetContent={widgetContent}
      toolSettingsContent={toolSettingsContent}
      tabIcon={tabIcon}
      tabBadge={tabBadge}
      widgetActions={widgetActions}
    >
      <StandardLayout {...regions} contentRef={contentElementRef}>
        <WidgetPanelsFrontstageContent />
      </StandardLayout>
    </NineZone>
  );
}

/** Returns the layout of a screen as a store that follows it. */
export function useLayoutStore(frontstageDef: FrontstageDef): LayoutStore {
  const layout = useMemo(() => createLayoutStore(frontstageDef.nineZoneState ?? defaultNineZone), [frontstageDef]);
  useLayoutEffect(() => {
    // With true, setState replaces the state and doesn't merge it, so fields that the new layout
    // lacks don't linger.
    const update = () => layout.setState(frontstageDef.nineZoneState ?? defaultNineZone, true);
    // It may have changed since the store was made.
    update();
    // The event tells of all screens, so those of others are left out.
    return frontstageEvents.onFrontstageNineZoneStateChangedEvent.addListener((args) => {
      if (args.frontstageDef === frontstageDef) update();
    });
  }, [frontstageDef, layout]);
  return layout;
}

/** Returns what changes the layout of a screen. The size is remembered for others too. */
export function useNineZoneDispatch(frontstageDef: FrontstageDef): LayoutDispatch {
  return useCallback(
    (action) => {
      // Saved layouts come without a size. It is kept in the manager, so that updateSize can give
      // it to a layout that is read or built later.
      if (action.type === "RESIZE") {
        const { width, height } = action.size;
        InternalFrontstageManager.nineZoneSize = { width, height };
      }
      frontstageDef.dispatch(action);
    },
    [frontstageDef],
  );
}

/** Gives a screen that has no layout the one that people left it with, or else its first one. */
function useLayoutOfFrontstage(
  frontstageDef: FrontstageDef,
  storage: UiStateStorage,
  setUp: LayoutSetUpArgs | undefined,
): void {
  const subscribe = useCallback(
    (onChange: () => void) => frontstageEvents.onFrontstageNineZoneStateChangedEvent.addListener(onChange),
    [],
  );
  // The snapshot is a boolean, so this draws again only when a layout appears or goes, not at
  // every change of it.
  const hasLayout = useSyncExternalStore(subscribe, () => frontstageDef.nineZoneState !== undefined);
  useLayoutEffect(
    () =>
      frontstageEvents.onFrontstageRestoreLayoutEvent.addListener((args) => {
        // The saved layout may still be in the storage.
        if (args.frontstageDef === frontstageDef) initializeNineZoneState(frontstageDef, setUp);
      }),
    [frontstageDef, setUp],
  );
  // A layout in the page's own storage is there before the browser paints.
  useLayoutEffect(() => {
    // A layout that the definition already has only needs the present size. The effect also comes
    // by here after a layout was read or built below, as hasLayout then turns true.
    if (hasLayout) return updateSize(frontstageDef);
    let isWanted = true;
    readLayout(storage, frontstageDef)
      .then((saved) => {
        // The storage may answer late. By then the effect may have been cleaned up, or a restore
        // may have given the screen a layout, which must not be overwritten.
        if (!isWanted || frontstageDef.nineZoneState) return;
        if (saved)
          frontstageDef.batch(() => {
            // The state goes first, since the steps after it work on it. Hiding comes last, so
            // that it also covers the tabs just added; widgets with useSavedState keep the state
            // that people left.
            frontstageDef.nineZoneState = saved;
            updateSize(frontstageDef);
            refreshNineZoneState(frontstageDef);
            hideWidgetDefs(frontstageDef);
          });
        else initializeNineZoneState(frontstageDef, setUp);
      })
      .catch(UnexpectedErrors.handle);
    return () => {
      isWanted = false;
    };
  }, [frontstageDef, storage, setUp, hasLayout]);
}

/** Adds and removes widgets when items providers come and go. */
export function useItemsManager(frontstageDef: FrontstageDef): void {
  useEffect(() => {
    const refresh = () => frontstageDef.batch(() => refreshNineZoneState(frontstageDef));
    // Providers may have come before the listener was there. If there is no layout yet this does
    // nothing, and the widgets get in when one is read or built.
    refresh();
    return frontstageEvents.onFrontstageWidgetsChangedEvent.addListener((args) => {
      if (args.frontstageDef === frontstageDef) refresh();
    });
  }, [frontstageDef]);
}

function refreshNineZoneState(frontstageDef: FrontstageDef): void {
  // Without a state, every widget would count as new and be dispatched with no layout to hold it.
  if (!frontstageDef.nineZoneState) return;
  // If a provider brought "lamp" and that of "notes" has gone, this adds a tab for lamp, and the
  // next line removes the one of notes.
  addFrontstageWidgetDefs(frontstageDef);
  removeMissingWidgets(frontstageDef);
}
