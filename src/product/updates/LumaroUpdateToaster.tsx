import { useSyncExternalStore } from "react";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { PlannedUpdatesStore } from "#product/state/createPlannedUpdatesStore.ts";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import type { PlannedUpdates } from "./plannedUpdates.ts";
import "./LumaroUpdateToaster.css";

const translate = (key: string, values?: object) =>
  DaxelLumaroLocalization.translate(`DaxelLumaro:${key}`, { ...values });

/** Follows the store while its toast is open. */
export function LiveLumaroUpdateToaster({
  store,
}: {
  readonly store: PlannedUpdatesStore<PlannedUpdates | undefined>;
}) {
  const updates = useSyncExternalStore(store.subscribe, store.getSnapshot);
  return updates && <LumaroUpdateToaster updates={updates} />;
}

/** Says what is being downloaded, and how much of it is there. */
export function LumaroUpdateToaster({ updates }: { readonly updates: PlannedUpdates }) {
  const { framework, marketplace, messageKey, messageParams, priorityContext } = updates;
  const { completedItems, totalItems } = marketplace;
  const isLumaro = priorityContext.displayMode === "lumaro";
  const percent = isLumaro ? (framework.percent ?? 0) : (100 * completedItems) / Math.max(totalItems, 1);
  const message = translate(messageKey, messageParams);
  return (
    <div className="update-progress">
      <strong>{message}</strong>
      <ProgressLinear value={percent} aria-label={message} />
      {isLumaro
        ? translate("lumaroUpdate.progress.percent", { percent })
        : translate("lumaroUpdate.progress.items", { completedItems, totalItems })}
    </div>
  );
}
