import type { ReactNode } from "react";
import { type Daxel, toDaxel } from "#clients/projects/DaxelRecord.ts";
import { MakingDialog } from "#features/provisioning/projects/MakingDialog.tsx";
import { NewProjectDialog } from "#features/provisioning/projects/NewProjectDialog.tsx";
import { ProjectDeleteDialog } from "#features/provisioning/projects/ProjectDeleteDialog.tsx";
import { ProjectSettingsDialog } from "#features/provisioning/projects/ProjectSettingsDialog.tsx";
import { type ProjectRun, removeRun } from "#features/provisioning/projects/projectRuns.ts";
import { deleteDaxel } from "#features/provisioning/queries/changeProject.ts";
import { ProvisioningContext } from "#features/provisioning/queries/useQueries.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { DaxelService } from "#product/models/DaxelService.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { getDaxelProvisioningFeatureFlags, getDaxelProvisioningProjectTypes } from "./daxelProvisioning.ts";
import { addToRecents } from "./favorites.ts";
import { daxelList, varnixList } from "./lists.ts";
import { getProvisioningServices, loadProvisioningTexts } from "./provisioningServices.ts";
import { showHome, siteMapFrontstageId } from "./showHome.ts";

/** Opens a dialog about projects once its texts are there. `render` gets what closes it. */
async function open(id: string, render: (close: () => void) => ReactNode): Promise<void> {
  await loadProvisioningTexts();
  const { modal } = UiFramework.dialogs;
  const close = () => void modal.closeById(id);
  modal.open(<ProvisioningContext value={getProvisioningServices()}>{render(close)}</ProvisioningContext>, id);
}

export async function openNewProject(): Promise<void> {
  await open("lumaro:newProject", (close) => (
    <NewProjectDialog
      flags={getDaxelProvisioningFeatureFlags()}
      projectTypes={getDaxelProvisioningProjectTypes()}
      onClose={close}
      onStarted={(projectId) => {
        close();
        void openMaking(projectId);
      }}
      onEnd={(run) => endRun(run).catch(reportFailure)}
    />
  ));
}

/** Shows how far a project is. */
export async function openMaking(projectId: string): Promise<void> {
  await open("lumaro:makingProject", (close) => <MakingDialog projectId={projectId} onClose={close} />);
}

const settingsId = "lumaro:projectSettings";

/** Has people see and change the settings of the chosen project. */
export async function openProjectSettings(daxel: Daxel): Promise<void> {
  const { daxelId } = daxel;
  const isOffline = useConnectivityStatus.getState().isOnline === false;
  const readOnly = isOffline ? "offline" : useAppState.getState().canModifyDaxel ? undefined : "readOnly";
  await open(settingsId, (close) => (
    <ProjectSettingsDialog
      daxelId={daxelId}
      flags={getDaxelProvisioningFeatureFlags()}
      readOnly={readOnly}
      onClose={close}
      onSaved={() => {
        void DaxelService.tryFetchingDaxel(daxelId);
        void daxelList.refresh();
      }}
      onDelete={() => void openDeleteProject(daxel)}
      onDrawBoundary={() => {
        close();
        showHome(siteMapFrontstageId);
      }}
      onCopying={(projectId) => {
        close();
        void openMaking(projectId);
      }}
    />
  ));
}

async function openDeleteProject(daxel: Daxel): Promise<void> {
  const { daxelId, name } = daxel;
  const { state } = varnixList;
  const isListed = state.query.daxelId === daxelId && !state.query.searchText && !state.hasMore;
  const copies = useLocalModels.getState().copies.values();
  const unsentCount = copies
    .filter((copy) => copy.daxelId === daxelId)
    .reduce((sum, { changedElementCount }) => sum + changedElementCount, 0);
  const remove = async () => {
    // A model of it that is open is closed first. Somebody may object to that.
    if (!(await DaxelService.setDaxel(undefined))) return;
    try {
      await deleteDaxel(getProvisioningServices(), daxelId);
    } catch (error) {
      await DaxelService.setDaxel(daxel);
      throw error;
    }
    removeRun(daxelId);
    for (const id of ["lumaro:deleteProject", settingsId]) UiFramework.dialogs.modal.closeById(id);
    await daxelList.refresh();
    const [next] = daxelList.state.items;
    if (next) await DaxelService.setDaxel(toDaxel(next));
  };
  await open("lumaro:deleteProject", (close) => (
    <ProjectDeleteDialog
      name={name}
      modelCount={isListed ? (state.totalCount ?? state.items.length) : undefined}
      unsentCount={unsentCount}
      onClose={close}
      onPrimaryClick={remove}
    />
  ));
}

/** Puts a new project into the list, and chooses it unless people are at work in a model. */
async function endRun({ projectId, state }: ProjectRun): Promise<void> {
  addToRecents("daxels", projectId);
  const daxel = await getProvisioningServices().projects.getDaxel(projectId);
  if (!UiFramework.getVarnixConnection()) await DaxelService.setDaxel(toDaxel(daxel));
  // What has failed stays to be read.
  if (state === "succeeded") removeRun(projectId);
  await daxelList.refresh();
}
