/*
 * Answers the calls that the page and the root make to this process. Most methods pass the call on
 * to the app backends, the shared settings or the state of the host, and what concerns briefcases
 * beyond their deletion is inherited. Deleting a copy is the one path with a memory:
 * `confirmBriefcaseDeletion` asks people and remembers their consent, and `deleteBriefcase` uses
 * it up.
 */
import { BriefcaseHandler } from "#backend/host/BriefcaseHandler.ts";
import { SharedSettings } from "#backend/host/settings/SharedSettings.ts";
import { hostState } from "#backend/state/hostState.ts";
import { resolveAddress } from "#clients/request/createSend.ts";
import type { CoordinateReferenceSystem } from "#common/geo/CoordinateReferenceSystem.ts";
import type { CoordinateSystemDefinition } from "#common/geo/CoordinateSystemDefinition.ts";
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import type { RootToBackendMethods, SessionPlugin } from "#common/host/RootToBackend.ts";
import type { SettingGroup, SettingsContainer } from "#common/host/Setting.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { CoordinateSystem, findSystemDefinition } from "#native/qvf/CoordinateSystem.ts";
import type { FormatSet } from "#quantity/format/FormatsProvider.ts";
import { appBackends } from "./appBackends.ts";
import { backendInitOpts } from "./backendInitOpts.ts";
import { callRoot } from "./rootConnection.ts";

/** How long a server may take to tell the size of a download. */
const sizeTimeoutMs = 30_000;

/** The application interface of this process, for the page and the root. */
export class BackendMethods extends BriefcaseHandler implements FrontendToBackendMethods, RootToBackendMethods {
  /**
   * Project and organization have an instance each, so that switching or saving one leaves the
   * other as it is.
   */
  private readonly projectSettings = new SharedSettings();
  private readonly organizationSettings = new SharedSettings();
  /** How many changes people agree to lose with the copy of a model; `undefined` for a damaged copy. */
  private readonly expendableChanges = new Map<GuidString, number | undefined>();

  activateAppBackend(appId: string): Promise<void> {
    return appBackends.activate(appId);
  }

  deactivateAppBackend(appId: string): Promise<void> {
    return appBackends.deactivate(appId);
  }

  /**
   * The default also applies when a caller passes `undefined`, and it is read at each call.
   * Without any app id the answer is `undefined`.
   */
  async getFrontendInitData(appId = backendInitOpts?.applicationConfig?.appId): Promise<object | undefined> {
    return appId === undefined ? undefined : appBackends.getFrontendInitData(appId);
  }

  async getIsDaxelSelectionDisabled(): Promise<boolean> {
    return backendInitOpts?.applicationConfig?.daxelManagement?.isSelectionDisabled === true;
  }

  /**
   * Resolves to whether the copy may go. It asks only if there is something to lose and people
   * haven't agreed to that very loss already.
   */
  async confirmBriefcaseDeletion(varnixId: GuidString, name: string): Promise<boolean> {
    const { isCached } = await this.getBriefcaseProps(varnixId);
    const copy = (await this.getLocalCopies()).find((state) => state.varnixId === varnixId);
    const count = copy?.changedElementCount;
    // Only a count of exactly 0 passes without a question. An unknown count, from a damaged copy
    // or one that isn't listed, is `undefined` and leads on to asking.
    if (!isCached || count === 0) return true;
    // `has` is needed because `undefined` is also a count that people can agree to. Consent holds
    // for one number: whoever agreed to lose 3 changes is asked again once there are 4.
    if (this.expendableChanges.has(varnixId) && this.expendableChanges.get(varnixId) === count) return true;
    // In the page, a script could answer the question.
    const mayGo = await callRoot.confirmCopyRemoval(copy?.name ?? name, count);
    // A refusal isn't stored, so the next attempt asks again.
    if (mayGo) this.expendableChanges.set(varnixId, count);
    return mayGo;
  }

  override async deleteBriefcase(varnixId: GuidString): Promise<void> {
    // Asks here too, for callers that didn't do so before; earlier consent to the same count makes
    // this pass without a second question. No name is known here, so the id stands in for it if
    // the copy isn't listed.
    if (!(await this.confirmBriefcaseDeletion(varnixId, varnixId)))
      throw new Error(`People want to keep the copy of the model ${varnixId}`);
    // Consent is good for one deletion. It goes before the deletion starts, so a failed attempt or
    // a later copy of the same model needs a new answer.
    this.expendableChanges.delete(varnixId);
    return super.deleteBriefcase(varnixId);
  }

  /**
   * Replaces the formats for the whole process, as `hostState` is shared.
   */
  async setFormatSet(formatSet: FormatSet): Promise<void> {
    hostState.formatSet = formatSet;
  }

  /**
   * Reads the size from the headers of a HEAD request, without loading the content. Redirects and
   * timeouts make it reject.
   */
  async getFileSizeFromUrl(url: string): Promise<number> {
    if (!backendInitOpts?.services) throw new Error("This build has no cloud services");
    const address = resolveAddress(backendInitOpts.services, url);
    const signal = AbortSignal.timeout(sizeTimeoutMs);
    const response = await fetch(address, { method: "HEAD", redirect: "error", signal });
    const size = response.headers.get("content-length");
    // `size` is still a text here, so "0" passes and gives 0, while a missing header is an error.
    // The message names the address without its query.
    if (!response.ok || !size)
      throw new Error(`${address.origin}${address.pathname} tells no size: ${response.status}`);
    return Number(size);
  }

  async findCoordinateSystem(system: number | string, place?: XAndY): Promise<CoordinateSystemDefinition | undefined> {
    return findSystemDefinition(system, place);
  }

  async getCoordinateReferenceSystems(): Promise<CoordinateReferenceSystem[]> {
    return CoordinateSystem.list();
  }

  /**
   * Empty as long as the host has no settings schemas.
   */
  async getSettingGroups(): Promise<readonly SettingGroup[]> {
    return hostState.settingsSchemas?.settingGroups ?? [];
  }

  setActiveProjectWorkspace(daxelId?: GuidString): Promise<void> {
    return this.projectSettings.setActive(daxelId);
  }

  setActiveOrganizationWorkspace(organizationId?: GuidString): Promise<void> {
    return this.organizationSettings.setActive(organizationId);
  }

  getProjectSettings(): Promise<SettingsContainer> {
    return this.projectSettings.read();
  }

  getOrganizationSettings(): Promise<SettingsContainer> {
    return this.organizationSettings.read();
  }

  saveProjectSettings(changes: SettingsContainer, user?: string): Promise<SettingsContainer> {
    return this.projectSettings.change(changes, user);
  }

  saveOrganizationSettings(changes: SettingsContainer, user?: string): Promise<SettingsContainer> {
    return this.organizationSettings.change(changes, user);
  }

  /**
   * Both are cleared at the same time. If one fails, the call rejects, but the other still runs
   * on.
   */
  async clearWorkspaces(): Promise<void> {
    await Promise.all([this.projectSettings.setActive(undefined), this.organizationSettings.setActive(undefined)]);
  }

  /**
   * Lists the apps other than the configured one, each reduced to three fields. Without a
   * configured app id none is left out, and without a list of apps the result is `undefined` and
   * not an empty array.
   */
  async getSessionPlugins(): Promise<readonly SessionPlugin[] | undefined> {
    const { apps, applicationConfig } = backendInitOpts ?? {};
    return apps
      ?.filter(({ id }) => id !== applicationConfig?.appId)
      .map(({ id, offlineModeSupported, hasHung }) => ({ id, offlineModeSupported, hasHung }));
  }
}
