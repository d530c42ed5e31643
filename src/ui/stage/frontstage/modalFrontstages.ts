import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { frontstageEvents } from "./activeFrontstage.ts";
import type { ModalFrontstageInfo } from "./ModalFrontstageInfo.ts";
import { TimeTracker } from "./TimeTracker.ts";

interface OpenModalFrontstage {
  readonly modalFrontstage: ModalFrontstageInfo;
  readonly timeTracker: TimeTracker;
}

/** The topmost one is the last. */
const open: OpenModalFrontstage[] = [];

/** The pages that cover the active screen, one over the other. */
export const modalFrontstages = {
  get activeModalFrontstage(): ModalFrontstageInfo | undefined {
    return open.at(-1)?.modalFrontstage;
  },

  get modalFrontstageCount(): number {
    return open.length;
  },

  openModalFrontstage(modalFrontstage: ModalFrontstageInfo): void {
    const timeTracker = new TimeTracker();
    timeTracker.startTiming();
    open.push({ modalFrontstage, timeTracker });
    frontstageEvents.onModalFrontstageChangedEvent.emit();
  },

  /** Closes the topmost one, or asks the application to, if it wants to be asked. */
  closeModalFrontstage(): void {
    const modalFrontstage = modalFrontstages.activeModalFrontstage;
    if (!modalFrontstage) return;
    if (!modalFrontstage.notifyCloseRequest) {
      modalFrontstages.popModalFrontstage();
      return;
    }
    // Another screen may lie on top by the time that the application agrees.
    const stageCloseFunc = () => close(modalFrontstage);
    frontstageEvents.onCloseModalFrontstageRequestedEvent.emit({ modalFrontstage, stageCloseFunc });
  },

  /** Closes the topmost one without asking. */
  popModalFrontstage(): void {
    const modalFrontstage = modalFrontstages.activeModalFrontstage;
    if (modalFrontstage) close(modalFrontstage);
    else tellOfChange();
  },
};

function close(modalFrontstage: ModalFrontstageInfo): void {
  const index = open.findLastIndex((entry) => entry.modalFrontstage === modalFrontstage);
  if (index < 0) return;
  const [{ timeTracker }] = open.splice(index, 1);
  timeTracker.stopTiming();
  frontstageEvents.onModalFrontstageClosedEvent.emit({
    modalFrontstage,
    totalTime: timeTracker.getTotalTimeSeconds(),
    engagementTime: timeTracker.getEngagementTimeSeconds(),
    idleTime: timeTracker.getIdleTimeSeconds(),
  });
  tellOfChange();
}

/** What lies underneath is shown again. */
function tellOfChange(): void {
  frontstageEvents.onModalFrontstageChangedEvent.emit();
  UiShowHideManager.handleFrontstageReady();
}
