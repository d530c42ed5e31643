import { text } from "#product/texts.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";

const dialogId = "lumaro:reload";
/** Raised by the build's code for lazy imports. The import fails too, but its caller can't know why. */
const importFailure = "vite:preloadError";

/** Offers to load the page again when code can't be loaded any more: an update may have replaced it since the page began. */
export function offerReloadWhenOutdated(): void {
  window.addEventListener(importFailure, offerReload);
}

function offerReload(): void {
  const close = () => void modalDialogs.closeById(dialogId);
  modalDialogs.open(
    <StandardDialog
      opened
      width={440}
      title={text("outdated.title")}
      onClose={close}
      buttonCluster={
        <>
          <Button onClick={close}>{text("outdated.later")}</Button>
          <Button styleType="high-visibility" autoFocus onClick={() => location.reload()}>
            {text("reload")}
          </Button>
        </>
      }
    >
      {text("outdated.detail")}
    </StandardDialog>,
    dialogId,
  );
}
