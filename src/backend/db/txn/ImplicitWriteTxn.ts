import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { EditTxnError } from "#common/errors/EditTxnError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { EditTxn } from "./EditTxn.ts";

/**
 * Takes the writes of those who have a database but no transaction. What they write waits for the next save. The
 * process can have such writes logged, or refused: see `EditTxn.implicitWriteEnforcement`.
 */
export class ImplicitWriteTxn extends EditTxn {
  constructor(varnix: VarnixDb) {
    super(varnix, "implicit");
  }

  override start(): never {
    throw new Error("ImplicitWriteTxn cannot be started");
  }

  override end(): never {
    throw new Error("ImplicitWriteTxn cannot be ended");
  }

  override verifyWriteable(): void {
    this.checkEnforcement();
    if (this.varnix.isBriefcaseDb()) this.varnix.largeChanges.refuseOldValues();
  }

  private checkEnforcement(): void {
    if (EditTxn.implicitWriteEnforcement === "allow") return;
    const error = EditTxnError.create(
      "implicit-txn-write-disallowed",
      "Implicit transaction write is disallowed. Use an explicit EditTxn instead",
      this.varnix.key,
    );
    if (EditTxn.implicitWriteEnforcement !== "log") throw error;
    Logger.logException(BackendLoggerCategory.VarnixDb, error);
  }

  /** Whether unsaved changes are kept is up to the kind of database. */
  override onClose(): void {}
}
