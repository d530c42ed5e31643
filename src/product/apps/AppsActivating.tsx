import { create } from "zustand";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { LoadingIndicator } from "#ui/kit/progress/Loading.tsx";
import "./AppsActivating.css";

/** The titles of the apps that are being activated. */
export const useActivatingApps = create<{ readonly titles: readonly string[] }>(() => ({ titles: [] }));

/** What has started by then needs no word. */
const patienceMs = 750;

/** Says which apps are still starting. People can work meanwhile. */
export function AppsActivating() {
  const { titles } = useActivatingApps();
  if (titles.length === 0) return null;
  const appName = new Intl.ListFormat(getTextLocale()).format(titles);
  return (
    <LoadingIndicator
      className="apps-activating"
      data-testid="apps-activating-progress"
      size="small"
      showAfter={patienceMs}
      loadingMessage={DaxelLumaroLocalization.translate("DaxelLumaro:progressMessage.activatingApps", { appName })}
    />
  );
}
