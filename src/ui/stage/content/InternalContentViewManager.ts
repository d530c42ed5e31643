import { isValidElement, type ReactNode, useSyncExternalStore } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import type { ContentControl } from "./ContentControl.ts";
import type { ContentGroup } from "./ContentGroup.ts";
import { ContentLayoutDef } from "./ContentLayoutDef.ts";

const category = getLoggerCategory("InternalContentViewManager");
const layoutsOfGroups = new WeakMap<ContentGroup, ContentLayoutDef>();
let activeContent: ReactNode;

/** Knows which content people work in. Contents are told apart by their nodes. */
export const InternalContentViewManager = {
  onActiveContentChangedEvent: new QoUiEvent<{ readonly activeContent: ReactNode }>(),
  /** Floating contents of the active screen have come or gone. */
  onAvailableContentChangedEvent: new QoUiEvent<{ readonly contentId: string }>(),

  layouts: {
    /** Returns the layout that a group names, the same one at each call. */
    getForGroup(group: ContentGroup): ContentLayoutDef {
      const known = layoutsOfGroups.get(group);
      if (known) return known;
      const layout = new ContentLayoutDef(group.layout);
      layoutsOfGroups.set(group, layout);
      return layout;
    },
  },

  getActive(): ReactNode {
    return activeContent;
  },

  /** Makes a content the active one; none without a node. `isForced` tells of it even if it is already. */
  setActive(content?: ReactNode, isForced = false): void {
    if (content === activeContent && !isForced) return;
    activeContent = content;
    InternalContentViewManager.onActiveContentChangedEvent.emit({ activeContent });
    uiEventDispatcher.dispatch(SyncUiEventId.ActiveContentChanged);
  },

  getActiveContentControl(): ContentControl | undefined {
    const frontstage = getActiveFrontstageDef();
    if (!frontstage || !activeContent) return undefined;
    const { contentGroup, floatingContentControls } = frontstage;
    return InternalContentViewManager.getControlFromElement(activeContent, contentGroup, floatingContentControls);
  },

  /** Makes the content with this id the active one; none without an id. An unknown id changes nothing. */
  setActiveId(contentId?: string): void {
    if (!contentId) {
      InternalContentViewManager.setActive();
      return;
    }
    const group = getActiveFrontstageDef()?.contentGroup;
    const index = group?.contentPropsList.findIndex(({ id }) => id === contentId) ?? -1;
    if (!group || index < 0) return;
    const entry = group.contentPropsList[index];
    const node = entry.content ?? group.getContentControl(entry, index)?.reactNode;
    if (node) InternalContentViewManager.setActive(node);
  },

  getActiveId(): string | undefined {
    const control = InternalContentViewManager.getActiveContentControl();
    if (control) return control.controlId;
    if (!activeContent) return undefined;
    return getActiveFrontstageDef()?.contentGroup?.contentPropsList.find(({ content }) => content === activeContent)
      ?.id;
  },

  /** Finds the control that supplies a node: among the floating ones first, then in the group. */
  getControlFromElement(
    node: ReactNode,
    group?: ContentGroup,
    floatingContentControls: readonly ContentControl[] = [],
    logIfNotFound = false,
  ): ContentControl | undefined {
    const id = getIdOfKey(node);
    const control =
      floatingContentControls.find(({ reactNode }) => reactNode === node) ??
      (id === undefined
        ? undefined
        : floatingContentControls.findLast(({ reactNode }) => getIdOfKey(reactNode) === id)) ??
      group?.getControlFromElement(node);
    if (!control && logIfNotFound) Logger.logError(category, "getControlFromElement: no control found for element");
    return control;
  },
};

/** The keys of floating contents begin with an id and "::". */
function getIdOfKey(node: ReactNode): string | undefined {
  return isValidElement(node) ? node.key?.split("::", 1)[0] : undefined;
}

const subscribe = (onChange: () => void) =>
  InternalContentViewManager.onActiveContentChangedEvent.addListener(onChange);

/** Returns the node of the active content. */
export function useActiveContent(): ReactNode {
  return useSyncExternalStore(subscribe, InternalContentViewManager.getActive);
}
