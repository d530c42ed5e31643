/*
 * Draws each open child window from within the page's own React tree, by a portal into the
 * document of that window. The window manager holds the list of windows, and a change of it draws
 * this component again. Because the tree is shared, layout, texts and state reach the windows as
 * they reach the page. Each window first draws a container for its popups, then its header and the
 * place for the panel's content. When a window closes, the content is taken out before the manager
 * forgets the window.
 */
import { useCallback, useLayoutEffect, useState, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { dropStrayClicks } from "#ui/kit/overlay/dropStrayClicks.ts";
import { keepFocus } from "#ui/kit/overlay/keepFocus.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { useTabContent } from "#ui/layout/content/useTabContent.ts";
import { getDockIcon } from "#ui/layout/floating/getDockIcon.tsx";
import { useLayout, useLayoutContext, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";
import { type ChildWindowInfo, type ChildWindowManager, childWindows } from "./ChildWindowManager.ts";
import { usePopoutsStore } from "./popouts.ts";
import "./ChildWindow.css";

export interface ChildWindowRendererProps {
  readonly windowManager?: ChildWindowManager;
}

/** Draws the windows of panels. */
export function ChildWindowRenderer({ windowManager = childWindows }: ChildWindowRendererProps) {
  // `useSyncExternalStore` subscribes anew whenever it gets another function, so this one stays
  // the same for as long as the manager does. What `addListener` returns ends the subscription.
  const subscribe = useCallback(
    (onChange: () => void) => windowManager.onChildWindowsChanged.addListener(onChange),
    [windowManager],
  );
  // The manager replaces its array at each change and leaves the old one as it was. React compares
  // the two by identity, so a window pushed into the same array would not be drawn.
  const windows = useSyncExternalStore(subscribe, () => windowManager.openChildWindows);
  return windows.map((info) => {
    // The page of the window may have an element with the id "root"; otherwise the body takes the
    // content.
    const root = info.window.document.getElementById("root") ?? info.window.document.body;
    return createPortal(<ChildWindow {...info} windowManager={windowManager} />, root, info.childWindowId);
  });
}

interface ChildWindowProps extends ChildWindowInfo {
  readonly windowManager: ChildWindowManager;
}

/** A window with one panel. The panel's content is that of the page, which moves here. */
function ChildWindow({ childWindowId, tabId, window: view, windowManager }: ChildWindowProps) {
  // A state, not a ref: setting it draws the window again, now with the theme and content that
  // need this container. The first pass draws the container alone.
  const [portals, setPortals] = useState<HTMLElement | null>(null);
  const setPopout = usePopoutsStore((state) => state.setPopout);
  const { tabIcon, contentManager } = useLayoutContext();
  const dispatch = useLayoutDispatch();
  const { translate } = useTranslation();
  const title = useLayout(({ tabs }) => tabs[tabId]?.label ?? "");
  const canDock = useLayout(({ tabs }) => tabs[tabId]?.allowedPanelTargets?.length !== 0);
  const content = useTabContent(tabId);
  useWindowFrame(view, title);
  useLayoutEffect(() => keepFocus(view.document), [view]);
  useLayoutEffect(() => dropStrayClicks(view.document), [view]);
  useLayoutEffect(() => {
    // The entry lasts as long as the container. The cleanup removes it, so that menus of this tab
    // no longer look for a window that has gone.
    if (!portals) return;
    setPopout(tabId, portals);
    return () => setPopout(tabId, undefined);
  }, [tabId, portals, setPopout]);
  useLayoutEffect(
    () =>
      windowManager.onClosePopoutWidget.addListener(({ windowId }) => {
        // The manager raises one event for all windows, so each has to pick out its own.
        if (windowId !== childWindowId) return;
        // This has to come first, while the document still has its listeners and can hear the
        // events.
        closePopovers(view);
        // Before the document goes, and what is in it.
        contentManager.setContainer(tabId, undefined);
      }),
    [windowManager, childWindowId, tabId, view, contentManager],
  );
  return (
    <>
      <div ref={setPortals} className="uifw-childwindow-internalChildWindowManager_portalContainer" />
      {portals && (
        <ThemeProvider
          includeCss
          portalContainer={portals}
          themeOptions={{ applyBackground: true, synchronizeThemeToRoot: true }}
          className="nz-child-window"
        >
          <header>
            <TabIdContext value={tabId}>{tabIcon}</TabIdContext>
            <h1>{title}</h1>
            {canDock && (
              <IconButton
                styleType="borderless"
                size="small"
                label={translate("widget.tooltips.sendHome")}
                onClick={() => dispatch({ type: "POPOUT_WIDGET_SEND_BACK", id: childWindowId })}
              >
                {getDockIcon("left")}
              </IconButton>
            )}
          </header>
          <main ref={content} aria-label={title} className="nz-widget-content" data-widget-id={childWindowId} />
        </ThemeProvider>
      )}
    </>
  );
}

/** Gives a window the title, icon and language of its panel, and its keys to the tools. */
function useWindowFrame(view: Window & typeof globalThis, title: string): void {
  // The title has an effect of its own because it can change while the window is open. Together
  // with the one below, each new title would append the icons once more.
  useLayoutEffect(() => {
    view.document.title = title;
  }, [view, title]);
  useLayoutEffect(() => {
    const { document: child } = view;
    child.documentElement.lang = document.documentElement.lang;
    child.body.lang = document.body.lang;
    // `importNode` makes a copy that belongs to the other document. Appending the icon itself
    // would take it out of the page.
    for (const icon of document.querySelectorAll("link[rel~=icon]")) child.head.append(child.importNode(icon));
    if (VarnixApp.initialized) return VarnixApp.toolAdmin.listenToWindow(view);
  }, [view]);
}

/** Closes what is open above a panel, as a press beside it does. */
function closePopovers(view: Window & typeof globalThis): void {
  // The events are made with the constructors of that window, so that they are instances of its
  // own classes. They bubble from the body, which lets listeners on the document hear them too.
  for (const event of [
    new view.MouseEvent("mousedown", { bubbles: true }),
    new view.PointerEvent("pointerdown", { bubbles: true }),
  ])
    view.document.body.dispatchEvent(event);
}
