/*
 * Shows settings pages behind vertical tabs that are gathered by group, and lets a page with
 * unsaved changes hold up a switch. Presses on a tab and activation events from the manager both
 * end in `request`. It either shows the tab at once or, when the current page handles such
 * requests itself, emits an event that carries `show` for the page to call later. Closing the
 * container follows the same rule. Groups appear in the order of their first entry, so entries of
 * A, B and A give A with two tabs, then B.
 */
import { Fragment, useEffect } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import type { SettingsManager, SettingsTabEntry } from "#ui/kit/foundation/SettingsManager.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { Tooltip } from "#ui/kit/overlay/Tooltip.tsx";
import { Tab, TabDescription, TabIcon, TabLabel, TabList, TabsPanel, TabsWrapper } from "./Tabs.tsx";
import "./SettingsContainer.css";

export interface SettingsContainerProps {
  /** As `settingsManager` lists them for a screen. */
  readonly tabs: readonly SettingsTabEntry[];
  readonly settingsManager: SettingsManager;
  /** The first one that isn't disabled when absent. */
  readonly currentSettingsTab?: SettingsTabEntry;
  readonly onSettingsTabSelected?: (tab: SettingsTabEntry) => void;
  readonly className?: string;
}

/** The settings page: a tab for each entry, and the page of the one that is shown. */
export function SettingsContainer({
  tabs,
  settingsManager,
  currentSettingsTab,
  onSettingsTabSelected,
  className,
}: SettingsContainerProps) {
  // With "a" disabled and "b" enabled this is "b". If all are disabled the very first is taken,
  // and only an empty list gives `undefined`.
  const first = tabs.find(({ isDisabled }) => isDisabled !== true) ?? tabs[0];
  const [activeId, setActiveId] = useControlledState(first?.tabId, currentSettingsTab?.tabId);
  // The chosen tab may have left the list since; the page then falls back to the first one rather
  // than showing nothing.
  const active = tabs.find(({ tabId }) => tabId === activeId) ?? first;

  const show = useUnreactiveCallback((tabId: string) => {
    // Looked up at the time of the call, as a page may call this long after the request. An
    // unknown or disabled id changes nothing.
    const tab = tabs.find((entry) => entry.tabId === tabId && entry.isDisabled !== true);
    if (!tab) return;
    setActiveId(tabId);
    onSettingsTabSelected?.(tab);
  });
  // A page with changes saves them first, and then has the tab shown.
  const request = useUnreactiveCallback((requestedSettingsTabId: string) => {
    // Without this, choosing the open tab again would make its page handle a request to leave.
    if (requestedSettingsTabId === active?.tabId) return;
    if (active?.pageWillHandleCloseRequest)
      settingsManager.onProcessSettingsTabActivation.emit({ requestedSettingsTabId, tabSelectionFunc: show });
    else show(requestedSettingsTabId);
  });
  const close = useUnreactiveCallback((closeFunc: (args?: unknown) => void, args: unknown) => {
    // A page that handles the request itself has to see to the closing; nothing is closed from
    // here then.
    if (!active?.pageWillHandleCloseRequest) closeFunc(args);
  });
  // What `addListener` returns is handed to React as the cleanup of the effect; the next effect
  // does the same.
  useEffect(
    () => settingsManager.onActivateSettingsTab.addListener(({ settingsTabId }) => request(settingsTabId)),
    [settingsManager, request],
  );
  useEffect(
    () =>
      settingsManager.onProcessSettingsContainerClose.addListener(({ closeFunc, closeFuncArgs }) =>
        close(closeFunc, closeFuncArgs),
      ),
    [settingsManager, close],
  );
  // Stands behind all hooks, because an early return before them would change their number between
  // renders.
  if (!active) return null;
  return (
    <TabsWrapper
      orientation="vertical"
      // What a page asks its user must not come at each arrow key.
      focusActivationMode="manual"
      value={active.tabId}
      onValueChange={request}
      className={joinClasses("core-settings-container", className)}
    >
      <TabList>
        {Array.from(
          Map.groupBy(tabs, ({ group }) => group),
          ([group, entries]) => (
            <Fragment key={group ?? ""}>
              {group && (
                <span className="core-settings-group" aria-hidden>
                  {group}
                </span>
              )}
              {entries.map((entry) => (
                <SettingsTab key={entry.tabId} {...entry} />
              ))}
            </Fragment>
          ),
        )}
      </TabList>
      <TabsPanel value={active.tabId}>
        <h2>{active.label}</h2>
        {active.page}
      </TabsPanel>
    </TabsWrapper>
  );
}

/**
 * The heading of a group is hidden from assistive technology, so each tab carries the group as its
 * description instead.
 */
function SettingsTab({ tabId, label, subLabel, group, icon, tooltip, isDisabled }: SettingsTabEntry) {
  const tab = (
    <Tab value={tabId} disabled={isDisabled === true} aria-description={group}>
      {icon && (
        <TabIcon>
          <SpecIcon iconSpec={icon} />
        </TabIcon>
      )}
      <TabLabel>{label}</TabLabel>
      {subLabel && <TabDescription>{subLabel}</TabDescription>}
    </Tab>
  );
  // Only a tab with a tooltip is wrapped.
  if (!tooltip) return tab;
  return (
    <Tooltip content={tooltip} placement="right">
      {tab}
    </Tooltip>
  );
}
