import { useSyncExternalStore } from "react";
import type { UpdateProgress } from "#common/host/AppUpdates.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { PlannedUpdatesStore } from "#product/state/createPlannedUpdatesStore.ts";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import "./LumaroUpdateToaster.css";

const translate = (key: string, values?: object) =>
  DaxelLumaroLocalization.translate(`DaxelLumaro:lumaroUpdate.progress.${key}`, { ...values });

/** Follows the store while its toast is open. */
export function LiveLumaroUpdateToaster({
  store,
}: {
  readonly store: PlannedUpdatesStore<UpdateProgress | undefined>;
}) {
  const progress = useSyncExternalStore(store.subscribe, store.getSnapshot);
  return progress && <LumaroUpdateToaster {...progress} />;
}

/** Says what is being downloaded, and how much of it is there: of the host itself first, then of its apps. */
function LumaroUpdateToaster({ framework, marketplace }: UpdateProgress) {
  const { completedItems, totalItems } = marketplace;
  const isLumaro = framework.status === "downloading";
  const percent = isLumaro ? (framework.percent ?? 0) : (100 * completedItems) / Math.max(totalItems, 1);
  const message = translate(isLumaro ? "downloadingLumaro" : "downloadingApps");
  return (
    <div className="update-progress">
      <strong>{message}</strong>
      <ProgressLinear value={percent} aria-label={message} />
      {isLumaro ? translate("percent", { percent }) : translate("items", { completedItems, totalItems })}
    </div>
  );
}
