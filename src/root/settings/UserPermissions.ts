import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { Session } from "#shell/Session.ts";
import { getMembers, readSharedState, USER_PERMISSIONS_REFERENCE_NAME, updateSharedState } from "./SharedState.ts";

/** Keyed by permission name: true when it is granted, false when it is denied. */
export type PermissionState = Record<string, boolean>;

export interface PermissionProfile {
  readonly initOptions?: {
    readonly applicationConfig?: {
      readonly appId?: string;
      /** What the startup app may ask the user for. */
      readonly requestedPermissions?: Readonly<Record<string, boolean>>;
    };
  };
}

export interface UserPermissionsOptions {
  getProfile(): PermissionProfile | undefined;
  /** Whether the user grants the permission to the startup app. */
  askUser(permission: string): Promise<boolean>;
}

const alwaysGranted = ["fullscreen", "clipboard-write"];
const valid = ["geolocation", "camera", "microphone", "notifications", "clipboard-read"];

/** Requests that go by another name, or include several permissions. */
const canonicalNames = new Map([
  ["media", ["camera", "microphone"]],
  ["clipboard-sanitized-write", ["clipboard-write"]],
]);

/** Decides what the page may use: only what its startup app has announced and the user has agreed to. */
export class UserPermissions {
  private readonly options: UserPermissionsOptions;
  /** Questions that the user hasn't answered yet. */
  private readonly questions = new Map<string, Promise<boolean>>();

  constructor(options: UserPermissionsOptions) {
    this.options = options;
  }

  /** Handles the permission requests of the shell's session. */
  addHandler(session: Pick<Session, "permissionHandler">): void {
    session.permissionHandler = (permission) => this.handleRequest(permission);
  }

  async handleRequest(request: string): Promise<boolean> {
    const permissions = canonicalNames.get(request) ?? [request];
    if (!permissions.every((permission) => this.isAllowed(permission))) return false;
    if (!permissions.every((permission) => this.isConfigured(permission))) return false;
    for (const permission of permissions) {
      if (!(await this.isGranted(permission))) return false;
    }
    return true;
  }

  /** Whether the product knows the permission at all. */
  isAllowed(permission: string): boolean {
    if (alwaysGranted.includes(permission) || valid.includes(permission)) return true;
    const message = `Invalid permission requested: ${permission}. Valid permissions are: ${valid.join(", ")}`;
    Logger.logError(LogCategory.Root, message);
    return false;
  }

  /** What the startup app's configuration says of permissions. */
  getConfigured(): Readonly<Record<string, boolean>> | undefined {
    const profile = this.options.getProfile();
    if (!profile) {
      const message = "Requested configured permissions but profile based invocation was not defined.";
      Logger.logError(LogCategory.Root, message);
    }
    return profile?.initOptions?.applicationConfig?.requestedPermissions;
  }

  isConfigured(permission: string): boolean {
    if (alwaysGranted.includes(permission)) return true;
    const configured = this.getConfigured();
    if (configured && Object.hasOwn(configured, permission) && configured[permission] === true) return true;
    const problem = `Requested ${permission} permission, but app.config.json did not indicate needing it.`;
    const remedy = `Set 'requestedPermissions.${permission}' to true if ${permission} access is desired.`;
    Logger.logWarning(LogCategory.Root, `${problem} ${remedy}`);
    return false;
  }

  /** What the user has answered for the startup app so far. */
  async getStored(): Promise<PermissionState | undefined> {
    const appId = this.getAppId();
    if (!appId) {
      Logger.logError(LogCategory.Root, "Failed to read shared state file: 'appId' not defined.");
      return undefined;
    }
    try {
      return getAppState(await readSharedState(), appId);
    } catch (error) {
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logError(LogCategory.Root, "Failed to read shared state file.", details);
      return undefined;
    }
  }

  /** Takes over those changes that the app's configuration permits. Returns `state`. */
  mergeValidChanges(state: PermissionState, changes: Readonly<Record<string, boolean | undefined>>): PermissionState {
    for (const [permission, isGranted] of Object.entries(changes)) {
      if (isGranted === undefined || !this.isConfigured(permission)) continue;
      state[permission] = isGranted;
      const answer = isGranted ? "granted" : "denied";
      Logger.logInfo(LogCategory.Root, `${permission} permission to be ${answer} in shared state file.`);
    }
    return state;
  }

  private async isGranted(permission: string): Promise<boolean> {
    if (alwaysGranted.includes(permission)) return true;
    if ((await this.getStored())?.[permission] === true) return true;
    let question = this.questions.get(permission);
    if (!question) {
      question = this.ask(permission).finally(() => this.questions.delete(permission));
      this.questions.set(permission, question);
    }
    return question;
  }

  private async ask(permission: string): Promise<boolean> {
    const isGranted = await this.options.askUser(permission);
    await this.store({ [permission]: isGranted });
    return isGranted;
  }

  /** What the startup app may ask for, each with whether it is granted by now. */
  async getUserPermissions(): Promise<PermissionState> {
    const configured = this.getConfigured() ?? {};
    const stored = this.getAppId() === undefined ? {} : await this.getStored();
    const offered = valid.filter((permission) => Object.hasOwn(configured, permission) && configured[permission]);
    return Object.fromEntries(offered.map((permission) => [permission, stored?.[permission] === true]));
  }

  /** Keeps answers for the next requests, as far as the app's configuration permits them. */
  async store(changes: Readonly<Record<string, boolean>>): Promise<void> {
    const appId = this.getAppId();
    if (!appId) return;
    await updateSharedState((shared) => {
      const state = this.mergeValidChanges(getAppState(shared, appId), changes);
      const apps = getMembers(shared[USER_PERMISSIONS_REFERENCE_NAME]);
      return { ...shared, [USER_PERMISSIONS_REFERENCE_NAME]: { ...apps, [appId]: state } };
    });
  }

  private getAppId(): string | undefined {
    return this.options.getProfile()?.initOptions?.applicationConfig?.appId;
  }
}

/** A copy of the app's entry, without what is neither true nor false. */
function getAppState(shared: Readonly<Record<string, unknown>> | undefined, appId: string): PermissionState {
  const entry = getMembers(getMembers(shared?.[USER_PERMISSIONS_REFERENCE_NAME])[appId]);
  const state: PermissionState = {};
  for (const [permission, answer] of Object.entries(entry)) {
    if (typeof answer === "boolean") state[permission] = answer;
  }
  return state;
}
