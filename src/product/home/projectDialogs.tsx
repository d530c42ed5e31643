import type { ReactNode } from "react";
import { type Daxel, toDaxel } from "#clients/projects/DaxelRecord.ts";
import { isNotFound } from "#clients/request/CorvaneRequestError.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { fetchDaxelPage } from "#features/provisioning/browser/daxelPages.ts";
import { PagedListStatus } from "#features/provisioning/browser/pagedListReducer.ts";
import { formatList } from "#features/provisioning/form/formatList.ts";
import { describeRun } from "#features/provisioning/projects/describeRun.ts";
import { MakingDialog } from "#features/provisioning/projects/MakingDialog.tsx";
import { NewProjectDialog, type NewProjectOptions } from "#features/provisioning/projects/NewProjectDialog.tsx";
import { ProjectDeleteDialog } from "#features/provisioning/projects/ProjectDeleteDialog.tsx";
import { ProjectSettingsDialog } from "#features/provisioning/projects/ProjectSettingsDialog.tsx";
import { type ProjectRun, removeRun } from "#features/provisioning/projects/projectRuns.ts";
import { deleteDaxel } from "#features/provisioning/queries/changeProject.ts";
import { ProvisioningContext } from "#features/provisioning/queries/useQueries.ts";
import { AppServices } from "#frontend/AppServices.ts";
import {
  NotifyMessageDetails,
  OutputMessagePriority,
  OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { closeConnection } from "#product/models/closeConnection.ts";
import { DaxelService } from "#product/models/DaxelService.ts";
import { isAtHome } from "#product/state/isAtHome.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { CopyToDaxelModal } from "./CopyToDaxelModal.tsx";
import { getDaxelProvisioningFeatureFlags, getDaxelProvisioningProjectTypes } from "./daxelProvisioning.ts";
import { daxelList, varnixList } from "./lists.ts";
import { getProvisioningServices, loadProvisioningTexts } from "./provisioningServices.ts";
import { drawBoundary } from "./SiteMapScreen.tsx";
import { showHome } from "./showHome.ts";
import { text } from "./texts.ts";

/** Opens a dialog about projects once its texts are there. `render` gets what closes it. */
async function open(id: string, render: (close: () => void) => ReactNode): Promise<void> {
  await loadProvisioningTexts();
  const { modal } = UiFramework.dialogs;
  const close = () => void modal.closeById(id);
  modal.open(<ProvisioningContext value={getProvisioningServices()}>{render(close)}</ProvisioningContext>, id);
}

export async function openNewProject(): Promise<void> {
  await open("lumaro:newProject", (close) => <NewProject onClose={close} />);
}

export interface ToastOptions {
  /** Leaves it to the screen to say how the work on a project has ended. */
  readonly disableToasts?: boolean;
}

export interface NewProjectProps extends NewProjectOptions, ToastOptions {
  readonly onClose: () => void;
}

/** Asks about a new project, and shows how far it is. */
export function NewProject(props: NewProjectProps) {
  return (
    <NewProjectDialog
      {...props}
      flags={getDaxelProvisioningFeatureFlags()}
      projectTypes={getDaxelProvisioningProjectTypes()}
      onStarted={(projectId) => {
        props.onClose();
        void openMaking(projectId);
      }}
      onEnd={(run) => {
        if (!props.disableToasts) tellOfEnd(run);
        return endRun(run);
      }}
    />
  );
}

const getMakingId = (projectId: string) => `lumaro:makingProject:${projectId}`;

/** Shows how far a project is. */
export async function openMaking(projectId: string): Promise<void> {
  await open(getMakingId(projectId), (close) => <MakingDialog projectId={projectId} onClose={close} />);
}

const settingsId = "lumaro:projectSettings";
const deleteId = "lumaro:deleteProject";

/** Shows the settings of the chosen project, and lets people change them. */
export async function openProjectSettings(daxel: Daxel): Promise<void> {
  await open(settingsId, (close) => <Settings daxel={daxel} onClose={close} />);
}

export interface SettingsProps extends ToastOptions {
  readonly daxel: Daxel;
  readonly onClose: () => void;
}

export function Settings({ daxel, onClose, disableToasts }: SettingsProps) {
  const { daxelId } = daxel;
  // Rights may become known only now.
  const canModify = useAppState((state) => state.canModifyDaxel);
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  return (
    <ProjectSettingsDialog
      daxelId={daxelId}
      flags={getDaxelProvisioningFeatureFlags()}
      readOnly={isOffline ? "offline" : canModify ? undefined : "readOnly"}
      onClose={onClose}
      onSaved={() => {
        void refreshProjects();
        return DaxelService.tryFetchingDaxel(daxelId);
      }}
      onDelete={() => void openDeleteProject(daxel)}
      onGone={() => void leaveGoneProject(daxel, disableToasts)}
      onDrawBoundary={() => {
        onClose();
        drawBoundary();
      }}
      onCopying={(projectId) => {
        onClose();
        void openMaking(projectId);
      }}
      onCopied={(run) => {
        if (!disableToasts) tellOfEnd(run);
      }}
    />
  );
}

async function openDeleteProject(daxel: Daxel): Promise<void> {
  const { daxelId, name, subClass } = daxel;
  const { state } = varnixList;
  const isListed = state.query.daxelId === daxelId && !state.query.searchText && !state.hasMore;
  const copies = useLocalModels.getState().copies.values();
  const unsentCount = copies
    .filter((copy) => copy.daxelId === daxelId)
    .reduce((sum, { changedElementCount }) => sum + changedElementCount, 0);
  const remove = async () => {
    const model = UiFramework.getVarnixConnection();
    // Somebody with unsaved work may object.
    if (model?.daxelId === daxelId && !(await closeConnection("changingDaxel"))) return;
    await deleteDaxel(getProvisioningServices(), daxelId).catch((error: unknown) => {
      // Somebody else was quicker.
      if (!isNotFound(error)) throw error;
    });
    removeRun(daxelId);
    for (const id of [deleteId, settingsId]) UiFramework.dialogs.modal.closeById(id);
    await refreshProjects();
    await DaxelService.setDaxel(undefined);
    chooseFirstProject();
  };
  await open(deleteId, (close) => (
    <ProjectDeleteDialog
      name={name}
      subClass={subClass}
      modelCount={isListed ? (state.totalCount ?? state.items.length) : undefined}
      unsentCount={unsentCount}
      onClose={close}
      onPrimaryClick={remove}
    />
  ));
}

/** Says that somebody else has deleted a project, and goes on to another one. */
export async function leaveGoneProject({ daxelId, name }: Daxel, disableToasts = false): Promise<void> {
  for (const id of [deleteId, settingsId]) UiFramework.dialogs.modal.closeById(id);
  const message = new NotifyMessageDetails(OutputMessagePriority.Warning, text("projects.gone", { name }));
  if (!disableToasts) AppServices.notifications.outputMessage(message);
  await refreshProjects();
  // Somebody with unsaved work in one of its models may want to stay.
  if (DaxelService.daxel?.daxelId === daxelId && (await DaxelService.setDaxel(undefined))) chooseFirstProject();
}

/** Lets people copy the sample, and leads them to the project that has it then. */
export async function openCopyToDaxel(sampleName: string): Promise<void> {
  await open("lumaro:copyToProject", (close) => (
    <CopyToDaxelModal
      sampleName={sampleName}
      onClose={close}
      onCopied={(daxel) => {
        close();
        showHome();
        void varnixList.refresh();
        void DaxelService.setDaxel(daxel);
      }}
    />
  ));
}

/** Tells people how the work on a project has ended, wherever they are by then. */
function tellOfEnd(run: ProjectRun): void {
  const isShown = UiFramework.dialogs.modal.dialogs.some(({ id }) => id === getMakingId(run.projectId));
  // The dialog of a project that is ready closes by itself; others stay, and say it.
  if (run.state === "stopped" || (isShown && run.state === "failed")) return;
  const { notifications } = AppServices;
  if (run.state === "succeeded")
    notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Success, describeRun(run)));
  else {
    const failed = run.steps.filter(({ status }) => status === "Failed").map((step) => step.name);
    const { Warning } = OutputMessagePriority;
    const { Sticky } = OutputMessageType;
    notifications.outputMessage(new NotifyMessageDetails(Warning, describeRun(run), formatList(failed), Sticky));
  }
}

