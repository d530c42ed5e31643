import { closeOnFailure, type OpenDbOptions, openQvfDb } from "#backend/db/openQvfDb.ts";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import { DomainOptions, ProfileOptions, type UpgradeOptions } from "#common/element/upgradeOptions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { type CreateModelFileProps, type NativeQvfDb, VarnixNative } from "#native/VarnixNative.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";

/** A model file that belongs to no project, and has no other copies. */
export class StandaloneDb extends BriefcaseDb {
  /** Makes a new file and opens it. Refuses a path that exists. */
  static createEmpty(filePath: string, props: Omit<CreateModelFileProps, "daxelId">): StandaloneDb {
    VarnixNative.createModelFile(filePath, props);
    return StandaloneDb.openFile(filePath);
  }

  static openFile(
    filePath: string,
    openMode: OpenMode = OpenMode.ReadWrite,
    options: OpenDbOptions = {},
  ): StandaloneDb {
    const nativeDb = openQvfDb(filePath, openMode, options);
    return closeOnFailure(nativeDb, () => {
      StandaloneDb.checkStandalone(nativeDb, filePath);
      const key = options.key ?? Guid.createValue();
      return new StandaloneDb({ nativeDb, key, openMode, briefcaseId: BriefcaseIdValue.Unassigned });
    });
  }

  /** Throws for a file that belongs to a project. */
  static checkStandalone(nativeDb: NativeQvfDb, filePath: string): void {
    const daxelId = nativeDb.ids.daxelId;
    if (daxelId !== Guid.empty)
      throw new VarnixError(VarnixStatus.WrongVarnix, `${filePath} is not a Standalone Varnix. daxelId=${daxelId}`);
  }

  /** Brings a file that isn't open up to date: its own tables, then the schemas of domains. */
  static upgradeStandaloneSchemas(filePath: string): void {
    const upgrade = (options: UpgradeOptions) => {
      const nativeDb = openQvfDb(filePath, OpenMode.ReadWrite, { upgrade: { ...options, schemaLockHeld: true } });
      closeOnFailure(nativeDb, () => nativeDb.saveChanges());
      nativeDb.closeFile();
    };
    upgrade({ profile: ProfileOptions.Upgrade });
    upgrade({ domain: DomainOptions.Upgrade });
  }

  /** Frees a file that isn't open from its project and its history. */
  static convertToStandalone(fileName: string): void {
    const nativeDb = openQvfDb(fileName, OpenMode.ReadWrite);
    closeOnFailure(nativeDb, () => {
      nativeDb.ids.daxelId = Guid.empty;
      nativeDb.saveChanges();
      nativeDb.txns.deleteAllTxns();
      nativeDb.resetBriefcaseId(BriefcaseIdValue.Unassigned);
      nativeDb.saveLocalValue("StandaloneEdit", JSON.stringify({ txns: true }));
      nativeDb.saveChanges();
    });
    nativeDb.closeFile();
  }

  override async pullChanges(): Promise<void> {
    this.refuseSharing();
  }

  override async pushChanges(): Promise<void> {
    this.refuseSharing();
  }

  private refuseSharing(): never {
    throw new VarnixError(
      VarnixStatus.BadRequest,
      `${this.pathName} belongs to no project: nobody shares changes of it`,
    );
  }

  protected override beforeClose(): void {
    super.beforeClose();
    if (this.nativeDb.hasUnsavedChanges()) this.saveChanges();
  }
}
