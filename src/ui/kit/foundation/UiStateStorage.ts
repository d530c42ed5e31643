export const UiStateStorageStatus = { Success: 0, NotFound: 1, UnknownError: 2 } as const;
export type UiStateStorageStatus = (typeof UiStateStorageStatus)[keyof typeof UiStateStorageStatus];

export interface UiStateStorageResult {
  readonly status: UiStateStorageStatus;
  readonly setting?: unknown;
}

/** Keeps how the user has arranged the screens. */
export interface UiStateStorage {
  getSetting(settingNamespace: string, settingName: string): Promise<UiStateStorageResult>;
  saveSetting(settingNamespace: string, settingName: string, setting: unknown): Promise<UiStateStorageResult>;
  hasSetting(settingNamespace: string, settingName: string): Promise<boolean>;
  deleteSetting(settingNamespace: string, settingName: string): Promise<UiStateStorageResult>;
}

/** Keeps settings in the local storage of a window, as JSON under "namespace.name". */
export class LocalStateStorage implements UiStateStorage {
  private readonly storage: Storage;

  constructor(ownerWindow: Window = window) {
    this.storage = ownerWindow.localStorage;
  }

  async getSetting(settingNamespace: string, settingName: string): Promise<UiStateStorageResult> {
    const text = this.storage.getItem(getKey(settingNamespace, settingName));
    if (text === null) return { status: UiStateStorageStatus.NotFound };
    return { status: UiStateStorageStatus.Success, setting: JSON.parse(text) };
  }

  async saveSetting(settingNamespace: string, settingName: string, setting: unknown): Promise<UiStateStorageResult> {
    const key = getKey(settingNamespace, settingName);
    // JSON has no text for it: what would be stored couldn't be read.
    if (setting === undefined) this.storage.removeItem(key);
    else this.storage.setItem(key, JSON.stringify(setting));
    return { status: UiStateStorageStatus.Success };
  }

  async hasSetting(settingNamespace: string, settingName: string): Promise<boolean> {
    return this.storage.getItem(getKey(settingNamespace, settingName)) !== null;
  }

  async deleteSetting(settingNamespace: string, settingName: string): Promise<UiStateStorageResult> {
    if (!(await this.hasSetting(settingNamespace, settingName))) return { status: UiStateStorageStatus.NotFound };
    this.storage.removeItem(getKey(settingNamespace, settingName));
    return { status: UiStateStorageStatus.Success };
  }
}

function getKey(settingNamespace: string, settingName: string): string {
  return `${settingNamespace}.${settingName}`;
}
