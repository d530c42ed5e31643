import { Guid } from "#core/Guid.ts";
import { OpenMode } from "#core/OpenMode.ts";
import type { NativeQvfDb, TxnDatabase } from "#native/VarnixNative.ts";
import { type LockControl, NoLocks } from "./LockControl.ts";
import { closeOnFailure, type OpenDbOptions, openQvfDb } from "./openQvfDb.ts";
import { TxnManager } from "./TxnManager.ts";
import { VarnixDb } from "./VarnixDb.ts";

export interface BriefcaseDbArgs {
  readonly nativeDb: NativeQvfDb;
  readonly key: string;
  readonly openMode: OpenMode;
  readonly briefcaseId: number;
}

export interface OpenBriefcaseOptions extends OpenDbOptions {
  readonly readonly?: boolean;
}

/** A copy of a model that is written to, and that follows the model's history. */
export class BriefcaseDb extends VarnixDb implements TxnDatabase {
  /** As it was opened, whatever it is for the time of an operation. */
  readonly openMode: OpenMode;
  /** Tells the copies of a model apart. */
  readonly briefcaseId: number;
  readonly txns = new TxnManager(this);

  protected constructor(args: BriefcaseDbArgs) {
    super(args);
    this.openMode = args.openMode;
    this.briefcaseId = args.briefcaseId;
    this.locks = this.makeLockControl();
  }

  static open(fileName: string, options: OpenBriefcaseOptions = {}): BriefcaseDb {
    const openMode = options.readonly === true ? OpenMode.Readonly : OpenMode.ReadWrite;
    const nativeDb = openQvfDb(fileName, openMode, options);
    const key = options.key ?? Guid.createValue();
    return closeOnFailure(
      nativeDb,
      () => new BriefcaseDb({ nativeDb, key, openMode, briefcaseId: nativeDb.getBriefcaseId() }),
    );
  }

  override isBriefcaseDb(): this is BriefcaseDb {
    return true;
  }

  protected makeLockControl(): LockControl {
    return new NoLocks();
  }
}
