/*
 * Carries out what a profile's backend asks of the root process: dialogs, sign-in, logging, a
 * restart or a new sandbox. Nothing about the profile is stored here; the methods that need it ask
 * ProfilesHandler at the time of the call, because it may have ended meanwhile. Services that a
 * build may lack are reached through hostServices, and their absence mostly yields an empty
 * answer.
 */
import type { BackendToRootMethods } from "#common/host/BackendToRootMethods.ts";
import type { RestartRequest } from "#common/host/FrontendToRootMethods.ts";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { expectSignIn, hostServices } from "#root/HostServices.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { RootLogger } from "#root/logging/RootLogger.ts";
import { getWindowTitle } from "#root/profiles/getWindowTitle.ts";
import { ProfileSandbox } from "#root/profiles/ProfileSandbox.ts";
import { getBackendPath, ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { expectLogRecord } from "./checkArguments.ts";
import { askToRestart, showErrorBox, showMessageBox } from "./messageBoxes.ts";
import type { UnhandledBackendErrors } from "./UnhandledBackendErrors.ts";

/** Handles the calls of a profile's backend process. */
export class BackendToRootHandlers implements BackendToRootMethods {
  private readonly backendErrors: UnhandledBackendErrors;

  constructor(backendErrors: UnhandledBackendErrors) {
    this.backendErrors = backendErrors;
  }

  /**
   * A call without an argument asks the user first, while a request that leaves showShellDialog
   * out, such as {}, restarts without asking.
   */
  async restartProfile({ showShellDialog = false }: RestartRequest = { showShellDialog: true }): Promise<void> {
    if (!ProfilesHandler.getProfileRenderer()) return;
    if (showShellDialog && !(await askToRestart())) return;
    // The answer would come to a backend that is gone.
    void ProfilesHandler.restartProfile();
  }

  async showMessageBox(options: MessageBoxOptions): Promise<{ readonly response: number }> {
    const invocation = ProfilesHandler.getProfileRenderer();
    const title = invocation && (await getWindowTitle(invocation));
    // The title comes after the spread, so the window's title fills in only where the caller gave
    // none.
    return showMessageBox({ ...options, title: options.title ?? title });
  }

  showErrorBox(errorTitle: string, errorMessage: string): Promise<void> {
    return showErrorBox(errorTitle, errorMessage);
  }

  async createSandbox(): Promise<GuidString> {
    const backend = ProfilesHandler.profileBasedInvocation?.launchedBackend?.connection;
    // Checked here and again after the sandbox was created, since the backend may end during the
    // wait. Afterwards their lives are tied: the sandbox is killed when the backend exits, and the
    // listener for that is dropped if the sandbox exits first.
    if (!backend || backend.hasExited) throw new Error("Cannot create sandbox: no active profile backend");
    const { process, sandboxId, sandboxInternalPort } = await ProfileSandbox.create(getBackendPath("sandbox"));
    // One that nobody has connected to would stay.
    if (backend.hasExited) process.kill();
    else process.onExit.addOnce(backend.onExit.addOnce(() => process.kill()));
    const { pid } = process;
    // Sent before the id is returned, so the backend is told the port and process as well.
    backend.postMessage({ type: "onSandboxCreated", args: [sandboxId], pid, port: sandboxInternalPort });
    return sandboxId;
  }

  /**
   * Without a count the copy is damaged; a count of 0 still means an intact one. The buttons'
   * order carries the meaning: 0 keeps the copy and is also the answer when the dialog is
   * cancelled, so only 1 confirms.
   */
  async confirmCopyRemoval(name: string, changedElementCount?: number): Promise<boolean> {
    const translate = RootLocalization.safeTranslate;
    const isDamaged = changedElementCount === undefined;
    const { response } = await this.showMessageBox({
      type: "warning",
      message: translate(`copyRemovalDialog.${isDamaged ? "damaged" : "question"}`, { name }),
      ...(!isDamaged && { detail: translate("copyRemovalDialog.detail", { count: changedElementCount }) }),
      buttons: ["keep", isDamaged ? "downloadAgain" : "remove"].map((button) =>
        translate(`copyRemovalDialog.${button}`),
      ),
      cancelId: 0,
    });
    return response === 1;
  }

  async getAccessToken(refused?: string): Promise<string> {
    // A build without sign-in gives an empty text instead of an error.
    return (await hostServices.signIn?.getAccessToken(refused)) ?? "";
  }

  async getUserId(): Promise<string | undefined> {
    return (await hostServices.signIn?.getUser())?.id;
  }

  async signIn(): Promise<void> {
    // Signing in without the service throws, while signing out then has nothing to do.
    await expectSignIn().signIn();
  }

  async signOut(): Promise<void> {
    await hostServices.signIn?.signOut();
  }

  async logMessage(record: LogRecordProps): Promise<void> {
    RootLogger.logMessage(expectLogRecord(record), "backend");
  }

  async reportUnhandledError(error: unknown): Promise<void> {
    // The message is kept before the error is reported, so it is there for whoever handles the
    // report.
    ProfilesHandler.lastBackendError = CorvaneError.getErrorMessage(error);
    this.backendErrors.report(error);
  }
}
