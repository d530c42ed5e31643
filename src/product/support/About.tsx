import { getHostBridge } from "#common/host/HostBridge.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";

const dialogId = "about-page";
const translate = (key: string, values?: object) =>
  DaxelLumaroLocalization.translate(`DaxelLumaro:about.${key}`, { ...values });

/** Shows which version this is, and whose data come with it. */
export function openAbout(): void {
  trackInternalAnalyticsEvent({ event_name: "About" });
  modalDialogs.open(<About />, dialogId);
}

function About() {
  const { versions } = getHostBridge()._rootProcess.initOptions;
  const close = () => modalDialogs.closeById(dialogId);
  return (
    <StandardDialog
      opened
      width={440}
      title={translate("title")}
      onClose={close}
      buttonCluster={
        <Button styleType="high-visibility" onClick={close}>
          {translate("close")}
        </Button>
      }
    >
      <p>{translate("version", { version: versions.lumaro })}</p>
      <p>{translate("places")}</p>
    </StandardDialog>
  );
}
