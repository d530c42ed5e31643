/*
 * Merges the app's entries with those of providers, sorts them into groups and draws them in the
 * menu, whose open state the manager holds. An entry is either a launcher of a screen or an
 * action, and both draw through one shared component, which closes the menu before it runs
 * anything. Labels, icons and flags are resolved by hooks within each entry, not while the list is
 * combined.
 */
import { useMemo, useSyncExternalStore } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { Badge } from "#ui/kit/icons/Badge.tsx";
import { SvgCheckmark } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { PlainMenuItem } from "#ui/kit/overlay/Menu.tsx";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import {
  type BackstageActionItem,
  type BackstageItem,
  type BackstageStageLauncher,
  isBackstageStageLauncher,
} from "#ui/stage/items/BackstageItem.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { useProviderChanges } from "#ui/stage/items/useProvidedItems.ts";
import { useConditionalProp } from "#ui/stage/sync/useConditionalValue.ts";
import { Backstage, type BackstageProps } from "./Backstage.tsx";
import { BackstageManager } from "./BackstageManager.ts";
import { combineItems, groupItems } from "./backstageItems.ts";

export interface BackstageComposerProps extends Omit<BackstageProps, "isOpen" | "onClose" | "children"> {
  /** The app's own entries. Those of providers join them. */
  readonly items?: readonly BackstageItem[];
  /** Whether to leave out the entry of a screen when there is only one. */
  readonly hideSoloStageEntry?: boolean;
}

/**
 * One array for all renders: a new `[]` as the default would differ each time, and the entries
 * would be combined and grouped again at each render.
 */
const noItems: readonly BackstageItem[] = [];

/** The application's menu, while it is open: leads to screens, and runs what concerns no one screen. */
export function BackstageComposer({ items = noItems, hideSoloStageEntry, ...backstage }: BackstageComposerProps) {
  const isOpen = useSyncExternalStore(subscribe, () => BackstageManager.isOpen);
  const changes = useProviderChanges();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count tells that there are others
  const groups = useMemo(
    () => groupItems(combineItems(items, UiItemsManager.getBackstageItems(), hideSoloStageEntry)),
    [items, hideSoloStageEntry, changes],
  );
  // No group is empty and no two share a priority, so the priority of the first entry can be the
  // key. Each entry has a guard of its own with an empty fallback, so one that fails to render
  // needn't take the others with it.
  return (
    <Backstage {...backstage} isOpen={isOpen} onClose={BackstageManager.close}>
      {groups.map((group) => (
        // biome-ignore lint/a11y/useSemanticElements: a set of fields is something else
        <div key={group[0]?.groupPriority} role="group" className="uifw-backstage-group">
          {group.map((item) => (
            <FailureGuard key={item.id} fallback={null} resetKey={item}>
              {isBackstageStageLauncher(item) ? <StageLauncher item={item} /> : <ActionItem item={item} />}
            </FailureGuard>
          ))}
        </div>
      ))}
    </Backstage>
  );
}

const subscribe = (onChange: () => void) => BackstageManager.onToggled.addListener(onChange);

function ActionItem({ item }: { readonly item: BackstageActionItem }) {
  return <Entry item={item} onClick={item.execute} />;
}

/** Leads to a screen. The entry of the one that is shown is marked. */
function StageLauncher({ item }: { readonly item: BackstageStageLauncher }) {
  const activeId = useActiveFrontstageDef()?.id;
  // What the item says comes first, even `false`, which leaves the entry of the shown screen
  // unmarked. Only if it says nothing do the ids decide.
  const isActive = useConditionalProp(item.isActive) ?? item.stageId === activeId;
  return <Entry item={item} isActive={isActive} onClick={() => showStage(item.stageId)} />;
}

/**
 * An unknown id is logged and not thrown, so the click then only closes the menu. Nobody awaits
 * the change of screen, so its failure has to be caught here.
 */
function showStage(id: string): void {
  if (InternalFrontstageManager.hasFrontstage(id))
    InternalFrontstageManager.setActiveFrontstage(id).catch(UnexpectedErrors.handle);
  else Logger.logError(getLoggerCategory("BackstageStageLauncher"), `Frontstage with id '${id}' not found`);
}

interface EntryProps {
  readonly item: BackstageItem;
  readonly isActive?: boolean;
  /**
   * Runs after the menu has been closed.
   */
  readonly onClick: () => void;
}

function Entry({ item, isActive, onClick }: EntryProps) {
  const icon = useConditionalProp(item.icon);
  const label = useConditionalProp(item.label);
  const tooltip = useConditionalProp(item.tooltip);
  const isDisabled = useConditionalProp(item.isDisabled);
  // Returns only after all the hooks: React needs the same ones at each render, and an entry may
  // become hidden or visible while it is mounted.
  if (useConditionalProp(item.isHidden)) return null;
  // A ready `iconNode` wins over `icon`, and `badgeKind` over `badge`.
  return (
    <PlainMenuItem
      startIcon={item.iconNode ?? (icon && <SpecIcon iconSpec={icon} />)}
      badge={<Badge type={item.badgeKind ?? item.badge} />}
      endIcon={isActive && <SvgCheckmark />}
      title={tooltip}
      disabled={isDisabled}
      aria-current={isActive ? "page" : undefined}
      onClick={() => {
        // What it runs may open the menu again.
        BackstageManager.close();
        onClick();
      }}
    >
      {label}
    </PlainMenuItem>
  );
}
