import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { ActivityMessageDetails } from "#frontend/services/ActivityMessageDetails.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";

/** A change of a model that takes long. When people cancel it, the model stays as it was. */
class LongChange extends ActivityMessageDetails {
  private readonly cancel: () => Promise<void>;

  constructor(cancel: () => Promise<void>) {
    super(true, false, true);
    this.cancel = cancel;
  }

  override onActivityCancelled(): void {
    super.onActivityCancelled();
    this.cancel().catch(reportFailure);
  }
}

/** Shows how far changes, undo and redo of a model are, as long as the model is open. */
export function showChangeProgress(
  { key, onClose, txns }: BriefcaseConnection,
  cancelChange: FrontendToBackendMethods["cancelChange"],
): void {
  const { notifications } = AppServices;
  let change: LongChange | undefined;
  const end = () => {
    if (change && !change.wasCancelled) notifications.endActivityMessage(true);
    change = undefined;
  };
  txns.onChangeProgress.addListener((progress) => {
    if (!progress) return end();
    if (!change) {
      change = new LongChange(() => cancelChange(key));
      notifications.setupActivityMessage(change);
    }
    const { loaded, total } = progress;
    if (!change.wasCancelled) notifications.outputActivityMessage(text("properties.changing"), (100 * loaded) / total);
  });
  onClose.addOnce(end);
}