/** Puts a new project into the list, and chooses it unless people are at work in a model. */
async function endRun({ projectId }: ProjectRun): Promise<void> {
  await getCloudClients()?.projectMarks.addRecent(projectId);
  const daxel = await getProvisioningServices().projects.getDaxel(projectId);
  if (isAtHome()) await DaxelService.setDaxel(toDaxel(daxel));
  await refreshProjects();
  const { items, query } = daxelList.state;
  // Among many, or among favourites, it would be out of sight.
  if (!items.some(({ id }) => id === projectId)) daxelList.setQuery({ ...query, requestType: "recents" });
}

/** Chooses the first project of the list, as soon as it is there; of all projects when the list is empty. */
function chooseFirstProject(): void {
  const { query, items } = daxelList.state;
  if (items.length === 0 && query.requestType) daxelList.setQuery({ ...query, requestType: "" });
  const choose = () => {
    const { status, items: found } = daxelList.state;
    if (status === PagedListStatus.Fetching) return;
    stop();
    if (found.length > 0) void DaxelService.setDaxel(toDaxel(found[0]));
    else if (daxelList.state.query.filterText) chooseAnyProject().catch(reportFailure);
  };
  const stop = daxelList.subscribe(choose);
  choose();
}

/** Chooses the first of all projects, whatever people search in the list. */
async function chooseAnyProject(): Promise<void> {
  const { send } = expectDefined(getCloudClients(), "This build has no cloud services");
  const query = { ...daxelList.state.query, requestType: "", filterText: "" } as const;
  const { items } = await fetchDaxelPage({ send, query, page: 0 });
  if (items.length > 0 && !DaxelService.daxel) await DaxelService.setDaxel(toDaxel(items[0]));
}

/** Brings the list of projects up to date. One of several pages has to start again. */
async function refreshProjects(): Promise<void> {
  if (daxelList.state.lastRequestedPage > 0) daxelList.refetch();
  else await daxelList.refresh();
}
