import { useSyncExternalStore } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { frontstageEvents } from "#ui/stage/frontstage/activeFrontstage.ts";
import { useConfigurableUi } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import type { ModalFrontstageInfo } from "#ui/stage/frontstage/ModalFrontstageInfo.ts";
import { modalFrontstages } from "#ui/stage/frontstage/modalFrontstages.ts";
import { WidgetFallback } from "#ui/stage/widgets/WidgetFallback.tsx";
import { ModalFrontstage } from "./ModalFrontstage.tsx";

const subscribe = (onChange: () => void) => frontstageEvents.onModalFrontstageChangedEvent.addListener(onChange);

/** Returns the page that covers the active screen. */
export function useActiveModalFrontstage(): ModalFrontstageInfo | undefined {
  return useSyncExternalStore(subscribe, () => modalFrontstages.activeModalFrontstage);
}

/** Shows the page that covers the active screen, if there is one. */
export function ModalFrontstageComposer() {
  const info = useActiveModalFrontstage();
  const { renderModalFrontstage } = useConfigurableUi();
  if (!info) return null;
  if (renderModalFrontstage) return renderModalFrontstage({ info, isOpen: true });
  const { title, appBarRight, backButton, content } = info;
  return (
    <ModalFrontstage
      isOpen
      title={title}
      navigateBack={modalFrontstages.closeModalFrontstage}
      appBarRight={appBarRight}
      backButton={backButton}
    >
      {/* People find the way back, also from a page that fails. */}
      <FailureGuard fallback={<WidgetFallback />} resetKey={content}>
        {content}
      </FailureGuard>
    </ModalFrontstage>
  );
}
